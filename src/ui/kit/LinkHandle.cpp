#include "ui/kit/LinkHandle.h"

#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"

namespace zarvine {

void DrawLinkHandle(IGraphics& g, const IRECT& r, int source, bool selected, bool hovered) {
  const IColor colour = ModSourceColour(source);
  IColor fill = colour, outline = colour;
  if (selected) {
    fill = outline = kWhite;
  } else if (hovered) {
    fill = IColor::Opaque(80, 80, 80);
  }
  g.FillRoundRect(fill, r.Grow(-1), 3);
  g.DrawRoundRect(outline, r, 3, 1.5f);
  g.DrawText(Bold(12, InkOn(fill)), "L", r);
}

}  // namespace zarvine
