#include "ui/oscillator/CustomWaveEditor.h"

#include <algorithm>
#include <cmath>

#include "dsp/Xorshift.h"
#include "engine/ZarvineDSP.h"
#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr int kFirstHint = 50000;
constexpr float kClickReach = 30;  // a press that moves further isn't a click
constexpr double kZoomStep = 1.25;

}  // namespace

CustomWaveEditor::CustomWaveEditor(const IRECT& r) : Overlay(r) { OnResize(); }

void CustomWaveEditor::CloseOthers() { EditorOf(*this).ClosePerformancePanel(); }

void CustomWaveEditor::OnResize() {
  mView.plot = {mRECT.L + 45, mRECT.T + 50, mRECT.R - 65, mRECT.B - 65};
}

void CustomWaveEditor::SetTarget(int oscillator, int lfo) {
  Commit();
  mOscillator = oscillator;
  mLfo = lfo;
  mView.Reset();
  mDrag = Drag::kNone;
  mPinch = {};
  mHovered = {};
  SetDirty(false);
}

void CustomWaveEditor::FollowWave(int param) {
  const int slot = mLfo < 0 ? int(kSlotWaveform) : LfoSlot(mLfo, kLfoWave);
  if (IsHidden() || param != ParamIndex::Block(mOscillator, slot)) return;
  if (int(PluginOf(*this).OwnParamValue(param)) != kWaveCustom) {
    EditorOf(*this).ShowOverlay(this, false);  // a song that moves it doesn't close it
  }
}

void CustomWaveEditor::Hide(bool hide) {
  if (hide) {
    Commit();
    mDrag = Drag::kNone;
    mPinch = {};
    mHovered = {};
  }
  IControl::Hide(hide);
}

// ---- The wave ----

const ShapePoints& CustomWaveEditor::Points() const {
  return PluginOf(*this).engines[size_t(mOscillator)].Shape(mLfo).points;
}

// The pencil draws where curves would be bent.
DrawnWavePicture CustomWaveEditor::Picture() const {
  const CustomShape& shape = PluginOf(*this).engines[size_t(mOscillator)].Shape(mLfo);
  return {.view = mView, .shape = shape, .bends = mTool != kPencil, .snaps = mSnap};
}

void CustomWaveEditor::Apply(ShapePoints points) {
  if (!mChanged) mBefore = Points();
  mChanged = true;
  Zarvine& plugin = PluginOf(*this);
  plugin.SetShape(mOscillator, mLfo, points, plugin.engines[size_t(mOscillator)].Mirror(mLfo));
  SetDirty(false);
}

void CustomWaveEditor::Commit() {
  if (!std::exchange(mChanged, false)) return;
  Zarvine& plugin = PluginOf(*this);
  const bool mirror = plugin.engines[size_t(mOscillator)].Mirror(mLfo);
  plugin.history.RecordShapeEdit({mOscillator, mLfo, mBefore, Points(), mirror, mirror});
}

double CustomWaveEditor::WithNoise(double value) {
  if (!mNoise) return value;
  return std::clamp(value + (2 * RandomUnit(mRandom) - 1) * mAmount, -1.0, 1.0);
}

// ---- Parts ----

IRECT CustomWaveEditor::PartRect(int part) const {
  const auto tool = [&](float left, float right) {
    return IRECT{mRECT.L + left, mRECT.T + 6, mRECT.L + right, mRECT.T + 36};
  };
  const auto below = [&](float left, float right) {
    return IRECT{mRECT.R - left, mRECT.B - 35, mRECT.R - right, mRECT.B - 5};
  };
  switch (part) {
    case kPencil:
      return tool(20, 80);
    case kLine:
      return tool(84, 144);
    case kBezier:
      return tool(148, 208);
    case kSnap:
      return tool(222, 272);
    case kNoise:
      return tool(287, 347);
    case kAmount:
      return tool(387, 437).Grow(0, -5);
    case kZoomOut:
      return tool(477, 507);
    case kZoomIn:
      return tool(511, 541);
    case kResetView:
      return tool(545, 575);
    case kDone:
      return below(80, 5);
    case kReset:
      return below(165, 90);
    case kBarX:
      return mView.TrackX();
    case kBarY:
      return mView.TrackY();
    default:
      return mView.plot;
  }
}

