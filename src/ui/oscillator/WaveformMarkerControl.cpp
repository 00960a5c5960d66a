/*
 * Draws a marker at a place in the wave and lets the hand move it. XOf turns a slot's place into a
 * position, on which drawing, hit tests and the link area all rest. A press opens a change with
 * the host, drags write the parameter, and EndDrag closes the change, however the drag ends. Links
 * are drawn as bars beside the handle, redrawn when one of their sources moves.
 */
#include "ui/oscillator/WaveformMarkerControl.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/KnobDrag.h"
#include "ui/kit/SourceColours.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SourceMotion.h"

namespace zarvine {

namespace {

constexpr float kStrip = 60;   // below the display, for the handles
constexpr float kHandle = 16;  // height of a handle
// Display widths that the hand must travel for the whole range: a drag over one width moves the
// marker by 0.4.
constexpr float kGearing = 2.5f;

// Sources that reach to both sides of the marker.
bool IsCentred(int source) {
  return source == kSourcePitchBend || source == kSourceFlipFlop ||
         (source >= kSourceOscillator && source < kSourceOscillator + kOscillators) ||
         (source >= kSourceArp && source < kSourceFlipFlop) || source >= kSourceArpStep;
}

}  // namespace

// The control is taller than the display by the strip, so that handles which hang below it can be
// drawn and pressed. The width is at least 1 because Scale() divides by it.
WaveformMarkerControl::WaveformMarkerControl(const IRECT& display, int param, const IColor& colour)
    : BlockWidget({display.L, display.T, display.R, display.B + kStrip}, param),
      mColour(colour),
      mFullWidth(std::max(display.Width(), 1.0f)) {
  mPaintedOnly = true;
}

void WaveformMarkerControl::OnAttached() {
  EditorOf(*this).markerControls.push_back(this);
  EditorOf(*this).motionListeners.push_back(this);
}

void WaveformMarkerControl::OnSourcesMoved(const SourceMotion& motion) {
  if (IsHidden()) return;
  const uint32_t links = GetLinkMask(PluginOf(*this), GetParamIdx());
  // Only a source that is linked to this parameter is worth a redraw.
  if (links != 0 && motion.Moves(links, GetParamIdx() / kBlockSlots)) SetDirty(false);
}

// ---- Place ----

int WaveformMarkerControl::Slot() const { return GetParamIdx() % kBlockSlots; }
SampleMarks WaveformMarkerControl::Marks() const {
  return {PluginOf(*this), GetParamIdx() / kBlockSlots};
}
float WaveformMarkerControl::Scale() const { return std::max(mRECT.Width() / mFullWidth, 0.1f); }
// The strip zooms with the rest, so its scaled height is taken off the bottom.
float WaveformMarkerControl::DisplayBottom() const { return mRECT.B - kStrip * Scale(); }

float WaveformMarkerControl::XOf(int slot) const {
  // The phase of an LFO has nothing to do with the sample.
  const double place =
      slot >= kSlotLfoStartPhase && slot < kSlotLfoHold ? GetValue() : Marks().PlaceOf(slot);
  return mRECT.L + mRECT.Width() * float(place);
}

bool WaveformMarkerControl::AreNear(float x, float otherX) const {
  // At scale 1, handles less than 18.4 apart count as near.
  return std::fabs(x - otherX) < 1.15f * kHandle * Scale();
}

float WaveformMarkerControl::DropOf(int slot) const {
  const float x = XOf(slot), step = 1.1f * kHandle * Scale();
  // Each marker gives way only to those before it: the start of notes stays, the loop's start
  // yields to it, and the loop's end to both. With all three in one place at scale 1, they hang 0,
  // 17.6 and 35.2 below the display, within the strip of 60.
  const auto below = [&](int other) { return AreNear(x, XOf(other)) ? step : 0; };
  if (slot == kSlotLoopStart) return below(kSlotPhase);
  if (slot == kSlotLoopEnd) return below(kSlotPhase) + below(kSlotLoopStart);
  return 0;
}

bool WaveformMarkerControl::IsShown() const {
  const bool ofLfo = Slot() >= kSlotLfoStartPhase && Slot() < kSlotLfoHold;
  // An oscillator's own markers ask with -1, those of an LFO with its phase slot's offset.
  return !EditorOf(*this).envelopePreviews.IsShown(GetParamIdx() / kBlockSlots,
                                                   ofLfo ? Slot() - kSlotLfoStartPhase : -1);
}

IRECT WaveformMarkerControl::LinkArea() const {
  // At scale 1 the handle is 20 wide and 16 high, and stands on its base.
  const float height = kHandle * Scale(), half = 0.625f * height, x = XOf(Slot());
  const float base = DisplayBottom() + DropOf(Slot());
  return {x - half, base - height, x + half, base};
}

bool WaveformMarkerControl::IsHit(float x, float y) const {
  if (mHide || !IsShown() || !IsVisibleInScrollArea(*this, y)) return false;
  const float s = Scale(), at = XOf(Slot());
  // The line can be grabbed within 2 pixels on either side, more when zoomed in, but only over the
  // display. Below it only the handle counts, with a margin of 4.
  const bool onLine =
      std::fabs(x - at) <= std::max(2 * s, 2.0f) && y >= mRECT.T && y < DisplayBottom();
  return onLine || LinkArea().Grow(4 * s).Contains(x, y);
}

// ---- Moving ----

double WaveformMarkerControl::Travel(float dX, const IMouseMod& mod) const {
  // On a display 400 wide, the whole range takes 1000 pixels.
  const float way = std::max(mRECT.Width() * kGearing, 1.0f) * (mod.S ? kFineGearing : 1);
  const bool ofLfo = Slot() >= kSlotLfoStartPhase && Slot() < kSlotLfoHold;
  // A reversed sample turns the direction round, but never that of an LFO's phase, which has no
  // part in the sample.
  return double((!ofLfo && Marks().IsReversed() ? -dX : dX) / way);
}

void WaveformMarkerControl::Send(int slot, double plain) {
  Zarvine& plugin = PluginOf(*this);
  const int param = ParamIndex::Block(GetParamIdx() / kBlockSlots, slot);
  plugin.SendParameterValueFromUI(param, plugin.GetParam(param)->Normalize(plain));
}

void WaveformMarkerControl::TakeUpShift() {
  const SampleMarks marks = Marks();
  // All three values are read before the first is sent. A loop from 0.2 to 0.5 with a shift of 0.1
  // becomes 0.3 to 0.6 with none. An end that would pass 1 stops there, which shortens the loop.
  const double shift = marks.Value(kSlotLoopShift);
  if (std::fabs(shift) <= 1e-7) return;
  const double start = marks.Value(kSlotLoopStart), end = marks.Value(kSlotLoopEnd);
  Send(kSlotLoopShift, 0);
  Send(kSlotLoopStart, std::clamp(start + shift, 0.0, 1.0));
  Send(kSlotLoopEnd, std::clamp(end + shift, 0.0, 1.0));
}

void WaveformMarkerControl::OnMouseDown(float x, float y, const IMouseMod&) {
  EndDrag();  // its release may have been swallowed by a box
  // A press that is taken for a link starts no drag, so the host hears of no change.
  if (TakeLinkPress(*this, GetParamIdx(), x, y)) return SetDirty(false);
  mDragging = true;
  // Notes may start elsewhere than the bare parameter says, so this marker is dragged from the
  // start that SampleMarks works out.
  mDragValue = Slot() == kSlotPhase ? Marks().Start() : GetValue();
  PluginOf(*this).BeginInformHostOfParamChangeFromUI(GetParamIdx());
  SetDirty(false);
}

void WaveformMarkerControl::OnMouseDrag(float, float, float dX, float, const IMouseMod& mod) {
  if (!mDragging || dX == 0) return;
  if ((Slot() == kSlotLoopStart || Slot() == kSlotLoopEnd) &&
      std::fabs(Marks().Value(kSlotLoopShift)) > 1e-7) {
    TakeUpShift();
    // The parameter has just taken up the shift; going on from the older value would make the
    // marker jump back.
    mDragValue = GetValue();
  }
  const double least = Slot() == kSlotPhase ? Marks().LeastStart() : 0;
  // The sum itself is clamped, so a hand that went past the end moves the marker again as soon as
  // it turns back.
  mDragValue = std::clamp(mDragValue + Travel(dX, mod), least, 1.0);
  SetValueFromUserInput(mDragValue);
  if (IsForAllOscillators(*this, mod)) SetParamOnAllOscillators(*this, GetValue());
}

void WaveformMarkerControl::EndDrag() {
  // Release, cancelled touch and the next press may all come here, yet each begun change is ended
  // just once.
  if (!std::exchange(mDragging, false)) return;
  PluginOf(*this).EndInformHostOfParamChangeFromUI(GetParamIdx());
  SetDirty(false);
}

void WaveformMarkerControl::OnMouseUp(float, float, const IMouseMod&) { EndDrag(); }
void WaveformMarkerControl::OnTouchCancelled(float, float, const IMouseMod&) { EndDrag(); }

void WaveformMarkerControl::OnMouseDblClick(float x, float y, const IMouseMod&) {
  for (ModMultiplierKnob* companion : EditorOf(*this).multiplierKnobs) {
    if (companion->target == this) companion->Toggle(x, y);
  }
}

void WaveformMarkerControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  BlockWidget::OnMouseOver(x, y, mod);
  HoverLinkTarget(*this, GetParamIdx(), true);
}

