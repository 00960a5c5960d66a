#include "fxedition/ui/links/MacroLinkOverlay.h"

#include <algorithm>

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/ControlTags.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/block/BlocksPanel.h"
#include "fxedition/ui/links/Links.h"
#include "fxedition/ui/links/ModLinks.h"
#include "fxedition/ui/links/ModulatableKnob.h"
#include "ui/kit/LinkRings.h"
#include "ui/kit/SourceColours.h"

namespace fxedition {

MacroLinkOverlay::MacroLinkOverlay() : IControl({}) { mPaintedOnly = true; }

// ---- Pointer

// The handles of macros take their own presses: another one is picked, the same one let go.
bool MacroLinkOverlay::IsHit(float x, float y) const {
  if (!IControl::IsHit(x, y) || !EditorOf(*this).links->mode.IsPicking()) return false;
  for (int m = 0; m < kMacros; ++m) {
    const IControl* handle = GetUI()->GetControlWithTag(kTagMacroLink + m);
    if (handle && handle->IsHit(x, y)) return false;
  }
  return true;
}

// A macro stays picked for one knob after the other, a block's own source for one.
void MacroLinkOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  Links& links = *EditorOf(*this).links;
  const int source = links.mode.source;
  const ModulatableKnob* knob = links.TargetAt(x, y);
  const bool stays = source < kSourceLfo && knob && CanLink(source, knob->GetParamIdx());
  links.DropLinkAt(x, y);
  if (!stays) links.EndLinkDrag();
}

void MacroLinkOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  EditorOf(*this).ScrollContent(x, y, mod, notches);
}

void MacroLinkOverlay::OnMouseOver(float x, float y, const IMouseMod&) {
  EditorOf(*this).links->PointAt(x, y);
}

// ---- Where lines begin and end

LinkModeState::Point MacroLinkOverlay::CentreOf(int tag) const {
  const IControl* control = GetUI()->GetControlWithTag(tag);
  if (!control || control->IsHidden()) return {};
  return {control->mRECT.CentreX(), control->mRECT.CentreY()};
}

LinkModeState::Point MacroLinkOverlay::LfoTab(int block, int lfo) const {
  const IControl* strip = GetUI()->GetControlWithTag(kTagLfoTabs + block);
  if (!strip || strip->IsHidden()) return {};
  constexpr float kSelected = 0.34f, kOther = 0.22f;  // of the strip's width
  const int selected = PluginOf(*this).lfoTabPage[size_t(block)];
  const float before = kOther * float(lfo) + (selected < lfo ? kSelected - kOther : 0);
  const float width = selected == lfo ? kSelected : kOther;
  return {strip->mRECT.L + (before + width / 2) * strip->mRECT.Width(), strip->mRECT.CentreY()};
}

// In the presets' field, for the pedals.
LinkModeState::Point MacroLinkOverlay::FxLamp() const {
  const Point field = CentreOf(kTagPresetDisplay);
  if (!field.IsSet()) return {};
  return {GetUI()->GetControlWithTag(kTagPresetDisplay)->mRECT.R - 40, field.y};
}

LinkModeState::Point MacroLinkOverlay::FindHandle(int source) const {
  const ModSource found = FindModSource(source);
  if (found.IsShared() && found.row < kMacros) return CentreOf(kTagMacroLink + found.row);
  if (found.IsOwn() && found.row < kLfos) return LfoTab(found.oscillator, found.row);
  return {};
}

LinkModeState::Point MacroLinkOverlay::FindInBlock(int param) const {
  const int block = param / kBlockSlots, slot = param % kBlockSlots;
  const int lfo = (slot - kSlotLfo) / kLfoFields;
  if (slot >= kSlotVocLow && slot <= kSlotVocTrack) return CentreOf(kTagVocoderView + block);
  if (slot >= kSlotFxOn && slot <= kSlotGate) return CentreOf(kTagDriveCrushView + block);
  return slot >= kSlotLfo && lfo < kLfos ? LfoTab(block, lfo) : Point{};
}

// ---- Drawing

void MacroLinkOverlay::Draw(IGraphics& g) {
  const LinkModeState& mode = EditorOf(*this).links->mode;
  const int source = mode.IsLinking() ? mode.source : mode.highlightedSource;
  if (source >= 0) DrawTargets(g, source);
  if (mode.IsLinking()) {
    DrawSourceOnItsWay(g, ModSourceColour(source), mode.linkAnchor.x, mode.linkAnchor.y,
                       mode.pointer.x, mode.pointer.y, mode.IsDragging());
  }
  const Editor& editor = EditorOf(*this);
  if (!editor.IsBoardShown() && !editor.blocks->IsDrawing()) DrawSendConnections(g);
}

void MacroLinkOverlay::DrawTargets(IGraphics& g, int source) const {
  const Editor& editor = EditorOf(*this);
  const Point from = FindHandle(source);
  if (!from.IsSet()) return;
  const IColor colour = ModSourceColour(source);
  for (const ModulatableKnob* knob : editor.links->knobs) {
    const int param = knob->GetParamIdx();
    if (!knob->LinkedSources()[size_t(source)]) continue;
    Point to;
    if (FxParamLayout::IsBlockParam(param) && editor.IsBoardShown()) continue;
    if (!knob->IsHidden()) {
      const IRECT area = knob->visiblePart.IsEmpty() ? g.Bounds() : knob->visiblePart;
      to = {std::clamp(knob->Dial().CentreX(), area.L, area.R),
            std::clamp(knob->Dial().CentreY(), area.T, area.B)};
    } else if (FxParamLayout::IsBlockParam(param)) {
      to = FindInBlock(param);
    } else if (!editor.IsBoardShown()) {
      to = FxLamp();
    }
    if (!to.IsSet()) continue;
    g.DrawLine(colour, from.x, from.y, to.x, to.y, 2);
    g.FillCircle(colour, to.x, to.y, 4);
  }
}

void MacroLinkOverlay::DrawSendConnections(IGraphics& g) const {
  const ZarvineFX& effects = PluginOf(*this);
  constexpr IColor kWhite{255, 255, 255, 255};
  g.PathClipRegion(EditorOf(*this).Content());
  for (int b = 0; b < kBlocks; ++b) {
    const auto value = [&](int slot) { return effects.ParamValue(FxParamLayout::Block(b, slot)); };
    const IControl* menu = g.GetControlWithTag(kTagSendTarget + b);
    const bool sends = value(kSlotFm) >= 0.5 || value(kSlotAm) >= 0.5;
    if (!menu || menu->IsHidden() || value(kSlotOscOn) < 0.5 || !sends) continue;
    const float x = menu->mRECT.CentreX(), top = menu->mRECT.B, y = top + 14 + 4 * float(b);
    for (int other = 0; other < kBlocks; ++other) {
      const IControl* target = g.GetControlWithTag(kTagSendTarget + other);
      if (other == b || !target || !(int(value(kSlotSendTo)) >> other & 1)) continue;
      // Beside the other block, on the side that is nearer.
      const float left = target->mRECT.L - 50, to = left + (left + 260 > x ? 20.0f : 500.0f);
      const float end = target->mRECT.T + 29;
      g.DrawLine(kWhite, x, top, x, y, 1.5f);
      g.DrawLine(kWhite, x, y, to, y, 1.5f);
      g.DrawLine(kWhite, to, y, to, end, 1.5f);
      g.FillCircle(kWhite, to, end, 3);
    }
  }
  g.PathClipRegion();
}

}  // namespace fxedition
