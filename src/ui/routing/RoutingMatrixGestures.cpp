// What the pointer does on the routing matrix.
#include <algorithm>
#include <cmath>

#include "engine/fx/FxStageEdits.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/Zarvine.h"
#include "ui/kit/ScrollThumb.h"
#include "ui/routing/CarrierSwap.h"
#include "ui/routing/PedalSends.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

// Both are screen distances from the point of the press, whatever the zoom. A move of 12 starts a
// drag, but is too short to remove a route.
constexpr float kDragStart = 8, kDetach = 20;
constexpr float kHome = 8;         // around a card's own place, unzoomed
constexpr float kBarTravel = 480;  // for the whole range
constexpr float kFine = 4;
constexpr float kNotch = 48, kZoomNotch = 0.08f;
constexpr float kPinchJump = 80;

}  // namespace

// ---- What is where ----

MatrixPart RoutingMatrixOverlay::PartAt(float x, float y, float reach) const {
  if (!mView.Contains(x, y)) return {};
  const Point at = ToContent(x, y);
  // Reach is a screen distance, so it shrinks as the zoom grows: 6 at zoom 2 is 3 content units.
  // The chains are asked first, and the pedal rows when those answer kNone.
  const MatrixPart part = ChainPartAt({at.x - 8, at.y - 40}, reach / mZoom);
  if (part.kind != MatrixPart::kNone) return part;
  return PedalPartAt({at.x - mRowsAt.x, at.y - mRowsAt.y}, reach / mZoom);
}

// The swap handle is tried before the card because it can be hit without touching the card itself.
// Inside a card its controls come first; a point that meets none of them returns the card, which
// makes the rest of its surface clickable and draggable.
MatrixPart RoutingMatrixOverlay::ChainPartAt(Point at, float reach) const {
  for (const OscChains::Card& card : mChains.cards) {
    MatrixPart part{.kind = MatrixPart::kCard, .r = card.r};
    part.oscillator = card.oscillator;
    part.parent = card.parent;
    if (card.isSolePath && card.Swap().Grow(reach).Contains(at.x, at.y)) {
      part.kind = MatrixPart::kSwap;
      return part;
    }
    if (!card.r.Contains(at.x, at.y)) continue;
    for (const MatrixPart& inner : PartsOfCard(card, mOpenCards[size_t(card.oscillator)])) {
      if (inner.r.Grow(reach).Contains(at.x, at.y)) return inner;
    }
    return part;
  }
  return {};
}

// A point inside a row but on none of its parts ends the search with kNone, so a press there
// cannot take hold of the group around it. Group headers exist for stages of two or more pedals.
MatrixPart RoutingMatrixOverlay::PedalPartAt(Point at, float reach) const {
  if (mAddPedal.Grow(reach).Contains(at.x, at.y)) return {.kind = MatrixPart::kAddPedal};
  for (const PedalRows::Row& row : mRows.rows) {
    if (!row.r.Union(row.params).Contains(at.x, at.y)) continue;
    for (const MatrixPart& part : PartsOfRow(row)) {
      if (part.r.Grow(reach).Contains(at.x, at.y)) return part;
    }
    return {};
  }
  for (const PedalRows::Stage& stage : mRows.stages) {
    if (stage.pedals < 2 || !stage.Header().Grow(reach).Contains(at.x, at.y)) continue;
    MatrixPart part{.kind = MatrixPart::kGroup, .r = stage.Header()};
    part.stage = stage.index;
    return part;
  }
  return {};
}

// ---- Press ----

void RoutingMatrixOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  // A finger gets a margin around buttons and parts and a wider one around the scroll bars; a
  // mouse gets none.
  const float reach = mod.touch != 0 ? 6 : 0, barReach = mod.touch != 0 ? 10 : 0;
  mPinch.active = false;
  mPressedAt = mPointer = {x, y};
  if (DoneButton().Grow(reach).Contains(x, y)) return EditorOf(*this).ShowOverlay(this, false);
  if (CollapseButton().Grow(reach).Contains(x, y)) {
    mOpenCards.fill(false);
    mOpenRows.fill(false);
    return PlantChains();
  }
  const MatrixPart part = PartAt(x, y, reach);
  if (part.kind != MatrixPart::kNone) return PressPart(part, mod);

  // No part was hit, so the press pans unless a scroll bar claims it below.
  mPress = Press::kPan;
  for (const bool vertical : {true, false}) {
    const IRECT track = vertical ? VerticalTrack() : HorizontalTrack();
    if (track.IsAbsent() || !track.Grow(barReach).Contains(x, y)) continue;
    const IRECT thumb = vertical ? VerticalThumb() : HorizontalThumb();
    mPress = vertical ? Press::kVerticalThumb : Press::kHorizontalThumb;
    const bool onThumb = thumb.Grow(barReach).Contains(x, y);
    const float length = vertical ? thumb.Height() : thumb.Width();
    // Distance from the start of the thumb to the pointer, held through the drag so that the thumb
    // does not slip. On the bare track half the thumb is used instead: 30 for a thumb 60 long,
    // which centres it on the pointer.
    mGrab = !onThumb ? length / 2 : vertical ? y - thumb.T : x - thumb.L;
    if (!onThumb) OnMouseDrag(x, y, 0, 0, mod);  // it jumps there
    return SetDirty(false);
  }
}

void RoutingMatrixOverlay::PressPart(const MatrixPart& part, const IMouseMod& mod) {
  Zarvine& plugin = PluginOf(*this);
  const int o = part.oscillator;
  // Repeats Draw's transform to give a menu its place on screen. With mView.L 10, scroll 30, zoom
  // 2, origin 8 and part.r.L 5, left is 10 - 30 + 16 = -4 and the rectangle starts at 6.
  const auto onScreen = [&](const Point& origin) {
    const float left = mView.L - mScrollX + mZoom * origin.x;
    const float top = mView.T - mScrollY + mZoom * origin.y;
    return IRECT{left + mZoom * part.r.L, top + mZoom * part.r.T, left + mZoom * part.r.R,
                 top + mZoom * part.r.B};
  };
  mPart = part;
  switch (part.kind) {
    case MatrixPart::kBar:
      return BeginBar(part, mod);
    case MatrixPart::kCard:
      mPress = Press::kCard;
      return SetDirty(false);
    case MatrixPart::kGrip:
    case MatrixPart::kChip:
      mPress = Press::kPedal;
      return SetDirty(false);
    case MatrixPart::kGroup:
      mPress = Press::kStage;
      return SetDirty(false);
    default:
      break;
  }
  // The parts above begin a press that needs mPart until it ends. Those below act at once, so it
  // is cleared first and nothing is held when the release comes.
  mPart = {};
  switch (part.kind) {
    case MatrixPart::kSwap:
      SwapCarrierModulator(plugin, o, part.parent);
      return ReloadFromPlugin();
    case MatrixPart::kOpenCard:
      mOpenCards[size_t(o)] = !mOpenCards[size_t(o)];
      return PlantChains();
    case MatrixPart::kPower:
    case MatrixPart::kSwitch:
      plugin.EditParam(part.param, plugin.ParamValue(part.param) < 0.5);
      return ReloadFromPlugin();
    case MatrixPart::kWave:
      return ShowWaveMenu(o, onScreen({8, 40}));
    case MatrixPart::kBlend:
      return ShowBlendMenu(o, onScreen({8, 40}));
    case MatrixPart::kSend:
      SetPedalSend(plugin, part.node, o, plugin.ParamValue(part.param) < kOpenSend, true);
      break;
    case MatrixPart::kAll:
      // Any oscillator already reaching the pedal makes this ask for off, so a partly fed pedal is
      // emptied first, not filled up.
      SetPedalSend(plugin, part.node, -1, !GetsAnyOscillator(plugin, part.node), true);
      break;
    case MatrixPart::kClear:
      SetPedalSend(plugin, part.node, -1, false);
      break;
    case MatrixPart::kSum:
      plugin.SetRoutingRowSum(part.node, !plugin.pedals.Sum(part.node));
      break;
    case MatrixPart::kRemove:
      return Arrange(RemovePedal(mStages, part.node));
    case MatrixPart::kAddPedal:
      return ShowPedalMenu();
    default:
      break;
  }
  SetDirty(false);
}