void WaveformMarkerControl::OnMouseOut() {
  BlockWidget::OnMouseOut();
  HoverLinkTarget(*this, GetParamIdx(), false);
}

// ---- Drawing ----

// Its handle reaches beyond the display, which something else may cover.
bool WaveformMarkerControl::IsDirty() {
  // Nothing announces that the display now shows something else, so it is checked whenever the
  // control is asked whether it needs a redraw.
  const bool shown = IsShown();
  if (std::exchange(mIsShown, shown) != shown) SetDirty(false);
  return BlockWidget::IsDirty();
}

void WaveformMarkerControl::Draw(IGraphics& g) {
  if (!IsShown()) return;
  const float s = Scale(), height = kHandle * s, half = 0.625f * height;
  const float x = XOf(Slot()), base = DisplayBottom() + DropOf(Slot());
  const IColor colour = IsLit() ? kWhite : mColour;
  const float thin = std::max(1.5f * s, 1.5f), middle = base - height / 2;
  // The line stops at the tip of the handle, even when the handle hangs lower.
  g.DrawLine(colour.WithAlpha(127), x, mRECT.T, x, base - height, thin);
  g.FillTriangle(colour, x - half, base, x + half, base, x, base - height);
  if (IsLit()) {
    g.DrawCircle(colour.WithAlpha(76), x, middle, 0.8f * height, std::max(2 * s, 2.0f));
  }
  DrawLinks(g, x, base);
  const LinkModeState& mode = EditorOf(*this).linkMode;
  // While a link is being made, the marker under the mouse gets a disc and a ring in the source's
  // colour.
  if (!mode.IsLinking() || mode.hoveredTarget != GetParamIdx()) return;
  const IColor source = ModSourceColour(mode.source);
  g.FillCircle(source.WithAlpha(51), x, middle, 1.1f * height);
  g.DrawCircle(source, x, middle, 1.1f * height, std::max(2 * s, 2.0f));
}

