/*
 * Lets the user move the start, loop, fades and random range of one oscillator's sample over its
 * wave. The values live in the plugin's parameters and are read anew when needed; the overlay
 * itself keeps the view, the hover, the pinch and the running drag. A press is resolved by HitTest
 * and either acts at once or begins a drag, which opens gestures with the host, sends values
 * through Send as the pointer moves, and closes the gestures in EndDrag. Idle ticks ask for a new
 * picture when what the engine plays has changed.
 */
#include "ui/overlays/SampleEditorOverlay.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/SampleLoop.h"
#include "dsp/SampleSlot.h"
#include "engine/ZarvineDSP.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr int kFirstHint = 51000;
constexpr float kFaderReach = 18;
constexpr double kZoomStep = 1.25, kMostZoom = 1000;

// HitTest reports these numbers as parts. The index is the place of SampleEditorLayout's
// HeaderButton, so a change to that order or to the numbering of the parts needs one here.
constexpr int kHeaderParts[] = {2, 0, 1, 3, 4, 5, 15, 16};  // by the place from the right

}  // namespace

void SampleEditorOverlay::SetOscillator(int oscillator) {
  // A running drag has gestures open for the previous oscillator's parameters, and these have to
  // be closed with the host.
  EndDrag();
  mOscillator = oscillator;
  mView.Reset();
  mPinch = {};
  mHovered = {};
  SetDirty(false);
}

void SampleEditorOverlay::OnSoundLoaded() {
  EndDrag();
  // The new sound may have no sample on this oscillator, and then there is nothing left to edit.
  if (!IsHidden() && !Marks().PlaysSample()) EditorOf(*this).ShowOverlay(this, false);
}

void SampleEditorOverlay::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

void SampleEditorOverlay::CloseOthers() { MakeRoomFor(*this); }

void SampleEditorOverlay::Hide(bool hide) {
  // Only the step from shown to hidden cleans up. MakeRoomFor also hides overlays that are hidden
  // already.
  if (hide && !IsHidden()) {
    EndDrag();
    mPinch = {};
    mHovered = {};
  }
  Overlay::Hide(hide);
}

// ---- The sample

SampleMarks SampleEditorOverlay::Marks() const { return {PluginOf(*this), mOscillator}; }
int SampleEditorOverlay::Param(int slot) const { return ParamIndex::Block(mOscillator, slot); }
double SampleEditorOverlay::Value(int slot) const { return Marks().Value(slot); }

// Takes the parameter's own unit, such as degrees for the start, and sends it as 0..1. What lies
// outside the range ends at its edge, so callers may pass sums without checking them.
void SampleEditorOverlay::Send(int slot, double plain) {
  Zarvine& plugin = PluginOf(*this);
  const int param = Param(slot);
  plugin.SendParameterValueFromUI(param,
                                  std::clamp(plugin.GetParam(param)->Normalize(plain), 0.0, 1.0));
}

std::shared_ptr<const SampleBuffer> SampleEditorOverlay::Sample() const {
  return PluginOf(*this).engines[size_t(mOscillator)].sample.Get();
}

// Gives the place back as it is while snapping is off or no sample is there.
double SampleEditorOverlay::Snapped(double place) const {
  const auto sample = Sample();
  if (Value(kSlotZeroCrossSnap) < 0.5 || !sample) return place;
  return SnapToZeroCrossing(Value(kSlotPulseWidth) / 100, *sample, place);
}

auto SampleEditorOverlay::FindHeard() const -> Heard {
  const ZarvineDSP& engine = PluginOf(*this).engines[size_t(mOscillator)];
  return {engine.loopStart, engine.loopEnd, engine.SoundingSamplePlace().value_or(-1)};
}

void SampleEditorOverlay::OnIdleTick() {
  if (!IsHidden() && FindHeard() != mShown) SetDirty(false);
}

// ---- What lies where

