#include <RtAudio.h>
#include <alsa/asoundlib.h>
#include <dlfcn.h>
#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>
#include <thread>

#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"
#include "framework/shell/AudioBackend.h"
#include "framework/shell/DeviceErrors.h"

namespace iplug {

namespace {

constexpr int kRealtimePriority = 15;  // above other programs, below the sound server
// ALSA's way to a sound server turns at full speed until the server takes its first buffers.
constexpr int kBuffersUntilRealtime = 16;
constexpr int kErrorsUntilGone = 8;                   // buffers in a row that a device didn't take
constexpr int64_t kSilenceUntilGone = 3'000'000'000;  // ns; some devices start after 2 s
constexpr int64_t kPrintPeriod = 1'000'000'000;       // ns
constexpr auto kLongestClose = std::chrono::milliseconds(400);

void IgnoreAlsaError(const char*, int, const char*, int, const char*, ...) {}

// The libraries below RtAudio complain on the terminal about missing cards and servers, which are
// no fault here. JACK's is loaded with RtAudio, but its header isn't there.
void SilenceDrivers() {
  snd_lib_error_set_handler(IgnoreAlsaError);
  using SetHandler = void (*)(void (*)(const char*));
  for (const char* name : {"jack_set_error_function", "jack_set_info_function"}) {
    const auto set = reinterpret_cast<SetHandler>(dlsym(RTLD_DEFAULT, name));
    if (set) set([](const char*) {});
  }
}

template <typename Action>
bool Try(Action action) {
  try {
    action();
    return true;
  } catch (const std::exception& error) {
    PrintDeviceError(error.what());
    return false;
  }
}

// A stream with what its thread needs. It outlives the backend when that thread hangs in a driver.
class Stream {
 public:
  explicit Stream(RtAudio::Api api) : audio(api) { audio.showWarnings(false); }

  RtAudio audio;
  AudioBackend::Callback callback;
  int64_t bufferTime = 0;  // ns

  bool IsRunning() {
    return audio.isStreamRunning() && !mIsGone && Now() - mLastCall < kSilenceUntilGone;
  }
  void CountSilenceFromNow() { mLastCall = Now(); }

  // Afterwards the callback is not running and never will.
  void EndCallbacks() {
    mIsEnding = true;
    while (mIsCalling) std::this_thread::yield();
  }

  static int OnBuffer(void* output, void* input, unsigned frames, double, RtAudioStreamStatus,
                      void* self) {
    static_cast<Stream*>(self)->TakeBuffer(output, input, int(frames));
    return 0;
  }

  // RtAudio tells errors without saying of which stream: on the stream's own thread, or on the one
  // that has just called it.
  static void OnError(RtAudioError::Type, const std::string& message) {
    if (streamOfThread) {
      streamOfThread->KeepError(message);
    } else {
      PrintDeviceError(message);
    }
  }

  void PrintKeptError() {
    if (!mHasText) return;
    PrintDeviceError(mText);
    mHasText = false;
  }

 private:
  void TakeBuffer(void* output, void* input, int frames) {
    streamOfThread = this;
    if (mBuffers++ == kBuffersUntilRealtime) TakeRealtimePriority();
    mLastCall = Now();
    WatchErrors();
    if (mIsGone) {
      // RtAudio goes on calling at once, a million times a second.
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
      return;
    }
    mIsCalling = true;
    if (!mIsEnding) callback(output, input, frames);
    mIsCalling = false;
  }

  void TakeRealtimePriority() {
    if (audio.getCurrentApi() == RtAudio::UNIX_JACK) return;  // its thread has it already
    const sched_param priority{kRealtimePriority};
    pthread_setschedparam(pthread_self(), SCHED_RR, &priority);  // if the user may have it
  }

  // A late buffer is an error too, but takes its time. A device that has gone away refuses one
  // after the other at once.
  void WatchErrors() {
    const bool hadError = mHadError;
    mHadError = false;
    if (!hadError) {
      mErrorsInARow = 0;
      return;
    }
    if (mErrorsInARow++ == 0) mFirstError = Now();
    if (mErrorsInARow < kErrorsUntilGone) return;
    if (Now() - mFirstError < kErrorsUntilGone * bufferTime / 2) mIsGone = true;
    mErrorsInARow = 0;
  }

  void KeepError(const std::string& message) {
    mHadError = true;
    if (mHasText) return;  // not printed yet; the first one tells most
    mText[message.copy(mText, sizeof mText - 1)] = '\0';
    mHasText = true;
  }

  static thread_local Stream* streamOfThread;

