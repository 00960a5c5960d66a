#include "ui/routing/FXPedalBody.h"

#include <algorithm>
#include <cmath>

#include "engine/fx/PedalBoard.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/routing/FXOverlay.h"
#include "ui/routing/PedalSends.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr int kReverbPage = 2269;  // parameter of chain 1
constexpr float kDragStart = 5, kReach = 6, kRise = 20;
constexpr int kHintAll = 50110, kHintSum = 50111;

}  // namespace

FXPedalBody::FXPedalBody(const IRECT& r, FxNodeId node, const std::string& name,
                         const IColor& colour)
    : IControl(r, GetFxNodePedalType(node) == kPedalReverb
                      ? ParamIndex::FxParamForRow(node, kReverbPage)
                      : -1),
      mNode(node),
      mName(name),
      mColour(colour) {}

FXOverlay& FXPedalBody::Board() const { return *EditorOf(*this).fxOverlay; }
int FXPedalBody::Page() const { return GetValue() > 0.5; }

int FXPedalBody::KnobCell(int knob) const {
  return FindKnobCell(GetFxNodePedalType(mNode), knob, Page() == 1);
}

// Pages change elsewhere too, by undo or the host.
void FXPedalBody::SetValueFromDelegate(double value) {
  const int before = Page();
  IControl::SetValueFromDelegate(value);
  if (Page() != before) Board().LayoutPedals();
}

// ---- Parts ----

IRECT FXPedalBody::RoutingArea(const IRECT& card, bool isVolume) {
  if (isVolume) return {card.L, card.T + 36, card.R, card.B - 10};
  return {card.L, card.B - 81.25f, card.R, card.B};
}

IRECT FXPedalBody::ChipStrip() const {
  return {mRECT.L, mRECT.T - (mHovered != Part::kNone ? kRise : 0), mRECT.R, mRECT.T + kHead};
}

IRECT FXPedalBody::PartArea(Part part) const {
  const IRECT& r = mRECT;
  const float routing = RoutingArea(r, IsVolumeNode(mNode)).T;
  switch (part) {
    case Part::kHead:
      return PedalCard{r}.Head();
    case Part::kRemove:
      return PedalCard{r}.RemoveButton();
    case Part::kPage:
      return PedalCard{r}.PageSwitch();
    case Part::kAll:
      return {r.L + 4, routing + 1, r.L + 38, routing + 16};
    case Part::kSum:
      return {r.R - 38, routing + 1, r.R - 4, routing + 16};
    default:
      return {};
  }
}

FXPedalBody::Part FXPedalBody::PartAt(float x, float y) const {
  if (IsChip()) return ChipStrip().Contains(x, y) ? Part::kHead : Part::kNone;
  if (!Board().mRECT.Contains(x, y)) return Part::kNone;
  if (PartArea(Part::kRemove).Contains(x, y)) return Part::kRemove;
  if (IsReverb() && PartArea(Part::kPage).Contains(x, y)) return Part::kPage;
  if (PartArea(Part::kHead).Contains(x, y)) return Part::kHead;
  for (const Part part : {Part::kAll, Part::kSum}) {
    if (PartArea(part).Grow(kReach).Contains(x, y)) return part;
  }
  return Part::kNone;
}

bool FXPedalBody::IsHit(float x, float y) const {
  return !IsHidden() && PartAt(x, y) != Part::kNone;
}

std::optional<int> FXPedalBody::HintIdAt(float x, float y) const {
  const Part part = PartAt(x, y);
  return part == Part::kAll ? kHintAll : part == Part::kSum ? kHintSum : -1;
}

// ---- Pointer ----

void FXPedalBody::OnMouseDown(float x, float y, const IMouseMod&) {
  Zarvine& plugin = PluginOf(*this);
  mArmed = mDragging = false;
  mPressX = x;
  mPressY = y;
  switch (PartAt(x, y)) {
    case Part::kHead:
      mArmed = true;
      break;
    case Part::kRemove:
      mHovered = Part::kNone;  // the chip that it becomes lies elsewhere
      return Board().RemovePedalFromChain(mNode);
    case Part::kPage:
      SetValueFromUserInput(1 - Page());
      Board().LayoutPedals();
      break;
    case Part::kAll:
      SetPedalSend(plugin, mNode, -1, !GetsAnyOscillator(plugin, mNode));
      break;
    case Part::kSum:
      plugin.SetRoutingRowSum(mNode, !plugin.pedals.Sum(mNode));
      break;
    default:
      break;
  }
  SetDirty(false);
}

void FXPedalBody::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  if (!mArmed) return;
  mDragging |= std::hypot(x - mPressX, y - mPressY) >= kDragStart;
  if (mDragging) Board().UpdatePedalDrag(*this, x, y);
}

void FXPedalBody::OnMouseUp(float x, float y, const IMouseMod&) {
  if (mDragging) Board().DropPedal(*this, x, y);
  mArmed = mDragging = false;
}

void FXPedalBody::OnTouchCancelled(float, float, const IMouseMod&) {
  mArmed = mDragging = false;
  Board().CancelDrag();
  Board().LayoutPedals();
}

void FXPedalBody::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  Board().OnMouseWheel(x, y, mod, notches);
}

void FXPedalBody::OnMouseOver(float x, float y, const IMouseMod&) {
  const Part part = PartAt(x, y);
  if (part != mHovered) SetDirty(false);
  mHovered = part;
}

void FXPedalBody::OnMouseOut() {
  mHovered = Part::kNone;
  SetDirty(false);
}

// ---- Drawing ----

void FXPedalBody::Draw(IGraphics& g) {
  g.PathClipRegion(Board().mRECT);
  DrawCard(g);
  g.PathClipRegion();
}

void FXPedalBody::DrawCard(IGraphics& g) const {
  IRECT r = mRECT;
  if (IsChip() && mHovered != Part::kNone) r.T -= kRise;
  const IColor ground =
      IsVolumeNode(mNode) ? IColor::Opaque(58, 58, 58) : PedalCard::Ground(mColour);
  PedalCard{r}.Draw(g, mName, mColour, ground, Board().IsDragged(*this) ? 0.4f : 1);
  if (!IsChip()) DrawParts(g);
}

void FXPedalBody::DrawParts(IGraphics& g) const {
  const PedalCard card{mRECT};
  card.DrawRemoveButton(g, mHovered == Part::kRemove);
  if (IsReverb()) card.DrawPageSwitch(g, Page() == 1, mHovered == Part::kPage);
  const auto button = [&](Part part, const char* label, bool on) {
    const IRECT area = PartArea(part);
    const bool hovered = mHovered == part;
    const IColor colour =
        on ? IColor{hovered ? 200 : 160, 50, 180, 80} : IColor{hovered ? 140 : 100, 80, 80, 80};
    g.FillRoundRect(colour, area, 3);
    g.DrawRoundRect({hovered ? 200 : 140, 255, 255, 255}, area, 3);
    g.DrawText(Bold(11, kWhite), label, area);
  };
  button(Part::kAll, "ALL", GetsAllOscillators(PluginOf(*this), mNode));
  button(Part::kSum, "SUM", PluginOf(*this).pedals.Sum(mNode));
}

}  // namespace zarvine
