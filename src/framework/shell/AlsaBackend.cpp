// ALSA's devices, through RtAudio 5 or 6: the first throws its errors, the second returns them.
#include <RtAudio.h>
#include <alsa/asoundlib.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <thread>
#include <utility>

#include "framework/core/UiLoop.h"
#include "framework/os/Text.h"
#include "framework/shell/AudioBackend.h"
#include "framework/shell/DeviceErrors.h"
#include "framework/shell/StreamCalls.h"

namespace iplug {

namespace {

// ALSA's way to a sound server turns at full speed until the server takes its first buffers.
constexpr int kBuffersUntilRealtime = 16;
constexpr int kErrorsUntilGone = 8;             // buffers in a row that a device didn't take
constexpr int64_t kLookPeriod = 1'000'000'000;  // ns

constexpr auto kLongestClose = std::chrono::milliseconds(400);
constexpr auto kDevicesAreReady = std::chrono::seconds(1);  // after they appeared

// When a device last came or went.
std::filesystem::file_time_type LastChange() {
  std::error_code ignored;
  return std::filesystem::last_write_time("/dev/snd", ignored);
}

void IgnoreAlsaError(const char*, int, const char*, int, const char*, ...) {}

// ALSA's default may be a card that was pulled out, or a sound server that doesn't run. RtAudio 5
// then opens the wrong one of the others, or none. False: it was gone.
bool PointDefaultToSomeCard() {
  snd_config_update_free_global();  // the user's default may be back
  snd_ctl_t* found = nullptr;
  if (snd_ctl_open(&found, "default", SND_CTL_NONBLOCK) == 0) {
    snd_ctl_close(found);
    return true;
  }
  int first = -1;
  snd_input_t* text = nullptr;
  if (!snd_config || snd_card_next(&first) != 0 || first < 0) return false;
  const std::string card = std::to_string(first);
  const std::string standard = "ctl.!default { type hw card " + card +
                               " } pcm.!default { type plug slave.pcm \"hw:" + card + "\" }";
  if (snd_input_buffer_open(&text, standard.c_str(), ssize_t(standard.size())) != 0) return false;
  snd_config_load(snd_config, text);
  snd_input_close(text);
  return false;
}

bool IsAlsaDefault(const AudioDevice& device) {
  return ToLowerAscii(device.name).starts_with("default");  // RtAudio 6 adds words
}

// RtAudio 5 has no name for a card that another program uses.
void NameBusyCards(std::vector<AudioDevice>& devices) {
  std::vector<std::string> names;  // in the order of the devices
  for (int card = -1; snd_card_next(&card) == 0 && card >= 0;) {
    snd_ctl_t* control = nullptr;
    char* name = nullptr;
    const std::string address = "hw:" + std::to_string(card);
    if (snd_ctl_open(&control, address.c_str(), SND_CTL_NONBLOCK) != 0) continue;
    if (snd_card_get_name(card, &name) == 0) {
      for (int part = -1; snd_ctl_pcm_next_device(control, &part) == 0 && part >= 0;) {
        names.push_back("hw:" + std::string(name) + "," + std::to_string(part));
      }
      std::free(name);
    }
    snd_ctl_close(control);
  }
  // Backwards, as ALSA's default stands before them.
  for (auto device = devices.rbegin(); device != devices.rend() && !names.empty(); ++device) {
    if (IsAlsaDefault(*device)) continue;
    if (device->name.empty()) device->name = names.back();
    names.pop_back();
  }
}

// Two cards of a kind have one name.
void NumberTwins(std::vector<AudioDevice>& devices) {
  std::map<std::string, int> named;
  for (AudioDevice& device : devices) {
    const int number = ++named[device.name];
    if (number > 1) device.name += " (" + std::to_string(number) + ")";
  }
}

template <typename Action>
bool Try(Action action) {
  try {
    if constexpr (std::is_void_v<decltype(action())>) {
      action();
      return true;
    } else {
      return action() == 0;
    }
  } catch (const std::exception& error) {
    PrintDeviceError(error.what());
    return false;
  }
}

// What a stream's thread hears of errors. The UI thread prints their text.
class KeptError {
 public:
  void Keep(const std::string& message) {
    mIsNew = true;
    if (mHasText) return;  // not printed yet; the first one tells most
    mText[message.copy(mText, sizeof mText - 1)] = '\0';
    mHasText = true;
  }
  bool WasNew() { return std::exchange(mIsNew, false); }

