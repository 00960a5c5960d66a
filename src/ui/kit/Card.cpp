#include "ui/kit/Card.h"

#include <algorithm>

namespace zarvine {

IRECT CardRect(const IRECT& editor, float width, float height) {
  const float w = std::min(std::max(editor.Width() - 20, 100.0f), width);
  const float h = std::min(std::max(editor.Height() - 20, 100.0f), height);
  const float x = editor.CentreX(), y = editor.CentreY();
  return {x - w / 2, y - h / 2, x + w / 2, y + h / 2};
}

void DrawCard(IGraphics& g, const IRECT& editor, const IRECT& card) {
  constexpr float kCorner = 8;
  g.FillRect({220, 10, 10, 15}, editor);
  g.FillRoundRect(IColor::Opaque(35, 35, 40), card, kCorner);
  g.DrawRoundRect(IColor::Opaque(100, 100, 105), card, kCorner, 1.5f);
}

void DrawCloseBox(IGraphics& g, const IRECT& box, bool hovered) {
  const float x = box.CentreX(), y = box.CentreY(), arm = std::min(0.2f * box.Width(), 8.0f);
  if (hovered) g.FillRoundRect(IColor::Opaque(65, 65, 75), box.Grow(-0.125f * box.Width()), 4);
  const IColor colour = hovered ? IColor::Opaque(255, 110, 110) : IColor::Opaque(210, 210, 215);
  g.DrawLine(colour, x - arm, y - arm, x + arm, y + arm, 2.2f);
  g.DrawLine(colour, x - arm, y + arm, x + arm, y - arm, 2.2f);
}

}  // namespace zarvine
