/*
 * Paints a button's frame by two conditions, whether it is on and whether the pointer is over it,
 * then writes the first of its texts that fits.
 */
#include "ui/modulation/PanelButton.h"

#include "ui/kit/CompactButton.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

void DrawPanelButton(IGraphics& g, const IControl& button, bool isOn,
                     const PanelButtonColours& colours, std::initializer_list<const char*> texts) {
  constexpr IColor kOff{190, 42, 42, 42}, kHovered{230, 65, 65, 65}, kOffLine{160, 160, 160, 160};
  const bool over = button.mMouseIsOver;
  // Under the pointer an off button already has the outline of the on state, but keeps a grey
  // fill.
  IColor fill = over ? kHovered : kOff, outline = over ? colours.outline : kOffLine;
  if (isOn) {
    fill = over ? colours.hoveredFill : colours.fill;
    outline = over ? colours.hoveredOutline : colours.outline;
  }
  DrawCompactButtonFrame(g, button.mRECT, fill, outline, isOn ? 1.4f : 1.2f);
  const IText style = Bold(12, isOn || over ? kWhite : IColor::Opaque(200, 200, 200));
  for (const char* text : texts) {
    // The last text is written even if it is too wide, so the button isn't left blank. The order
    // must be from long to short, as the search stops at the first that fits.
    const bool isLast = text == *(texts.end() - 1);
    if (!isLast && g.MeasureText(style, text).width > button.mRECT.Width() - 6) continue;
    return g.DrawText(style, text, button.mRECT);
  }
}

}  // namespace zarvine
