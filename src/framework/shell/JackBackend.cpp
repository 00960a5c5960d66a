// JACK calls all of its programs in turn, with blocks as long as it likes. Its server may end at
// any time, and its users connect programs as they like.
#include <jack/jack.h>
#include <signal.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <utility>

#include "framework/core/UiLoop.h"
#include "framework/shell/AudioBackend.h"
#include "framework/shell/DeviceErrors.h"
#include "framework/shell/StreamCalls.h"

namespace iplug {

namespace {

constexpr const char* kClient = "Zarvine";
constexpr int kLongestBlock = 8192;             // frames; a longer one goes in parts
constexpr int64_t kFollowPeriod = 500'000'000;  // ns
constexpr int kLooksUntilCut = 2;  // a port that goes away is cut off first, and is gone soon after
constexpr auto kPatience = std::chrono::milliseconds(1000);  // buffers of 8192 frames take 350

std::vector<std::string> Names(const char** ports) {
  std::vector<std::string> names;
  for (const char** port = ports; port && *port; ++port) names.push_back(*port);
  if (ports) jack_free(ports);
  return names;
}

std::string DeviceOf(const std::string& port) { return port.substr(0, port.find(':')); }

bool Contains(const std::vector<std::string>& names, const std::string& name) {
  return std::find(names.begin(), names.end(), name) != names.end();
}

// The library opens and closes one client at a time, and waits for ever while its server hangs.
std::atomic<int> gWaiting{0};

// False: not answered yet, and the call goes on by itself.
bool AskServer(std::function<void()> call, std::chrono::milliseconds patience = kPatience) {
  ++gWaiting;
  return CallOrLeave(patience, [call = std::move(call)]() mutable {
    call();
    call = nullptr;
    --gWaiting;
  });
}

// One client of the server with its ports. The library's threads only render and leave notes.
class Client {
 public:
  void Open() {
    signal(SIGPIPE, SIG_IGN);  // the library writes to a server that may have ended
    jack_set_error_function([](const char*) {});
    jack_set_info_function([](const char*) {});
    jack = jack_client_open(kClient, JackNoStartServer, nullptr);
    if (!jack) return;
    rate = int(jack_get_sample_rate(jack));
    jack_on_shutdown(
        jack, [](void* self) { static_cast<Client*>(self)->mHasEnded = true; }, this);
    jack_set_sample_rate_callback(jack, OnRate, this);
    jack_set_port_registration_callback(jack, OnPort, this);
    jack_set_process_callback(jack, OnBlock, this);
  }
  Client() = default;
  ~Client() {
    if (jack) jack_client_close(jack);
  }
  Client(const Client&) = delete;
  Client& operator=(const Client&) = delete;

  jack_client_t* jack = nullptr;
  int rate = 0;  // the server's
  std::vector<jack_port_t*> outputs, inputs;
  StreamCalls calls;
  DeviceThread thread;

  bool HasLostServer() const { return mHasEnded; }
  bool IsThere() const { return jack && !mHasEnded && !mHasNewRate; }

  bool AddPorts(int outputCount, int inputCount) {
    const auto add = [this](std::vector<jack_port_t*>& ports, int count, const char* name,
                            unsigned long flags) {
      for (int i = 1; i <= count; ++i) {
        ports.push_back(jack_port_register(jack, (name + std::to_string(i)).c_str(),
                                           JACK_DEFAULT_AUDIO_TYPE, flags, 0));
      }
      return std::find(ports.begin(), ports.end(), nullptr) == ports.end();
    };
    mOut.resize(size_t(outputCount) * kLongestBlock);
    mIn.resize(size_t(inputCount) * kLongestBlock);
    return add(outputs, outputCount, "output_", JackPortIsOutput) &&
           add(inputs, inputCount, "input_", JackPortIsInput);
  }

  std::vector<std::string> TakeNewPorts() {
    std::lock_guard lock(mMutex);
    return std::exchange(mNewPorts, {});
  }

