#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <map>
#include <optional>
#include <set>

#include "framework/os/Files.h"
#include "framework/os/Text.h"
#include "songedit/midifile/MidiFile.h"

namespace zarvine {

namespace {

constexpr int kDefaultDivision = 480;                                     // ticks per beat
constexpr float kShortestNote = 1 / 16.0f, kShortestOpenNote = 1 / 4.0f;  // beats
constexpr double kLongestUpbeat = 4;                                      // beats; 4/4 is a metre
constexpr uintmax_t kLargestFile = 64 << 20;  // bytes; no song comes near
constexpr size_t kHeaderStart = 8;            // of a chunk's data

uint32_t BigEndian(const uint8_t* data, int size) {
  uint32_t value = 0;
  for (int i = 0; i < size; ++i) value = value << 8 | data[i];
  return value;
}

// Old files have the bytes of DOS or Windows, and don't say which. The umlauts of DOS are quotes in
// Windows, or nothing, and stand where those can't.
bool IsFromDos(std::string_view name) {
  const auto isLetter = [&](size_t i) {
    return i < name.size() && (std::isalpha(uint8_t(name[i])) || uint8_t(name[i]) >= 0xC0);
  };
  for (size_t i = 0; i < name.size(); ++i) {
    const bool follows = isLetter(i - 1), leads = isLetter(i + 1);
    switch (uint8_t(name[i])) {
      case 0x81:  // ü
        return true;
      case 0x84:  // ä
      case 0x94:  // ö
        if (follows && leads) return true;
        break;
      case 0x99:  // Ö
      case 0x9A:  // Ü
        if (!follows && leads) return true;
        break;
    }
  }
  return false;
}

std::string TrimmedName(const uint8_t* data, size_t size) {
  std::string name(reinterpret_cast<const char*>(data), size);
  std::erase(name, '\0');
  name = IsFromDos(name) ? iplug::DecodeDosBytes(name) : iplug::DecodeBytes(name);
  return std::string(iplug::Trimmed(name));
}

struct ChannelNote {
  int channel;
  SeqNote note;
};

struct Signature {
  int numerator, denominator;
  double Beats() const { return 4.0 * numerator / denominator; }  // of a bar
  bool operator==(const Signature&) const = default;
};

// What a file tells for all of its tracks, by tick. Many songs slow down at their end or begin with
// empty bars: what holds where the first note begins is theirs.
struct Conductor {
  double Tempo() const { return std::prev(tempos.upper_bound(firstNote))->second; }

  // Notation programs give the short bar of an upbeat a signature of its own: what follows counts.
  Signature Metre(int division) const {
    const auto next = signatures.upper_bound(firstNote), first = std::prev(next);
    if (next == signatures.end()) return first->second;
    const double bar = first->second.Beats(), nextBar = next->second.Beats();
    const bool isOneBar = std::abs(next->first - first->first - bar * division) < 1;
    const bool isShort = bar < kLongestUpbeat && bar < nextBar;
    const auto third = std::next(next);  // some songs change to and fro with each bar
    const bool comesBack = third != signatures.end() && third->second == first->second &&
                           third->first - next->first <= nextBar * division;
    return isOneBar && isShort && !comesBack ? next->second : first->second;
  }

  std::map<uint32_t, double> tempos = {{0, 120}};
  std::map<uint32_t, Signature> signatures = {{0, {4, 4}}};
  uint32_t firstNote = UINT32_MAX;
};

// The events of one track chunk. Whatever is damaged ends it; what was read by then counts.
class TrackReader {
 public:
  TrackReader(const uint8_t* data, size_t size, MidiFileData& file, Conductor& conductor)
      : mAt(data), mEnd(data + size), mFile(file), mConductor(conductor) {
    while (mAt < mEnd && ReadEvent()) continue;
    for (const auto& [key, open] : mOpen) Finish(key, open, kShortestOpenNote);
  }

  std::string name;
  std::vector<ChannelNote> notes;

 private:
  struct Open {
    uint32_t tick;
    int velocity;
  };

  size_t Left() const { return size_t(mEnd - mAt); }

  uint32_t ReadVarLen() {
    uint32_t value = 0;
    for (int i = 0; i < 4 && mAt < mEnd; ++i) {
      const uint8_t byte = *mAt++;
      value = value << 7 | (byte & 0x7F);
      if (!(byte & 0x80)) break;
    }
    return value;
  }

  bool Skip(size_t size) {
    if (size > Left()) return false;
    mAt += size;
    return true;
  }

  bool ReadEvent() {
    const uint32_t delta = ReadVarLen();
    mTick = delta > UINT32_MAX - mTick ? UINT32_MAX : mTick + delta;
    if (mAt >= mEnd) return false;
    uint8_t status = mRunningStatus;
    if (*mAt & 0x80) status = *mAt++;
    if (status >= 0x80 && status < 0xF0) mRunningStatus = status;
    switch (status & 0xF0) {
      case 0x80:
      case 0x90:
        return ReadNote(status);
      case 0xA0:
      case 0xB0:
      case 0xE0:
        return Skip(2);
      case 0xC0:
      case 0xD0:
        return Skip(1);
      default:
        if (status == 0xF0 || status == 0xF7) return Skip(ReadVarLen());
        return status == 0xFF && ReadMeta();
    }
  }

