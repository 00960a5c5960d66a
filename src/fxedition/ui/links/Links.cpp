#include "fxedition/ui/links/Links.h"

#include <cmath>
#include <utility>

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/links/MacroLinkOverlay.h"
#include "fxedition/ui/links/ModIntensityOverlay.h"
#include "fxedition/ui/links/ModLinks.h"
#include "fxedition/ui/links/ModMultiplierKnob.h"
#include "fxedition/ui/links/ModulatableKnob.h"

namespace fxedition {

void Links::Build() {
  mLines = mEditor.graphics.AttachControl(new MacroLinkOverlay);
  mDials = mEditor.graphics.AttachControl(new ModIntensityOverlay);
}

void Links::Layout() {
  mLines->SetTargetAndDrawRECTs(mEditor.graphics.Bounds());
  mDials->SetTargetAndDrawRECTs(mEditor.graphics.Bounds());
}

void Links::OnStateLoaded() {
  EndLinkDrag();
  for (ModulatableKnob* knob : knobs) knob->UpdateLinkMask();
}

// ---- Sources on their way

bool Links::TakeKey(const IKeyPress& key) {
  if (key.code != IKeyPress::kEscape || !mode.IsLinking()) return false;
  EndLinkDrag();
  return true;
}

ModulatableKnob* Links::TargetAt(float x, float y) const {
  const IGraphics& graphics = mEditor.graphics;
  ModulatableKnob* behind = nullptr;  // an open list of dials, which may lie over other knobs
  for (int i = graphics.ControlCount(); i-- > 0;) {
    IControl* control = graphics.GetControl(i);
    if (control == mLines || control == mDials) continue;
    if (control->IsHidden() || control->mIgnoreMouse) continue;
    if (!control->IsHit(x, y) || control->IgnoresMouseAt(x, y)) continue;
    if (auto* knob = dynamic_cast<ModulatableKnob*>(control)) return knob;
    const auto* companion = dynamic_cast<ModMultiplierKnob*>(control);
    if (!companion) break;  // it covers what lies beneath
    if (!behind) behind = companion->Knob();
  }
  return behind;
}

void Links::PointAt(float x, float y) {
  mode.pointer = {x, y};
  const ModulatableKnob* target = TargetAt(x, y);
  const int param = target ? target->GetParamIdx() : -1;
  mLines->SetDirty(false);
  if (std::exchange(mode.hoveredTarget, param) != param) mEditor.RedrawAll();
}

void Links::DropLinkAt(float x, float y) {
  if (const ModulatableKnob* target = TargetAt(x, y)) Toggle(target->GetParamIdx());
}

void Links::Toggle(int param) {
  if (ToggleLink(mEditor.plugin, mode.source, param)) Changed(param);
}

void Links::EndLinkDrag() {
  mode = {};
  mEditor.RedrawAll();
}

void Links::Highlight(int source) {
  if (mode.IsLinking() || std::exchange(mode.highlightedSource, source) == source) return;
  mLines->SetDirty(false);
  mDials->SetDirty(false);
}

// ---- Depths

void Links::SetDepth(int source, int param, double depth) {
  SetLinkDepth(mEditor.plugin, source, param, depth);
  Changed(param);
}

void Links::Changed(int param) {
  mUnsaved = true;
  for (ModulatableKnob* knob : knobs) {
    if (knob->GetParamIdx() == param) knob->UpdateLinkMask();
  }
  mLines->SetDirty(false);
  mDials->SetDirty(false);
}

// ---- What moves

Links::Sources Links::FindMovedSources() {
  constexpr double kLeast = 2e-4;  // that can be seen
  Sources moved;
  for (int source = kSourceMacro; source < kSourceArp; ++source) {
    const double value = GetSourceValue(mEditor.plugin, source, 0);
    if (std::abs(value - mValues[source]) < kLeast) continue;
    mValues[source] = value;
    moved.set(size_t(source));
  }
  return moved;
}

void Links::Idle() {
  if (std::exchange(mUnsaved, false)) mEditor.plugin.Instance().host->StateChanged();
  mDials->UpdateOnIdle();
  const Sources moved = FindMovedSources();
  if (moved.none()) return;
  for (ModulatableKnob* knob : mShownKnobs.Among(knobs, mEditor.graphics)) {
    if ((knob->LinkedSources() & moved).any()) knob->SetDirty(false);
  }
}

}  // namespace fxedition
