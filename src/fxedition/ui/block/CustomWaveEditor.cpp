/*
 * Turns presses, drags and wheel turns on a plot into edits of a shape's points, and draws the
 * plot with its buttons around it. An edit takes a copy of the points, changes the copy and hands
 * it to Apply, which stores it under the plug-in's state mutex. PartAt decides what a press hits,
 * and mDrag keeps what the hand holds until EndDrag. A drag can apply many edits, but the host
 * hears of them once, when EndDrag finds mChanged set.
 */
#include "fxedition/ui/block/CustomWaveEditor.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/Xorshift.h"
#include "fxedition/engine/ZarvineFXDSP.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/block/BlocksPanel.h"

namespace fxedition {

namespace {

// Hint ids are this plus the number of the part: 50000 for kPencil, 50006 for kReset.
constexpr int kFirstHint = 50000;
constexpr float kWidth = 1000, kHeight = 600;
constexpr double kStraight = -1;  // bend of a line

}  // namespace

CustomWaveEditor::CustomWaveEditor() : IControl({}) { mDblAsSingleClick = true; }

void CustomWaveEditor::PlaceIn(const IRECT& area) {
  const float width = std::min(kWidth, area.Width()), height = std::min(kHeight, area.Height());
  const float x = area.CentreX(), y = area.CentreY();
  SetTargetAndDrawRECTs(IRECT{x, y, x, y}.Grow(width / 2, height / 2));
  // Measured from mRECT, so it comes after the rectangle is set. At the full 1000 by 600 the plot
  // is 920 by 513.
  mView.plot = {mRECT.L + 40, mRECT.T + 47, mRECT.R - 40, mRECT.B - 40};
}

void CustomWaveEditor::SetTarget(int block, int lfo) {
  // Comes before the switch, as the held index belongs to the shape that is left.
  EndDrag();
  mBlock = block;
  mLfo = lfo;
  SetDirty(false);
}

// ---- The wave ----

CustomShape& CustomWaveEditor::Shape() const {
  return PluginOf(*this).engines[size_t(mBlock)]->Shape(mLfo);
}

// The pencil draws where waves would be bent.
CustomWaveEditor::LockedPicture CustomWaveEditor::Picture() const {
  // The lock lives as long as the picture that is returned. For a temporary that is the end of the
  // whole statement around it.
  return {{.view = mView, .shape = Shape(), .bends = mTool != kPencil, .bendName = 'c'},
          std::unique_lock(PluginOf(*this).stateMutex)};
}

// A copy that callers may change without holding the lock; it is made before the guard lets go.
ShapePoints CustomWaveEditor::Points() const {
  std::lock_guard lock(PluginOf(*this).stateMutex);
  return Shape().points;
}

void CustomWaveEditor::Apply(ShapePoints points) {
  {
    std::lock_guard lock(PluginOf(*this).stateMutex);  // a save may read them
    if (PluginOf(*this).stateLoaded) return;           // this was another drawing
    Shape().SetPoints(std::move(points));
  }
  // A dropped edit doesn't get here, so it is neither counted nor reported to the host.
  mChanged = true;
  ++PluginOf(*this).changes;
  EditorOf(*this).blocks->RedrawBlock(mBlock);
  SetDirty(false);
}

double CustomWaveEditor::ApplyNoise(double value) {
  if (!mNoise) return value;
  return std::clamp(value + (2 * RandomUnit(mRandom) - 1) * mAmount, -1.0, 1.0);
}

// ---- Parts ----

IRECT CustomWaveEditor::PartRect(int part) const {
  const auto above = [this](float left, float width) {
    return IRECT{mRECT.L + left, mRECT.T + 6, mRECT.L + left + width, mRECT.T + 36};
  };
  // Here `left` counts back from the right edge: 80 puts Done from R - 80 to R - 5.
  const auto below = [this](float left) {
    return IRECT{mRECT.R - left, mRECT.B - 35, mRECT.R - left + 75, mRECT.B - 5};
  };
  switch (part) {
    case kPencil:
    case kLine:
    case kBezier:
      return above(40 + 70 * float(part), 65);
    case kNoise:
      return above(265, 65);
    case kAmount:
      return above(376, 60).Grow(0, -5);
    case kDone:
      return below(80);
    case kReset:
      return below(165);
    default:
      return mView.plot;
  }
}

int CustomWaveEditor::PartAt(float x, float y) const {
  // Relies on the order of Part: those with a rectangle of their own come first, up to kReset.
  for (int part = kPencil; part <= kReset; ++part) {
    if (PartRect(part).Contains(x, y)) return part;
  }
  // The kind of a grip serves as the index, so this order must match that of the kinds.
  constexpr int kGrips[] = {kPlot, kPoint, kCurve};
  return mView.plot.Contains(x, y) ? kGrips[Picture().GripAt(x, y).kind] : int(kNothing);
}

std::optional<int> CustomWaveEditor::HintIdAt(float x, float y) const {
  // Places outside every part get the hint of the plot, 50009.
  return kFirstHint + std::min<int>(PartAt(x, y), kPlot);
}

void CustomWaveEditor::OnMouseOver(float x, float y, const IMouseMod& mod) {
  IControl::OnMouseOver(x, y, mod);
  const int part = PartAt(x, y);
  const Grip grip = part == kPoint || part == kCurve ? Picture().GripAt(x, y) : Grip{};
  // The grip is compared too, as the pointer can go from one point to the next while the part
  // stays kPoint.
  if (part == mHoveredPart && grip == mHovered) return;
  mHoveredPart = part;
  mHovered = grip;
  SetDirty(false);
}

void CustomWaveEditor::OnMouseOut() {
  IControl::OnMouseOut();
  mHoveredPart = kNothing;
  mHovered = {};
}

// ---- Presses ----

ShapePoint CustomWaveEditor::At(float x, float y) const {
  // The clamps keep a drag that leaves the plot on its edge.
  return {std::clamp(mView.PositionAt(x), 0.0, 1.0), std::clamp(mView.ValueAt(y), -1.0, 1.0)};
}

void CustomWaveEditor::OnMouseDown(float x, float y, const IMouseMod& mod) {
  EndDrag();
  const int part = PartAt(x, y);
  // The first three parts are the tools, so the part's number is the tool's number.
  if (part <= kBezier) {
    mTool = part;
  } else if (part == kNoise) {
    mNoise = !mNoise;
  } else if (part == kAmount) {
    mDrag = kAmount;
  } else if (part == kReset) {
    Apply(CustomShape().points);
  } else if (part == kDone) {
    EditorOf(*this).blocks->EndDrawing();
  } else if (part != kNothing) {
    // The temporary picture holds the state mutex until PressPlot returns. Points and Apply lock
    // it again on the same thread, which works because it is recursive.
    PressPlot(Picture().GripAt(x, y), x, y, mod);
  }
  SetDirty(false);
}

void CustomWaveEditor::PressPlot(const Grip& grip, float x, float y, const IMouseMod& mod) {
  ShapePoints points = Points();
  // The right button removes a point and starts no drag, so moves that follow change nothing.
  if (mod.R) {
    if (grip.kind != Grip::kPoint) return;
    RemovePoint(points, grip.index);
    return Apply(std::move(points));
  }
  if (grip.index >= int(points.size())) return;  // a load took it away
  mHeld = grip;
  mFrom = mTo = At(x, y);
  if (grip.kind == Grip::kCurve) {
    mDrag = kCurve;
    mHandY = points[size_t(grip.index)].curve;
  } else if (mTool != kBezier) {
    // Pencil and line draw across points instead of taking hold of one.
    mHeld = {};
    mDrag = mTool;
    if (mTool == kPencil) DrawFreely(mTo);
  } else {
    if (grip.kind == Grip::kNone) {
      mTo.y = ApplyNoise(mTo.y);
      mHeld = {Grip::kPoint, AddPoint(points, mTo.x, mTo.y)};
      // Passed as a copy, unlike elsewhere, because the points are read again below.
      Apply(points);
    }
    // AddPoint can answer with a negative index; then there is nothing to drag.
    if (mHeld.index < 0) return;
    mDrag = kPoint;
    // The hand starts at the point's own place, not at the pointer, so a press beside its centre
    // doesn't make it jump.
    mHandX = points[size_t(mHeld.index)].x;
    mHandY = points[size_t(mHeld.index)].y;
  }
}

void CustomWaveEditor::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  ShapePoints points = Points();
  if (mDrag == kAmount) {
    // Window y grows downwards, hence the minus: 10 pixels up raise the amount by 0.1.
    mAmount = std::clamp(mAmount - double(dY) * 0.01, 0.0, 1.0);
  } else if (mDrag == kLine) {
    mTo = At(x, y);
  } else if (mDrag == kPencil) {
    DrawFreely(At(x, y));
  } else if (mDrag == kCurve) {
    if (mHeld.index >= int(points.size())) return;  // a load took it away
    mHandY = std::clamp(mHandY - double(dY) * 0.007, -1.0, 1.0);
    points[size_t(mHeld.index)].curve = mHandY;
    Apply(std::move(points));
  } else if (mDrag == kPoint) {
    constexpr double kMiddle = 0.05;  // from the zero line points are drawn to it
    constexpr double kApart = 0.001;
    const double fine = mod.S ? 0.1 : 1;
    // The pointer's way in units of the plot. Adding ways instead of taking the pointer's place
    // lets Shift slow the move to a tenth.
    const double wayX = mView.PositionAt(x) - mView.PositionAt(x - dX);
    const double wayY = mView.ValueAt(y) - mView.ValueAt(y - dY);
    mHandX = std::clamp(mHandX + fine * wayX, 0.0, 1.0);
    mHandY = std::clamp(mHandY + fine * wayY, -1.0, 1.0);
    // The hand keeps its true height while the point rests on zero: at 0.04 the point is at 0, at
    // 0.06 it is free again. Without that, small moves could not leave the zero line.
    MovePoint(points, mHeld.index, mHandX, std::abs(mHandY) < kMiddle ? 0 : mHandY, kApart);
    Apply(std::move(points));
  }
  SetDirty(false);
}