SampleEditorLayout SampleEditorOverlay::Layout() {
  SampleEditorLayout at(mRECT, Marks());
  mView.plot = at.wave;
  mView.scrollBarGap = 22;  // the markers hang there
  at.PlaceMarkers(Marks(), mView);
  return at;
}

// The order decides where areas overlap: the small handles come before the body of the loop, which
// would otherwise swallow the faders within it. Flags are easier to hit than they look, with 28 by
// 24 pixels for the 20 by 16 that are drawn.
auto SampleEditorOverlay::HitTest(float x, float y) -> Hit {
  const SampleEditorLayout at = Layout();
  const bool loops = Marks().Loops();
  if (at.done.Contains(x, y)) return {kDone};
  if (at.resample.Contains(x, y)) return {kResample};
  for (int i = 0; i < at.kHeaderButtons; ++i) {
    if (at.frame.HeaderButtonRect(i).Contains(x, y)) return {kHeaderParts[i]};
  }
  for (int curve = 0; curve < 4; ++curve) {
    if (at.CurveCell(false, curve).Contains(x, y)) return {kFadeInCurve, curve};
    if (at.CurveCell(true, curve).Contains(x, y)) return {kFadeOutCurve, curve};
  }
  const auto onFlag = [&](float markerX, float drop) {
    return IRECT{markerX - 14, at.wave.B + drop - 20, markerX + 14, at.wave.B + drop + 4}.Contains(
        x, y);
  };
  const auto onFader = [&](float markerX, double share) {
    return std::abs(x - markerX) < kFaderReach && std::abs(y - at.FaderY(share)) < kFaderReach;
  };
  if (loops && at.shiftHandle.Grow(2).Contains(x, y)) return {kShift};
  if (onFlag(at.start, 0)) return {kStart};
  if (loops && onFlag(at.loopStart, at.loopStartDrop)) return {kLoopStart};
  if (loops && onFlag(at.loopEnd, at.loopEndDrop)) return {kLoopEnd};
  if (onFader(at.start, Value(kSlotStartRandom))) return {kStartRandom};
  if (loops && onFader(at.loopEnd, 2 * Value(kSlotSampleFadeOut))) return {kFadeOut};
  if (loops && onFader(at.loopStart, 2 * Value(kSlotSampleFadeIn))) return {kFadeIn};
  // The loop may be turned, with its start behind its end, so the ends are put in order first.
  const auto [from, to] = std::minmax({at.loopStart, at.loopEnd});
  if (loops && at.wave.Contains(x, y) && x >= from && x < to) return {kLoopBody};
  return {mView.TrackX().Contains(x, y) ? kScrollBar : kNothing};
}

std::optional<int> SampleEditorOverlay::HintIdAt(float x, float y) const {
  // The cast is needed because HitTest refreshes the view through Layout.
  const int part = const_cast<SampleEditorOverlay*>(this)->HitTest(x, y).part;
  if (part == kLoopBody) return kFirstHint + kLoopStart;
  return part < kHints ? kFirstHint + part : -1;
}

// ---- Pointer

void SampleEditorOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  const Hit hovered = HitTest(x, y);
  if (std::exchange(mHovered, hovered) != hovered) SetDirty(false);
  IControl::OnMouseOver(x, y, mod);
}

void SampleEditorOverlay::OnMouseOut() {
  mHovered = {};
  IControl::OnMouseOut();
}

void SampleEditorOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  EndDrag();  // its release may have been swallowed by a box
  mPinch = {};
  // The press below acts on mHovered, which may be stale or empty if no move came before, as with
  // a touch.
  OnMouseOver(x, y, mod);
  const int part = mHovered.part;
  // Relies on the numbering: every part from kLoopStart to kStartRandom has to be one that is
  // dragged.
  const bool isDragged = (part >= kLoopStart && part <= kStartRandom) || part == kLoopBody ||
                         part == kShift || part == kScrollBar;
  isDragged ? BeginDrag(part, x, y, mod) : Press(mHovered, x);
  SetDirty(false);
}

