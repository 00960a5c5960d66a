#include "support/MidiFile.h"

#include <stdexcept>

namespace {

class Bytes {
 public:
  explicit Bytes(std::string_view bytes) : mLeft(bytes) {}

  std::string_view Text(size_t length) {
    if (length > mLeft.size()) throw std::runtime_error("the MIDI file ends too early");
    const std::string_view text = mLeft.substr(0, length);
    mLeft.remove_prefix(length);
    return text;
  }
  uint32_t Number(size_t length) {
    uint32_t number = 0;
    for (char byte : Text(length)) number = number << 8 | uint8_t(byte);
    return number;
  }
  // Seven bits a byte; the highest bit says that more follow.
  uint32_t LongNumber() {
    uint32_t number = 0, byte;
    do {
      byte = Number(1);
      number = number << 7 | (byte & 127);
    } while (byte & 128);
    return number;
  }
  bool IsEmpty() const { return mLeft.empty(); }

 private:
  std::string_view mLeft;
};

}  // namespace

MidiFile ReadMidiFile(std::string_view bytes) {
  Bytes file(bytes);
  if (file.Text(4) != "MThd" || file.Number(4) != 6 || file.Number(2) != 0 || file.Number(2) != 1) {
    throw std::runtime_error("not a MIDI file of format 0");
  }
  const double ticksPerBeat = file.Number(2);
  if (file.Text(4) != "MTrk") throw std::runtime_error("a MIDI file without a track");
  Bytes track(file.Text(file.Number(4)));

  MidiFile result;
  double seconds = 0, secondsPerBeat = 0.5;
  while (!track.IsEmpty()) {
    seconds += track.LongNumber() / ticksPerBeat * secondsPerBeat;
    const uint8_t status = uint8_t(track.Number(1));
    if (status == 0xFF) {
      constexpr uint32_t kTempo = 0x51;
      const uint32_t type = track.Number(1);
      Bytes content(track.Text(track.LongNumber()));
      if (type == kTempo) secondsPerBeat = content.Number(3) * 1e-6;
    } else if ((status & 0xE0) == 0x80) {  // a note starts or ends
      const uint8_t key = uint8_t(track.Number(1)), velocity = uint8_t(track.Number(1));
      result.events.push_back({seconds, {status, key, velocity}});
    } else {
      throw std::runtime_error("an event that this reader doesn't know");
    }
  }
  return result;
}