CustomWaveEditor::Hit CustomWaveEditor::HitTest(float x, float y) const {
  for (int part = 0; part <= kBarY; ++part) {
    const bool inPlot = part == kPoint || part == kCurve || part == kPlot;
    if (!inPlot && PartRect(part).Contains(x, y)) return {part};
  }
  if (!mView.plot.Contains(x, y)) return {};
  const DrawnWavePicture::Grip grip = Picture().GripAt(x, y);
  constexpr int kParts[] = {kPlot, kPoint, kCurve};
  return {kParts[grip.kind], grip};
}

std::optional<int> CustomWaveEditor::HintIdAt(float x, float y) const {
  const int part = HitTest(x, y).part;
  return part < kParts ? kFirstHint + part : -1;
}

void CustomWaveEditor::Hover(float x, float y) {
  const Hit hit = HitTest(x, y);
  if (hit == mHovered) return;
  mHovered = hit;
  SetDirty(false);
}

void CustomWaveEditor::OnMouseOver(float x, float y, const IMouseMod& mod) {
  IControl::OnMouseOver(x, y, mod);
  Hover(x, y);
}

void CustomWaveEditor::OnMouseOut() {
  IControl::OnMouseOut();
  mHovered = {};
  SetDirty(false);
}

// ---- Presses ----

ShapePoint CustomWaveEditor::At(float x, float y, bool snaps) const {
  const double phase = std::clamp(mView.PositionAt(x), 0.0, 1.0);
  const double value = std::clamp(mView.ValueAt(y), -1.0, 1.0);
  if (!snaps) return {phase, value};
  return {SnapPhase(phase), SnapShapeValue(value)};
}

void CustomWaveEditor::OnMouseDown(float x, float y, const IMouseMod& mod) {
  Commit();
  mDrag = Drag::kNone;
  mPinch = {};
  mHasDrawn = false;
  mPressX = x;
  mPressY = y;
  mPressMod = mod;
  Hover(x, y);
  const Hit hit = mHovered;
  if (hit.part == kPoint || hit.part == kCurve || hit.part == kPlot) {
    PressPlot(hit, x, y, mod);
  } else if (hit.part == kBarX) {
    if (!mView.ThumbX().Contains(x, y)) mView.JumpToX(x);
    mDrag = Drag::kBarX;
  } else if (hit.part == kBarY) {
    if (!mView.ThumbY().Contains(x, y)) mView.JumpToY(y);
    mDrag = Drag::kBarY;
  } else {
    PressButton(hit.part, mod);
  }
  SetDirty(false);
}

void CustomWaveEditor::PressButton(int part, const IMouseMod& mod) {
  const auto zoom = [this](double factor) {
    mView.ZoomTo(mView.zoomX * factor, mView.zoomY * factor, mView.plot.CentreX(),
                 mView.plot.CentreY());
  };
  switch (part) {
    case kPencil:
    case kLine:
    case kBezier:
      mTool = part;
      break;
    case kSnap:
      mSnap = !mSnap;
      break;
    case kNoise: {
      if (!mod.S) {
        mNoise = !mNoise;
        break;
      }
      // Once, on what is there.
      const bool wasOn = std::exchange(mNoise, true);
      ShapePoints points = Points();
      for (int i = 0; i < int(points.size()); ++i) {
        if (IsInnerPoint(points, i)) points[size_t(i)].y = WithNoise(points[size_t(i)].y);
      }
      mNoise = wasOn;
      Apply(std::move(points));
      Commit();
      break;
    }
    case kAmount:
      mDrag = Drag::kAmount;
      break;
    case kZoomIn:
      zoom(kZoomStep);
      break;
    case kZoomOut:
      zoom(1 / kZoomStep);
      break;
    case kResetView:
      mView.Reset();
      break;
    case kReset:
      Apply(CustomShape().points);
      Commit();
      break;
    case kDone:
      EditorOf(*this).ShowOverlay(this, false);
      break;
    default:
      break;
  }
}

