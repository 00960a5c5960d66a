#include "ui/modulation/PerformanceSourceControl.h"

#include "ui/shell/Editor.h"

namespace zarvine {

PerformanceSourceControl::PerformanceSourceControl(const IRECT& r, int source,
                                                   const std::string& label)
    : SourceHandle(r, source), mLabel(label) {}

void PerformanceSourceControl::Draw(IGraphics& g) {
  const IColor white = IColor::Opaque(255, 255, 255), colour = ModSourceColour(mSource);
  const bool selected = IsSelected();
  IColor fill = colour;
  if (selected && !EditorOf(*this).linkMode.IsDragging()) {
    fill = white;
  } else if (!selected && mMouseIsOver) {
    fill = colour.WithAlpha(229);
  }
  g.FillRoundRect(fill, mRECT.Grow(-1), 3);
  g.DrawRoundRect(selected ? white : colour, mRECT, 3, 1.5f);

  const auto write = [&](float size, const std::string& text, const IRECT& r) {
    IText style{.size = size, .colour = {180, 0, 0, 0}, .font = "Roboto-Bold"};
    if (!selected) g.DrawText(style, text, r.Move(1, 1));
    style.colour = selected ? IColor::Opaque(0, 0, 0) : white;
    g.DrawText(style, text, r);
  };
  const float middle = mRECT.CentreY(), right = mRECT.R - 2;
  write(16, mLabel, {mRECT.L + 2, mRECT.T + 2, mRECT.R - 24, mRECT.B - 2});
  write(12, "L", {right - 18, middle - 9, right, middle + 9});
}

}  // namespace zarvine
