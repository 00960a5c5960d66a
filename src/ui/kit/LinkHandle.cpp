#include "ui/kit/LinkHandle.h"

#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"

namespace zarvine {

void DrawLinkHandle(IGraphics& g, const IRECT& r, int source, bool selected, bool hovered) {
  const IColor white = IColor::Opaque(255, 255, 255), colour = ModSourceColour(source);
  IColor fill = colour, outline = colour;
  if (selected) {
    fill = outline = white;
  } else if (hovered) {
    fill = IColor::Opaque(80, 80, 80);
  }
  g.FillRoundRect(fill, r.Grow(-1), 3);
  g.DrawRoundRect(outline, r, 3, 1.5f);
  g.DrawText({.size = 12, .colour = InkOn(fill), .font = "Roboto-Bold"}, "L", r);
}

}  // namespace zarvine
