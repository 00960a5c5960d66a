#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "dsp/Slots.h"

namespace zarvine {

// On a legato oscillator several played keys can hold one note: which do, so that the note starts
// with the first and ends with the last of them.
class MappedNotes {
 public:
  static constexpr int kSources = 17;  // the MIDI channels, and the plug-in's own keys

  // True when this is the note's first holder.
  bool Acquire(int source, int key, int note, int channel);
  // The note that loses its last holder, or -1.
  int Release(int source, int key);
  void Clear() { *this = MappedNotes(); }

  int NoteOf(int source, int key) const;                            // -1: none
  int ChannelOf(int note) const { return mChannel[size_t(note)]; }  // of its first holder

 private:
  std::array<std::array<uint8_t, kKeys>, kSources> mNote{};  // + 1; 0 is free
  std::array<int, kKeys> mHolders{};
  std::array<uint8_t, kKeys> mChannel{};
};

}  // namespace zarvine
