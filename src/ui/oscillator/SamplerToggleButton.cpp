#include "ui/oscillator/SamplerToggleButton.h"

#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/oscillator/SampleMarks.h"
#include "ui/shell/Editor.h"

namespace zarvine {

SamplerToggleButton::SamplerToggleButton(const IRECT& r, int param)
    : WaveButton(r, param / kBlockSlots, param) {}

int SamplerToggleButton::Slot() const { return GetParamIdx() % kBlockSlots; }
int SamplerToggleButton::State() const { return int(GetParam()->Value()); }

bool SamplerToggleButton::IsShown() const {
  return SampleMarks(PluginOf(*this), mOscillator).PlaysSample();
}

void SamplerToggleButton::OnMouseDown(float, float, const IMouseMod& mod) {
  const int states = Slot() == kSlotSampleLoop ? 3 : 2;
  SetValueFromUserInput(GetParam()->Normalize((State() + 1) % states));
  if (IsForAllOscillators(*this, mod)) SetParamOnAllOscillators(*this, GetValue());
}

WaveButton::Face SamplerToggleButton::GetFace() const {
  const IColor white = IColor::Opaque(255, 255, 255);
  const int state = State();
  if (state == 0) return PlainFace(kAccentColour);
  if (state == 2) return {IColor::Opaque(50, 230, 50), white, white};
  return {white, white, IColor::Opaque(0, 0, 0)};
}

void SamplerToggleButton::DrawIcon(IGraphics& g, const IColor& colour) {
  const float thickness = 1.4f * Scale();
  const auto line = [&](float x1, float y1, float x2, float y2) {
    g.DrawLine(colour, X(x1), Y(y1), X(x2), Y(y2), thickness);
  };
  const auto head = [&](float x, float y, float length) {  // of an arrow that points to the side
    g.FillTriangle(colour, X(x), Y(y), X(x - length), Y(y - 0.24f), X(x - length), Y(y + 0.24f));
  };
  switch (Slot()) {
    case kSlotSampleLoop:  // a ring with an arrow
      g.DrawArc(colour, X(0), Y(0.04f), 0.48f * mRECT.Width() / 2, 70, 360, thickness);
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
      g.PathMoveTo(X(-0.55f), Y(0));
      g.PathCubicTo(X(-0.35f), Y(-0.8f), X(-0.2f), Y(-0.8f), X(0), Y(0));
      g.PathCubicTo(X(0.2f), Y(0.8f), X(0.35f), Y(0.8f), X(0.55f), Y(0));
      g.PathStroke(colour, thickness);
  }
}

}  // namespace zarvine
