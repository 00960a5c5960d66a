#include <RtMidi.h>
#include <unistd.h>

#include <algorithm>

#include "framework/shell/DeviceErrors.h"
#include "framework/shell/MidiBackend.h"

namespace iplug {

namespace {

constexpr const char* kSequencer = "/dev/snd/seq";  // without it RtMidi has only complaints

// "Keys:Keys MIDI 1 24:0" without the numbers behind it, which change from one plugging in to the
// next.
std::string StableName(const std::string& port) {
  const size_t blank = std::min(port.rfind(' '), port.size());
  const std::string last = port.substr(blank);
  const bool isNumber = last.find(':') != std::string::npos &&
                        last.find_first_not_of(" 0123456789:") == std::string::npos;
  return isNumber ? port.substr(0, blank) : port;
}

class RtMidiBackend : public MidiBackend {
 public:
  explicit RtMidiBackend(const std::string& client) : mClient(client) {}
  ~RtMidiBackend() override { Close(); }

  std::vector<std::string> Inputs() override {
    std::vector<std::string> names;
    Try([&] {
      const auto midi = MakeInput();
      for (unsigned port = 0; midi && port < midi->getPortCount(); ++port) {
        names.push_back(StableName(midi->getPortName(port)));
      }
    });
    return names;
  }

  bool Open(const std::string& input, Callback callback) override {
    return Try([&] {
      const std::vector<std::string> names = Inputs();
      for (unsigned port = 0; port < names.size(); ++port) {
        // Two keyboards of one make have one name: the second call takes the second one.
        if (names[port] != input || IsOpen(port)) continue;
        auto open = std::make_unique<OpenInput>(OpenInput{port, std::move(callback), MakeInput()});
        open->midi->setCallback(OnMessage, open.get());
        open->midi->openPort(port, input);
        mOpen.push_back(std::move(open));
        return;
      }
      throw RtMidiError("no MIDI input " + input);
    });
  }
  void Close() override { mOpen.clear(); }

 private:
  struct OpenInput {
    unsigned port;
    Callback callback;
    std::unique_ptr<RtMidiIn> midi;  // goes first: its end stops the driver's thread
  };

  template <typename Action>
  static bool Try(Action action) {
    try {
      action();
      return true;
    } catch (const std::exception& error) {
      PrintDeviceError(error.what());
      return false;
    }
  }

  std::unique_ptr<RtMidiIn> MakeInput() const {
    if (access(kSequencer, F_OK) != 0) return nullptr;
    return std::make_unique<RtMidiIn>(RtMidi::LINUX_ALSA, mClient);
  }

  bool IsOpen(unsigned port) const {
    return std::any_of(mOpen.begin(), mOpen.end(), [&](const auto& o) { return o->port == port; });
  }

  static void OnMessage(double, std::vector<unsigned char>* message, void* input) {
    static_cast<OpenInput*>(input)->callback(message->data(), message->size());
  }

  const std::string mClient;
  std::vector<std::unique_ptr<OpenInput>> mOpen;
};

}  // namespace

std::unique_ptr<MidiBackend> MakeRtMidiBackend(const std::string& client) {
  return std::make_unique<RtMidiBackend>(client);
}

}  // namespace iplug
