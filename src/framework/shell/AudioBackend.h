#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace iplug {

struct AudioDevice {
  int id = 0;  // until the devices are asked for again
  std::string name;
  int inputs = 0, outputs = 0;             // channels
  std::vector<int> rates;                  // ascending; empty: not known
  int preferredRate = 0, currentRate = 0;  // 0: not known
  int bufferFrames = 0;                    // of a server that decides it; 0: as wished
  bool isDefaultInput = false, isDefaultOutput = false;
};

enum class SampleFormat { Float32, Float64 };

// Audio devices of one driver and one stream on them. Failures are printed and end in false. All
// calls come from the UI thread; the stream calls back on a thread of its own.
class AudioBackend {
 public:
  virtual ~AudioBackend() = default;  // closes the stream

  virtual std::vector<AudioDevice> Devices() = 0;

  struct Side {
    int device;
    int channels;  // from the first one on; at least 1
    // A sound server may move it to what the user makes the system's default.
    bool followsDefault = false;
  };
  // Channels one after the other, each `frames` samples long; null for a side that isn't there.
  using Callback = std::function<void(void* output, const void* input, int frames)>;
  // Either side may be null. `frames` is a wish, and then what the device granted.
  virtual bool Open(const Side* output, const Side* input, SampleFormat format, int rate,
                    int& frames, Callback callback) = 0;
  virtual bool Start() = 0;
  virtual void Close() = 0;  // also while it runs
  virtual bool IsOpen() const = 0;
  // False also when the device went away under a running stream.
  virtual bool IsRunning() const = 0;

  // One stream plays and records on any two devices.
  virtual bool JoinsDevices() const { return false; }
  // Each second, where nobody has chosen the latency: has the device run empty too often, more
  // sound waits for it from now on.
  virtual void AvoidGaps() {}
  // Within the callback: seconds since its input was recorded, plus those until its output is
  // heard.
  virtual double Latency() { return 0; }
  // Where asking for the devices would disturb the stream: some may have come since it opened, or
  // since the last call.
  virtual bool HasNewDevices() { return false; }
  // The name of the output that plays now: a sound server may have moved the stream. "": not known.
  virtual std::string PlayingDevice() { return ""; }
};

// Null for a driver that this system lacks.
using MakeAudioBackend = std::function<std::unique_ptr<AudioBackend>(const std::string& driver)>;

// The drivers in the order in which they are tried when none has been chosen. A JACK server that
// runs has the sound card. Where PipeWire stands in JACK's place, its PulseAudio side comes first:
// it follows what the desktop's sound settings say. ALSA is the last: where a server runs, ALSA's
// default device is only a detour to it, on which a single late buffer can leave half of the sound
// missing for good.
std::vector<std::string> AudioDrivers();
bool JackIsPipeWire();

// The backends of the real devices, by the names of the drivers.
std::unique_ptr<AudioBackend> MakeDeviceBackend(const std::string& driver);
std::unique_ptr<AudioBackend> MakeJackBackend();
std::unique_ptr<AudioBackend> MakePulseBackend();
std::unique_ptr<AudioBackend> MakeAlsaBackend();

}  // namespace iplug
