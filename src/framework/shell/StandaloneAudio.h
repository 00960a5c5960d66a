#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "framework/core/BlockRunner.h"
#include "framework/core/PluginBase.h"
#include "framework/shell/AudioBackend.h"
#include "framework/shell/InputRing.h"
#include "framework/shell/MidiInputs.h"
#include "framework/shell/OutputGain.h"

namespace iplug {

// Plays a plug-in through the audio devices of the standalone program. One main stream calls the
// plug-in; when the input is another device than the output, a second stream captures it and hands
// it over in a ring. UI thread, except the two callbacks.
class StandaloneAudio {
 public:
  StandaloneAudio(PluginBase& plugin, MidiInputs& midi, MakeAudioBackend makeBackend);
  ~StandaloneAudio() { StopAudio(); }

  bool UseDriver(const std::string& name);  // stops; false: this system lacks the driver
  const std::string& Driver() const { return driver; }
  const std::vector<AudioDevice>& Devices();  // looks again

  // Devices by their ids as last seen. Tries rates, formats and buffer sizes, the wanted ones
  // first, until a stream runs or the device has taken too long. `followsDefault`: see
  // AudioBackend::Side.
  bool StartAudio(std::optional<int> inputDevice, int outputDevice, int sampleRate,
                  int bufferFrames, bool followsDefault = false);
  void StopAudio();  // fades out; takes 500 ms at most
  bool IsRunning() const { return mainDevice && mainDevice->IsRunning(); }
  void AvoidGaps() { mainDevice->AvoidGaps(); }  // see AudioBackend
  bool HasNewDevices() { return mainDevice->HasNewDevices(); }
  std::string PlayingDevice() { return mainDevice ? mainDevice->PlayingDevice() : ""; }
  int SampleRate() const { return streamSampleRate; }      // granted by the device
  int BufferFrames() const { return streamBufferFrames; }  // likewise; some change it as they play

 private:
  struct Streams {  // what StartAudio has decided to open
    AudioBackend::Side output, input;
    bool hasInput, separateInput;
    std::string inputName;
  };
  bool OpenMainStream(const Streams& streams, int sampleRate, SampleFormat format,
                      int bufferFrames);
  bool OpenInputOnlyStream(const std::string& deviceName, int sampleRate, int bufferFrames);
  void CloseInputOnlyStream();

  void OnStreamBuffer(void* output, const void* input, int frames);
  template <typename Sample>
  void Render(Sample* output, const Sample* input, int frames);
  template <typename Sample>
  void Finish(Sample* output, int frames, bool fadeIn, bool fadeOut);

  PluginBase& plugin;
  MidiInputs& midi;
  const MakeAudioBackend makeBackend;
  const int pluginInputs, pluginOutputs;  // channels

  std::string driver;
  std::unique_ptr<AudioBackend> mainDevice, inputStreamDevice;
  std::vector<AudioDevice> devices;
  // Every ring made since the main stream opened: its callback may still read an old one.
  std::vector<std::unique_ptr<InputRing>> rings;
  std::atomic<InputRing*> activeRing{nullptr};

  std::atomic<int> streamBufferFrames{0};
  // Written before the main stream starts, then read by its callback.
  int streamSampleRate = 0;
  bool streamIsFloat32 = false;
  int streamInputChannels = 0, streamOutputChannels = 0;
  bool firstBufferPending = true;
  int buffersAfterFade = 0;          // from 1 on the plug-in is no longer called
  BlockRunner blocks;                // takes buffers of any length
  std::vector<double> inputScratch;  // what a ring gives for a buffer
  OutputGain outputGain;

  // The last buffer fades out when the UI thread asks for it; then the callback says it is done.
  std::atomic<bool> audioEnding{false}, audioDone{false};
};

}  // namespace iplug
