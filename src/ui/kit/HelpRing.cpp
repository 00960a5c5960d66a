/*
 * Shows a ring that the user drags over a dimmed window, with a label and an optional X near it.
 * The ring's centre is the one position that is kept; label, X and the room for a hint are derived
 * from it on demand, so they can't get out of step. Lengths are screen lengths multiplied by Unit.
 * Place, a press and a drag report the position through onMove, which must be set by then, as must
 * onClose before the X is pressed: calling an empty std::function throws.
 */
#include "ui/kit/HelpRing.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

// Lengths on the screen, from the ring's centre.
constexpr float kRadius = 30, kReach = 46;
constexpr float kLabelWidth = 175, kLabelHeight = 35, kLabelAbove = 85, kLabelBelow = 68;
constexpr float kCloseBelow = 50, kCloseRadius = 12, kCloseReach = 18;
constexpr float kEdge = 4;
constexpr float kHintEdge = 5;

const IColor kLight{255, 150, 215, 250};

}  // namespace

HelpRing::HelpRing() : IControl({}) {
  mHide = true;
  mDblAsSingleClick = true;
}

// Layout units per unit on the screen. At a draw scale of 2 this is 0.5, so the ring's radius of
// 30 becomes 15 layout units and looks the same. The lower bound avoids a division by zero.
float HelpRing::Unit() const { return 1 / std::max(GetUI()->DrawScale(), 0.01f); }

// The window is taken to begin at (0, 0). The first call centres the ring without reporting it;
// later calls report only when a smaller window pushed the ring inward.
void HelpRing::Place(const IRECT& window) {
  if (mRECT != window) SetTargetAndDrawRECTs(window);
  if (mX < 0) {
    mX = window.CentreX();
    mY = window.CentreY();
  }
  const float x = std::clamp(mX, 0.0f, window.R), y = std::clamp(mY, 0.0f, window.B);
  if (x == mX && y == mY) return;
  mX = x;
  mY = y;
  SetDirty(false);
  onMove();
}

void HelpRing::ShowClose(bool show) {
  if (std::exchange(mHasClose, show) != show) SetDirty(false);
}

IRECT HelpRing::Label() const {
  const float k = Unit();
  const float width = std::min(mRECT.R - 2 * kEdge * k, kLabelWidth * k), height = kLabelHeight * k;
  const float left = std::max(std::min(mRECT.R - kEdge * k - width, mX - width / 2), kEdge * k);
  float top = mY - kLabelAbove * k;
  // Too close to the upper edge, the label goes below the ring. At unit 1 and a centre at y 80 it
  // would begin at -5, so it begins at 148.
  if (top < kEdge * k) top = mY + kLabelBelow * k;
  // The outer max lets the upper edge win when the window is too low for the label; the left edge
  // wins likewise.
  top = std::max(std::min(top, mRECT.B - kEdge * k - height), kEdge * k);
  return {left, top, left + width, top + height};
}

// The size is the caller's: 12 for painting and 18 for hits, around the same middle.
IRECT HelpRing::Close(float half) const {
  if (!mHasClose) return {};
  const float k = Unit();
  const float x = std::max(std::min(mX, mRECT.R - kCloseReach * k), kCloseReach * k);
  float y = mY + kCloseBelow * k;
  // Near the bottom the X moves up, even into the ring. At unit 1 in a window 600 high, a centre
  // at y 560 puts it at 582 instead of 610.
  if (y + kCloseRadius * k > mRECT.B - kEdge * k) y = std::max(mRECT.B - kCloseReach * k, 16 * k);
  return IRECT{x, y, x, y}.Grow(half * k);
}

bool HelpRing::IsOnClose(float x, float y) const { return Close(kCloseReach).Contains(x, y); }

