#include "ui/routing/RoutingMatrixOverlay.h"

#include <algorithm>

#include "engine/fx/PedalBoard.h"
#include "plugin/Zarvine.h"
#include "ui/kit/ScrollThumb.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

namespace {

// Places in the content, unzoomed.
constexpr float kMargin = 8, kChainsTop = 40, kBetween = 28, kRowsTop = 34;
constexpr float kLeastWidth = 650;
constexpr IRECT kAddButton{0, 5, 153, 31};
constexpr float kBar = 18;

}  // namespace

RoutingMatrixOverlay::RoutingMatrixOverlay(const IRECT& r) : Overlay(r) { mDblClickMs = 300; }

void RoutingMatrixOverlay::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

void RoutingMatrixOverlay::CloseOthers() { EditorOf(*this).midiSeqOverlay->Hide(true); }

void RoutingMatrixOverlay::ShowOscillator(int oscillator) {
  if (oscillator < 0 || oscillator >= kOscillators) return;
  mOpenCards[oscillator] = true;
  PlantChains();
}

void RoutingMatrixOverlay::Hide(bool hide) {
  const bool changes = IsHidden() != hide;
  IControl::Hide(hide);
  if (!changes) return;
  EndPress();
  mHovered = {};
  mHoversCollapse = false;
  if (hide) {
    RestoreChoice();
    mMenuKind = Menu::kNone;
    return;
  }
  mScrollX = mScrollY = 0;
  ReloadFromPlugin();
}

// ---- What the instrument has ----

void RoutingMatrixOverlay::OnSoundLoaded() {
  if (!IsHidden()) ReloadFromPlugin();
}

void RoutingMatrixOverlay::ReloadFromPlugin() {
  mGraph = OscRouteGraph(OscRouteGraph::Read(PluginOf(*this)));
  FxChainStages stages = PluginOf(*this).pedals.Stages();
  if (stages != mStages && (mPress == Press::kPedal || mPress == Press::kStage)) {
    EndPress();  // what is dragged may be gone
  }
  mStages = std::move(stages);
  PlantChains();
}

void RoutingMatrixOverlay::OnIdleTick() {
  if (IsHidden()) return;
  const Zarvine& plugin = PluginOf(*this);
  if (OscRouteGraph::Read(plugin) != mGraph.GetRoutes() || plugin.pedals.Stages() != mStages) {
    ReloadFromPlugin();
  }
  if (!IsDraggingCard() && !IsDraggingPedals()) return mEdges.Reset();
  const EdgeScroll::Motion motion =
      mEdges.Follow(mView, mPointer.x, mPointer.y, mPressedAt.x, mPressedAt.y,
                    {mScrollY > 0, mMostY > mScrollY, mScrollX > 0, mMostX > mScrollX});
  if (motion.speed == 0) return;
  MoveTo(mScrollX + motion.x * motion.speed, mScrollY + motion.y * motion.speed);
  UpdateDropTarget();
}

// ---- Places ----

void RoutingMatrixOverlay::OnResize() { Layout(); }

void RoutingMatrixOverlay::PlantChains() {
  mChains = OscChains(mGraph, mOpenCards);
  Layout();
}

void RoutingMatrixOverlay::Layout() {
  if (IsHidden() || mRECT.IsEmpty()) return;
  float width = 0, height = 0;
  bool tall = false, wide = false;
  for (int pass = 0; pass < 3; ++pass) {  // each bar takes room that may make the other one needed
    mView = {mRECT.L + 16, mRECT.T + 50, mRECT.R - 16 - (tall ? kBar : 0),
             mRECT.B - 45 - (wide ? kBar : 0)};
    const float row = std::max(kLeastWidth, (mView.Width() - 24) / mZoom);
    mRows = PedalRows(mStages, mOpenRows, row);
    mRowsAt = {kMargin, kChainsTop + mChains.height + kBetween + kRowsTop};
    mAddPedal = kAddButton.Move((row - kAddButton.Width()) / 2, mRows.height);
    width = mZoom * std::max(row + 2 * kMargin, mChains.width + 4 * kMargin);
    height = mZoom * (mRowsAt.y + mAddPedal.B + 32);
    tall |= height > mView.Height();
    wide |= width > mView.Width() + 0.5f;
  }
  mMostX = wide ? std::max(0.0f, width - mView.Width()) : 0;
  mMostY = std::max(0.0f, height - mView.Height());
  MoveTo(mScrollX, mScrollY);
}

void RoutingMatrixOverlay::MoveTo(float x, float y) {
  mScrollX = std::clamp(x, 0.0f, mMostX);
  mScrollY = std::clamp(y, 0.0f, mMostY);
  SetDirty(false);
}

void RoutingMatrixOverlay::ZoomTo(float zoom, Point anchor, Point content) {
  constexpr float kStep = 0.02f;
  zoom = std::round(std::clamp(zoom, 0.6f, 2.2f) / kStep) * kStep;
  if (std::abs(zoom - mZoom) < kStep / 2) return;
  mZoom = zoom;
  Layout();
  MoveTo(content.x * zoom - (anchor.x - mView.L), content.y * zoom - (anchor.y - mView.T));
}

RoutingMatrixOverlay::Point RoutingMatrixOverlay::ToContent(float x, float y) const {
  return {(x - mView.L + mScrollX) / mZoom, (y - mView.T + mScrollY) / mZoom};
}

IRECT RoutingMatrixOverlay::VisibleContent() const {
  const Point from = ToContent(mView.L, mView.T), to = ToContent(mView.R, mView.B);
  return {from.x, from.y, to.x, to.y};
}

IRECT RoutingMatrixOverlay::VerticalTrack() const {
  if (mMostY <= 0.01f) return {};
  return {mView.R + 4, mView.T, mView.R + 16, mView.B};
}

IRECT RoutingMatrixOverlay::HorizontalTrack() const {
  if (mMostX <= 0.01f) return {};
  return {mView.L, mRECT.B - 55, mView.R, mRECT.B - 43};
}

IRECT RoutingMatrixOverlay::VerticalThumb() const {
  const IRECT track = VerticalTrack();
  if (track.IsAbsent()) return {};
  const ScrollThumb thumb = FindScrollThumb(track.Height(), mMostY, mScrollY);
  return {track.L, track.T + thumb.start, track.R, track.T + thumb.start + thumb.length};
}

IRECT RoutingMatrixOverlay::HorizontalThumb() const {
  const IRECT track = HorizontalTrack();
  if (track.IsAbsent()) return {};
  const ScrollThumb thumb = FindScrollThumb(track.Width(), mMostX, mScrollX);
  return {track.L + thumb.start, track.T, track.L + thumb.start + thumb.length, track.B};
}

IRECT RoutingMatrixOverlay::DoneButton() const {
  return {mRECT.R - 88, mRECT.T + 7, mRECT.R - 14, mRECT.T + 37};
}

IRECT RoutingMatrixOverlay::CollapseButton() const {
  return {mRECT.R - 200, mRECT.T + 7, mRECT.R - 96, mRECT.T + 37};
}

}  // namespace zarvine