// A bar returns to its default. Elsewhere the second click is passed on as a normal press, so that
// quick clicks on a switch are not lost.
void RoutingMatrixOverlay::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const MatrixPart part = PartAt(x, y);
  if (part.kind != MatrixPart::kBar) return OnMouseDown(x, y, mod);
  Zarvine& plugin = PluginOf(*this);
  plugin.EditParam(part.param, plugin.GetParam(part.param)->Default());
  SetDirty(false);
}

// ---- Bars ----

void RoutingMatrixOverlay::BeginBar(const MatrixPart& bar, const IMouseMod& mod) {
  Zarvine& plugin = PluginOf(*this);
  const IParam& param = *plugin.GetParam(bar.param);
  // A parameter with two states leaves nothing to drag, so it flips on the press and no bar press
  // begins.
  if (param.Kind() == IParam::Type::Bool) {
    plugin.EditParam(bar.param, !param.Bool());
    mPart = {};
    return SetDirty(false);
  }
  mPress = Press::kBar;
  mBarValue = param.Normalized();
  // Opens the host's edit gesture. EndPress closes it with mPart.param, so mPart must keep its
  // value until then.
  plugin.BeginInformHostOfParamChangeFromUI(bar.param);
  mHidesCursor = mod.touch == 0;
  if (mHidesCursor) GetUI()->HideMouseCursor();
  SetDirty(false);
}

// The larger of the two movements counts, with right and up raising the value. The full range
// takes at least 480 pixels, so 48 pixels add 0.1, or 0.025 with Shift or Ctrl; a bar 100 wide at
// zoom 2 needs 1000.
void RoutingMatrixOverlay::DragValueBar(float dX, float dY, const IMouseMod& mod) {
  const float step = std::abs(dX) >= std::abs(dY) ? dX : -dY;
  const float travel = std::max(kBarTravel, 5 * mZoom * mPart.r.Width());
  mBarValue = std::clamp(mBarValue + double(step / travel / (mod.S || mod.C ? kFine : 1)), 0., 1.);
  Zarvine& plugin = PluginOf(*this);
  const IParam& param = *plugin.GetParam(mPart.param);
  const double plain = param.Plain(mBarValue);
  // Rounding touches the value sent, not mBarValue. On a range of 0 to 4, two moves of 0.4 steps
  // each thus add up to 0.8 and reach 1; starting again from the rounded value would stay at 0.
  plugin.EditParam(mPart.param, param.Step() >= 1 ? std::round(plain) : plain);
  SetDirty(false);
}

// ---- Drag ----

void RoutingMatrixOverlay::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  if (mPinch.active) return;
  mPointer = {x, y};
  switch (mPress) {
    case Press::kNone:
      return;
    case Press::kBar:
      return DragValueBar(dX, dY, mod);
    case Press::kPan:
      return MoveTo(mScrollX - dX, mScrollY - dY);
    case Press::kVerticalThumb: {
      const IRECT track = VerticalTrack();
      if (track.IsAbsent()) return;
      return MoveTo(mScrollX, OffsetOfThumb(track.Height(), mMostY, y - mGrab - track.T));
    }
    case Press::kHorizontalThumb: {
      const IRECT track = HorizontalTrack();
      if (track.IsAbsent()) return;
      return MoveTo(OffsetOfThumb(track.Width(), mMostX, x - mGrab - track.L), mScrollY);
    }
    default:
      break;
  }
  // Once set, this stays set until EndPress, so bringing the pointer back to where it started does
  // not turn a drag into a click.
  mDragging |= std::hypot(x - mPressedAt.x, y - mPressedAt.y) > kDragStart;
  if (mDragging) UpdateDropTarget();
}