  void Print() {
    if (!mHasText) return;
    PrintDeviceError(mText);
    mHasText = false;
  }

 private:
  bool mIsNew = false;
  std::atomic<bool> mHasText{false};
  char mText[256];
};
thread_local KeptError* errorOfThread = nullptr;

// RtAudio tells errors without saying of which stream: on the stream's own thread, or on the one
// that has just called it.
constexpr auto kOnError = [](auto, const std::string& message) {
  errorOfThread ? errorOfThread->Keep(message) : PrintDeviceError(message);
};

// A stream with what its thread needs.
class Stream {
 public:
  Stream() : audio(MakeAudio()) { audio.showWarnings(false); }

  RtAudio audio;
  StreamCalls calls;
  DeviceThread thread;
  int64_t bufferTime = 0;  // ns

  bool IsRunning() { return audio.isStreamRunning() && !mIsGone && thread.IsAlive(); }

  template <typename Audio = RtAudio>
  bool Open(RtAudio::StreamParameters* output, RtAudio::StreamParameters* input,
            RtAudioFormat format, unsigned rate, unsigned& frames) {
    RtAudio::StreamOptions options;
    options.flags = RTAUDIO_NONINTERLEAVED;
    Audio& opened = audio;
    return Try([&] {
      if constexpr (kErrorsGoToMaker<Audio>) {
        return opened.openStream(output, input, format, rate, &frames, OnBuffer, this, &options);
      } else {
        opened.openStream(output, input, format, rate, &frames, OnBuffer, this, &options, kOnError);
      }
    });
  }

  // UI thread, now and then.
  void Look() {
    thread.GivePriority();
    mError.Print();
  }

 private:
  template <typename Audio>
  static constexpr bool kErrorsGoToMaker =
      std::is_constructible_v<Audio, RtAudio::Api, decltype(kOnError)>;
  template <typename Audio = RtAudio>
  static Audio MakeAudio() {
    if constexpr (kErrorsGoToMaker<Audio>) {
      return Audio(RtAudio::LINUX_ALSA, kOnError);
    } else {
      return Audio(RtAudio::LINUX_ALSA);
    }
  }

  static int OnBuffer(void* output, void* input, unsigned frames, double, RtAudioStreamStatus,
                      void* self) {
    static_cast<Stream*>(self)->TakeBuffer(output, input, int(frames));
    return 0;
  }

  void TakeBuffer(void* output, void* input, int frames) {
    errorOfThread = &mError;
    if (mBuffers++ == kBuffersUntilRealtime) thread.WantsPriority();
    thread.Calls();
    WatchErrors();
    if (mIsGone) {
      // RtAudio goes on calling at once, a million times a second.
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
      return;
    }
    calls.Run(output, input, frames);
  }

  // A late buffer is an error too, but takes its time. A device that has gone away refuses one
  // after the other at once.
  void WatchErrors() {
    if (!mError.WasNew()) {
      mErrorsInARow = 0;
      return;
    }
    if (mErrorsInARow++ == 0) mFirstError = Now();
    if (mErrorsInARow < kErrorsUntilGone) return;
    if (Now() - mFirstError < kErrorsUntilGone * bufferTime / 2) mIsGone = true;
    mErrorsInARow = 0;
  }

  std::atomic<bool> mIsGone{false};
  KeptError mError;

  // The stream's thread.
  int64_t mBuffers = 0;
  int mErrorsInARow = 0;
  int64_t mFirstError = 0;  // ns
};

class AlsaBackend : public AudioBackend {
 public:
  AlsaBackend() : mLooks(UiLoop::Get().AddTimer(kLookPeriod, [this] { mStream->Look(); })) {}
  ~AlsaBackend() override {
    if (IsOpen()) Close();
    UiLoop::Get().Remove(mLooks);
  }