 private:
  static int OnRate(jack_nframes_t rate, void* self) {
    auto& client = *static_cast<Client*>(self);
    if (int(rate) != client.rate) client.mHasNewRate = true;  // what we play has the old one
    return 0;
  }

  static void OnPort(jack_port_id_t id, int isNew, void* self) {
    auto& client = *static_cast<Client*>(self);
    const jack_port_t* port = isNew ? jack_port_by_id(client.jack, id) : nullptr;
    if (!port) return;
    std::lock_guard lock(client.mMutex);
    client.mNewPorts.push_back(jack_port_name(port));
  }

  // ---- The audio thread ----

  static int OnBlock(jack_nframes_t frames, void* self) {
    auto& client = *static_cast<Client*>(self);
    if (!std::exchange(client.mIsKnown, true)) client.thread.WantsPriority();
    client.thread.Calls();
    for (int start = 0; start < int(frames); start += kLongestBlock) {
      client.Render(int(frames), start, std::min(int(frames) - start, kLongestBlock));
    }
    return 0;
  }

  void Render(int blockFrames, int start, int frames) {
    const auto samplesOf = [=](jack_port_t* port) {
      return static_cast<float*>(jack_port_get_buffer(port, jack_nframes_t(blockFrames))) + start;
    };
    double* in = mIn.data();
    for (jack_port_t* port : inputs) in = std::copy_n(samplesOf(port), frames, in);
    std::fill(mOut.begin(), mOut.end(), 0.0);  // also when the calls have ended
    calls.Run(mOut.data(), inputs.empty() ? nullptr : mIn.data(), frames);
    const double* out = mOut.data();
    for (jack_port_t* port : outputs) {
      std::copy_n(out, frames, samplesOf(port));
      out += frames;
    }
  }

  std::atomic<bool> mHasEnded{false}, mHasNewRate{false};
  bool mIsKnown = false;          // the audio thread; it has its priority, but a limit may come
  std::vector<double> mOut, mIn;  // channels one after the other

  std::mutex mMutex;
  std::vector<std::string> mNewPorts;  // that came since somebody looked
};

// PipeWire's library would free memory twice in closing a client whose server has ended, or ends
// before it answers, and that ends the program. Such a client is kept.
void CloseOrKeep(std::shared_ptr<Client> client) {
  if (!JackIsPipeWire()) return;  // and its last owner closes it
  const auto answers = [] {
    Client other;
    other.Open();
    return other.IsThere();
  };
  if (!client->HasLostServer() && answers() && !client->HasLostServer()) return;
  static std::mutex mutex;
  static auto& kept = *new std::vector<std::shared_ptr<Client>>;
  std::lock_guard lock(mutex);
  kept.push_back(std::move(client));
}

// Whom the ports of one direction are connected to: at first the device, then whomever the user
// likes. It outlives the server.
class Partners {
 public:
  void Begin(const std::vector<std::string>& devicePorts, size_t count) {
    const std::string device = devicePorts.empty() ? "" : DeviceOf(devicePorts[0]);
    const bool isKnown = mDevice == device && mPorts.size() == count && HasAny();
    mDevice = device;
    if (isKnown) return;
    mPorts.assign(count, {});
    for (size_t i = 0; i < std::min(count, devicePorts.size()); ++i) {
      mPorts[i].push_back({devicePorts[i]});
    }
  }

  // Connects whoever is new, and learns what the user has changed.
  void Follow(jack_client_t* jack, const std::vector<jack_port_t*>& ours,
              const std::vector<std::string>& newPorts) {
    for (size_t i = 0; i < ours.size(); ++i) {
      std::vector<std::string> connected = Names(jack_port_get_all_connections(jack, ours[i]));
      for (const Partner& partner : mPorts[i]) {
        if (Contains(newPorts, partner.name) && !Contains(connected, partner.name) &&
            Connect(jack, ours[i], partner.name)) {
          connected.push_back(partner.name);
        }
      }
      std::erase_if(mPorts[i], [&](Partner& partner) {
        const bool isApart =
            jack_port_by_name(jack, partner.name.c_str()) && !Contains(connected, partner.name);
        partner.looksApart = isApart ? partner.looksApart + 1 : 0;
        return partner.looksApart >= kLooksUntilCut;
      });
      for (const std::string& name : connected) {
        const auto isIt = [&](const Partner& partner) { return partner.name == name; };
        if (std::none_of(mPorts[i].begin(), mPorts[i].end(), isIt)) mPorts[i].push_back({name});
      }
    }
  }

