// One oscillator in focus with all that it is connected to, and the tracks that record with it.
#include "persistence/PanelState.h"
#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

namespace {

// Oscillators from `first` on that are connected, directly or through others.
template <typename Relation>
int ConnectedTo(int first, const Relation& areConnected) {
  int group = 1 << first;
  for (int before = 0; before != group;) {
    before = group;
    for (int a = 0; a < kOscillators; ++a) {
      for (int b = 0; b < kOscillators; ++b) {
        const bool inside = group >> a & 1;
        if (inside && a != b && (areConnected(a, b) || areConnected(b, a))) group |= 1 << b;
      }
    }
  }
  return group;
}

}  // namespace

bool Zarvine::HasFocusedOscillator() const { return panels.focusedOscillator >= 0; }

void Zarvine::UpdateFocusGroup() {
  const int focused = panels.focusedOscillator;
  if (focused < 0 || focused >= kOscillators) return ClearOscillatorFocus();
  panels.focusMask = ConnectedTo(focused, [this](int a, int b) {
    const int group = editor ? editor->sequencer->LinkGroup(a) : 0;
    return ResolveArpLinkRoot(b) == a || SendsTo(a, b) ||
           (group != 0 && group == editor->sequencer->LinkGroup(b));
  });
  {
    std::lock_guard lock(engineMutex);
    heldKeys.SetFocus(panels.focusMask);  // keys end on the others
  }
  requests.Ask(kRedrawAll);
}

void Zarvine::ClearOscillatorFocus() {
  if (panels.focusedOscillator < 0 && panels.focusMask == 0xFF) return;
  panels.focusedOscillator = -1;
  panels.focusMask = 0xFF;
  {
    std::lock_guard lock(engineMutex);
    heldKeys.SetFocus(panels.focusMask);
  }
  requests.Ask(kRedrawAll);
}

void Zarvine::ApplyArpLinkChange() {
  {
    std::lock_guard lock(engineMutex);
    SyncArpLinks();
  }
  if (editor) editor->sequencer->ApplyTrackLinks();
  if (HasFocusedOscillator()) UpdateFocusGroup();
}

int Zarvine::GetRecordArmGroup(int oscillator) const {
  if (oscillator < 0 || oscillator >= kOscillators) return 0;
  return ConnectedTo(oscillator, [this](int a, int b) {
    if (!editor) return SendsTo(a, b);
    const SequencerView& sequencer = *editor->sequencer;
    const int group = sequencer.LinkGroup(a);
    return sequencer.TracksLinked(a, b) || (group != 0 && group == sequencer.LinkGroup(b));
  });
}

void Zarvine::SetOscillatorRecordArm(int oscillator, bool on) {
  const int group = GetRecordArmGroup(oscillator);
  if (group == 0) return;
  for (int track = 0; track < kOscillators; ++track) {
    bool& armed = panels.trackRecordArm[size_t(track)];
    if (!(group >> track & 1) || armed == on) continue;
    if (editor) editor->sequencer->RestartTrackRecording(track);
    armed = on;
  }
  if (editor) editor->sequencer->UpdateRecordingState();
  requests.Ask(kRedrawAll);
}

}  // namespace zarvine