void SampleEditorOverlay::Press(const Hit& hit, float) {
  // For slots with two states only, as it sends 0 or 1. The loop has three and goes through
  // ToggleLoop.
  const auto toggle = [&](int slot) { Send(slot, Value(slot) < 0.5); };
  Zarvine& plugin = PluginOf(*this);
  switch (hit.part) {
    case kDone:
      return EditorOf(*this).ShowOverlay(this, false);
    case kExport:
      plugin.ExportOscillatorSampleDialog(mOscillator);
      return;
    case kResample: {
      const int param = ParamIndex::PerOscSampleResample(mOscillator);
      return plugin.SendParameterValueFromUI(param, plugin.ParamValue(param) < 0.5);
    }
    case kReverse:
      return toggle(kSlotSampleReverse);
    case kPingPong:
      return toggle(kSlotPingPong);
    case kSnap:
      return toggle(kSlotZeroCrossSnap);
    case kLoop:
      return ToggleLoop();
    case kFadeInCurve:
      return Send(kSlotFadeInCurve, hit.curve);
    case kFadeOutCurve:
      return Send(kSlotFadeOutCurve, hit.curve);
    case kZoomIn:
      return ZoomAroundStart(kZoomStep);
    case kZoomOut:
      return ZoomAroundStart(1 / kZoomStep);
    case kResetView:
      return mView.Reset();
    default:
      return;
  }
}

// Off, on, and a third state in which notes start within the loop.
void SampleEditorOverlay::ToggleLoop() {
  const int state = (int(Value(kSlotSampleLoop)) + 1) % 3;
  Send(kSlotSampleLoop, state);
  if (state == 0) return;
  const auto [from, to] =
      std::minmax({Marks().PlaceOf(kSlotLoopStart), Marks().PlaceOf(kSlotLoopEnd)});
  // The view stays if the whole loop is in sight. Otherwise the loop's middle is centred: at zoom
  // 4, a loop from 0.6 to 0.8 scrolls to 0.575, which shows 0.575 to 0.825.
  if (from >= mView.scrollX && to <= mView.scrollX + 1 / mView.zoomX) return;
  mView.scrollX = (from + to) / 2 - 0.5 / mView.zoomX;
  mView.Clamp();
}

void SampleEditorOverlay::ZoomAroundStart(double factor) {
  const float x = mView.ToX(Marks().PlaceOf(kSlotPhase));
  mView.ZoomTo(mView.zoomX * factor, 1, x, mView.plot.CentreY());
}

void SampleEditorOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  Layout();
  if (mod.C) {
    mView.ZoomTo(mView.zoomX * std::pow(kZoomStep, notches), 1, x, mView.plot.CentreY());
  } else {
    // A notch moves by 0.15 of the sample at zoom 1 and by 0.019 at zoom 4. That is less even as a
    // share of the window, 7.5 instead of 15 percent, so scrolling gets finer the closer one
    // looks.
    mView.scrollX -= 0.15 * double(notches) * std::pow(mView.zoomX, -1.5);
    mView.Clamp();
  }
  // The wave has moved under the pointer, and a running drag would jump by that way if it kept its
  // old origin.
  RebaseDrag(x, y, mod);
  SetDirty(false);
}

bool SampleEditorOverlay::OnGesture(const IGestureInfo& info) {
  if (info.type != IGestureInfo::Type::Pinch) return false;
  Layout();
  if (mPinch.Follow(info, mView, kMostZoom)) EndDrag();
  SetDirty(false);
  return true;
}

// ---- Drags

