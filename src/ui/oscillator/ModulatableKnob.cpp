#include "ui/oscillator/ModulatableKnob.h"

#include <algorithm>
#include <cmath>

#include "framework/core/Clock.h"
#include "plugin/GlobalLinks.h"
#include "plugin/LinkReach.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "ui/kit/KnobDrag.h"
#include "ui/kit/SourceColours.h"
#include "ui/modulation/MacroLinkOverlay.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr int64_t kSecondClick = 250'000'000;  // ns from the last release
constexpr float kDragTravel = 12;

}  // namespace

ModulatableKnob::ModulatableKnob(const IRECT& r, int param, const std::string& label,
                                 const IVStyle& style, Layout layout)
    : EditorKnob(r, param, label, style, layout) {}

void ModulatableKnob::OnAttached() {
  EditorOf(*this).modulatableKnobs.push_back(this);
  UpdateLinkMask();
}

void ModulatableKnob::UpdateLinkMask() {
  linkMask = GetLinkMask(PluginOf(*this), GetParamIdx());
  SetDirty(false);
}

bool ModulatableKnob::IsHit(float x, float y) const {
  if (mHide || !IsReachable(*this, y)) return false;
  if (!visiblePart.IsEmpty() && !visiblePart.Contains(x, y)) return false;
  const float radius = std::min(mWidgetRECT.Width(), mWidgetRECT.Height()) / 2 - 1;
  return std::hypot(x - mWidgetRECT.CentreX(), y - mWidgetRECT.CentreY()) <= radius;
}

// ---- Turning ----

bool ModulatableKnob::IsSecondClick(float x, float y) const {
  const float reach = std::max({mWidgetRECT.Width(), mWidgetRECT.Height(), 28.0f});
  return mLastRelease.time > 0 && Now() - mLastRelease.time < kSecondClick &&
         std::hypot(x - mLastRelease.x, y - mLastRelease.y) <= reach;
}

void ModulatableKnob::OnMouseDown(float x, float y, const IMouseMod& mod) {
  mTravel = 0;
  mLastReset = nullptr;
  EditorOf(*this).CloseGainFaderPopups(this);
  EditorOf(*this).ClearLinkTargetHover();
  HighlightMacro(true, x, y);
  if (TakeLinkPress(*this, GetParamIdx(), x, y)) return;
  if (IsSecondClick(x, y)) return OnMouseDblClick(x, y, mod);
  IVKnobControl::OnMouseDown(x, y, mod);
  mDragValue = GetValue();
}

void ModulatableKnob::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  mTravel += std::fabs(dX) + std::fabs(dY);
  if (mLastReset) return ResetOthersAt(x, y, mod);
  if (!IsPressed() || (dX == 0 && dY == 0)) return;
  const float way = KnobGearing(GetParam(), mGearing) * (mod.S || mod.C ? kFineGearing : 1);
  mDragValue = std::clamp(mDragValue + double(dX - dY) / double(way), 0.0, 1.0);
  SetValueFromUserInput(NearestKnobStep(GetParam(), mDragValue));
  if (IsForAllOscillators(*this, mod)) SetParamOnAllOscillators(*this, GetValue());
}

void ModulatableKnob::OnMouseUp(float x, float y, const IMouseMod& mod) {
  const bool wasClick = IsPressed() && mTravel <= kDragTravel * std::max(mScale, 1.0f);
  mLastRelease = {wasClick ? Now() : 0, x, y};
  mLastReset = nullptr;
  HighlightMacro(false);
  IVKnobControl::OnMouseUp(x, y, mod);
}

void ModulatableKnob::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  mLastRelease = {};
  mLastReset = nullptr;
  HighlightMacro(false);
  IVKnobControl::OnTouchCancelled(x, y, mod);
}

void ModulatableKnob::OnMouseDblClick(float, float, const IMouseMod& mod) {
  mLastReset = this;
  Reset(mod);
}

void ModulatableKnob::Reset(const IMouseMod& mod) {
  SetValueToDefault();
  if (IsForAllOscillators(*this, mod)) SetParamOnAllOscillators(*this, GetValue());
}

void ModulatableKnob::ResetOthersAt(float x, float y, const IMouseMod& mod) {
  for (ModulatableKnob* knob : EditorOf(*this).modulatableKnobs) {
    if (knob == mLastReset || !knob->IsHit(x, y)) continue;
    mLastReset = knob;
    return knob->Reset(mod);
  }
}

void ModulatableKnob::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  ForwardMouseWheelToScroll(*this, x, y, mod, notches);
}

// ---- Links ----

void ModulatableKnob::OnMouseOver(float x, float y, const IMouseMod& mod) {
  IVKnobControl::OnMouseOver(x, y, mod);
  HoverLinkTarget(*this, GetParamIdx(), true);
}

void ModulatableKnob::OnMouseOut() {
  IVKnobControl::OnMouseOut();
  if (GetUI()->IsCaptured(this)) return;
  HoverLinkTarget(*this, GetParamIdx(), false);
  HighlightMacro(false);
}

// Lines lead from a macro to all it moves while its knob is held.
void ModulatableKnob::HighlightMacro(bool on, float x, float y) {
  const int macro = GetParamIdx() - kParamMacro;
  if (macro < 0 || macro >= kMacros) return;
  Editor& editor = EditorOf(*this);
  LinkModeState& mode = editor.linkMode;
  if (mode.IsLinking() || (!on && mode.highlightedSource != kSourceMacro + macro)) return;
  mode.highlightedSource = on ? kSourceMacro + macro : kNoSource;
  mode.linkAnchor = {mWidgetRECT.CentreX(), mWidgetRECT.CentreY()};
  mode.pointer = {x, y};
  if (!on) mode.linkAnchor = {};
  editor.macroLinkOverlay->SetDirty(false);
}

// ---- Drawing ----

void ModulatableKnob::DrawLinks(IGraphics& g, const KnobFace& face) const {
  if (EditorOf(*this).linkMode.IsLinking()) DrawLinkMode(g, face);
  if (linkMask != 0) DrawRings(g, face);
}

// What a press or a drop would do: make a link, or remove it.
void ModulatableKnob::DrawLinkMode(IGraphics& g, const KnobFace& face) const {
  const LinkModeState& mode = EditorOf(*this).linkMode;
  const int source = mode.source, param = GetParamIdx();
  const IColor colour = ModSourceColour(source);
  const bool linked = source == kSourceOscillators
                          ? (linkMask & kLinkOscillators) != 0
                          : IsLink(GetLinkDepth(PluginOf(*this), source, param));
  if (linked) DrawLinkedCross(g, face, colour);
  if (mode.hoveredTarget == param) DrawLinkHalo(g, face, colour, true);
}

void ModulatableKnob::DrawRings(IGraphics& g, const KnobFace& face) const {
  const Zarvine& plugin = PluginOf(*this);
  const int param = GetParamIdx(), section = GetParamSectionId(param);
  const int oscillator = section < 0 ? -1 : section / kBlockSections;
  LinkRings rings(g, face);
  for (const ModLinkEntry& link : GetLinks(plugin, param)) {
    const auto at = [&](double source) { return float(KnobMovedBy(plugin, link, param, source)); };
    rings.DrawBetween(ModSourceColour(link.source), FindModSource(link.source).IsOwn(), at(-1),
                      at(1), at(GetSourceValue(plugin, link.source, oscillator)));
  }
}

}  // namespace zarvine
