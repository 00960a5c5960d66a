/*
 * Splits a project into a snapshot without notes and, for each item, a list of note runs that
 * stored projects share. The constructor goes through tracks and items in order and adds one list
 * per item; Load goes the same way to join the notes again, so both loops must keep the same
 * order. NoteRuns finds a run by a hash of its content and holds it weakly: the stored projects
 * own the runs, and a run dies with the last of them that uses it.
 */
#include "persistence/StoredProject.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace zarvine {

namespace {

// Reads the fields that AreEqual compares, so the playing state has no say. Velocity is shifted by
// 8 bits before it joins the pitch: pitch 60 and velocity 100 give 60 + 25600 = 25660, while the
// swapped pair gives another value.
size_t HashOf(const SeqNote& note) {
  const auto mix = [](uint64_t hash, uint32_t value) {
    hash = (hash ^ value) * 0x9E3779B97F4A7C15u;
    // A multiplication carries differences upwards only. The shift brings high bits down again,
    // where Store looks: its remainder by 64 is the lowest six bits.
    return hash ^ (hash >> 29);
  };
  uint64_t hash = mix(0, std::bit_cast<uint32_t>(note.start));
  hash = mix(hash, std::bit_cast<uint32_t>(note.length));
  hash = mix(hash, uint32_t(note.pitch) | uint32_t(note.velocity) << 8);
  return size_t(mix(hash, uint32_t(note.sourcePitch)));
}

bool AreEqual(const std::vector<SeqNote>& a, const std::vector<SeqNote>& b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const SeqNote& x, const SeqNote& y) {
    return x.start == y.start && x.length == y.length && x.pitch == y.pitch &&
           x.velocity == y.velocity && x.sourcePitch == y.sourcePitch;
  });
}

}  // namespace

// A run ends where the notes say so, not after a count: an inserted note then changes one run, and
// those behind it stay the same.
std::vector<NoteRuns::Run> NoteRuns::Store(const std::vector<SeqNote>& notes) {
  // Past the shortest length, about one note in 64 ends a run. The longest length bounds runs in
  // which no hash fits: 1300 such notes become 512, 512 and 276.
  constexpr size_t kShortest = 16, kLongest = 512, kUsual = 64;
  std::vector<Run> runs;
  std::vector<SeqNote> run;
  for (const SeqNote& note : notes) {
    run.push_back(note);
    // Whether a note sounds is no content. Clearing it lets a playing project share runs with a
    // stopped one, and Load returns silent notes.
    run.back().sounding = false;
    const bool ends = run.size() >= kShortest && HashOf(note) % kUsual == 0;
    if (ends || run.size() == kLongest) runs.push_back(Share(std::exchange(run, {})));
  }
  // The rest may be shorter than kShortest. No notes give no runs.
  if (!run.empty()) runs.push_back(Share(std::move(run)));
  return runs;
}

NoteRuns::Run NoteRuns::Share(std::vector<SeqNote> notes) {
  size_t hash = notes.size();
  for (const SeqNote& note : notes) hash = hash * 31 + HashOf(note);
  // A new hash gets an empty entry here, which is filled below.
  std::weak_ptr<const std::vector<SeqNote>>& known = mRuns[hash];
  // Two contents may have the same hash, so the notes themselves are compared. When they differ,
  // the newer run takes the entry; the older one lives on with its owners but is no longer found.
  if (const Run run = known.lock(); run && AreEqual(*run, notes)) return run;
  notes.shrink_to_fit();
  const Run run = std::make_shared<const std::vector<SeqNote>>(std::move(notes));
  known = run;
  // Expired entries stay in the map until it is this large. The run just made survives the sweep
  // because the local pointer holds it.
  if (mRuns.size() > 100'000)
    std::erase_if(mRuns, [](const auto& r) { return r.second.expired(); });
  return run;
}

StoredProject::StoredProject(const ProjectSnapshot& project, NoteRuns& runs) {
  // Only what isn't a note is copied.
  mProject = ProjectSnapshot();
  mProject.length = project.length;
  mProject.loopStart = project.loopStart;
  mProject.loopEnd = project.loopEnd;
  mProject.tempo = project.tempo;
  mProject.timeSigNumerator = project.timeSigNumerator;
  mProject.timeSigDenominator = project.timeSigDenominator;
  mProject.regions = project.regions;
  mProject.audioTracks = project.audioTracks;
  for (size_t t = 0; t < project.tracks.size(); ++t) {
    const TrackSlot& from = project.tracks[t];
    TrackSlot& to = mProject.tracks[t];
    to = {.muted = from.muted,
          .soloed = from.soloed,
          .items = {},
          .lanes = from.lanes,
          .lanesShown = from.lanesShown,
          .selectedLane = from.selectedLane,
          .linkGroup = from.linkGroup,
          .manualLinkGroup = from.manualLinkGroup,
          .unlinkMask = from.unlinkMask};
    for (const SeqItem& item : from.items) {
      // An item without notes adds an empty list too, or the lists behind it would go to the wrong
      // items in Load.
      mNotes.push_back(runs.Store(item.notes));
      to.items.push_back({.start = item.start,
                          .length = item.length,
                          .notes = {},
                          .linkId = item.linkId,
                          .unlinked = item.unlinked,
                          .filePath = item.filePath,
                          .offset = item.offset,
                          .rate = item.rate,
                          .resample = item.resample,
                          .reverse = item.reverse});
    }
  }
}

ProjectSnapshot StoredProject::Load() const {
  ProjectSnapshot project = mProject;
  auto notes = mNotes.begin();
  for (TrackSlot& track : project.tracks) {
    for (SeqItem& item : track.items) {
      for (const NoteRuns::Run& run : *notes) {
        item.notes.insert(item.notes.end(), run->begin(), run->end());
      }
      ++notes;
    }
  }
  return project;
}

// Where runs end depends on the notes alone, so equal notes are cut at the same places and can be
// compared run by run. Shared runs are equal by their pointer, without a look at the notes.
bool StoredProject::HasSameContent(const StoredProject& other) const {
  const auto equal = [](const NoteRuns::Run& a, const NoteRuns::Run& b) {
    return a == b || AreEqual(*a, *b);
  };
  return mProject.HasSameContent(other.mProject) &&
         std::equal(mNotes.begin(), mNotes.end(), other.mNotes.begin(), other.mNotes.end(),
                    [&](const auto& a, const auto& b) {
                      return std::equal(a.begin(), a.end(), b.begin(), b.end(), equal);
                    });
}

}  // namespace zarvine
