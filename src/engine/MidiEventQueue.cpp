/*
 * Keeps messages sorted by offset in one vector, where taken ones stay at the front until Compact
 * erases them. Taking a message only moves `front`, so searches start there and not at the
 * beginning. EndBlock closes a block and moves what still waits into the next one: offset 600
 * becomes 88 after 512 frames.
 */
#include "engine/MidiEventQueue.h"

#include <algorithm>
#include <new>

namespace zarvine {

using iplug::IMidiMsg;

namespace {

constexpr size_t kStep = 512;  // messages

// 513 becomes 1024, while 512 stays as it is.
size_t RoundUp(size_t count) { return (count + kStep - 1) / kStep * kStep; }

}  // namespace

void MidiEventQueue::Prepare(int blockSize) {
  Compact();
  const size_t waiting = messages.size();
  const size_t room = RoundUp(std::max(waiting, size_t(std::max(blockSize, 1))));
  messages.resize(std::max(room, messages.capacity()));  // touches the memory before audio starts
  messages.resize(waiting);
}

void MidiEventQueue::Add(const IMidiMsg& message) {
  // The room of taken messages is won back before more memory is asked for.
  if (messages.size() == messages.capacity()) Compact();
  try {
    if (messages.size() == messages.capacity()) messages.reserve(messages.capacity() + kStep);
  } catch (const std::bad_alloc&) {
    return;
  }
  const auto later =
      std::upper_bound(messages.begin() + ptrdiff_t(front), messages.end(), message,
                       [](const IMidiMsg& a, const IMidiMsg& b) { return a.offset < b.offset; });
  messages.insert(later, message);
}

bool MidiEventQueue::HasNoteOn() const {
  return std::any_of(messages.begin() + ptrdiff_t(front), messages.end(),
                     [](const IMidiMsg& message) { return message.IsNoteOn(); });
}

void MidiEventQueue::Compact() {
  messages.erase(messages.begin(), messages.begin() + ptrdiff_t(front));
  front = 0;
}

void MidiEventQueue::Clear() {
  messages.clear();
  front = 0;
}

void MidiEventQueue::EndBlock(int frames) {
  Compact();
  for (IMidiMsg& message : messages) message.offset -= frames;
}

}  // namespace zarvine
