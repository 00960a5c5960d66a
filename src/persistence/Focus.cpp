// One oscillator in focus with all that it is connected to.
#include <array>

#include "persistence/PanelState.h"
#include "plugin/HeldKeys.h"
#include "plugin/Reach.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

bool Zarvine::HasFocusedOscillator() const { return panels.focusedOscillator >= 0; }

void Zarvine::UpdateFocusGroup() {
  const int focused = panels.focusedOscillator;
  if (!IsOscillator(focused)) return ClearOscillatorFocus();
  std::array<int, kOscillators> linkGroup;  // of their tracks
  {
    std::lock_guard lock(projectMutex);
    for (size_t o = 0; o < kOscillators; ++o) linkGroup[o] = project.tracks[o].linkGroup;
  }
  const auto follows = [&](int a, int b) {
    const int group = linkGroup[size_t(a)];
    return ResolveArpLinkRoot(b) == a || SendsTo(a, b) ||
           (group != 0 && group == linkGroup[size_t(b)]);
  };
  panels.focusMask = ReachFrom(1 << focused, kOscillators,
                               [&](int a, int b) { return follows(a, b) || follows(b, a); });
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
  if (HasFocusedOscillator()) UpdateFocusGroup();
}

}  // namespace zarvine
