// The arrangement inside a saved state: "QESM", then packed little-endian values. Texts are their
// length and UTF-8 bytes, lists their length and entries. Every version since the first can be
// read; each `version >=` below says what that one added.
#include <algorithm>
#include <cmath>

#include "plugin/arrangement/ProjectLimits.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

namespace {

using iplug::ByteChunk;
using Limits = ProjectLimits;

constexpr int32_t kArrangementTag = 0x4D534551;  // "QESM"
constexpr int32_t kNewestVersion = 15;

// ---- Writing

template <typename T, typename F>
void WriteList(ByteChunk& chunk, const std::vector<T>& list, F&& write) {
  for (const T& entry : list) write(chunk, entry);
}

void WriteNote(ByteChunk& chunk, const SeqNote& note) {
  chunk.Put(note.start);
  chunk.Put(note.length);
  chunk.Put(note.pitch);
  chunk.Put(note.velocity);
  chunk.Put(note.sourcePitch);
}

void WriteItem(ByteChunk& chunk, const SeqItem& item) {
  chunk.Put(item.start);
  chunk.Put(item.length);
  chunk.Put(item.linkId);
  chunk.Put(item.unlinked);
  chunk.Put(int32_t(item.notes.size()));
  WriteList(chunk, item.notes, WriteNote);
}

void WritePoint(ByteChunk& chunk, const AutomationPoint& point) {
  chunk.Put(point.beat);
  chunk.Put(point.value);
  chunk.Put(point.curve);
  chunk.Put(point.type);
}

void WriteLane(ByteChunk& chunk, const AutomationLane& lane) {
  chunk.Put(lane.target);
  chunk.Put(lane.bypass);
  chunk.PutString(lane.name);
  chunk.Put(int32_t(lane.points.size()));
  WriteList(chunk, lane.points, WritePoint);
}

void WriteTrack(ByteChunk& chunk, const TrackSlot& track) {
  chunk.Put(track.muted);
  chunk.Put(track.soloed);
  chunk.Put(track.lanesShown);
  chunk.Put(track.selectedLane);
  chunk.Put(track.linkGroup);
  chunk.Put(track.manualLinkGroup);
  chunk.Put(uint8_t(track.unlinkMask));
  chunk.Put(int32_t(track.items.size()));
  chunk.Put(int32_t(track.lanes.size()));
  WriteList(chunk, track.items, WriteItem);
  WriteList(chunk, track.lanes, WriteLane);
}

void WriteRegion(ByteChunk& chunk, const SeqRegion& region) {
  chunk.Put(region.start);
  chunk.Put(region.end);
  chunk.PutString(region.name);
}

void WriteClip(ByteChunk& chunk, const SeqItem& clip) {
  chunk.Put(clip.start);
  chunk.Put(clip.length);
  chunk.Put(clip.offset);
  chunk.Put(clip.rate);
  chunk.Put(clip.resample);
  chunk.Put(clip.reverse);
  chunk.PutString(clip.filePath);
}

void WriteAudioTrack(ByteChunk& chunk, const AudioTrackSlot& track) {
  chunk.PutString(track.name);
  chunk.Put(track.muted);
  chunk.Put(track.soloed);
  chunk.Put(track.gain);
  chunk.Put(int32_t(track.clips.size()));
  WriteList(chunk, track.clips, WriteClip);
  chunk.Put(track.lanesShown);
  chunk.Put(track.selectedLane);
  chunk.Put(int32_t(track.lanes.size()));
  WriteList(chunk, track.lanes, WriteLane);
}

// ---- Reading

// After the first thing that can't be right all reads give zeros and `ok` stays false.
class ProjectReader {
 public:
  ProjectReader(const ByteChunk& chunk, int position) : mChunk(chunk), mPosition(position) {}

  bool Read(ProjectSnapshot& project) {
    Get<int32_t>();  // the magic
    mVersion = Get<int32_t>();
    Expect(mVersion >= 1 && mVersion <= kNewestVersion);
    ReadHeader(project);
    ReadTracks(project);
    if (mVersion >= 5) ReadRegions(project);
    ReadAudioTracks(project);
    project.tracks[kUnusedTrack] = {};
    return mOk;
  }
  int Position() const { return mPosition; }

 private:
  void Expect(bool condition) { mOk = mOk && condition; }