// The target is worked out anew for each move, and outside the view it stays empty, so releasing
// there never lands on a card or stage.
void RoutingMatrixOverlay::UpdateDropTarget() {
  mDrop = {};
  const Point at = ToContent(mPointer.x, mPointer.y);
  if (!mView.Contains(mPointer.x, mPointer.y)) return SetDirty(false);
  if (mPress == Press::kCard) {
    FindCardTarget({at.x - 8, at.y - 40});
  } else {
    FindPedalTarget({at.x - mRowsAt.x, at.y - mRowsAt.y});
  }
  SetDirty(false);
}

// The first card that accepts the drop is kept, but the search goes on: the own place, grown by
// kHome, may overlap a neighbour and then wins by clearing whatever was found.
void RoutingMatrixOverlay::FindCardTarget(Point at) {
  const int dragged = mPart.oscillator;
  for (const OscChains::Card& card : mChains.cards) {
    const bool own = card.oscillator == dragged;
    if (own && card.r.Grow(kHome).Contains(at.x, at.y)) {
      mDrop = {};
      mDrop.atHome = true;
      return;
    }
    if (own || mDrop.oscillator >= 0 || !card.r.Contains(at.x, at.y)) continue;
    if (mGraph.IsReachable(card.oscillator, dragged)) {
      mDrop.blocked = card.oscillator;
    } else {
      mDrop.oscillator = card.oscillator;
      mDrop.adds = !mGraph.Targets(dragged).empty() && at.x < card.r.CentreX();
    }
  }
}

// Returns the arrangement a drop would give and leaves mStages alone, which lets FindPedalTarget
// compare the two. Needs mDrop.stage to be 0 or more.
FxChainStages RoutingMatrixOverlay::StagesWithDrop() const {
  const int to = mDrop.stage;
  if (mPress == Press::kStage) {
    return mDrop.inGap ? MoveStage(mStages, mPart.stage, to) : MergeStage(mStages, mPart.stage, to);
  }
  return mDrop.inGap ? PutInGap(mStages, mPart.node, to) : PutInStage(mStages, mPart.node, to);
}

void RoutingMatrixOverlay::FindPedalTarget(Point at) {
  const int stages = int(mRows.stages.size());
  // There is one more gap than there are stages, hence the <=. Gaps are searched before stages and
  // win where they overlap.
  for (int gap = 0; gap <= stages && mDrop.stage < 0; ++gap) {
    if (!mRows.Gap(gap).Contains(at.x, at.y)) continue;
    mDrop.stage = gap;
    mDrop.inGap = true;
  }
  for (const PedalRows::Stage& stage : mRows.stages) {
    if (mDrop.stage < 0 && stage.r.Contains(at.x, at.y)) mDrop.stage = stage.index;
  }
  // Where it lies already.
  if (mDrop.stage >= 0 && StagesWithDrop() == mStages) mDrop = {};
}

// ---- Release ----

void RoutingMatrixOverlay::OnMouseUp(float x, float y, const IMouseMod&) {
  // The target is found again for the point of release. A press that never became a drag counts as
  // a click, which opens or closes a card or a chip's row but does nothing on a grip. EndPress
  // comes last, because it clears the mPart and mDrop used here.
  mPointer = {x, y};
  if (mDragging) UpdateDropTarget();
  if (IsDraggingCard()) {
    DropCard();
  } else if (IsDraggingPedals()) {
    DropPedals();
  } else if (mPress == Press::kCard) {
    bool& open = mOpenCards[size_t(mPart.oscillator)];
    open = !open;
    PlantChains();
  } else if (mPress == Press::kPedal && mPart.kind == MatrixPart::kChip) {
    bool& open = mOpenRows[size_t(mPart.node)];
    open = !open;
    Layout();
  }
  EndPress();
}

