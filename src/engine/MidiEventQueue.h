#pragma once

#include <cstddef>
#include <vector>

#include "framework/core/IMidiMsg.h"

namespace zarvine {

// MIDI messages waiting for their frame, in the order of their offsets; messages of one offset keep
// the order in which they came. Offsets count from the start of the next block. Every caller holds
// the engine lock.
class MidiEventQueue {
 public:
  MidiEventQueue() { Prepare(1); }

  // Room for a message on every frame of a block. Waiting messages stay.
  void Prepare(int blockSize);

  // Grows when full; a message that finds no memory is lost.
  void Add(const iplug::IMidiMsg& message);

  bool IsEmpty() const { return front == messages.size(); }
  const iplug::IMidiMsg& Front() const { return messages[front]; }
  bool HasNoteOn() const;
  bool IsDue(int frame) const { return !IsEmpty() && Front().offset <= frame; }
  void RemoveFront() { ++front; }
  int LastOffset() const { return IsEmpty() ? 0 : messages.back().offset; }
  // Drops what was taken; the rest is due `frames` earlier from now on.
  void EndBlock(int frames);
  void Clear();

 private:
  void Compact();

  std::vector<iplug::IMidiMsg> messages;
  size_t front = 0;  // first one not taken yet
};

}  // namespace zarvine
