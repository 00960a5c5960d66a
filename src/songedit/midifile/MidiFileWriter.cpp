/*
 * Builds a Standard MIDI File in memory: a conductor track with the time signature and tempo, then
 * a track for each entry that has notes. The track chunks are put together before the header,
 * since the header comes first in the file but states how many of them follow. Inside a track each
 * event carries its distance in ticks from the one before, so notes are split into starts and ends
 * and sorted before anything is written.
 */
#include <algorithm>
#include <cmath>

#include "songedit/midifile/MidiFile.h"

namespace zarvine {

namespace {

using Bytes = std::vector<uint8_t>;

constexpr int kTicksPerBeat = 480;
constexpr double kMicrosPerMinute = 60e6;

void PutBigEndian(Bytes& bytes, uint32_t value, int size) {
  for (int shift = 8 * (size - 1); shift >= 0; shift -= 8) bytes.push_back(uint8_t(value >> shift));
}

// Seven bits a byte, highest group first, with the top bit set on all bytes but the last. 480 is 3
// * 128 + 96 and becomes 0x83 0x60; zero still takes one byte. The limit of five groups keeps the
// shift below 32.
void PutVarLen(Bytes& bytes, uint32_t value) {
  int groups = 1;
  while (groups < 5 && value >> (7 * groups)) ++groups;
  for (int g = groups - 1; g >= 0; --g) {
    bytes.push_back(uint8_t((value >> (7 * g) & 0x7F) | (g > 0 ? 0x80 : 0)));
  }
}

void PutMeta(Bytes& bytes, uint8_t type, const Bytes& data) {
  bytes.insert(bytes.end(), {0, 0xFF, type});
  PutVarLen(bytes, uint32_t(data.size()));
  bytes.insert(bytes.end(), data.begin(), data.end());
}

void PutName(Bytes& bytes, const std::string& name) {
  PutMeta(bytes, 0x03, Bytes(name.begin(), name.end()));
}

void PutTrack(Bytes& file, Bytes events) {
  // The end marker goes into this function's own copy, and before the size is taken, as the chunk
  // length must cover it.
  PutMeta(events, 0x2F, {});
  for (const char c : {'M', 'T', 'r', 'k'}) file.push_back(uint8_t(c));
  PutBigEndian(file, uint32_t(events.size()), 4);
  file.insert(file.end(), events.begin(), events.end());
}

Bytes MakeConductor(double tempo, int numerator, int denominator) {
  Bytes events;
  PutName(events, "Conductor");
  uint8_t exponent = 2;  // of the denominator
  // The file holds the denominator as a power of two, so 8 is stored as 3. One that is no power of
  // two up to 32 leaves the 2, a quarter.
  for (int e = 0; e <= 5; ++e) {
    if (denominator == 1 << e) exponent = uint8_t(e);
  }
  constexpr uint8_t kClocksPerClick = 24, kThirtySecondsPerBeat = 8;
  PutMeta(
      events, 0x58,
      {uint8_t(numerator < 1 ? 4 : numerator), exponent, kClocksPerClick, kThirtySecondsPerBeat});
  // Microseconds a beat: 120 gives 500000. The clamp keeps very slow tempos within the three bytes
  // written below.
  const double micros = std::round(kMicrosPerMinute / (tempo > 0 ? tempo : 120));
  Bytes data;
  PutBigEndian(data, uint32_t(std::clamp(micros, 1.0, double(0xFFFFFF))), 3);
  PutMeta(events, 0x51, data);
  return events;
}

Bytes MakeNotes(const std::vector<SeqNote>& notes, int channel) {
  struct Event {
    uint32_t tick;
    bool isOn;  // ends come before starts
    uint8_t pitch, velocity;
  };
  std::vector<Event> list;
  const auto toTick = [](double beat) {
    return uint32_t(std::clamp(std::round(beat * kTicksPerBeat), 0.0, double(0x0FFFFFFF)));
  };
  for (const SeqNote& note : notes) {
    const uint32_t on = toTick(note.start);
    // The end is rounded from the sum, not from the length alone, so notes that touch in beats
    // also touch in ticks. A very short note still lasts one tick.
    const uint32_t off = std::max(toTick(double(note.start) + double(note.length)), on + 1);
    const auto pitch = uint8_t(std::clamp(note.pitch, 0, 127));
    // At least 1, because a note-on with velocity 0 means note-off in MIDI.
    list.push_back({on, true, pitch, uint8_t(std::clamp(note.velocity, 1, 127))});
    list.push_back({off, false, pitch, 0});
  }
  // With ends first, a note that starts where another of the same pitch stops isn't cut off by
  // that end. The rising order also keeps the unsigned difference below from wrapping.
  std::stable_sort(list.begin(), list.end(), [](const Event& a, const Event& b) {
    return a.tick != b.tick ? a.tick < b.tick : a.isOn < b.isOn;
  });
  Bytes events;
  uint32_t now = 0;
  for (const Event& event : list) {
    PutVarLen(events, event.tick - now);
    now = event.tick;
    const int kind = event.isOn ? 0x90 : 0x80;
    events.insert(events.end(), {uint8_t(kind | channel), event.pitch, event.velocity});
  }
  return events;
}

}  // namespace

std::vector<uint8_t> BuildMidiFile(const std::vector<MidiExportTrack>& tracks, double tempo,
                                   int numerator, int denominator) {
  Bytes chunks;
  PutTrack(chunks, MakeConductor(tempo, numerator, denominator));
  uint32_t count = 0;
  for (const MidiExportTrack& track : tracks) {
    if (track.notes.empty()) continue;
    Bytes events;
    PutName(events, track.name.empty() ? "Track " + std::to_string(count + 1) : track.name);
    // Counts only tracks that were written; the seventeenth is back on channel 0.
    const Bytes notes = MakeNotes(track.notes, int(count % 16));
    events.insert(events.end(), notes.begin(), notes.end());
    PutTrack(chunks, events);
    ++count;
  }
  Bytes file = {'M', 'T', 'h', 'd'};
  PutBigEndian(file, 6, 4);
  PutBigEndian(file, 1, 2);  // format
  PutBigEndian(file, count + 1, 2);
  PutBigEndian(file, kTicksPerBeat, 2);
  file.insert(file.end(), chunks.begin(), chunks.end());
  return file;
}

}  // namespace zarvine
