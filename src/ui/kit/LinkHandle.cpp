#include "ui/kit/LinkHandle.h"

#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"

namespace zarvine {

void DrawLinkHandle(IGraphics& g, const IRECT& r, int source, bool selected, bool hovered) {
  const IColor white = IColor::Opaque(255, 255, 255), colour = ModSourceColour(source);
  IColor fill = colour, outline = colour, letter = white;
  if (selected) {
    fill = outline = white;
  } else if (hovered) {
    fill = IColor::Opaque(80, 80, 80);
    letter = IColor::Opaque(220, 220, 220);
  }
  g.FillRoundRect(fill, r.Grow(-1), 3);
  g.DrawRoundRect(outline, r, 3, 1.5f);
  const bool isDark = IsTooLight(fill);
  if (isDark) letter = IColor::Opaque(0, 0, 0);
  const IText text{.size = 12, .colour = letter, .font = "Roboto-Bold"};
  isDark ? g.DrawText(text, "L", r) : DrawRaisedText(g, text, "L", r, 1);
}

}  // namespace zarvine