void WaveformMarkerControl::DrawLinks(IGraphics& g, float x, float base) const {
  const Zarvine& plugin = PluginOf(*this);
  const auto links = GetLinks(plugin, GetParamIdx());
  if (links.empty()) return;
  const float s = Scale(), thickness = std::max(2.5f * s, 2.5f);
  float y = base - s;
  for (const ModLinkEntry& link : links) {
    const IColor colour = ModSourceColour(link.source);
    // A depth of 0.5 on a display 400 wide reaches over 200 pixels: a centred source gets 100 on
    // each side of the marker, another gets all 200 on one side.
    const float reach = mRECT.Width() * float(link.depth);
    const bool centred = IsCentred(link.source);
    const float from = centred ? x - reach / 2 : x;
    g.DrawLine(colour.WithAlpha(89), from, y, from + reach, y, thickness);
    // The bright part shows the source's present value: at 0.5 in that example it is 50 pixels
    // long if centred, otherwise 100.
    const float now = (centred ? reach / 2 : reach) *
                      float(GetSourceValue(plugin, link.source, GetParamIdx() / kBlockSlots));
    if (std::fabs(now) > 0.5f) g.DrawLine(colour, x, y, x + now, y, thickness);
    // The next link's bar goes above this one.
    y -= 3.5f * s;
  }
  const float middle = base - kHandle * s / 2;
  g.FillCircle(ModSourceColour(links.front().source), x, middle, 3.5f * s);
  g.DrawCircle(kWhite, x, middle, 4 * s, std::max(1.2f * s, 1.2f));
}

}  // namespace zarvine