// Away from any card, the route to the parent the card hangs under is removed, but only after more
// than kDetach pixels, so a slightly slipped click does not cost a route.
void RoutingMatrixOverlay::DropCard() {
  Zarvine& plugin = PluginOf(*this);
  const int dragged = mPart.oscillator;
  const float way = std::hypot(mPointer.x - mPressedAt.x, mPointer.y - mPressedAt.y);
  if (mDrop.atHome || mDrop.blocked >= 0) return;
  if (mDrop.oscillator >= 0) {
    mDrop.adds ? AddOscRoute(plugin, dragged, mDrop.oscillator)
               : SetOscRoute(plugin, dragged, mDrop.oscillator);
  } else if (way > kDetach && !mGraph.Targets(dragged).empty()) {
    RemoveOscRoute(plugin, dragged, mPart.parent);
  }
  ReloadFromPlugin();
}

void RoutingMatrixOverlay::DropPedals() {
  if (mDrop.stage >= 0) Arrange(StagesWithDrop());
}

// The plugin holds the chain, so the new order goes there first and the overlay is then rebuilt
// from it.
void RoutingMatrixOverlay::Arrange(FxChainStages stages) {
  PluginOf(*this).ArrangePedals(std::move(stages));
  ReloadFromPlugin();
}

// The host's gesture is closed before mPart is cleared, since it needs the parameter. The exchange
// brings the cursor back once, and only if BeginBar hid it.
void RoutingMatrixOverlay::EndPress() {
  if (mPress == Press::kBar) PluginOf(*this).EndInformHostOfParamChangeFromUI(mPart.param);
  if (std::exchange(mHidesCursor, false)) GetUI()->HideMouseCursor(false, false);
  mPress = Press::kNone;
  mDragging = false;
  mPart = {};
  mDrop = {};
  mEdges.Reset();
  SetDirty(false);
}

// Drops nothing, since routes and stages change in OnMouseUp. Values a bar has already sent
// remain.
void RoutingMatrixOverlay::OnTouchCancelled(float, float, const IMouseMod&) {
  mPinch.active = false;
  EndPress();
}

// ---- Wheel, pinch, hover ----

void RoutingMatrixOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  const Point anchor{std::clamp(x, mView.L, mView.R), std::clamp(y, mView.T, mView.B)};
  if (mod.C) return ZoomTo(mZoom + notches * kZoomNotch, anchor, ToContent(anchor.x, anchor.y));
  const float way = -notches * kNotch;
  // Where there is no vertical range, a plain wheel scrolls sideways instead of doing nothing.
  const bool sideways = mod.S || mMostY <= 0;
  MoveTo(mScrollX + (sideways ? way : 0), mScrollY + (sideways ? 0 : way));
}

// A pinch first ends the press its first finger began. Zoom is the scale times the zoom stored at
// the start, so a start at 1.5 and a scale of 2 give 3, with the same content point held under the
// fingers. A jump of more than kPinchJump between two events ends it.
bool RoutingMatrixOverlay::OnGesture(const IGestureInfo& info) {
  const Point at{std::clamp(info.x, mView.L, mView.R), std::clamp(info.y, mView.T, mView.B)};
  if (info.state == IGestureInfo::State::Began) {
    EndPress();
    mPinch.active = mView.Contains(info.x, info.y);
    mPinch.zoom = mZoom;
    mPinch.content = ToContent(at.x, at.y);
    mPointer = at;
    return mPinch.active;
  }
  if (!mPinch.active) return false;
  const bool jumps = std::hypot(at.x - mPointer.x, at.y - mPointer.y) > kPinchJump;
  mPinch.active = info.state == IGestureInfo::State::InProgress && !jumps;
  mPointer = at;
  if (mPinch.active && info.scale > 0.001f) ZoomTo(info.scale * mPinch.zoom, at, mPinch.content);
  return true;
}

void RoutingMatrixOverlay::OnMouseOver(float x, float y, const IMouseMod&) {
  const MatrixPart part = PartAt(x, y);
  const bool collapse = CollapseButton().Contains(x, y);
  // Redraws just when the part or the button state changes, not on each move of the pointer.
  if (part.IsSame(mHovered) && collapse == mHoversCollapse) return;
  mHovered = part;
  mHoversCollapse = collapse;
  SetDirty(false);
}

void RoutingMatrixOverlay::OnMouseOut() {
  mHovered = {};
  mHoversCollapse = false;
  SetDirty(false);
}

}  // namespace zarvine
