/*
 * Paints in a fixed order what a subclass describes through GetFace and DrawIcon: shadow, face,
 * outline, icon and shade. While IsShown is false, nothing is drawn and no press is taken.
 */
#include "ui/oscillator/WaveButton.h"

#include <algorithm>

#include "ui/shell/Editor.h"

namespace zarvine {

WaveButton::WaveButton(const IRECT& r, int oscillator, int param)
    : BlockWidget(r, param), mOscillator(oscillator) {
  mDblAsSingleClick = true;
}

WaveButton::Face WaveButton::PlainFace(const IColor& outline) const {
  const int grey = mMouseIsOver ? 75 : 45;
  return {IColor::Opaque(grey, grey, grey), outline};
}

// A height of 22 gives 1, a height of 11 gives 0.5, and below 8.8 it stays at 0.4.
float WaveButton::Scale() const { return std::max(mRECT.Height() / 22, 0.4f); }
float WaveButton::X(float x) const { return mRECT.CentreX() + x * mRECT.Width() / 2; }
float WaveButton::Y(float y) const { return mRECT.CentreY() + y * mRECT.Height() / 2; }

void WaveButton::Draw(IGraphics& g) {
  if (!IsShown()) return;
  const float s = Scale(), radius = 2 * s, line = 1.2f * s;
  const Face face = GetFace();
  g.FillRoundRect({100, 0, 0, 0}, mRECT.Move(line, line), radius);
  g.FillRoundRect(face.fill, mRECT, radius);
  g.DrawRoundRect(face.outline, mRECT, radius, line);
  DrawIcon(g, face.icon);
  // Drawn last, so that the icon darkens with the face.
  const IColor shade = GetOscillatorDimAlpha(PluginOf(*this), mOscillator);
  if (shade.A > 0) g.FillRoundRect(shade, mRECT, radius);
}

}  // namespace zarvine
