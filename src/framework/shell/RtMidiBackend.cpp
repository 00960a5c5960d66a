#include <RtMidi.h>
#include <alsa/asoundlib.h>
#include <unistd.h>

#include <algorithm>
#include <map>

#include "framework/shell/DeviceErrors.h"
#include "framework/shell/MidiBackend.h"

namespace iplug {

namespace {

constexpr const char* kSequencer = "/dev/snd/seq";  // without it RtMidi has only complaints

// RtMidi calls a port "Keys:Keys MIDI 1 24:0". The address at its end may be another one when it is
// plugged in again, and may be the same.
struct PortName {
  explicit PortName(const std::string& port) {
    const size_t blank = std::min(port.rfind(' '), port.size());
    const std::string last = port.substr(blank);
    const bool isAddress = last.find(':') != std::string::npos &&
                           last.find_first_not_of(" 0123456789:") == std::string::npos;
    name = isAddress ? port.substr(0, blank) : port;
    address = isAddress ? last.substr(1) : "";
  }
  std::string name, address;
};

// Hears from ALSA who comes and goes.
class Announcements {
 public:
  explicit Announcements(const std::string& client) {
    if (snd_seq_open(&mSequencer, "default", SND_SEQ_OPEN_INPUT, SND_SEQ_NONBLOCK) < 0) return;
    snd_seq_set_client_name(mSequencer, client.c_str());
    const int port = snd_seq_create_simple_port(mSequencer, "Announcements",
                                                SND_SEQ_PORT_CAP_WRITE | SND_SEQ_PORT_CAP_NO_EXPORT,
                                                SND_SEQ_PORT_TYPE_APPLICATION);
    snd_seq_connect_from(mSequencer, port, SND_SEQ_CLIENT_SYSTEM, SND_SEQ_PORT_SYSTEM_ANNOUNCE);
  }
  ~Announcements() {
    if (mSequencer) snd_seq_close(mSequencer);
  }
  Announcements(const Announcements&) = delete;
  Announcements& operator=(const Announcements&) = delete;

  // Calls `gone` with the addresses of ports that went away. False: nothing has happened.
  template <typename Gone>
  bool Read(Gone gone) {
    bool isNew = false;
    snd_seq_event_t* event = nullptr;
    for (int result; mSequencer && (result = snd_seq_event_input(mSequencer, &event)) != -EAGAIN;) {
      if (result < 0 && result != -ENOSPC) break;  // that one: some were lost
      isNew = true;
      if (result >= 0 && event->type == SND_SEQ_EVENT_PORT_EXIT) {
        gone(std::to_string(event->data.addr.client) + ":" + std::to_string(event->data.addr.port));
      }
    }
    return isNew;
  }

 private:
  snd_seq_t* mSequencer = nullptr;
};

class RtMidiBackend : public MidiBackend {
 public:
  explicit RtMidiBackend(const std::string& client) : mClient(client) {}

  std::vector<MidiInput> Inputs() override {
    std::vector<MidiInput> inputs;
    Try([&] {
      if (!HasSequencer()) return;
      for (unsigned port = 0; port < mLooks->getPortCount(); ++port) {
        const PortName found(mLooks->getPortName(port));
        int& id = mIds[found.address];
        if (id == 0) id = ++mLastId;
        inputs.push_back({id, found.name});
      }
    });
    return inputs;
  }

  bool HasNews() override {
    return HasSequencer() &&
           mAnnouncements->Read([this](const std::string& address) { mIds.erase(address); });
  }

  bool Open(const MidiInput& input, Callback callback) override {
    return Try([&] {
      auto open = std::make_unique<OpenInput>(std::move(callback), MakeInput());
      open->midi->setCallback(OnMessage, open.get());
      for (unsigned port = 0; port < open->midi->getPortCount(); ++port) {
        const auto known = mIds.find(PortName(open->midi->getPortName(port)).address);
        if (known == mIds.end() || known->second != input.id) continue;
        open->midi->openPort(port, input.name);
        mOpen[input.id] = std::move(open);
        return;
      }
      throw RtMidiError("no MIDI input " + input.name);
    });
  }
  void Close(int id) override { mOpen.erase(id); }

 private:
  struct OpenInput {
    OpenInput(Callback callback, std::unique_ptr<RtMidiIn> midi)
        : callback(std::move(callback)), midi(std::move(midi)) {}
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
    return std::make_unique<RtMidiIn>(RtMidi::LINUX_ALSA, mClient);
  }

  // The first MIDI device may bring it.
  bool HasSequencer() {
    if (mLooks) return true;
    if (access(kSequencer, F_OK) != 0) return false;
    return Try([this] {
      mAnnouncements = std::make_unique<Announcements>(mClient);
      mLooks = MakeInput();
    });
  }

  static void OnMessage(double, std::vector<unsigned char>* message, void* input) {
    static_cast<OpenInput*>(input)->callback(message->data(), message->size());
  }

  const std::string mClient;
  std::unique_ptr<Announcements> mAnnouncements;
  std::unique_ptr<RtMidiIn> mLooks;  // lists the ports, and stays: others see each client come
  std::map<std::string, int> mIds;   // by the ports' addresses
  int mLastId = 0;
  std::map<int, std::unique_ptr<OpenInput>> mOpen;
};

}  // namespace

std::unique_ptr<MidiBackend> MakeRtMidiBackend(const std::string& client) {
  return std::make_unique<RtMidiBackend>(client);
}

}  // namespace iplug