void CustomWaveEditor::PressPlot(const Hit& hit, float x, float y, const IMouseMod& mod) {
  if (mod.A) {
    mDrag = Drag::kPan;
    return;
  }
  mIndex = hit.grip.index;
  if (hit.part == kPoint && mod.R) {
    ShapePoints points = Points();
    RemovePoint(points, hit.grip.index);
    Apply(std::move(points));
    Commit();
    Hover(x, y);
  } else if (hit.part == kPoint && mTool != kPencil) {
    mDrag = Drag::kPoint;
    mHandX = Points()[size_t(hit.grip.index)].x;
    mHandY = Points()[size_t(hit.grip.index)].y;
  } else if (hit.part == kCurve) {
    mDrag = Drag::kCurve;
    mHandY = Points()[size_t(hit.grip.index)].curve;
  } else if (mod.R) {
    return;
  } else if (mTool == kLine) {
    mDrag = Drag::kLine;
    mLineStart = mLineEnd = At(x, y, Snaps(mod));
  } else {
    mDrag = mTool == kPencil ? Drag::kPencil : Drag::kClick;
  }
}

void CustomWaveEditor::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  if (mPinch.active) return;
  ShapePoints points = Points();
  switch (mDrag) {
    case Drag::kPan:
      mView.Move(dX, dY);
      break;
    case Drag::kBarX:
      mView.DragThumbX(dX);
      break;
    case Drag::kBarY:
      mView.DragThumbY(dY);
      break;
    case Drag::kAmount:
      mAmount = std::clamp(mAmount - double(dY) * 0.01, 0.0, 1.0);
      break;
    case Drag::kCurve:
      mHandY = std::clamp(mHandY - double(dY) * 0.007, -1.0, 1.0);
      if (mIndex >= int(points.size())) break;  // an undo took it away
      points[size_t(mIndex)].curve = mHandY;
      Apply(std::move(points));
      break;
    case Drag::kPoint: {
      const double fine = mod.S ? 0.1 : 1;
      mHandX =
          std::clamp(mHandX + fine * (mView.PositionAt(x) - mView.PositionAt(x - dX)), 0.0, 1.0);
      mHandY = std::clamp(mHandY + fine * (mView.ValueAt(y) - mView.ValueAt(y - dY)), -1.0, 1.0);
      const bool snaps = Snaps(mod);
      MovePoint(points, mIndex, snaps ? SnapPhase(mHandX) : mHandX,
                snaps ? SnapShapeValue(mHandY) : mHandY);
      Apply(std::move(points));
      break;
    }
    case Drag::kLine:
      mLineEnd = At(x, y, Snaps(mod));
      break;
    case Drag::kPencil:
      DrawFreely(x, y, mod);
      break;
    case Drag::kClick:
      if (std::hypot(x - mPressX, y - mPressY) > kClickReach) mDrag = Drag::kNone;
      break;
    case Drag::kNone:
      return;
  }
  SetDirty(false);
}

// A quick hand leaves few places behind; what lies between them is drawn too.
void CustomWaveEditor::DrawFreely(float x, float y, const IMouseMod& mod) {
  constexpr double kStep = 0.004;
  const ShapePoint now = At(x, y, false);
  const ShapePoint last = mHasDrawn ? mLastDrawn : At(mPressX, mPressY, false);
  const double way = now.x - last.x;
  if (mHasDrawn && std::fabs(way) < kStep) return;
  const int steps = std::max(1, int(std::fabs(way) / (2 * kStep)));
  ShapePoints points = Points();
  for (int i = mHasDrawn ? 1 : 0; i <= steps; ++i) {
    const double part = double(i) / steps;
    double phase = last.x + way * part, value = last.y + (now.y - last.y) * part;
    if (Snaps(mod)) {
      phase = SnapPhase(phase);
      value = SnapShapeValue(value);
    }
    DrawPoint(points, phase, WithNoise(value));
  }
  mLastDrawn = now;
  mHasDrawn = true;
  Apply(std::move(points));
}