void SampleEditorOverlay::BeginDrag(int part, float x, float y, const IMouseMod& mod) {
  mDragged = part;
  if (part == kScrollBar) {
    if (!mView.ThumbX().Contains(x, y)) mView.JumpToX(x);
    return;
  }
  std::vector<int> slots;
  switch (part) {
    case kStart:
      slots = {kSlotPhase};
      break;
    case kFadeIn:
      slots = {kSlotSampleFadeIn};
      break;
    case kFadeOut:
      slots = {kSlotSampleFadeOut};
      break;
    case kStartRandom:
      slots = {kSlotStartRandom};
      break;
    default:
      // Each drag of the loop may write all three, even that of a single end, because TakeUpShift
      // does so below.
      slots = {kSlotLoopStart, kSlotLoopEnd, kSlotLoopShift};
  }
  for (const int slot : slots) {
    mGestures.push_back(Param(slot));
    PluginOf(*this).BeginInformHostOfParamChangeFromUI(Param(slot));
  }
  // Three slots mean a drag of the loop. Its shift is taken up after the gestures are open, as
  // that already sends values, and before RebaseDrag, which has to read the ends as they are
  // afterwards.
  if (slots.size() == 3) TakeUpShift();
  // Kept for the whole drag, so that snapping at one step doesn't change the length that the next
  // one starts from. Negative for a turned loop.
  mLoopLength = Value(kSlotLoopEnd) - Value(kSlotLoopStart);
  RebaseDrag(x, y, mod);
}

// Before the loop moves: what it is shifted by goes into its ends.
void SampleEditorOverlay::TakeUpShift() {
  const double shift = Value(kSlotLoopShift);
  if (std::abs(shift) <= 1e-7) return;
  const double start = Value(kSlotLoopStart) + shift, end = Value(kSlotLoopEnd) + shift;
  Send(kSlotLoopShift, 0);
  Send(kSlotLoopStart, start);
  Send(kSlotLoopEnd, end);
}

// The handle below the loop leaves its ends where they are, unless these have to find crossings.
int SampleEditorOverlay::ShiftedSlot() const {
  return Value(kSlotZeroCrossSnap) >= 0.5 ? kSlotLoopStart : kSlotLoopShift;
}

// Makes the present value and pointer the origin from which DragTo counts. It is needed whenever
// the relation between the two changes: at the start, after scrolling or zooming, and when fine
// dragging begins or ends.
void SampleEditorOverlay::RebaseDrag(float x, float y, const IMouseMod& mod) {
  switch (mDragged) {
    case kStart:
      mDragValue = Marks().Start();
      break;
    case kLoopEnd:
      mDragValue = Value(kSlotLoopEnd);
      break;
    case kFadeIn:
      mDragValue = Value(kSlotSampleFadeIn);
      break;
    case kFadeOut:
      mDragValue = Value(kSlotSampleFadeOut);
      break;
    case kStartRandom:
      mDragValue = Value(kSlotStartRandom);
      break;
    case kShift:
      mDragValue = Value(ShiftedSlot());
      break;
    default:
      mDragValue = Value(kSlotLoopStart);
  }
  mDragPlace = mView.PositionAt(x);
  mDragY = y;
  mIsFine = mod.S || mod.C;
}

void SampleEditorOverlay::OnMouseDrag(float x, float y, float dX, float, const IMouseMod& mod) {
  if (mDragged == kNothing || mPinch.active) return;
  SetDirty(false);
  if (mDragged == kScrollBar) return mView.DragThumbX(dX);
  // Without a new origin, the slower pace would apply to the way already gone: a marker dragged by
  // 0.2 would fall back to 0.02.
  if ((mod.S || mod.C) != mIsFine) RebaseDrag(x, y, mod);
  DragTo(x, y);
}

