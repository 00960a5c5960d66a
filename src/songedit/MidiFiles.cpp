// Notes from and for Standard MIDI Files.
#include "songedit/midifile/MidiFile.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "persistence/History.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/PlaybackSchedule.h"
#include "plugin/arrangement/ProjectLimits.h"
#include "songedit/ArrangementEditor.h"
#include "songedit/ProjectCheck.h"

namespace zarvine {

namespace {

constexpr const char* kImport = "Import MIDI";
constexpr float kShortestNote = 1 / 16.0f;  // beats
constexpr float kLongest = ProjectLimits::kLongestProject;

// All notes of the track that a project has room for, in an item from the start of the arrangement.
SeqItem MakeItem(const MidiFileTrack& track, float barLength) {
  SeqItem item;
  item.length = std::min(std::max(std::ceil(track.endBeat), barLength), kLongest);
  for (SeqNote note : track.notes) {
    if (note.start >= kLongest) continue;
    note.start = std::max(note.start, 0.0f);
    note.length = std::min(std::max(note.length, kShortestNote), kLongest - note.start);
    note.pitch = std::clamp(note.pitch, 0, 127);
    note.velocity = std::clamp(note.velocity, 1, 127);
    item.notes.push_back(note);
  }
  return item;
}

}  // namespace

void ArrangementEditor::ImportMidiTracks(const MidiFileData& file, const std::vector<int>& slots) {
  const size_t count = std::min(file.tracks.size(), slots.size());
  const auto forEachTrack = [&](auto&& use) {
    for (size_t t = 0; t < count; ++t) {
      if (IsOscTrack(slots[t])) use(slots[t], file.tracks[t]);
    }
  };
  ProjectSnapshot imported = MakeSnapshot();
  forEachTrack([&](int slot, const MidiFileTrack& track) {
    imported.tracks[size_t(slot)].items = {MakeItem(track, BarLengthBeats())};
  });
  const std::string problem = FindPassedLimit(imported);
  if (!problem.empty()) return mWindow->ShowMessage(problem, kImport);

  recorder.EndTake();
  CloseNoteEditor();
  plugin.history.BeginPress();  // all of it is one step of the history
  plugin.history.RecordTempoEdit([&] {
    plugin.SetTempo(file.tempo);
    plugin.SetTimeSignature(file.numerator, file.denominator);
  });
  plugin.requests.Ask(kRedrawAll);
  FollowProject();

  std::set<int> replaced;  // links whose copies go, too
  forEachTrack([&](int slot, const MidiFileTrack&) {
    for (const SeqItem& item : tracks[size_t(slot)].items) replaced.insert(item.linkId);
  });
  replaced.erase(0);
  for (SeqTrack& track : tracks) {
    std::erase_if(track.items, [&](const SeqItem& item) { return replaced.contains(item.linkId); });
  }
  const float bar = BarLengthBeats();
  bool isCut = false;
  std::vector<ItemRef> added;
  forEachTrack([&](int slot, const MidiFileTrack& track) {
    isCut |= track.endBeat > kLongest;
    tracks[size_t(slot)].items = {MakeItem(track, bar)};
    added.push_back({slot, 0});
    if (track.endBeat <= lengthBeats) return;
    lengthBeats = std::min(std::ceil(track.endBeat / bar) * bar, kLongest);
    loopStart = 0;
    loopEnd = lengthBeats;
  });
  selectedItems.clear();
  activeItem = -1;
  links.ApplyTrackLinks(true, added);
  plugin.history.EndPress();
  if (isCut) mWindow->ShowMessage("The file is too long: its ending was left out.", kImport);
}

std::vector<uint8_t> ArrangementEditor::BuildMidiExport() const {
  ProjectSnapshot project = MakeSnapshot();
  project.Sanitize();
  project.tracks[kGlobalTrack].items.clear();
  const std::vector<NoteSpan> heard = BuildPlaybackSchedule(project).notes;
  if (heard.empty()) return {};
  std::vector<MidiExportTrack> list(kGlobalTrack);
  for (size_t t = 0; t < list.size(); ++t) list[t].name = tracks[t].name;
  for (const NoteSpan& note : heard) {
    list[note.track].notes.push_back(
        {float(note.start), float(note.end - note.start), note.pitch, note.velocity});
  }
  return BuildMidiFile(list, plugin.settings.masterTempo, timeSigNumerator, timeSigDenominator);
}

}  // namespace zarvine