  bool HasAny() const { return !First().empty(); }
  std::string First() const {
    for (const auto& partners : mPorts) {
      if (!partners.empty()) return partners[0].name;
    }
    return "";
  }
  std::vector<std::string> All() const {
    std::vector<std::string> names;
    for (const auto& partners : mPorts) {
      for (const Partner& partner : partners) names.push_back(partner.name);
    }
    return names;
  }

 private:
  struct Partner {
    std::string name;
    int looksApart = 0;  // how often it was there without being connected
  };
  static bool Connect(jack_client_t* jack, jack_port_t* ours, const std::string& theirs) {
    const char* name = jack_port_name(ours);
    const bool isOutput = jack_port_flags(ours) & JackPortIsOutput;
    return jack_connect(jack, isOutput ? name : theirs.c_str(), isOutput ? theirs.c_str() : name) ==
           0;
  }

  std::string mDevice;
  std::vector<std::vector<Partner>> mPorts;  // for each of ours
};

class JackBackend : public AudioBackend {
 public:
  ~JackBackend() override { Close(); }

  std::vector<AudioDevice> Devices() override {
    std::vector<AudioDevice> devices;
    // A client that came while the server started or ended never hears of the ports, or of the end.
    if (!IsOpen()) LeaveClient();
    if (!HasClient()) return devices;
    const int frames = int(jack_get_buffer_size(mClient->jack));
    const auto add = [&](unsigned long flag, int AudioDevice::*channels,
                         bool AudioDevice::*isDefault) {
      bool isFirst = true;
      for (const std::string& port : DevicePorts(flag)) {
        const std::string name = DeviceOf(port);
        auto device = std::find_if(devices.begin(), devices.end(),
                                   [&](const AudioDevice& known) { return known.name == name; });
        if (device == devices.end()) {
          AudioDevice found{.id = IdOf(name), .name = name, .rates = {mClient->rate}};
          found.preferredRate = found.currentRate = mClient->rate;
          found.bufferFrames = frames;
          device = devices.insert(device, found);
        }
        ++((*device).*channels);
        if (std::exchange(isFirst, false)) (*device).*isDefault = true;
      }
    };
    add(JackPortIsInput, &AudioDevice::outputs, &AudioDevice::isDefaultOutput);
    add(JackPortIsOutput, &AudioDevice::inputs, &AudioDevice::isDefaultInput);
    return devices;
  }

  bool JoinsDevices() const override { return true; }

  bool Open(const Side* output, const Side* input, SampleFormat format, int rate, int& frames,
            Callback callback) override {
    if (IsOpen()) Close();
    if (format != SampleFormat::Float64 || !HasClient() || rate != mClient->rate) return false;
    mClient->calls.callback = std::move(callback);
    if (!mClient->AddPorts(output ? output->channels : 0, input ? input->channels : 0)) {
      PrintDeviceError("JACK has no room for our ports");
      Close();
      return false;
    }
    frames = int(jack_get_buffer_size(mClient->jack));
    mOutputs.Begin(PortsOf(output, JackPortIsInput), mClient->outputs.size());
    mInputs.Begin(PortsOf(input, JackPortIsOutput), mClient->inputs.size());
    return mIsOpen = true;
  }

  bool Start() override {
    mClient->thread.BeginToWait();
    if (!IsOpen() || !mClient->IsThere() || jack_activate(mClient->jack) != 0) return false;
    mClient->TakeNewPorts();
    FollowPorts(mOutputs.All(), mInputs.All());
    mFollower = UiLoop::Get().AddTimer(kFollowPeriod, [this] {
      if (!mClient->IsThere()) return;
      mClient->thread.GivePriority();
      const std::vector<std::string> newPorts = mClient->TakeNewPorts();
      FollowPorts(newPorts, newPorts);
    });
    return true;
  }

