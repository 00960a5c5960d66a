// PulseAudio, and PipeWire in its place, through the library's own loop. One thread waits for the
// server, renders and writes: on a busy machine every hand-over to another thread costs gaps.
#include <errno.h>
#include <pulse/pulseaudio.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <map>
#include <optional>
#include <thread>
#include <utility>

#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"
#include "framework/shell/AudioBackend.h"
#include "framework/shell/DeviceErrors.h"
#include "framework/shell/StreamCalls.h"

namespace iplug {

namespace {

constexpr int64_t kLongestWait = 2'000'000'000;  // ns, for an answer of the server
constexpr int kBuffers = 2, kMostBuffers = 8;    // that wait between us and the device
constexpr int kGapsUntilMore = 3;                // within this time:
constexpr int64_t kGapMemory = 10'000'000'000;   // ns
constexpr int64_t kLookPeriod = 500'000'000;     // ns, at the latency
// The server converts for any device. A headset has one channel and 16000 Hz while its microphone
// is in use, and the sound may move on to better speakers.
constexpr int kLeastChannels = 2, kLeastRate = 44100;
constexpr int kRates[] = {8000, 16000, 22050, 32000, 44100, 48000, 88200, 96000, 192000};

// A connection with its thread. While `Lock` lives, that thread runs none of our functions.
class Connection {
 public:
  Connection() {
    mLoop = pa_threaded_mainloop_new();
    mContext = pa_context_new(pa_threaded_mainloop_get_api(mLoop), program_invocation_short_name);
    if (pa_context_connect(mContext, nullptr, PA_CONTEXT_NOFLAGS, nullptr) < 0) return;
    if (pa_threaded_mainloop_start(mLoop) < 0) return;
    mRuns = true;
    WaitUntil([this] { return !PA_CONTEXT_IS_GOOD(pa_context_get_state(mContext)) || IsReady(); });
  }
  ~Connection() {
    if (mRuns) pa_threaded_mainloop_stop(mLoop);
    pa_context_disconnect(mContext);
    pa_context_unref(mContext);
    pa_threaded_mainloop_free(mLoop);
  }
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;

  class Lock {
   public:
    explicit Lock(const Connection& connection) : mLoop(connection.mLoop) {
      pa_threaded_mainloop_lock(mLoop);
    }
    ~Lock() { pa_threaded_mainloop_unlock(mLoop); }

   private:
    pa_threaded_mainloop* const mLoop;
  };

  // Asks again and again, with the lock; false: it never came true.
  template <typename Condition>
  bool WaitUntil(Condition condition) {
    for (const int64_t end = Now() + kLongestWait; mRuns;) {
      {
        const Lock lock(*this);
        if (condition()) return true;
      }
      if (Now() > end) break;
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return false;
  }
  bool Finish(pa_operation* operation) {
    if (!operation) return false;
    const bool done =
        WaitUntil([=] { return pa_operation_get_state(operation) != PA_OPERATION_RUNNING; });
    const Lock lock(*this);
    if (!done) pa_operation_cancel(operation);
    pa_operation_unref(operation);
    return done;
  }
  void RunSoon(void (*function)(pa_mainloop_api*, void*), void* data) {  // with the lock
    pa_mainloop_api_once(pa_threaded_mainloop_get_api(mLoop), function, data);
  }
  bool IsReady() const { return mRuns && pa_context_get_state(mContext) == PA_CONTEXT_READY; }
  pa_context* Context() const { return mContext; }

 private:
  pa_threaded_mainloop* mLoop;
  pa_context* mContext;
  bool mRuns = false;
};

struct Device {
  std::string id, description;
  int channels, rate;
  bool isOutput, isMonitor;
};

struct DeviceList {
  std::vector<Device> devices;
  std::string defaultOutput, defaultInput;
  bool isPipeWire = false;

