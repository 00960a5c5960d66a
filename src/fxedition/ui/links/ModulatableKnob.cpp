/*
 * Turns a parameter by dragging, resets it on a second click and draws the reach of its links
 * around the dial. A press either starts a turn or, soon after a click, a reset that dragging
 * carries on to other knobs; mLastReset tells the two apart until the release. Attaching registers
 * the knob in the shared Links, where companions and TargetAt find it. UpdateLinkMask has to run
 * when links change, since drawing relies on the mask to know whether there are any.
 */
#include "fxedition/ui/links/ModulatableKnob.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/core/Clock.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/links/ModLinks.h"
#include "ui/kit/KnobDrag.h"
#include "ui/kit/SourceColours.h"

namespace fxedition {

namespace {

constexpr int64_t kSecondClick = 250'000'000;  // ns from the last release
constexpr float kClickTravel = 12;             // more is a drag

Links& LinksOf(const IControl& control) { return *EditorOf(control).links; }

}  // namespace

ModulatableKnob::ModulatableKnob(const IRECT& r, int param, const std::string& label,
                                 const IVStyle& style, Layout layout, bool centred)
    : EditorKnob(r, param, label, style, layout) {
  if (centred) mAnchorAngle = 0;
}

void ModulatableKnob::OnAttached() {
  LinksOf(*this).knobs.push_back(this);
  UpdateLinkMask();
}

void ModulatableKnob::UpdateLinkMask() {
  mLinked.reset();
  for (const ModLinkEntry& link : GetLinks(PluginOf(*this), GetParamIdx())) {
    // One bit for each source id; an id is listed at most once, and only when its depth is large
    // enough to be shown.
    mLinked.set(size_t(link.source));
  }
  SetDirty(false);
}

bool ModulatableKnob::IsHit(float x, float y) const {
  // An empty visiblePart means that nothing clips the knob.
  if (mHide || (!visiblePart.IsEmpty() && !visiblePart.Contains(x, y))) return false;
  const float around = mLayout == kPedal ? 5 : 0;
  return mWidgetRECT.Grow(around).Contains(x, y);
}

// ---- Turning ----

void ModulatableKnob::OnMouseDown(float x, float y, const IMouseMod& mod) {
  mLastReset = nullptr;
  mTravel = 0;
  // Taking the time out lets one release serve one second click at most.
  const int64_t released = std::exchange(mReleased, 0);
  // A press 200 ms after the release resets the knob, one after 300 ms starts a turn.
  if (released > 0 && Now() - released < kSecondClick) {
    mLastReset = this;
    return Reset(mod);
  }
  IVKnobControl::OnMouseDown(x, y, mod);
  mDragValue = GetValue();
}

void ModulatableKnob::OnMouseDrag(float x, float y, float, float dY, const IMouseMod& mod) {
  if (mLastReset) {
    ModulatableKnob* knob = LinksOf(*this).TargetAt(x, y);
    // The knob reset last is skipped while the pointer stays on it. Gaps between knobs don't clear
    // mLastReset, so coming back to the same one doesn't reset it again.
    if (!knob || knob == mLastReset) return;
    mLastReset = knob;
    return knob->Reset(mod);
  }
  if (!IsPressed() || dY == 0) return;
  mTravel += std::abs(dY);
  // The distance that covers the whole range: at 200, moving up by 20 adds 0.1.
  const float way = KnobGearing(GetParam(), mGearing) * (mod.S || mod.C ? kFineGearing : 1);
  // The exact position is kept apart from the stepped value. With steps at 0, 0.5 and 1, moves of
  // 0.1 would be rounded back to 0 each time; added up here, the third reaches 0.3 and the knob
  // goes to 0.5.
  mDragValue = std::clamp(mDragValue - double(dY) / double(way), 0.0, 1.0);
  SetValueFromUserInput(NearestKnobStep(GetParam(), mDragValue));
  SetOnAllBlocks(mod);
}

void ModulatableKnob::OnMouseUp(float x, float y, const IMouseMod& mod) {
  // Travel adds up both directions, so 6 up and 6 down is a drag already and the next press won't
  // reset.
  mReleased = IsPressed() && mTravel < kClickTravel ? Now() : 0;
  mLastReset = nullptr;
  IVKnobControl::OnMouseUp(x, y, mod);
}

void ModulatableKnob::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  // A cancelled touch isn't a click, so the next press starts afresh.
  mReleased = 0;
  mLastReset = nullptr;
  IVKnobControl::OnTouchCancelled(x, y, mod);
}

void ModulatableKnob::Reset(const IMouseMod& mod) {
  SetValueToDefault();
  SetOnAllBlocks(mod);
}

void ModulatableKnob::SetOnAllBlocks(const IMouseMod& mod) {
  const int param = GetParamIdx();
  if (!mod.A || !FxParamLayout::IsBlockParam(param)) return;
  for (int b = 0; b < kBlocks; ++b) {
    // Blocks hold the same parameters in the same slots, so the remainder names this one in each
    // of them.
    const int other = FxParamLayout::Block(b, param % kBlockSlots);
    if (other == param) continue;
    GetDelegate()->SendParameterValueFromUI(other, GetValue());
    GetUI()->TakeParameter(other, GetValue());
  }
}

void ModulatableKnob::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  EditorOf(*this).ScrollContent(x, y, mod, notches);
}

// ---- Links ----

void ModulatableKnob::DrawLinks(IGraphics& g, const KnobFace& face) const {
  const ZarvineFX& effects = PluginOf(*this);
  const LinkModeState& mode = LinksOf(*this).mode;
  const int param = GetParamIdx();
  // CanLink is asked before mode.source serves as an index into the mask.
  if (CanLink(mode.source, param)) {
    const IColor colour = ModSourceColour(mode.source);
    if (mLinked[size_t(mode.source)]) DrawLinkedCross(g, face, colour);
    if (mode.hoveredTarget == param) DrawLinkHalo(g, face, colour, true);
  }
  if (mLinked.none()) return;
  // Parameters outside the blocks show the player's sources as block 0 has heard them.
  const int block = FxParamLayout::IsBlockParam(param) ? param / kBlockSlots : 0;
  LinkRings rings(g, face);
  for (const ModLinkEntry& link : GetLinks(effects, param)) {
    if (link.source >= kSourceArp) continue;  // what they play is over in a moment
    const auto at = [&](double source) { return float(KnobMovedBy(effects, link, param, source)); };
    // The ring runs between the two ends of the source: for a knob at 0.5 and an LFO at depth 0.4,
    // from 0.3 to 0.7, with the marker at its present value.
    rings.DrawBetween(ModSourceColour(link.source), link.source >= kSourceLfo, at(-1), at(1),
                      at(GetSourceValue(effects, link.source, block)));
  }
}

}  // namespace fxedition
