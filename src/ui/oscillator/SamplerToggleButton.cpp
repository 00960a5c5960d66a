/*
 * Shows one switch parameter of the sampler as a button and steps it on at each press. The
 * parameter's slot within its oscillator's block decides how many states there are and which icon
 * is drawn, while its value decides the face. DrawSamplerIcon stands apart from the class so that
 * other buttons can draw the same icons.
 */
#include "ui/oscillator/SamplerToggleButton.h"

#include <algorithm>
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/oscillator/SampleMarks.h"
#include "ui/shell/Editor.h"

namespace zarvine {

// Parameters lie in blocks of kBlockSlots, one block for each oscillator: the quotient is the
// oscillator, the remainder is the slot.
SamplerToggleButton::SamplerToggleButton(const IRECT& r, int param)
    : WaveButton(r, param / kBlockSlots, param) {}

int SamplerToggleButton::Slot() const { return GetParamIdx() % kBlockSlots; }
int SamplerToggleButton::State() const { return int(GetParam()->Value()); }

bool SamplerToggleButton::IsShown() const {
  return SampleMarks(PluginOf(*this), mOscillator).PlaysSample();
}

void SamplerToggleButton::OnMouseDown(float, float, const IMouseMod& mod) {
  // The loop goes 0, 1, 2 and back to 0; the others go 0, 1, 0.
  const int states = Slot() == kSlotSampleLoop ? 3 : 2;
  SetValueFromUserInput(GetParam()->Normalize((State() + 1) % states));
  // Comes after the change, so that GetValue() hands the new value to the other oscillators.
  if (IsForAllOscillators(*this, mod)) SetParamOnAllOscillators(*this, GetValue());
}

WaveButton::Face SamplerToggleButton::GetFace() const {
  const int state = State();
  if (state == 0) return PlainFace(kAccentColour);
  // Only the loop's switch gets this far, as the others wrap at 2.
  if (state == 2) return {IColor::Opaque(50, 230, 50), kWhite, kWhite};
  return {kWhite, kWhite, kBlack};
}

void SamplerToggleButton::DrawIcon(IGraphics& g, const IColor& colour) {
  DrawSamplerIcon(g, mRECT, Slot(), colour);
}

void DrawSamplerIcon(IGraphics& g, const IRECT& r, int slot, const IColor& colour) {
  const float thickness = 1.4f * std::max(r.Height() / 22, 0.4f);
  // In a square of 2 by 2 around (0, 0).
  const auto toX = [&](float x) { return r.CentreX() + x * r.Width() / 2; };
  const auto toY = [&](float y) { return r.CentreY() + y * r.Height() / 2; };
  const auto line = [&](float x1, float y1, float x2, float y2) {
    g.DrawLine(colour, toX(x1), toY(y1), toX(x2), toY(y2), thickness);
  };
  // A negative length turns the arrow round: a tip at -0.62 with length -0.34 has its base at
  // -0.28 and points left.
  const auto head = [&](float x, float y, float length) {  // of an arrow that points to the side
    g.FillTriangle(colour, toX(x), toY(y), toX(x - length), toY(y - 0.24f), toX(x - length),
                   toY(y + 0.24f));
  };
  switch (slot) {
    case kSlotSampleLoop:  // a ring with an arrow
      g.DrawArc(colour, toX(0), toY(0.04f), 0.48f * r.Width() / 2, 70, 360, thickness);
      head(0.3f, -0.44f, 0.36f);
      break;
    case kSlotPingPong:  // to and fro
      line(-0.4f, 0, 0.4f, 0);
      head(0.62f, 0, 0.34f);
      head(-0.62f, 0, -0.34f);
      break;
    case kSlotSampleReverse:  // back
      head(-0.5f, 0, -0.5f);
      line(-0.1f, 0, 0.55f, 0);
      break;
    default:  // a wave that crosses zero
      line(-0.65f, 0, 0.65f, 0);
      g.PathMoveTo(toX(-0.55f), toY(0));
      g.PathCubicTo(toX(-0.35f), toY(-0.8f), toX(-0.2f), toY(-0.8f), toX(0), toY(0));
      g.PathCubicTo(toX(0.2f), toY(0.8f), toX(0.35f), toY(0.8f), toX(0.55f), toY(0));
      g.PathStroke(colour, thickness);
  }
}

}  // namespace zarvine