  template <typename Info>
  void Add(const Info& info, bool isOutput, bool isMonitor) {
    devices.push_back({info.name, info.description ? info.description : info.name,
                       info.sample_spec.channels, int(info.sample_spec.rate), isOutput, isMonitor});
  }
};

DeviceList AskForDevices(Connection& connection) {
  DeviceList list;
  const auto ask = [&](auto start) {
    pa_operation* operation;
    {
      const Connection::Lock lock(connection);
      operation = start(connection.Context());
    }
    connection.Finish(operation);
  };
  ask([&](pa_context* context) {
    return pa_context_get_server_info(
        context,
        [](pa_context*, const pa_server_info* info, void* data) {
          if (!info) return;
          auto& to = *static_cast<DeviceList*>(data);
          to.isPipeWire = info->server_name && std::strstr(info->server_name, "PipeWire");
          if (info->default_sink_name) to.defaultOutput = info->default_sink_name;
          if (info->default_source_name) to.defaultInput = info->default_source_name;
        },
        &list);
  });
  ask([&](pa_context* context) {
    return pa_context_get_sink_info_list(
        context,
        [](pa_context*, const pa_sink_info* info, int, void* data) {
          if (info) static_cast<DeviceList*>(data)->Add(*info, true, false);
        },
        &list);
  });
  ask([&](pa_context* context) {
    return pa_context_get_source_info_list(
        context,
        [](pa_context*, const pa_source_info* info, int, void* data) {
          const bool isMonitor = info && info->monitor_of_sink != PA_INVALID_INDEX;
          if (info) static_cast<DeviceList*>(data)->Add(*info, false, isMonitor);
        },
        &list);
  });
  return list;
}

class PulseBackend : public AudioBackend {
 public:
  ~PulseBackend() override { Close(); }

  std::vector<AudioDevice> Devices() override {
    Connection connection;
    if (!connection.IsReady()) return {};
    const DeviceList list = AskForDevices(connection);
    mIsPipeWire = list.isPipeWire;
    std::map<std::pair<bool, std::string>, int> named;
    for (const Device& device : list.devices) ++named[{device.isOutput, device.description}];
    std::vector<AudioDevice> devices;
    for (const Device& device : list.devices) {
      const auto id = std::find(mIds.begin(), mIds.end(), device.id);
      AudioDevice& told = devices.emplace_back();
      told.id = int(id - mIds.begin());
      if (id == mIds.end()) mIds.push_back(device.id);
      told.name = device.description;
      // Two cards of a kind: what the server calls them stays the same from day to day.
      if (named[{device.isOutput, device.description}] > 1) told.name += " (" + device.id + ")";
      if (device.isOutput) told.outputs = std::max(device.channels, kLeastChannels);
      if (!device.isOutput) told.inputs = device.channels;
      told.rates.assign(std::begin(kRates), std::end(kRates));
      told.preferredRate = told.currentRate = std::max(device.rate, kLeastRate);
      mNames[device.id] = told.name;
      told.isDefaultOutput = device.isOutput && device.id == list.defaultOutput;
      // What the speakers play is no microphone.
      told.isDefaultInput = !device.isOutput && !device.isMonitor && device.id == list.defaultInput;
    }
    return devices;
  }

  bool Open(const Side* output, const Side* input, SampleFormat format, int rate, int& frames,
            Callback callback) override {
    Close();
    if ((output != nullptr) == (input != nullptr)) return false;  // they are devices of their own
    const Side& side = output ? *output : *input;
    if (side.device < 0 || side.device >= int(mIds.size())) return false;
    mConnection.emplace();
    if (!mConnection->IsReady()) {
      mConnection.reset();
      return false;
    }
    mIsOutput = output != nullptr;
    mChannels = side.channels;
    mFrames = frames;
    mRate = rate;
    mSampleBytes = format == SampleFormat::Float32 ? sizeof(float) : sizeof(double);
    mCallback = std::move(callback);
    mPlanar.assign(size_t(mChannels * mFrames) * mSampleBytes, 0);
    mBlock.assign(size_t(mChannels * mFrames), 0);
    mBlockUsed = mBlock.size();
    mDone = mBeginning = 0;

    const pa_sample_spec spec{PA_SAMPLE_FLOAT32NE, uint32_t(rate), uint8_t(mChannels)};
    mBuffers = kBuffers;
    const pa_buffer_attr buffers = Buffers();
    const std::string& device = mIds[size_t(side.device)];
    const char* chosen = side.followsDefault ? nullptr : device.c_str();
    {
      const Connection::Lock lock(*mConnection);
      mStream =
          pa_stream_new(mConnection->Context(), output ? "Playback" : "Recording", &spec, nullptr);
      if (!mStream) return false;
      const auto onThread = [](pa_mainloop_api*, void* thread) {
        static_cast<DeviceThread*>(thread)->WantsPriority();
      };
      mConnection->RunSoon(onThread, &mThread);
      constexpr auto kFlags = pa_stream_flags_t(PA_STREAM_ADJUST_LATENCY | PA_STREAM_START_CORKED);
      if (output) {
        pa_stream_set_write_callback(mStream, OnWrite, this);
        pa_stream_set_underflow_callback(mStream, OnGap, this);
        pa_stream_connect_playback(mStream, chosen, &buffers, kFlags, nullptr, nullptr);
      } else {
        pa_stream_set_read_callback(mStream, OnRead, this);
        pa_stream_connect_record(mStream, chosen, &buffers, kFlags);
      }
    }
    mConnection->WaitUntil([this] { return pa_stream_get_state(mStream) != PA_STREAM_CREATING; });
    mThread.GivePriority();
    if (StreamIsReady()) return true;
    PrintDeviceError("PulseAudio doesn't open " + device);
    Close();
    return false;
  }

