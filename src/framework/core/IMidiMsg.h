#pragma once

#include <cstdint>

namespace iplug {

// One channel message of MIDI, 8 bytes. `offset` counts frames from the start of the block.
struct IMidiMsg {
  int32_t offset = 0;
  uint8_t status = 0, data1 = 0, data2 = 0;
  bool fromSong = false;  // of a host that plays or exports, not by somebody's hand

  static constexpr uint8_t kNoteOff = 0x80, kNoteOn = 0x90, kPolyPressure = 0xA0,
                           kController = 0xB0, kProgram = 0xC0, kChannelPressure = 0xD0,
                           kPitchBend = 0xE0;

  uint8_t Kind() const { return status & 0xF0; }
  int Channel() const { return status & 0x0F; }
  bool IsNoteOn() const { return Kind() == kNoteOn && data2 > 0; }
  bool IsNoteOff() const { return Kind() == kNoteOff || (Kind() == kNoteOn && data2 == 0); }

  static IMidiMsg Make(uint8_t kind, int channel, int data1, int data2, int offset = 0) {
    return {offset, uint8_t(kind | (channel & 0x0F)), uint8_t(data1 & 0x7F), uint8_t(data2 & 0x7F)};
  }
};
static_assert(sizeof(IMidiMsg) == 8);

}  // namespace iplug
