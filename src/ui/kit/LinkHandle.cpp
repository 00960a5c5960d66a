/*
 * Paints the "L" of a modulation source in one of three looks; the selected look wins over the
 * hovered one.
 */
#include "ui/kit/LinkHandle.h"

#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"

namespace zarvine {

void DrawLinkHandle(IGraphics& g, const IRECT& r, int source, bool selected, bool hovered) {
  const IColor colour = ModSourceColour(source);
  if (selected) {  // no source has these colours
    g.FillRoundRect(kBlack, r.Grow(2), 4);
    g.DrawRoundRect(kAccentColour, r.Grow(1), 4, 2.5f);
    g.DrawText(Bold(14, kAccentColour), "L", r);
    return;
  }
  const IColor fill = hovered ? IColor::Opaque(80, 80, 80) : colour;
  g.FillRoundRect(fill, r.Grow(-1), 3);
  g.DrawRoundRect(colour, r, 3, 1.5f);
  // The ink has to suit the fill in use, which is grey while hovered.
  g.DrawText(Bold(12, InkOn(fill)), "L", r);
}

}  // namespace zarvine