void HelpRing::FindRoom(float height, float& top, float& bottom) const {
  const float k = Unit();
  const IRECT label = Label();
  const float above = std::min(mY - kCloseBelow * k, label.T - 6 * k);
  const float below = std::max(label.B + 6 * k, mY + kCloseBelow * k);
  top = kHintEdge;
  bottom = mRECT.B - kHintEdge;
  const float roomAbove = above - top, roomBelow = bottom - below;
  // When neither side is high enough, the whole window remains as the range and the box may cover
  // the ring.
  if (std::max(roomAbove, roomBelow) < height) return;
  // The larger side wins. At unit 1, height 600 and centre 300, there are 204 units above the
  // label and 245 below the ring, so top becomes 350.
  if (roomBelow < roomAbove) {
    bottom = above;
  } else {
    top = below;
  }
}

void HelpRing::Draw(IGraphics& g) {
  const float k = Unit();
  g.PathRect(mRECT);
  g.PathCircle(mX, mY, kRadius * k);
  // The even-odd rule leaves the circle inside the rectangle unpainted, so what is to be explained
  // isn't dimmed.
  g.PathFill({48, 0, 0, 0}, FillRule::EvenOdd);
  g.DrawCircle({210, 0, 0, 0}, mX, mY, kRadius * k, 10 * k);
  g.DrawCircle(mIsDragged ? kLight : IColor{255, 235, 240, 250}, mX, mY, kRadius * k, 6 * k);
  g.FillCircle({80, 0, 0, 0}, mX, mY, 4 * k);
  g.FillCircle({150, 255, 255, 255}, mX, mY, 2.75f * k);

  const IRECT label = Label();
  g.FillRoundRect({240, 25, 30, 38}, label, 6 * k);
  g.DrawText(Bold(13.75f * k, kWhite), "Drag to an element for hints", label);
  if (mHasClose) DrawClose(g);
}

void HelpRing::DrawClose(IGraphics& g) const {
  const float k = Unit(), arm = 4.5f * k;
  const IRECT r = Close(kCloseRadius);
  const float x = r.CentreX(), y = r.CentreY();
  const bool lit = mCloseHovered;
  g.FillCircle(lit ? IColor{255, 60, 65, 75} : IColor{230, 25, 30, 38}, x, y, kCloseRadius * k);
  g.DrawCircle(lit ? kLight : IColor{180, 80, 85, 95}, x, y, kCloseRadius * k, 1.5f * k);
  const IColor cross = lit ? IColor{255, 255, 120, 120} : IColor{240, 230, 235, 245};
  g.DrawLine(cross, x - arm, y - arm, x + arm, y + arm, 2 * k);
  g.DrawLine(cross, x + arm, y - arm, x - arm, y + arm, 2 * k);
}

// Outside ring and X the pointer falls through to the controls below. The ring can be grabbed up
// to 46 units from its centre, well beyond its line.
bool HelpRing::IsHit(float x, float y) const {
  return !mHide && (IsOnClose(x, y) || std::hypot(x - mX, y - mY) <= kReach * Unit());
}

void HelpRing::OnMouseDown(float x, float y, const IMouseMod&) {
  // Asked before the ring, since the X may overlap it near the window's bottom.
  if (IsOnClose(x, y)) return onClose();
  // Keeping the distance to the centre stops the ring from jumping to the pointer when it is
  // grabbed off-centre.
  mGrabX = x - mX;
  mGrabY = y - mY;
  mIsDragged = true;
  SetDirty(false);
  onMove();
}

void HelpRing::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  if (!mIsDragged || (x - mGrabX == mX && y - mGrabY == mY)) return;
  mX = std::clamp(x - mGrabX, 0.0f, mRECT.R);
  mY = std::clamp(y - mGrabY, 0.0f, mRECT.B);
  SetDirty(false);
  onMove();
}

void HelpRing::OnMouseUp(float, float, const IMouseMod&) {
  mIsDragged = false;
  SetDirty(false);
}

void HelpRing::OnTouchCancelled(float x, float y, const IMouseMod& mod) { OnMouseUp(x, y, mod); }

void HelpRing::OnMouseOver(float x, float y, const IMouseMod&) {
  const bool hovered = IsOnClose(x, y);
  if (std::exchange(mCloseHovered, hovered) != hovered) SetDirty(false);
}

void HelpRing::OnMouseOut() {
  if (std::exchange(mCloseHovered, false)) SetDirty(false);
}

}  // namespace zarvine
