#include "ui/modulation/MacroLinkButton.h"

#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

MacroLinkButton::MacroLinkButton(const IRECT& r, int macro)
    : SourceHandle(r, kSourceMacro + macro) {}

void MacroLinkButton::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  ForwardMouseWheelToScroll(*this, x, y, mod, notches);
}

void MacroLinkButton::Draw(IGraphics& g) {
  const IColor white = IColor::Opaque(255, 255, 255), colour = ModSourceColour(mSource);
  IColor fill = colour, outline = colour, letter = white;
  if (IsSelected()) {
    fill = outline = white;
  } else if (mMouseIsOver) {
    fill = IColor::Opaque(80, 80, 80);
    letter = IColor::Opaque(220, 220, 220);
  }
  g.FillRoundRect(fill, mRECT.Grow(-1), 3);
  g.DrawRoundRect(outline, mRECT, 3, 1.5f);
  IText text{.size = 12, .colour = kTextShadowColour, .font = "Roboto-Bold"};
  if (IsTooLight(fill)) {
    letter = IColor::Opaque(0, 0, 0);
  } else {
    g.DrawText(text, "L", mRECT.Move(1, 1));
  }
  text.colour = letter;
  g.DrawText(text, "L", mRECT);
}

}  // namespace zarvine
