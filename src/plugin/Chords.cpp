// Hold, chords, one-key flip and the scale that keys snap to.
#include <algorithm>
#include <cstdlib>

#include "dsp/ScaleSnap.h"
#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

constexpr uint32_t kKeysReleased = kRedrawHold | kRedrawKeyboards | kReleasePressedKeys;

}  // namespace

void Zarvine::SetHold(bool on) {
  std::lock_guard lock(engineMutex);
  if (on == heldKeys.holdOn) return;
  heldKeys.SetHold(on);
  requests.Ask(on ? kRedrawHold : kKeysReleased);
}

void Zarvine::SetOneKeyFlip(bool on) {
  std::lock_guard lock(engineMutex);
  if (on == heldKeys.oneKeyFlip) return;
  heldKeys.SetOneKeyFlip(on);
  ChordChanged(kRedrawHold);
}

void Zarvine::StartChordRecording() {
  std::lock_guard lock(engineMutex);
  heldKeys.StartChordRecording();
  requests.Ask(kRedrawHold | kRedrawKeyboards);
}

void Zarvine::StopChordRecording() {
  RecordCompoundEdit([&] {
    const std::scoped_lock lock(projectMutex, engineMutex);
    heldKeys.StopChordRecording();
    ChordChanged(kKeysReleased);
  });
}

void Zarvine::ClearChord() { RestoreChord({}, false); }

void Zarvine::SetChordPlayback(bool on) {
  std::lock_guard lock(engineMutex);
  heldKeys.SetChordPlayback(on);
  ChordChanged(on ? kRedrawHold : kKeysReleased);
}

void Zarvine::RestoreChord(const std::vector<int>& intervals, bool playback) {
  std::vector<int> chord;
  for (int interval : intervals) {
    const bool isUseful = interval > -kKeys && interval < kKeys;
    if (isUseful && std::find(chord.begin(), chord.end(), interval) == chord.end()) {
      chord.push_back(interval);
    }
  }
  const std::scoped_lock lock(projectMutex, engineMutex);
  heldKeys.SetChord(chord, playback);
  ChordChanged(kKeysReleased);
}

const char* Zarvine::ScaleName(int scale) {
  return scale >= 0 && scale < kScales ? kScaleTable[scale].name : "Off";
}

void Zarvine::SetScale(int root, int scale) {
  std::lock_guard lock(engineMutex);
  const int oldRoot = heldKeys.scaleRoot, oldScale = heldKeys.scaleIndex;
  heldKeys.SetScale(root, scale);
  if (heldKeys.scaleRoot == oldRoot && heldKeys.scaleIndex == oldScale) return;
  ChordChanged(kRedrawHold | kRedrawKeyboards);
}

// Presets keep the chord and the scale.
void Zarvine::ChordChanged(uint32_t redraw) {
  if (!bulkUpdateActive) stateModified = true;
  requests.Ask(redraw);
}

}  // namespace zarvine
