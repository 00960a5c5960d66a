#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace iplug {

struct MidiInput {
  int id;  // another one each time it is plugged in
  std::string name;
};

// MIDI inputs of the system. UI thread, except the callbacks.
class MidiBackend {
 public:
  virtual ~MidiBackend() = default;  // closes everything

  virtual std::vector<MidiInput> Inputs() = 0;
  virtual bool HasNews() = 0;  // some came or went since the last call
  // Called with one whole message on the driver's thread, one thread for each open input.
  using Callback = std::function<void(const uint8_t* bytes, size_t count)>;
  virtual bool Open(const MidiInput& input, Callback callback) = 0;
  virtual void Close(int id) = 0;  // its callback doesn't run any more
};

// The backend of the real devices; `client` is how other programs see this one.
std::unique_ptr<MidiBackend> MakeRtMidiBackend(const std::string& client);

}  // namespace iplug