// A quick hand leaves few places behind; what lies between them is drawn too.
void CustomWaveEditor::DrawFreely(const ShapePoint& to) {
  constexpr double kStep = 0.008;
  const double way = to.x - mFrom.x;
  // A way of 0.05 gives 6 steps, so 6 points about 0.0083 apart.
  const int steps = int(std::abs(way) / kStep);
  // mFrom stays where it was, so slow moves add up until they make a step. The first dot of a
  // press is drawn even without one, as mChanged is still false.
  if (steps == 0 && mChanged) return;
  ShapePoints points = Points();
  // Starts at 1, since the place at 0 was drawn last time; without steps it runs once, with part
  // 1.
  for (int i = std::min(steps, 1); i <= steps; ++i) {
    const double part = steps > 0 ? double(i) / steps : 1;
    DrawPoint(points, mFrom.x + way * part, ApplyNoise(mFrom.y + (to.y - mFrom.y) * part));
  }
  mFrom = to;
  Apply(std::move(points));
}

void CustomWaveEditor::OnMouseUp(float, float, const IMouseMod&) {
  if (mDrag == kLine) {
    ShapePoints points = Points();
    // The line enters the points only on release, so noise is added once, to its end.
    mTo.y = ApplyNoise(mTo.y);
    DrawShapeLine(points, mFrom, mTo, kStraight);
    Apply(std::move(points));
  }
  EndDrag();
}