void CustomWaveEditor::OnMouseUp(float x, float y, const IMouseMod&) {
  const Drag drag = std::exchange(mDrag, Drag::kNone);
  ShapePoints points = Points();
  if (drag == Drag::kLine) {
    mLineEnd.y = WithNoise(mLineEnd.y);
    DrawShapeLine(points, mLineStart, mLineEnd);
    Apply(std::move(points));
  } else if (drag == Drag::kPencil && !mHasDrawn) {
    const ShapePoint at = At(mPressX, mPressY, Snaps(mPressMod));
    DrawPoint(points, at.x, WithNoise(at.y));
    Apply(std::move(points));
  } else if (drag == Drag::kClick) {
    const ShapePoint at = At(mPressX, mPressY, false);
    AddPoint(points, at.x, WithNoise(at.y));
    Apply(std::move(points));
  }
  Commit();
  if (!mHide) Hover(x, y);
  SetDirty(false);
}

void CustomWaveEditor::OnTouchCancelled(float, float, const IMouseMod&) {
  mDrag = Drag::kNone;
  Commit();
  SetDirty(false);
}

void CustomWaveEditor::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const Hit hit = HitTest(x, y);
  ShapePoints points = Points();
  if (mod.R || mod.A || (hit.part != kCurve && hit.part != kPoint) || mTool == kPencil) {
    return OnMouseDown(x, y, mod);
  }
  mDrag = Drag::kNone;
  if (hit.part == kPoint) {
    RemovePoint(points, hit.grip.index);
  } else {
    points[size_t(hit.grip.index)].sCurve ^= true;
  }
  Apply(std::move(points));
  Commit();
  Hover(x, y);
}

void CustomWaveEditor::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  if (std::fabs(notches) <= 0.001f) return;
  if (mod.C) {
    const double factor = std::pow(kZoomStep, double(notches));
    mView.ZoomTo(mView.zoomX * factor, mView.zoomY * factor, x, y);
  } else if (mod.S) {
    mView.scrollX -= double(notches) * 0.2 / mView.zoomX;
  } else {
    mView.scrollY += double(notches) * 0.2 / mView.zoomY;
  }
  mView.Clamp();
  SetDirty(false);
}

bool CustomWaveEditor::OnGesture(const IGestureInfo& info) {
  constexpr float kJump = 80;  // fingers can't do that: one of them was mistaken for another
  constexpr double kMostZoom = 100;
  using State = IGestureInfo::State;
  if (info.type != IGestureInfo::Type::Pinch) return false;
  const IRECT inside = mView.plot.Grow(-10);
  const float x = std::clamp(info.x, inside.L, inside.R),
              y = std::clamp(info.y, inside.T, inside.B);
  if (info.state == State::Began) {
    mDrag = Drag::kNone;
    mPinch = {true, mView.zoomX, mView.zoomY, mView.PositionAt(x), mView.ValueAt(y), x, y};
  } else if (info.state != State::InProgress || !mPinch.active ||
             std::hypot(x - mPinch.x, y - mPinch.y) > kJump) {
    mPinch.active = false;
  } else {
    const double scale = info.scale > 0.001f ? double(info.scale) : 1;
    mView.zoomX = std::clamp(scale * mPinch.zoomX, 1.0, kMostZoom);
    mView.zoomY = std::clamp(scale * mPinch.zoomY, 1.0, kMostZoom);
    mView.Place(mPinch.position, mPinch.value, x, y);
    mPinch.x = x;
    mPinch.y = y;
  }
  SetDirty(false);
  return true;
}

}  // namespace zarvine