  bool Start() override {
    if (!mConnection || !mStream) return false;
    mThread.BeginToWait();
    if (!mLooks) mLooks = UiLoop::Get().AddTimer(kLookPeriod, [this] { LookAtLatency(); });
    const Connection::Lock lock(*mConnection);
    mStarted = true;
    pa_operation* start = pa_stream_cork(mStream, 0, nullptr, nullptr);
    if (start) pa_operation_unref(start);
    // What the server asked for while the stream opened waits for the stream's own thread.
    if (start) mConnection->RunSoon([](pa_mainloop_api*, void* self) { OnBegin(self); }, this);
    return start != nullptr;
  }

  void Close() override {
    if (!mConnection) return;
    if (mLooks) UiLoop::Get().Remove(std::exchange(mLooks, 0));
    if (mStream) {
      const Connection::Lock lock(*mConnection);
      pa_stream_set_write_callback(mStream, nullptr, nullptr);
      pa_stream_set_read_callback(mStream, nullptr, nullptr);
      pa_stream_disconnect(mStream);
      pa_stream_unref(mStream);
      mStream = nullptr;
      mStarted = false;
    }
    mConnection.reset();
  }

  bool IsOpen() const override { return mStream != nullptr; }
  bool IsRunning() const override { return mStarted && StreamIsReady() && mThread.IsAlive(); }

  void AvoidGaps() override {
    if (Now() - mLastGap > kGapMemory) mGaps = 0;
    if (mGaps < kGapsUntilMore || mBuffers == kMostBuffers || !StreamIsReady()) return;
    mGaps = 0;
    mBuffers *= 2;
    const pa_buffer_attr buffers = Buffers();
    const Connection::Lock lock(*mConnection);
    pa_operation* change = pa_stream_set_buffer_attr(mStream, &buffers, nullptr, nullptr);
    if (change) pa_operation_unref(change);
  }

  double Latency() override {
    if (mBeginning == 0) return 0;  // not known yet
    const double until = mBeginning + mDone - 1e-9 * double(Now());
    return mIsOutput ? until : -until;
  }

  std::string PlayingDevice() override {
    std::string id;
    if (StreamIsReady()) {
      const Connection::Lock lock(*mConnection);
      const char* name = pa_stream_get_device_name(mStream);
      if (name) id = name;
    }
    if (!id.empty() && !mNames.contains(id)) Devices();  // it is new
    return mNames[id];
  }

 private:
  pa_buffer_attr Buffers() const {
    const auto blockBytes = uint32_t(mBlock.size() * sizeof(float));
    pa_buffer_attr buffers;
    std::memset(&buffers, 0xFF, sizeof buffers);  // what isn't set is up to the server
    buffers.tlength = uint32_t(mBuffers) * blockBytes;
    buffers.fragsize = blockBytes;
    return buffers;
  }

  // To ask takes memory, so the stream's thread doesn't.
  void LookAtLatency() {
    const Connection::Lock lock(*mConnection);
    pa_operation* look = pa_stream_update_timing_info(mStream, OnTiming, this);
    if (look) pa_operation_unref(look);
  }

  bool StreamIsReady() const {
    if (!mStream) return false;
    const Connection::Lock lock(*mConnection);
    return pa_stream_get_state(mStream) == PA_STREAM_READY;
  }

  // ---- The connection's thread ----

  static void OnBegin(void* self) {
    auto& backend = *static_cast<PulseBackend*>(self);
    if (backend.mIsOutput) backend.Fill();
  }
  static void OnWrite(pa_stream*, size_t, void* self) { static_cast<PulseBackend*>(self)->Fill(); }
  static void OnRead(pa_stream*, size_t, void* self) { static_cast<PulseBackend*>(self)->Take(); }
  static void OnGap(pa_stream*, void* self) {
    auto& backend = *static_cast<PulseBackend*>(self);
    ++backend.mGaps;
    backend.mLastGap = Now();
  }

  double SecondsOf(int64_t samples) const { return double(samples) / (mChannels * mRate); }

