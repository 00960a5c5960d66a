#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "framework/shell/AudioBackend.h"
#include "framework/shell/MidiBackend.h"

// Audio devices out of a table. Their streams run when a test drives them.
class FakeAudio {
 public:
  std::vector<iplug::AudioDevice> devices;
  bool hasNewDevices = false;

  // How somebody tried to open a stream. Devices are -1 for a side that wasn't wanted.
  struct Attempt {
    int output, input, outputChannels, inputChannels;
    iplug::SampleFormat format;
    int rate, frames;
  };
  std::vector<Attempt> attempts;
  // Beside the rates, which must be those of the devices.
  std::function<bool(const Attempt&)> accepts = [](const Attempt&) { return true; };
  int grantedFrames = 0;  // 0: as many as asked for

  iplug::MakeAudioBackend Factory();  // knows the drivers in `drivers`
  std::vector<std::string> drivers = {"ALSA"};

  class Stream;
  Stream* Main();       // the running stream with an output, null without one
  Stream* InputOnly();  // the running stream without one

 private:
  friend class Stream;
  std::vector<Stream*> mStreams;
};

class FakeAudio::Stream : public iplug::AudioBackend {
 public:
  explicit Stream(FakeAudio& audio);
  ~Stream() override;

  using Channels = std::vector<std::vector<double>>;
  // One buffer, as the device's thread would ask for it.
  Channels Run(int frames, const Channels& input = {});
  bool isGone = false;  // like a device that was pulled out
  double latency = 0;   // seconds
  const Attempt& How() const { return mHow; }

  std::vector<iplug::AudioDevice> Devices() override { return mAudio.devices; }
  bool Open(const Side* output, const Side* input, iplug::SampleFormat format, int rate,
            int& frames, Callback callback) override;
  bool Start() override { return mIsRunning = true; }
  void Close() override { mIsOpen = mIsRunning = false; }
  bool IsOpen() const override { return mIsOpen; }
  bool IsRunning() const override { return mIsRunning && !isGone; }
  double Latency() override { return latency; }
  bool HasNewDevices() override { return std::exchange(mAudio.hasNewDevices, false); }

 private:
  template <typename Sample>
  Channels RunAs(int frames, const Channels& input);

  FakeAudio& mAudio;
  Attempt mHow{};
  Callback mCallback;
  bool mIsOpen = false, mIsRunning = false;
};

// MIDI inputs by name; Send plays what a device would.
class FakeMidi {
 public:
  std::vector<std::string> inputs;
  // Pulled out and plugged in again before anybody looks.
  void Replug(const std::string& input) { ++mPluggings[input]; }
  std::unique_ptr<iplug::MidiBackend> Make();
  void Send(const std::string& input, std::vector<uint8_t> message);
  bool IsOpen(const std::string& input) const { return mOpen.contains(IdOf(input)); }

 private:
  class Backend;
  int IdOf(const std::string& input) const;
  std::map<std::string, int> mPluggings;
  std::map<int, iplug::MidiBackend::Callback> mOpen;
};