  template <typename T>
  T Get() {
    T value{};
    if (mOk) mPosition = mChunk.Get(mPosition, value);
    Expect(mPosition >= 0);
    return mOk ? value : T{};
  }
  bool Flag() {
    const uint8_t value = Get<uint8_t>();
    Expect(value <= 1);
    return value == 1;
  }
  int Whole(int low, int high) {
    const int32_t value = Get<int32_t>();
    Expect(value >= low && value <= high);
    return mOk ? value : 0;
  }
  float Number() {
    const float value = Get<float>();
    Expect(std::isfinite(value));
    return value;
  }
  std::string Text(int mostBytes) {
    const int start = mPosition;
    Whole(0, mostBytes);
    std::string text;
    if (mOk) mPosition = mChunk.GetString(start, text);
    Expect(mPosition >= 0);
    return text;
  }
  // Nothing is kept for entries that a damaged length only claims.
  template <typename T, typename F>
  void List(std::vector<T>& list, int count, F&& read) {
    for (int i = 0; i < count && mOk; ++i) read(list.emplace_back());
  }

  void ReadHeader(ProjectSnapshot& project) {
    project.length = Number();
    Expect(project.length >= (mVersion >= 14 ? Limits::kShortestProject : 4) &&
           project.length <= Limits::kLongestProject);
    project.tempo = Get<double>();
    Expect(project.tempo >= kSlowestTempo && project.tempo <= kFastestTempo);
    if (mVersion >= 3) {
      const float start = project.loopStart = Number();
      const float end = project.loopEnd = Number();
      const bool hasNone = start == 0 && end == 0;
      Expect(hasNone || (start >= 0 && start < end && end <= project.length));
    }
    if (mVersion >= 14) {
      project.timeSigNumerator = Whole(1, Limits::kLargestTimeSignature);
      project.timeSigDenominator = Whole(1, Limits::kLargestTimeSignature);
    }
  }

  void ReadTracks(ProjectSnapshot& project) {
    const int count = mVersion >= 2 ? kTracks : kTracks - 1;
    for (int t = 0; t < count; ++t) {
      const bool wasMicrophone = mVersion == 1 && t == count - 1;
      ReadTrack(project.tracks[size_t(wasMicrophone ? kUnusedTrack : t)]);
    }
  }

  void ReadTrack(TrackSlot& track) {
    track.muted = Flag();
    track.soloed = Flag();
    if (mVersion >= 2) {
      track.lanesShown = Flag();
      track.selectedLane = Get<int32_t>();
    }
    if (mVersion >= 4) track.linkGroup = Whole(0, Limits::kLargestId);
    track.manualLinkGroup = mVersion >= 15 ? Whole(-1, Limits::kLargestId) : -1;
    if (mVersion >= 15) track.unlinkMask = Get<uint8_t>();
    const int items = Whole(0, mItemsLeft);
    const int lanes = mVersion >= 2 ? Whole(0, mLanesLeft) : 0;
    mItemsLeft -= items;
    mLanesLeft -= lanes;
    List(track.items, items, [&](SeqItem& item) { ReadItem(item); });
    List(track.lanes, lanes, [&](AutomationLane& lane) { ReadLane(lane); });
  }

  void ReadItem(SeqItem& item) {
    ReadSpan(item.start, item.length);
    Expect(item.start + item.length <= Limits::kLastBeat);
    item.linkId = Whole(0, Limits::kLargestId);
    item.unlinked = Flag();
    const int notes = Whole(0, mNotesLeft);
    mNotesLeft -= notes;
    List(item.notes, notes, [&](SeqNote& note) {
      ReadSpan(note.start, note.length);
      Expect(mVersion >= 8 || note.start + note.length <= item.length + 0.001f);
      note.pitch = Whole(0, 127);
      note.velocity = Whole(1, 127);
      note.sourcePitch = Whole(-1, 127);
    });
  }

  void ReadSpan(float& start, float& length) {
    start = Number();
    length = Number();
    Expect(start >= 0 && length > 0 && std::isfinite(start + length));
  }

  void ReadLane(AutomationLane& lane) {
    lane.target = Get<int32_t>();
    lane.bypass = Flag();
    lane.name = Text(Limits::kLaneNameBytes);
    const int points = Whole(0, mPointsLeft);
    mPointsLeft -= points;
    List(lane.points, points, [&](AutomationPoint& point) {
      point.beat = Number();
      point.value = Number();
      point.curve = Number();
      if (mVersion >= 7) point.type = CurveType(Get<uint8_t>());
      Expect(point.beat >= 0 && point.beat <= Limits::kLastBeat &&
             point.value >= Limits::kLowestValue && point.value <= Limits::kHighestValue &&
             point.type <= CurveType::Instant);
    });
    std::stable_sort(lane.points.begin(), lane.points.end(), IsEarlier);
  }