  void Close() override {
    const bool hangs = mFollower && !mClient->thread.IsAlive();
    if (mFollower) UiLoop::Get().Remove(mFollower);
    mFollower = 0;
    mIsOpen = mHasNobody = false;
    LeaveClient(hangs);
  }

  bool IsOpen() const override { return mIsOpen; }
  bool IsRunning() const override {
    return mFollower && mClient->IsThere() && mClient->thread.IsAlive() && !mHasNobody;
  }
  double Latency() override {
    const auto framesOf = [](const std::vector<jack_port_t*>& ports, auto side) {
      jack_latency_range_t range{};
      if (!ports.empty()) jack_port_get_latency_range(ports[0], side, &range);
      return double(range.max);
    };
    return (framesOf(mClient->inputs, JackCaptureLatency) +
            framesOf(mClient->outputs, JackPlaybackLatency)) /
           mClient->rate;
  }
  std::string PlayingDevice() override { return DeviceOf(mOutputs.First()); }

 private:
  void LeaveClient(bool hangs = false) {
    if (!mClient) return;
    mClient->calls.End();
    AskServer([client = std::move(mClient)]() mutable { CloseOrKeep(std::move(client)); },
              hangs ? std::chrono::milliseconds(0) : kPatience);
  }

  bool HasClient() {
    if (mClient && !mClient->IsThere()) Close();
    if (mClient) return true;
    if (gWaiting > 0) return false;
    const auto client = std::make_shared<Client>();
    if (AskServer([client] { client->Open(); }) && client->IsThere()) mClient = client;
    return mClient != nullptr;
  }

  std::vector<std::string> DevicePorts(unsigned long flag) const {
    const auto find = [&](const char* pattern, unsigned long flags) {
      return Names(jack_get_ports(mClient->jack, pattern, JACK_DEFAULT_AUDIO_TYPE, flags));
    };
    const std::vector<std::string> physical = find(nullptr, JackPortIsPhysical | flag);
    if (!physical.empty()) return physical;
    // PipeWire's virtual devices only have the names of real ones.
    return find(flag == JackPortIsInput ? ":playback_" : ":capture_", flag);
  }
  std::vector<std::string> PortsOf(const Side* side, unsigned long flag) const {
    if (!side) return {};
    std::vector<std::string> ports = DevicePorts(flag);
    std::erase_if(ports, [&](const std::string& port) {
      return DeviceOf(port) != mDevices[size_t(side->device)];
    });
    return ports;
  }
  int IdOf(const std::string& device) {
    if (!Contains(mDevices, device)) mDevices.push_back(device);
    return int(std::find(mDevices.begin(), mDevices.end(), device) - mDevices.begin());
  }

  void FollowPorts(const std::vector<std::string>& newForOutputs,
                   const std::vector<std::string>& newForInputs) {
    mOutputs.Follow(mClient->jack, mClient->outputs, newForOutputs);
    mInputs.Follow(mClient->jack, mClient->inputs, newForInputs);
    const std::vector<std::string> partners = mOutputs.All();
    mHasNobody = !partners.empty() &&
                 std::none_of(partners.begin(), partners.end(), [this](const std::string& name) {
                   return jack_port_by_name(mClient->jack, name.c_str());
                 });
  }

  std::vector<std::string> mDevices;  // by AudioDevice::id
  std::shared_ptr<Client> mClient;    // also before the stream opens: it knows the devices
  Partners mOutputs, mInputs;
  bool mIsOpen = false;
  bool mHasNobody = false;  // the device has gone
  UiLoop::Handle mFollower = 0;
};

}  // namespace

std::unique_ptr<AudioBackend> MakeJackBackend() { return std::make_unique<JackBackend>(); }

}  // namespace iplug