void CustomWaveEditor::OnTouchCancelled(float, float, const IMouseMod&) { EndDrag(); }

void CustomWaveEditor::EndDrag() {
  mDrag = kNothing;
  mHeld = {};
  // The exchange clears the flag, so calling this again, as the next press does, reports nothing
  // twice.
  if (std::exchange(mChanged, false)) PluginOf(*this).Instance().host->StateChanged();
  SetDirty(false);
}

void CustomWaveEditor::OnMouseWheel(float x, float y, const IMouseMod&, float notches) {
  const Grip grip = Picture().GripAt(x, y);
  ShapePoints points = Points();
  const bool isThere = grip.index >= 0 && grip.index < int(points.size());
  // Ignored during a drag, which the EndDrag below would cut short.
  if (!isThere || mDrag != kNothing) return;
  // Refers into the local copy, so it must not be used after the move below.
  double& bend = points[size_t(grip.index)].curve;
  bend = std::clamp(bend + 0.1 * double(notches), -1.0, 1.0);
  Apply(std::move(points));
  EndDrag();
}

// ---- Drawing ----

void CustomWaveEditor::Draw(IGraphics& g) {
  const auto hovers = [this](int part) { return mHoveredPart == part; };
  g.FillRect({250, 40, 40, 40}, mRECT);
  g.DrawRect(IColor::Opaque(100, 100, 100), mRECT);
  constexpr const char* kTools[] = {"Pencil", "Line", "Bezier"};
  for (int tool = kPencil; tool <= kBezier; ++tool) {
    WaveToolButton(kTools[tool], tool == mTool, hovers(tool)).Draw(g, PartRect(tool));
  }
  const float between = mRECT.L + 255;
  g.DrawLine({80, 200, 200, 200}, between, mRECT.T + 8, between, mRECT.T + 38);
  WaveNoiseButton(mNoise, hovers(kNoise)).Draw(g, PartRect(kNoise));
  DrawNoiseAmount(g, PartRect(kAmount), mAmount, mNoise, hovers(kAmount));
  PlainWaveButton("Done", 18, hovers(kDone)).Draw(g, PartRect(kDone));
  PlainWaveButton("Reset", 18, hovers(kReset)).Draw(g, PartRect(kReset));
  Picture().Draw(g, mHovered, mHeld);
  // A preview: the points don't hold this line yet.
  if (mDrag == kLine) Picture().DrawLine(g, mFrom, mTo);
}

}  // namespace fxedition