  static void OnTiming(pa_stream* stream, int, void* self) {
    if (const pa_timing_info* info = pa_stream_get_timing_info(stream)) {
      static_cast<PulseBackend*>(self)->FindBeginning(*info);
    }
  }
  void FindBeginning(const pa_timing_info& info) {
    const double waits = SecondsOf((info.write_index - info.read_index) / int64_t(sizeof(float)));
    // What the speakers play can be recorded before it is heard.
    const double device = 1e-6 * (double(info.sink_usec) - double(info.source_usec));
    double time = 1e-9 * double(Now()) - 1e-6 * double(pa_timeval_age(&info.timestamp));
    // PipeWire tells what waited after it last called, without what it took then, but with what has
    // come in since.
    if (mIsPipeWire) time = mLastCall + (mIsOutput ? mTaken : waits);
    mBeginning = time + device + (mIsOutput ? waits : -waits) - mDone;
  }

  // The server asks for parts of a block: what is left of one waits for the next call.
  void Fill() {
    if (!mStarted || pa_stream_get_state(mStream) != PA_STREAM_READY) return;
    mThread.Calls();
    mLastCall = 1e-9 * double(Now());
    mTaken = SecondsOf(int64_t(pa_stream_writable_size(mStream) / sizeof(float)));
    for (size_t room; (room = pa_stream_writable_size(mStream)) != size_t(-1);) {
      const size_t channels = size_t(mChannels);
      const size_t samples = room / sizeof(float) / channels * channels;
      if (samples == 0) return;
      if (mBlockUsed == mBlock.size()) Render();
      const size_t count = std::min(samples, mBlock.size() - mBlockUsed);
      if (pa_stream_write(mStream, &mBlock[mBlockUsed], count * sizeof(float), nullptr, 0,
                          PA_SEEK_RELATIVE) < 0) {
        return;
      }
      mBlockUsed += count;
      mDone += SecondsOf(int64_t(count));
    }
  }

  void Render() {
    mCallback(mPlanar.data(), nullptr, mFrames);
    mSampleBytes == sizeof(float) ? Interleave<float>() : Interleave<double>();
    mBlockUsed = 0;
  }

  template <typename Sample>
  void Interleave() {
    const auto* planar = reinterpret_cast<const Sample*>(mPlanar.data());
    for (int c = 0; c < mChannels; ++c) {
      for (int i = 0; i < mFrames; ++i) {
        mBlock[size_t(i * mChannels + c)] = float(planar[c * mFrames + i]);
      }
    }
  }

  void Take() {
    if (!mStarted) return;
    mThread.Calls();
    mLastCall = 1e-9 * double(Now());
    for (;;) {
      const void* data = nullptr;
      size_t bytes = 0;
      if (pa_stream_peek(mStream, &data, &bytes) < 0 || bytes == 0) return;
      const int frames = int(bytes / sizeof(float)) / mChannels;
      for (int done = 0; data && done < frames; done += mFrames) {
        const float* from = static_cast<const float*>(data) + done * mChannels;
        const int count = std::min(mFrames, frames - done);
        mSampleBytes == sizeof(float) ? Part<float>(from, count) : Part<double>(from, count);
        mCallback(nullptr, mPlanar.data(), count);
        mDone += SecondsOf(count * mChannels);
      }
      pa_stream_drop(mStream);
    }
  }

  template <typename Sample>
  void Part(const float* interleaved, int frames) {
    auto* planar = reinterpret_cast<Sample*>(mPlanar.data());
    for (int c = 0; c < mChannels; ++c) {
      for (int i = 0; i < frames; ++i) {
        planar[c * frames + i] = Sample(interleaved[i * mChannels + c]);
      }
    }
  }

  std::vector<std::string> mIds;              // the server's names of devices, by AudioDevice::id
  std::map<std::string, std::string> mNames;  // ours, by those
  std::optional<Connection> mConnection;
  pa_stream* mStream = nullptr;
  DeviceThread mThread;
  bool mStarted = false;  // changes under the lock
  std::atomic<bool> mIsPipeWire{false};
  UiLoop::Handle mLooks = 0;
  int mBuffers = kBuffers;
  std::atomic<int> mGaps{0};
  std::atomic<int64_t> mLastGap{0};  // ns

  // Fixed while the stream is open; the buffers belong to its thread.
  bool mIsOutput = false;
  int mChannels = 0, mFrames = 0, mRate = 0;
  size_t mSampleBytes = sizeof(float);
  Callback mCallback;
  std::vector<unsigned char> mPlanar;  // as the callback has it
  std::vector<float> mBlock;           // as the server has it
  size_t mBlockUsed = 0;               // samples already written

  // In seconds; the stream's thread.
  double mDone = 0;                  // how much of the stream has been written or read
  double mBeginning = 0;             // when its first frame was heard or recorded; 0: not known
  double mLastCall = 0, mTaken = 0;  // when the server last called, and how much it took then
};

}  // namespace

std::unique_ptr<AudioBackend> MakePulseBackend() { return std::make_unique<PulseBackend>(); }

}  // namespace iplug
