// The way of the arrangement between the working copy and the instrument.
#include <algorithm>
#include <bit>
#include <utility>

#include "persistence/History.h"
#include "plugin/Capture.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/MicTakes.h"
#include "plugin/arrangement/RecordedSoFar.h"
#include "songedit/ArrangementEditor.h"
#include "songedit/ProjectCheck.h"

namespace zarvine {

namespace {

// What every track has in common with its place in the project.
void CopyTrack(const auto& from, auto& to) {
  to.muted = from.muted;
  to.soloed = from.soloed;
  to.lanes = from.lanes;
  to.lanesShown = from.lanesShown;
  to.selectedLane = from.selectedLane;
}

void CopyLinks(const auto& from, auto& to) {
  to.linkGroup = from.linkGroup;
  to.manualLinkGroup = from.manualLinkGroup;
  to.unlinkMask = from.unlinkMask;
}

}  // namespace

ArrangementEditor::ArrangementEditor(Zarvine& instrument) : plugin(instrument) {
  static SeqWindow none;
  mWindow = &none;
  knownLoad = plugin.micTakes.loadCount;
  knownRevision = CopyProject(committedProject);
  TakeProject(committedProject);
}

// ---- Between the working copy and a project

void ArrangementEditor::TakeProject(const ProjectSnapshot& project) {
  lengthBeats = project.length;
  loopStart = project.loopStart;
  loopEnd = project.loopEnd;
  TakeTimeSignature(project);
  regions = project.regions;
  tracks.resize(kGlobalTrack + 1);
  for (size_t t = 0; t < tracks.size(); ++t) {
    const bool isGlobal = t == kGlobalTrack;
    tracks[t].name = isGlobal ? "GLOBAL" : "OSC " + std::to_string(t + 1);
    tracks[t].label = isGlobal ? "MACROS & FX" : "";
    tracks[t].isGlobal = isGlobal;
    if (isGlobal) tracks[t].colour = {255, 180, 140, 220};
    tracks[t].items = project.tracks[t].items;
    CopyTrack(project.tracks[t], tracks[t]);
    CopyLinks(project.tracks[t], tracks[t]);
  }
  for (size_t k = 0; k < project.audioTracks.size(); ++k) {
    const AudioTrackSlot& slot = project.audioTracks[k];
    SeqTrack& track = tracks.emplace_back(MakeAudioTrack(k, slot.name));
    track.gain = slot.gain;
    track.items = slot.clips;
    CopyTrack(slot, track);
  }
  for (SeqTrack& track : tracks) {
    track.sounding = false;
    for (SeqItem& item : track.items) {
      item.sounding = false;
      for (SeqNote& note : item.notes) note.sounding = false;
    }
  }
  RefreshTrackHeaders();
}

void ArrangementEditor::TakeTimeSignature(const ProjectSnapshot& project) {
  timeSigNumerator = project.timeSigNumerator;
  timeSigDenominator = project.timeSigDenominator;
  if (snapFollowsBar) snapBeats = BarLengthBeats();
}

uint64_t ArrangementEditor::CopyProject(ProjectSnapshot& project) const {
  uint64_t revision;
  {
    std::lock_guard lock(plugin.projectMutex);
    project = plugin.project;
    revision = plugin.projectRevision;
  }
  TrackSlot& global = project.tracks[kGlobalTrack];
  if (global.lanes.empty()) {
    global.lanes = {{kParamMacro, AutomationTargetName(kParamMacro), {}, false}};
    global.lanesShown = true;
  }
  return revision;
}

double ArrangementEditor::HeardTempo() const {
  return std::clamp<double>(plugin.capture.tempo, kSlowestTempo, kFastestTempo);
}

float ArrangementEditor::MasterSwingAmount() const {
  return std::clamp(float(plugin.ParamValue(kParamMasterSwing) / 100), 0.0f, 1.0f);
}

ProjectSnapshot ArrangementEditor::MakeSnapshot() const {
  ProjectSnapshot project;
  project.length = lengthBeats;
  project.loopStart = loopStart;
  project.loopEnd = loopEnd;
  project.tempo = committedProject.tempo;
  project.timeSigNumerator = timeSigNumerator;
  project.timeSigDenominator = timeSigDenominator;
  project.regions = regions;
  for (size_t t = 0; t <= kGlobalTrack; ++t) {
    project.tracks[t].items = tracks[t].items;
    CopyTrack(tracks[t], project.tracks[t]);
    CopyLinks(tracks[t], project.tracks[t]);
  }
  project.audioTracks.resize(tracks.size() - kMicTrack);
  for (size_t k = 0; k < project.audioTracks.size(); ++k) {
    const SeqTrack& track = tracks[kMicTrack + k];
    AudioTrackSlot& slot = project.audioTracks[k];
    slot.name = track.name;
    slot.gain = track.gain;
    slot.clips = track.items;
    CopyTrack(track, slot);
  }
  return project;
}

// ---- Edits go to the instrument

void ArrangementEditor::Edited() {
  CommitProject();
  mWindow->ArrangementChanged();
}

void ArrangementEditor::CommitProject(bool recordUndo) {
  Submit({.withNotes = !recorder.HasUnsentNotes(), .isStep = recordUndo});
}

void ArrangementEditor::CommitRecorded(bool withNotes) {
  Submit({.isRecorded = true, .withNotes = withNotes});
}

bool ArrangementEditor::KeepRecordedSoFar(bool withNotes) {
  std::shared_ptr<RecordedSoFar> recorded;
  if (withNotes) {
    recorded = std::make_shared<RecordedSoFar>();
    auto& items = recorded->items.emplace();
    for (size_t o = 0; o < items.size(); ++o) items[o] = tracks[o].items;
  }
  return plugin.KeepRecordedSoFar(std::move(recorded), knownRevision);
}

void ArrangementEditor::Submit(const Commit& commit) {
  constexpr int kAttempts = 3;  // another change may come between two steps
  for (int attempt = 0; attempt < kAttempts && AdoptExternalFlagChanges(); ++attempt) {
    ProjectSnapshot next = MakeSnapshot();
    for (size_t t = 0; t < kGlobalTrack && !commit.withNotes; ++t) {
      next.tracks[t].items = committedProject.tracks[t].items;
    }
    const std::string problem = FindPassedLimit(next);
    if (!problem.empty()) {
      ReloadFromProject();
      return ShowMessage(problem);
    }
    const ProjectSnapshot edited = next;
    next.Sanitize();
    const bool wasRepaired = !(next == edited);
    if (next == committedProject && !wasRepaired) return;
    const ProjectSnapshot before = WithOwnSolos(committedProject);
    const uint64_t revision = plugin.SubmitProject(next, knownRevision);
    if (revision == 0) continue;

    knownRevision = revision;
    if (commit.isStep) {  // else it follows from what was there, such as links of a loaded sound
      AddToHistory(before, WithOwnSolos(next), commit.isRecorded);
      plugin.stateModified = true;
      plugin.requests.Ask(kRedrawPresetName);
    }
    committedProject = std::move(next);
    if (wasRepaired && commit.withNotes) {
      TakeProject(committedProject);
      KeepValidSelection();
    }
    return;
  }
  ReloadFromProject();
}

// ---- Steps of the history

void ArrangementEditor::AddToHistory(const ProjectSnapshot& before, const ProjectSnapshot& after,
                                     bool isRecorded) {
  if (!isRecorded) EndRecordedStep();
  if (!plugin.history.PendingProjectEdit()) mOpenStepIsRecorded = isRecorded;
  const bool goesOn = isRecorded || dragEditOpen || editGroupDepth > 0;
  plugin.history.RecordProjectEdit(before, after, goesOn);
}

// A lane may solo a track for a while: undo would do so for good.
ProjectSnapshot ArrangementEditor::WithOwnSolos(ProjectSnapshot project) const {
  for (int o = 0; o < kOscillators; ++o) {
    const int solo = ParamIndex::Block(o, kSlotSolo);
    project.tracks[size_t(o)].soloed = plugin.OwnParamValue(solo) >= 0.5;
  }
  return project;
}

void ArrangementEditor::EndRecordedStep() {
  if (std::exchange(mOpenStepIsRecorded, false)) plugin.history.EndStep();
}

void ArrangementEditor::BeginDrag() {
  if (!mOpenStepIsRecorded) plugin.history.EndStep();
  dragEditOpen = true;
}

void ArrangementEditor::EndDrag() {
  dragEditOpen = false;
  CloseStep();
}

ArrangementEditor::Group::~Group() {
  --mEdit.editGroupDepth;
  mEdit.CloseStep();
}

void ArrangementEditor::CloseStep() {
  const bool goesOn = dragEditOpen || editGroupDepth > 0 || mOpenStepIsRecorded;
  if (!goesOn) plugin.history.CommitPendingProjectEdit();
}

// ---- Changes elsewhere come back

void ArrangementEditor::FollowProject() {
  if (!AdoptExternalFlagChanges()) ReloadFromProject();
}

void ArrangementEditor::TakeLoadedSong() {
  FollowProject();
  clipboard.EnterOtherSong();
  activeItem = -1;  // what was selected is another item now, or another region
  selectedItems.clear();
  activeRegion = queuedRegion = -1;
  transport.ApplyPlayRange();
  links.ApplyTrackLinks(false);  // which selects what belongs to the active track
  // The keys play the selected tracks, which would be silent where all of them are off.
  int on = 0;
  for (int t = 0; t < kGlobalTrack; ++t) on |= !IsOscOff(t) << t;
  if (on && selectedTrackMask && !(selectedTrackMask & on)) {
    SelectTrack(std::countr_zero(unsigned(on)), false, false);
  }
}

// What others may change beside an edit: solo, tempo and time signature.
bool ArrangementEditor::AdoptExternalFlagChanges() {
  FollowTimeSignature();
  if (plugin.projectRevision == knownRevision) return true;
  // Another sound may have the same arrangement, mostly an empty one. What was being recorded
  // doesn't belong there.
  if (plugin.micTakes.loadCount != knownLoad) return false;
  ProjectSnapshot live;
  const uint64_t revision = CopyProject(live);
  ProjectSnapshot expected = committedProject;
  for (size_t t = 0; t < kGlobalTrack; ++t) expected.tracks[t].soloed = live.tracks[t].soloed;
  expected.SetTempo(live.tempo);
  expected.timeSigNumerator = live.timeSigNumerator;
  expected.timeSigDenominator = live.timeSigDenominator;
  if (!(expected == live)) return false;

  for (size_t t = 0; t < kGlobalTrack; ++t) {
    const bool isUntouched = tracks[t].soloed == committedProject.tracks[t].soloed;
    if (isUntouched) tracks[t].soloed = live.tracks[t].soloed;
  }
  if (live.tempo != committedProject.tempo) {
    if (dragEditOpen) mWindow->EndGesture();  // it remembers how fast the clips played
    ProjectSnapshot edited = MakeSnapshot();
    edited.SetTempo(live.tempo);
    for (size_t k = 0; k < edited.audioTracks.size(); ++k) {
      tracks[kMicTrack + k].items = std::move(edited.audioTracks[k].clips);
    }
  }
  TakeTimeSignature(live);
  committedProject = std::move(live);
  knownRevision = revision;
  UpdateSoundingFlags();
  mWindow->ArrangementChanged();
  return true;
}

void ArrangementEditor::FollowTimeSignature() {
  const Transport& now = plugin.transport;
  if (now.numerator == timeSigNumerator && now.denominator == timeSigDenominator) return;
  committedProject.timeSigNumerator = now.numerator;
  committedProject.timeSigDenominator = now.denominator;
  TakeTimeSignature(committedProject);
  mWindow->ArrangementChanged();
}

void ArrangementEditor::ReloadFromProject(bool keepNoteEditor) {
  ++reloads;
  mWindow->EndGesture();
  dragEditOpen = selectingTracks = false;
  preview.Release();
  recorder.Reset();
  ClearPointState();
  const SeqItem* edited = noteEditorOpen ? ActiveItem() : nullptr;
  const SeqRange place = edited ? SeqRange{edited->start, edited->length} : SeqRange{};
  const size_t itemCount = edited ? tracks[size_t(activeTrack)].items.size() : 0;
  const SeqTransport::Ranges ranges = transport.CurrentRanges();

  const uint64_t load = plugin.micTakes.loadCount;
  if (std::exchange(knownLoad, load) != load) {  // new clips belong to the song that is gone
    for (NewClip& clip : mNewClips) clip.track = -1;
  }
  knownRevision = CopyProject(committedProject);
  TakeProject(committedProject);
  KeepValidSelection();
  transport.FollowRanges(ranges);

  if (noteEditorOpen) {
    const SeqItem* now = ActiveItem();
    const bool isSame = now && edited && now->start == place.start && now->length == place.end &&
                        tracks[size_t(activeTrack)].items.size() == itemCount;
    if (!keepNoteEditor || !isSame) LeaveNoteEditor();
  }
  locateBeat = std::clamp(locateBeat, 0.0f, LastGridBeat());
  links.RepairLinkGroups();
  if (!noteEditorOpen) links.SyncLinkedTracks();
  recorder.SyncRecordArmToPlugin();
  mWindow->ArrangementChanged();
}

void ArrangementEditor::KeepValidSelection() {
  std::erase_if(selectedItems, [this](ItemRef ref) { return !Find(ref); });
  if (!IsTrack(activeTrack)) activeTrack = -1;
  if (!ActiveItem()) {
    const ItemRef next = selectedItems.empty() ? ItemRef{activeTrack, -1} : selectedItems.front();
    activeTrack = std::max(next.track, 0);
    activeItem = next.item;
  }
  const SeqItem* item = ActiveItem();
  const int notes = item ? int(item->notes.size()) : 0;
  std::erase_if(selectedNotes, [&](int note) { return note >= notes; });
  if (activeNote >= notes) activeNote = selectedNotes.empty() ? -1 : selectedNotes.front();
  if (!ActiveLane()) ClearPointState();
  const int points = ActiveLane() ? int(ActiveLane()->points.size()) : 0;
  std::erase_if(selectedPoints, [&](int point) { return point >= points; });
  const int lastRegion = int(regions.size()) - 1;
  if (activeRegion > lastRegion) activeRegion = -1;
  if (queuedRegion > lastRegion) queuedRegion = -1;
}

// ---- What else happens all the time

bool ArrangementEditor::BeforeEdit() {
  const int before = reloads;
  recorder.FinalizeRecording();
  preview.Release();
  return reloads == before;
}

void ArrangementEditor::SetVisible(bool on) {
  visible = on;
  selectingTracks = false;
  ClearPointState();
  if (on) {
    FollowProject();
    transport.Follow();
    links.ApplyTrackLinks(false);
    return;
  }
  CloseNoteEditor();
  if (!recorder.IsAnythingArmed()) recorder.StopRecording();  // else their dots are lit behind it
  EndDrag();
  preview.Release();
  recorder.SyncRecordArmToPlugin();
}

void ArrangementEditor::Idle() {
  FollowProject();
  RefreshTrackHeaders();
  // Those that a step of the history made were followed with it.
  if (!plugin.history.IsHandDown() && !mWindow->IsMenuOpen()) links.FollowConnections(false);
  PlaceReadClips();
  CollectMicRecordings();
  transport.Follow();
  recorder.Tick();
  preview.Tick();
}

void ArrangementEditor::UpdateSoundingFlags() {
  const bool anySolo =
      std::any_of(tracks.begin(), tracks.end(), [](const SeqTrack& track) { return track.soloed; });
  bool changed = false;
  const auto set = [&](bool& flag, bool value) {
    changed |= flag != value;
    flag = value;
  };
  for (int t = 0; t < int(tracks.size()); ++t) {
    SeqTrack& track = tracks[size_t(t)];
    const bool isHeard = playing && !track.muted && (!anySolo || track.soloed) && !IsOscOff(t);
    bool trackSounds = false;
    for (SeqItem& item : track.items) {
      const float at = cursorBeat - item.start;
      const bool isInside = isHeard && at >= 0 && at < item.length;
      bool itemSounds = isInside && track.isAudio;
      if (isInside || item.sounding) {
        for (SeqNote& note : item.notes) {
          note.sounding = isInside && note.start <= at && at < note.start + note.length;
          itemSounds |= note.sounding;
        }
      }
      set(item.sounding, itemSounds);
      trackSounds |= itemSounds;
    }
    set(track.sounding, trackSounds);
  }
  if (changed) mWindow->SoundingChanged();
}

}  // namespace zarvine