  bool ReadNote(uint8_t status) {
    if (Left() < 2) return false;
    const int key = (status & 0x0F) * 128 + (mAt[0] & 0x7F), velocity = mAt[1] & 0x7F;
    mAt += 2;
    if (const auto open = mOpen.find(key); open != mOpen.end()) {
      Finish(key, open->second, kShortestNote);
      mOpen.erase(open);
    }
    if (status >= 0x90 && velocity > 0) {
      mOpen[key] = {mTick, velocity};
      mConductor.firstNote = std::min(mConductor.firstNote, mTick);
    }
    return true;
  }

  bool ReadMeta() {
    if (mAt >= mEnd) return false;
    const uint8_t type = *mAt++;
    const uint32_t size = ReadVarLen();
    if (size > Left()) return false;
    const uint8_t* data = mAt;
    mAt += size;
    if (type == 0x03 && name.empty()) name = TrimmedName(data, size);
    const bool isTempo = type == 0x51 && size == 3 && BigEndian(data, 3) > 0;
    if (isTempo) mConductor.tempos[mTick] = 60e6 / BigEndian(data, 3);
    if (type == 0x58 && size >= 2) {
      mConductor.signatures[mTick] = {data[0], int(1u << (data[1] & 31))};
    }
    return type != 0x2F;  // the end of the track
  }

  void Finish(int key, const Open& open, float shortest) {
    const float start = float(open.tick) / float(mFile.division);
    const float end = float(mTick) / float(mFile.division);
    SeqNote note;
    note.start = start;
    note.length = std::max(end - start, shortest);
    note.pitch = key % 128;
    note.velocity = open.velocity;
    notes.push_back({key / 128, note});
  }

  const uint8_t *mAt, *const mEnd;
  MidiFileData& mFile;
  Conductor& mConductor;
  uint32_t mTick = 0;
  uint8_t mRunningStatus = 0;
  std::map<int, Open> mOpen;  // by channel and key
};

void AddTrack(MidiFileData& file, const std::string& name, const std::vector<ChannelNote>& notes,
              std::optional<int> onlyChannel = {}) {
  MidiFileTrack track;
  track.index = int(file.tracks.size());
  track.name = name;
  track.channel = notes.front().channel;
  for (const ChannelNote& entry : notes) {
    if (onlyChannel && entry.channel != *onlyChannel) continue;
    if (entry.channel != track.channel) track.channel = -1;
    track.notes.push_back(entry.note);
    track.endBeat = std::max(track.endBeat, entry.note.start + entry.note.length);
  }
  if (onlyChannel) track.channel = *onlyChannel;
  std::stable_sort(track.notes.begin(), track.notes.end(),
                   [](const SeqNote& a, const SeqNote& b) { return a.start < b.start; });
  track.firstBeat = track.notes.front().start;
  file.tracks.push_back(std::move(track));
}

}  // namespace

bool ParseMidiFile(const uint8_t* data, size_t size, MidiFileData& out) {
  if (!data || size < 14 || std::memcmp(data, "MThd", 4) != 0) return false;
  const size_t headerLength = BigEndian(data + 4, 4);
  if (headerLength < 6 || headerLength > size - kHeaderStart) return false;
  out = {};
  out.format = int(BigEndian(data + 8, 2));
  out.trackCount = int(BigEndian(data + 10, 2));
  const uint32_t division = BigEndian(data + 12, 2);
  const bool countsFrames = division & 0x8000;  // of film, not of beats
  out.division = countsFrames || division == 0 ? kDefaultDivision : int(division);

  Conductor conductor;
  std::vector<TrackReader> chunks;  // with notes
  for (size_t at = kHeaderStart + headerLength; size - at >= kHeaderStart;) {
    const size_t length = std::min<size_t>(BigEndian(data + at + 4, 4), size - at - kHeaderStart);
    if (std::memcmp(data + at, "MTrk", 4) == 0) {
      TrackReader reader(data + at + kHeaderStart, length, out, conductor);
      if (!reader.notes.empty()) chunks.push_back(std::move(reader));
    }
    at += kHeaderStart + length;
  }
  const Signature metre = conductor.Metre(out.division);
  out.tempo = conductor.Tempo();
  out.numerator = metre.numerator;
  out.denominator = metre.denominator;

  std::set<int> channels;
  if (chunks.size() == 1) {
    for (const ChannelNote& note : chunks[0].notes) channels.insert(note.channel);
  }
  for (size_t c = 0; c < chunks.size(); ++c) {
    const TrackReader& chunk = chunks[c];
    const std::string name = chunk.name.empty() ? "Track " + std::to_string(c + 1) : chunk.name;
    if (channels.size() <= 1) AddTrack(out, name, chunk.notes);
    for (const int channel : channels) {
      if (channels.size() <= 1) break;
      AddTrack(out, name + " (Ch " + std::to_string(channel + 1) + ")", chunk.notes, channel);
    }
  }
  return !out.tracks.empty();
}

bool LoadMidiFile(const std::string& path, MidiFileData& out) {
  std::error_code error;
  const uintmax_t size = std::filesystem::file_size(path, error);
  std::string content;
  if (error || size > kLargestFile || !iplug::ReadWholeFile(path, content)) return false;
  return ParseMidiFile(reinterpret_cast<const uint8_t*>(content.data()), content.size(), out);
}

}  // namespace zarvine
