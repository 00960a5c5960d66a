// Commands for whole tracks, and the length of the arrangement.
#include <algorithm>
#include <cmath>

#include "persistence/PanelState.h"
#include "plugin/Capture.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectLimits.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

const iplug::igraphics::IColor kCarrierColour{255, 230, 80, 120},
    kModulatorColour{255, 200, 130, 45};

// "" while sound can come in. Hosts don't tell whether anything reaches the input that they give.
std::string WhyInputIsClosed(const Zarvine& plugin) {
  if (!plugin.capture.micEnabled) return "\"Enable Microphone Input\" is off in the settings.";
  const bool isOpen = !plugin.IsStandalone() || plugin.capture.micState;
  return isOpen ? "" : "No audio input is open. Choose one in \"Preferences\".";
}

}  // namespace

void ArrangementEditor::RefreshTrackHeaders() {
  bool changed = false;
  for (int t = 0; t < kGlobalTrack; ++t) {
    const auto& colour = plugin.IsOscillatorRouted(t) ? kModulatorColour : kCarrierColour;
    changed |= !(tracks[size_t(t)].colour == colour);
    tracks[size_t(t)].colour = colour;
  }
  if (changed) mWindow->SoundingChanged();
}

void ArrangementEditor::SelectTrack(int track, bool toggle, bool add) {
  if (!IsTrack(track) || !recorder.BeforeSelection()) return;
  ClearPointState();
  const int bit = 1 << track;
  if (!IsOscTrack(track)) {
    if (!toggle && !add) selectedTrackMask = 0;
  } else if (add) {
    selectedTrackMask |= bit;
  } else {
    selectedTrackMask = toggle ? selectedTrackMask ^ bit : links.Closure(bit);
  }
  activeTrack = lastTouchedTrack = track;
  activeItem = -1;
  selectedItems.clear();
  recorder.FollowSelection();
  mWindow->ArrangementChanged();
}

int ArrangementEditor::AddAudioTrack() {
  if (!BeforeEdit()) return -1;
  const size_t count = tracks.size();
  tracks.push_back(MakeAudioTrack(count - kMicTrack, ""));
  Edited();
  return tracks.size() > count ? int(count) : -1;
}

void ArrangementEditor::DeleteAudioTrack(int track) {
  if (!IsAudioTrack(track) || track == kMicTrack || !BeforeEdit() || !IsAudioTrack(track)) return;
  ClearPointState();
  if (activeTrack == track) activeTrack = activeItem = -1;
  activeTrack -= activeTrack > track;
  std::erase_if(selectedItems, [&](ItemRef item) { return item.track == track; });
  for (ItemRef& item : selectedItems) item.track -= item.track > track;
  for (NewClip& clip : mNewClips) {
    clip.track = clip.track == track ? -1 : clip.track - (clip.track > track);
  }
  tracks.erase(tracks.begin() + track);
  Edited();
}

void ArrangementEditor::ToggleMute(int track) {
  if (!IsTrack(track)) return;
  tracks[size_t(track)].muted = !tracks[size_t(track)].muted;
  Edited();
  UpdateSoundingFlags();
}

void ArrangementEditor::ToggleSolo(int track) {
  if (!IsTrack(track)) return;
  tracks[size_t(track)].soloed = !tracks[size_t(track)].soloed;
  Edited();
  UpdateSoundingFlags();
}

void ArrangementEditor::ToggleLanes(int track) {
  if (!IsTrack(track)) return;
  SeqTrack& owner = tracks[size_t(track)];
  owner.lanesShown = !owner.lanesShown;
  if (owner.lanesShown && owner.lanes.empty()) AddAutomationLane(track);
  Edited();
}

bool ArrangementEditor::IsArmed(int track) const {
  const auto& armed = plugin.panels.trackRecordArm;
  return track >= 0 && track < int(armed.size()) && armed[size_t(track)];
}

bool ArrangementEditor::IsOscOff(int track) const {
  return IsOscTrack(track) && plugin.ParamValue(ParamIndex::Block(track, kSlotOscOn)) < 0.5;
}

void ArrangementEditor::SwitchOscOn(int track) {
  plugin.EditParam(ParamIndex::Block(track, kSlotOscOn), 1);
  UpdateSoundingFlags();
  TellWindow();
}

void ArrangementEditor::ToggleArm(int track) {
  if (track == kMicTrack) {
    plugin.SetMicTrackArmed(!plugin.transport.micTrackArmed);
    CollectMicRecordings();
    const std::string problem = plugin.transport.micTrackArmed ? WhyInputIsClosed(plugin) : "";
    if (!problem.empty()) {
      mWindow->ShowMessage(problem + " This track will record silence.", "Mic SC Recording");
    }
    return TellWindow();
  }
  const bool on = !IsArmed(track);
  const int linked = IsOscTrack(track) ? links.Closure(1 << track) : 1 << track;
  for (int t = 0; t <= kGlobalTrack; ++t) {
    bool& armed = plugin.panels.trackRecordArm[size_t(t)];
    if (!(linked >> t & 1) || armed == on) continue;
    if (!on) recorder.EndTrackRecording(t);
    armed = on;
  }
  recorder.UpdateRecordingState();
  plugin.requests.Ask(kRedrawAll);
}

void ArrangementEditor::SetLengthBars(int bars) {
  constexpr int kMostBars = 128;
  if (bars < 1 || bars > kMostBars || !BeforeEdit()) return;
  const float bar = BarLengthBeats();
  const float longest = std::floor(ProjectLimits::kLongestProject / bar) * bar;
  lengthBeats = std::clamp(float(bars) * bar, std::min(bar, longest), longest);
  locateBeat = std::min(locateBeat, LastGridBeat());
  cursorBeat = std::min(cursorBeat, LastGridBeat());
  loopEnd = std::min(loopEnd, lengthBeats);
  if (loopStart >= loopEnd) loopStart = loopEnd = 0;
  Edited();
  plugin.CancelSequencerJump();
  queuedRegion = -1;
  plugin.SetSequencerPlaying(playing, cursorBeat);
  transport.ApplyPlayRange();
}

}  // namespace zarvine