  std::vector<AudioDevice> Devices() override {
    const bool hasDefault = PointDefaultToSomeCard();
    std::vector<AudioDevice> devices;
    Try([&] { AddDevices(mStream->audio, devices); });
    // The card that stands in for it is there under its own name.
    if (!hasDefault) std::erase_if(devices, IsAlsaDefault);
    NameBusyCards(devices);
    NumberTwins(devices);
    return devices;
  }

  bool Open(const Side* output, const Side* input, SampleFormat format, int rate, int& frames,
            Callback callback) override {
    mKnownChange = LastChange();
    mStream->calls.callback = std::move(callback);
    mStream->bufferTime = int64_t(1e9 * frames / rate);
    RtAudio::StreamParameters outputSide, inputSide;
    if (output) outputSide = {unsigned(output->device), unsigned(output->channels), 0};
    if (input) inputSide = {unsigned(input->device), unsigned(input->channels), 0};
    unsigned granted = unsigned(frames);
    const bool isOpen =
        mStream->Open(output ? &outputSide : nullptr, input ? &inputSide : nullptr,
                      format == SampleFormat::Float32 ? RTAUDIO_FLOAT32 : RTAUDIO_FLOAT64,
                      unsigned(rate), granted);
    frames = int(granted);
    mInputTime = input ? double(frames) / rate : 0;
    return isOpen;
  }

  bool Start() override {
    mStream->thread.BeginToWait();
    return Try([this] { return mStream->audio.startStream(); }) && IsRunning();
  }

  // RtAudio waits for its thread. Without abortStream: that leaves the thread turning at full
  // speed, at its high priority, until the lock between the two happens to change hands.
  void Close() override {
    mStream->calls.End();
    mStream->Look();
    CallOrLeave(kLongestClose, [stream = std::move(mStream)]() mutable {
      Try([&] { stream->audio.closeStream(); });
    });
    mStream = std::make_shared<Stream>();
  }

  bool IsOpen() const override { return mStream->audio.isStreamOpen(); }
  bool IsRunning() const override { return mStream->IsRunning(); }
  double Latency() override {
    RtAudio& audio = mStream->audio;
    return double(audio.getStreamLatency()) / audio.getStreamSampleRate() + mInputTime;
  }
  bool HasNewDevices() override {
    const auto change = LastChange();
    if (change == mKnownChange) return false;
    if (std::filesystem::file_time_type::clock::now() - change < kDevicesAreReady) return false;
    mKnownChange = change;
    return true;
  }

 private:
  template <typename Audio>
  static void AddDevices(Audio& audio, std::vector<AudioDevice>& devices) {
    const auto add = [&](unsigned id) {
      const RtAudio::DeviceInfo info = audio.getDeviceInfo(id);
      AudioDevice& device = devices.emplace_back();
      device.id = int(id);
      device.name = info.name;
      device.inputs = int(info.inputChannels);
      device.outputs = int(info.outputChannels);
      device.rates.assign(info.sampleRates.begin(), info.sampleRates.end());
      device.preferredRate = int(info.preferredSampleRate);
      device.isDefaultInput = info.isDefaultInput;
      device.isDefaultOutput = info.isDefaultOutput;
    };
    if constexpr (requires { audio.getDeviceIds(); }) {
      for (const unsigned id : audio.getDeviceIds()) add(id);
    } else {  // one that can't be opened now has no channels
      for (unsigned id = 0; id < audio.getDeviceCount(); ++id) add(id);
    }
  }

  std::shared_ptr<Stream> mStream = std::make_shared<Stream>();  // a new one after each closing
  double mInputTime = 0;  // of a buffer, in seconds; 0 without an input
  std::filesystem::file_time_type mKnownChange;
  const UiLoop::Handle mLooks;
};

}  // namespace

std::unique_ptr<AudioBackend> MakeAlsaBackend() {
  snd_lib_error_set_handler(IgnoreAlsaError);  // missing cards are no fault here
  return std::make_unique<AlsaBackend>();
}

}  // namespace iplug