  void ReadRegions(ProjectSnapshot& project) {
    List(project.regions, Whole(0, Limits::kRegions), [&](SeqRegion& region) {
      region.start = Number();
      region.end = Number();
      Expect(region.start >= 0 && region.start < region.end && region.end <= project.length);
      region.name = Text(Limits::kNameBytes);
    });
  }

  void ReadAudioTracks(ProjectSnapshot& project) {
    const bool hasMicrophone = mVersion >= 12;
    // The default project's only track is the microphone's.
    if (hasMicrophone) {
      project.audioTracks.clear();
    } else {
      project.audioTracks[0].muted = project.tracks[kUnusedTrack].muted;
      project.audioTracks[0].soloed = project.tracks[kUnusedTrack].soloed;
    }
    if (mVersion < 6) return;
    const int count =
        hasMicrophone ? Whole(1, Limits::kAudioTracks) : Whole(0, Limits::kAudioTracks - 1);
    List(project.audioTracks, count, [&](AudioTrackSlot& track) { ReadAudioTrack(track); });
  }

  void ReadAudioTrack(AudioTrackSlot& track) {
    track.name = Text(Limits::kNameBytes);
    track.muted = Flag();
    track.soloed = Flag();
    track.gain = Number();
    Expect(track.gain >= 0 && track.gain <= Limits::kLoudestGain);
    List(track.clips, Whole(0, Limits::kClipsPerTrack), [&](SeqItem& clip) { ReadClip(clip); });
    if (mVersion < 13) return;

    track.lanesShown = Flag();
    track.selectedLane = Get<int32_t>();
    const int lanes = Whole(0, Limits::kLanesPerAudioTrack);
    Expect(track.selectedLane >= 0 && track.selectedLane < std::max(1, lanes));
    List(track.lanes, lanes, [&](AutomationLane& lane) {
      ReadLane(lane);
      Expect(lane.target == kVolumeTarget || lane.target == kPanTarget);
      Expect(&lane == &track.lanes[0] || lane.target != track.lanes[0].target);
    });
  }

  void ReadClip(SeqItem& clip) {
    ReadSpan(clip.start, clip.length);
    clip.offset = Number();
    clip.rate = Number();
    Expect(clip.rate > Limits::kSlowestRate);
    if (mVersion >= 9) clip.resample = Flag();
    if (mVersion == 9 && !clip.resample) clip.rate = 1;  // it had no meaning there
    if (mVersion >= 11) clip.reverse = Flag();
    clip.filePath = Text(Limits::kPathBytes);
  }

  const ByteChunk& mChunk;
  int mPosition;
  int mVersion = 0;
  bool mOk = true;
  int mItemsLeft = Limits::kItems, mLanesLeft = Limits::kLanes;
  int mNotesLeft = Limits::kNotes, mPointsLeft = Limits::kPoints;
};

}  // namespace

void ProjectSnapshot::WriteChunk(ByteChunk& chunk, ProjectSnapshot project) {
  project.Sanitize();
  chunk.Put(kArrangementTag);
  chunk.Put(kNewestVersion);
  chunk.Put(project.length);
  chunk.Put(project.tempo);
  chunk.Put(project.loopStart);
  chunk.Put(project.loopEnd);
  chunk.Put(project.timeSigNumerator);
  chunk.Put(project.timeSigDenominator);
  for (const TrackSlot& track : project.tracks) WriteTrack(chunk, track);
  chunk.Put(int32_t(project.regions.size()));
  WriteList(chunk, project.regions, WriteRegion);
  chunk.Put(int32_t(project.audioTracks.size()));
  WriteList(chunk, project.audioTracks, WriteAudioTrack);
}

int ProjectSnapshot::ReadChunk(const ByteChunk& chunk, int position, ProjectSnapshot& project) {
  project = {};
  if (position < 0) return -1;
  int32_t magic = 0;
  if (chunk.Get(position, magic) < 0 || magic != kArrangementTag) return position;
  ProjectSnapshot read;
  ProjectReader reader(chunk, position);
  if (!reader.Read(read)) return -1;
  project = std::move(read);
  return reader.Position();
}

}  // namespace zarvine
