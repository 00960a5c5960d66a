#pragma once

#include <bitset>
#include <string>
#include <vector>

#include "engine/ModSources.h"
#include "fxedition/ui/Section.h"
#include "ui/kit/LinkModeState.h"
#include "ui/kit/ShownOnly.h"

namespace fxedition {

class MacroLinkOverlay;
class ModIntensityOverlay;
class ModMultiplierKnob;
class ModulatableKnob;

// The links between modulation sources and knobs: sources on their way to a knob, and the layers
// that show links above all other controls.
class Links : public Section {
 public:
  using Section::Section;
  using Sources = std::bitset<kModSourceIds>;

  void Build() override;
  void Layout() override;
  void Idle() override;
  void OnStateLoaded() override;
  bool TakeKey(const IKeyPress& key) override;  // Escape lets go of a source on its way

  // ---- A source on its way, see LinkGesture. Nothing is linked that isn't seen.
  LinkModeState mode;
  ModulatableKnob* TargetAt(float x, float y) const;  // null none
  void PointAt(float x, float y);                     // its line ends there
  void DropLinkAt(float x, float y);  // makes its link to the knob there, or removes it
  void Toggle(int param);
  void EndLinkDrag();
  // Lines lead from the source's handle to all that it moves, while none is on its way. -1: none.
  void Highlight(int source);

  // ---- Depths
  void SetDepth(int source, int param, double depth);
  void Changed(int param);  // after other changes of its links

  // Each enters itself when it is attached.
  std::vector<ModulatableKnob*> knobs;
  std::vector<ModMultiplierKnob*> companions;

 private:
  Sources FindMovedSources();

  MacroLinkOverlay* mLines = nullptr;
  ModIntensityOverlay* mDials = nullptr;
  ShownOnly<ModulatableKnob> mShownKnobs;
  double mValues[kModSourceIds] = {};  // as they were drawn
  bool mUnsaved = false;               // the host doesn't know yet
};

}  // namespace fxedition