void SampleEditorOverlay::DragTo(float x, float y) {
  const double pace = mIsFine ? 0.1 : 1;
  // The way is measured along the wave as it is shown, which for a reversed sample runs against
  // the values, hence the sign.
  const double way = (mView.PositionAt(x) - mDragPlace) * pace * (Marks().IsReversed() ? -1 : 1);
  const double rise = double(mDragY - y) * pace;
  const double place = std::clamp(mDragValue + way, 0.0, 1.0);
  switch (mDragged) {
    case kStart:
      // The start is kept in degrees, so the middle of the sample is 180. The lower limit is
      // applied after snapping, since a crossing may lie before it.
      return Send(kSlotPhase, 360 * std::max(Snapped(place), Marks().LeastStart()));
    case kLoopStart:
      return Send(kSlotLoopStart, Snapped(place));
    case kLoopEnd:
      return Send(kSlotLoopEnd, Snapped(place));
    case kFadeIn:
      // A fade's range of 0.5 takes 200 pixels of pointer, as does the whole random range below.
      // The knob has at most 80 to travel, so it moves more slowly than the pointer.
      return Send(kSlotSampleFadeIn, std::clamp(mDragValue + rise / 400, 0.0, 0.5));
    case kFadeOut:
      return Send(kSlotSampleFadeOut, std::clamp(mDragValue + rise / 400, 0.0, 0.5));
    case kStartRandom:
      return Send(kSlotStartRandom, std::clamp(mDragValue + rise / 200, 0.0, 1.0));
    case kShift:
      if (ShiftedSlot() == kSlotLoopShift) {
        // Keeps both ends inside the sample: a loop from 0.2 to 0.5 can be shifted by -0.2 to 0.5.
        const auto [first, last] = std::minmax({Value(kSlotLoopStart), Value(kSlotLoopEnd)});
        return Send(kSlotLoopShift, std::clamp(mDragValue + way, -first, 1 - last));
      }
      // While snapping is on, the handle moves the ends themselves, and the drag's value is then
      // the loop's start, just as MoveLoop expects.
      [[fallthrough]];
    default:
      return MoveLoop(mDragValue + way);
  }
}

// As a whole, inside the sample; between zero crossings, where it snaps to them, but never shorter
// than its note needs.
void SampleEditorOverlay::MoveLoop(double start) {
  const bool isTurned = mLoopLength < 0;
  double length = std::abs(mLoopLength);
  // From here on, start is the lower end. A loop from 0.7 back to 0.4 has the length -0.3 and is
  // handled as 0.4 to 0.7; the two are swapped back when they are sent.
  if (isTurned) start -= length;
  start = std::clamp(start, 0.0, std::max(1 - length, 0.0));
  const auto sample = Sample();
  if (sample && sample->Frames() > 1 && Value(kSlotZeroCrossSnap) >= 0.5) {
    const double shortest = ShortestLoop(*sample, BaseNoteHz(Value(kSlotSampleBaseNote)), 44'100);
    const double end = start + length;
    start = Snapped(start);
    double snappedEnd = Snapped(end);
    // Both ends may snap to crossings that lie too close. Say the loop is 0.010 long, at least
    // 0.004 is needed, and the ends snap to 0.300 and 0.302: the end is sought again from 0.310,
    // and if that snaps back to 0.303, 0.310 is taken without a crossing.
    if (snappedEnd - start < shortest) {
      const double wanted = start + std::max(shortest, length);
      snappedEnd = Snapped(wanted);
      if (snappedEnd - start < shortest) snappedEnd = wanted;
    }
    length = snappedEnd - start;
  }
  // Needed again, as snapping may have moved the start or made the loop longer.
  start = std::clamp(start, 0.0, std::max(1 - length, 0.0));
  const double end = std::min(start + length, 1.0);
  Send(kSlotLoopStart, isTurned ? end : start);
  Send(kSlotLoopEnd, isTurned ? start : end);
}

// The list is emptied as it is taken, so each gesture is closed once and a call without a drag
// does no harm. That is why the methods above can call it without asking first.
void SampleEditorOverlay::EndDrag() {
  mDragged = kNothing;
  for (const int param : std::exchange(mGestures, {})) {
    PluginOf(*this).EndInformHostOfParamChangeFromUI(param);
  }
  SetDirty(false);
}

}  // namespace zarvine