  std::atomic<bool> mIsEnding{false}, mIsCalling{false}, mIsGone{false};
  std::atomic<int64_t> mLastCall{0};  // ns
  // An error text on its way to the UI thread, which prints it.
  std::atomic<bool> mHasText{false};
  char mText[256];

  // The stream's thread.
  int64_t mBuffers = 0;
  bool mHadError = false;
  int mErrorsInARow = 0;
  int64_t mFirstError = 0;  // ns
};

thread_local Stream* Stream::streamOfThread = nullptr;

class RtAudioBackend : public AudioBackend {
 public:
  explicit RtAudioBackend(RtAudio::Api api)
      : mApi(api),
        mStream(std::make_shared<Stream>(api)),
        mPrinter(UiLoop::Get().AddTimer(kPrintPeriod, [this] { mStream->PrintKeptError(); })) {}
  ~RtAudioBackend() override {
    if (IsOpen()) Close();
    UiLoop::Get().Remove(mPrinter);
  }

  std::vector<AudioDevice> Devices() override {
    std::vector<AudioDevice> devices;
    Try([&] {
      const unsigned count = mStream->audio.getDeviceCount();
      for (unsigned index = 0; index < count; ++index) {
        const RtAudio::DeviceInfo info = mStream->audio.getDeviceInfo(index);
        if (!info.probed) continue;
        AudioDevice& device = devices.emplace_back();
        device.id = int(index);
        device.name = info.name;
        device.inputs = int(info.inputChannels);
        device.outputs = int(info.outputChannels);
        device.rates.assign(info.sampleRates.begin(), info.sampleRates.end());
        device.preferredRate = int(info.preferredSampleRate);
        device.isDefaultInput = info.isDefaultInput;
        device.isDefaultOutput = info.isDefaultOutput;
      }
    });
    return devices;
  }

  bool Open(const Side* output, const Side* input, SampleFormat format, int rate, int& frames,
            Callback callback) override {
    mStream->callback = std::move(callback);
    mStream->bufferTime = int64_t(1e9 * frames / rate);
    return Try([&] {
      RtAudio::StreamParameters outputSide, inputSide;
      if (output) outputSide = {unsigned(output->device), unsigned(output->channels), 0};
      if (input) inputSide = {unsigned(input->device), unsigned(input->channels), 0};
      RtAudio::StreamOptions options;
      options.flags = RTAUDIO_NONINTERLEAVED;
      unsigned granted = unsigned(frames);
      mStream->audio.openStream(output ? &outputSide : nullptr, input ? &inputSide : nullptr,
                                format == SampleFormat::Float32 ? RTAUDIO_FLOAT32 : RTAUDIO_FLOAT64,
                                unsigned(rate), &granted, Stream::OnBuffer, mStream.get(), &options,
                                Stream::OnError);
      frames = int(granted);
    });
  }

  bool Start() override {
    mStream->CountSilenceFromNow();
    return Try([this] { mStream->audio.startStream(); }) && IsRunning();
  }

  // RtAudio waits for its thread, which may hang in the driver for seconds or for good. It is left
  // behind then, with its stream. Without abortStream: that leaves the thread turning at full
  // speed, at its high priority, until the lock between the two happens to change hands.
  void Close() override {
    mStream->EndCallbacks();
    mStream->PrintKeptError();
    std::promise<void> closed;
    const std::future<void> whenClosed = closed.get_future();
    std::thread([stream = std::move(mStream), closed = std::move(closed)]() mutable {
      Try([&] { stream->audio.closeStream(); });
      stream.reset();
      closed.set_value();
    }).detach();
    whenClosed.wait_for(kLongestClose);
    mStream = std::make_shared<Stream>(mApi);
  }

  bool IsOpen() const override { return mStream->audio.isStreamOpen(); }
  bool IsRunning() const override { return mStream->IsRunning(); }

 private:
  const RtAudio::Api mApi;
  std::shared_ptr<Stream> mStream;  // a new one after each closing
  const UiLoop::Handle mPrinter;
};

}  // namespace

std::unique_ptr<AudioBackend> MakeRtAudioBackend(const std::string& driver) {
  if (driver == "PulseAudio") return MakePulseBackend();
  SilenceDrivers();
  const std::pair<const char*, RtAudio::Api> known[] = {{"JACK", RtAudio::UNIX_JACK},
                                                        {"ALSA", RtAudio::LINUX_ALSA}};
  std::vector<RtAudio::Api> built;
  RtAudio::getCompiledApi(built);
  for (const auto& [name, api] : known) {
    if (driver == name && std::find(built.begin(), built.end(), api) != built.end()) {
      return std::make_unique<RtAudioBackend>(api);
    }
  }
  return nullptr;
}

}  // namespace iplug
