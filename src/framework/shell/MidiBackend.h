#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace iplug {

// MIDI inputs of the system. UI thread, except the callbacks.
class MidiBackend {
 public:
  virtual ~MidiBackend() = default;  // closes everything

  virtual std::vector<std::string> Inputs() = 0;
  // Called with one whole message on the driver's thread, one thread for each open input.
  using Callback = std::function<void(const uint8_t* bytes, size_t count)>;
  virtual bool Open(const std::string& input, Callback callback) = 0;
  virtual void Close() = 0;  // all of them; no callback runs any more
};

// The backend of the real devices; `client` is how other programs see this one.
std::unique_ptr<MidiBackend> MakeRtMidiBackend(const std::string& client);

}  // namespace iplug
