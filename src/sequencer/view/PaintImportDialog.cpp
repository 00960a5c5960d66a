// How the question which tracks to import looks.
#include <algorithm>

#include "sequencer/view/PaintImportDialog.h"
#include "sequencer/view/SeqPainter.h"
#include "ui/kit/MenuLabel.h"

namespace zarvine {

namespace {

const IColor kDark{255, 12, 22, 32}, kOn{255, 0, 225, 255};

void DrawBox(IGraphics& g, const IRECT& r, const IColor& fill, const IColor& outline,
             float radius = 4, float thickness = 1) {
  g.FillRoundRect(fill, r, radius);
  g.DrawRoundRect(outline, r, radius, thickness);
}

void DrawCheck(IGraphics& g, const IRECT& r, bool on, const IColor& offOutline) {
  if (!on) return g.DrawRoundRect(offOutline, r, 3, 1);
  g.FillRoundRect(kOn, r, 3);
  g.FillRect(kDark, r.Grow(-4));
}

class Painter {
 public:
  Painter(IGraphics& graphics, const ImportDialog& dialog, float uiScale)
      : g(graphics), at(dialog), scale(uiScale) {}

  void Draw(const IRECT& area) const;

 private:
  void DrawHeader() const;
  void DrawSlots() const;
  void DrawList() const;
  void DrawRow(int row) const;
  void DrawFooter() const;
  IText Text(float size, const IColor& colour, const char* font = "Roboto-Bold",
             Align align = Align::Centre) const {
    return {.size = std::max(size * scale, std::max(9.0f, SmallestText(g))),
            .colour = colour,
            .font = font,
            .align = align};
  }
  void DrawFitted(IText style, const std::string& text, const IRECT& r) const {
    style.size *= std::min(1.0f, r.Width() / std::max(g.MeasureText(style, text).width, 1.0f));
    g.DrawText(style, text, r);
  }
  // As much of a track's name as there is room for.
  void DrawName(const IText& style, const std::string& text, const IRECT& r) const {
    constexpr int kMost = 100;  // characters: a file's names may be endless
    std::string shown = TruncateLabel(text, kMost);
    for (int n = kMost; n > 3 && g.MeasureText(style, shown).width > r.Width(); --n) {
      shown = TruncateLabel(shown, n);
    }
    g.DrawText(style, shown, r);
  }
  int Rows() const { return int(at.assignment.Rows().size()); }
  std::string RowName(int row) const {
    return "[" + std::to_string(row + 1) + "] " + at.assignment.Rows()[size_t(row)].label;
  }

  IGraphics& g;
  const ImportDialog& at;
  const float scale;
};

void Painter::Draw(const IRECT& area) const {
  g.PathClipRegion();
  g.FillRect({190, 10, 14, 22}, area);
  DrawBox(g, at.dialog, {255, 24, 28, 38}, {255, 60, 75, 95}, 10, 1.5f);
  DrawHeader();
  DrawSlots();
  DrawList();
  DrawFooter();
}

void Painter::DrawHeader() const {
  g.DrawText(Text(16, {255, 255, 255, 255}, "Roboto-Bold", Align::Left),
             "SELECT MIDI TRACKS TO IMPORT", at.title);
  const std::string text =
      std::to_string(Rows()) + " MIDI tracks found. Click any track or OSC 1-8 slot to assign:";
  DrawFitted(Text(11, {255, 160, 175, 195}, "Roboto-Regular", Align::Left), text, at.subtitle);
  const auto button = [&](const IRECT& b, const char* label) {
    if (b.IsEmpty()) return;
    DrawBox(g, b, {255, 36, 44, 58}, {255, 70, 85, 110});
    g.DrawText(Text(10.5f, {255, 200, 215, 235}), label, b);
  };
  button(at.selectFirst, at.selectSecond.IsEmpty() ? "SELECT ALL" : "1-8");
  button(at.selectSecond, "9-16");
  button(at.clearButton, "CLEAR");
}

void Painter::DrawSlots() const {
  for (int slot = 0; slot < ImportAssignment::kSlots; ++slot) {
    const IRECT& r = at.slots[size_t(slot)];
    const int row = at.assignment.RowOf(slot);
    const bool armed = slot == at.assignment.armedSlot;
    DrawBox(g, r, row >= 0 ? IColor{255, 20, 48, 64} : IColor{255, 18, 22, 30},
            armed      ? IColor{255, 255, 215, 70}
            : row >= 0 ? IColor{255, 0, 210, 245}
                       : IColor{255, 50, 60, 78},
            4, armed ? 1.5f : 1);
    DrawCheck(g, at.slotBoxes[size_t(slot)], row >= 0, {255, 85, 100, 125});
    const std::string osc = "OSC " + std::to_string(slot + 1) + ": ";
    const IRECT room{r.L + 22, r.T, r.R - 14, r.B};
    if (row >= 0) {
      DrawName(Text(10, {255, 230, 242, 255}, "Roboto-Bold", Align::Left), osc + RowName(row),
               room);
    } else {
      g.DrawText(Text(10, {255, 130, 145, 165}, "Roboto-Medium", Align::Left), osc + "Off", room);
    }
    g.DrawText(Text(9.5f, {255, 0, 220, 255}), "v", {r.R - 14, r.T, r.R - 2, r.B});
  }
}

void Painter::DrawList() const {
  DrawBox(g, at.list, {255, 16, 19, 26}, {255, 45, 52, 68}, 6);
  for (int row = 0; row < Rows(); ++row) {
    if (at.RowRect(row).Intersects(at.list)) DrawRow(row);
  }
  g.PathClipRegion();
  if (at.scrollTrack.IsEmpty()) return;
  g.FillRoundRect({255, 10, 13, 18}, at.scrollTrack, 4);
  g.FillRoundRect(at.IsThumbDragged() ? kOn : IColor{255, 95, 115, 145}, at.scrollThumb, 4);
}

void Painter::DrawRow(int row) const {
  const IRECT r = at.RowRect(row), button = at.RowButtonRect(row);
  const ImportAssignment::Row& track = at.assignment.Rows()[size_t(row)];
  const int slot = track.oscSlot;
  const bool on = slot >= 0;
  g.PathClipRegion(at.list);
  if (on) {
    DrawBox(g, r, {255, 22, 55, 72}, {255, 0, 220, 255}, 4, 1.2f);
  } else {
    DrawBox(g, r, {255, 28, 34, 46}, {255, 42, 50, 65});
  }
  DrawCheck(g, {r.L + 7, r.T + 6, r.L + 23, r.T + 22}, on, {255, 90, 105, 130});
  if (on) {
    g.FillRoundRect({255, 0, 230, 255}, button, 3);
    g.DrawText(Text(10.5f, {255, 10, 20, 30}), "-> OSC " + std::to_string(slot + 1) + " v", button);
  } else {
    DrawBox(g, button, {255, 38, 46, 62}, {255, 68, 82, 105}, 3);
    g.DrawText(Text(10, {255, 175, 190, 210}), "Assign OSC v", button);
  }
  const std::string channel =
      track.channel >= 0 ? "Ch " + std::to_string(track.channel + 1) + ", " : "";
  const IRECT room{r.L + 30, r.T, button.L - 6, r.B};
  DrawName(Text(11.5f, {255, 220, 230, 245}, "Roboto-Medium", Align::Left),
           RowName(row) + "  (" + channel + std::to_string(track.notes) + " notes)", room);
}

void Painter::DrawFooter() const {
  if (!at.scrollTrack.IsEmpty()) {
    const int first = std::clamp(1 + int(at.scroll / 30), 1, Rows());
    const int last = std::clamp(first + std::max(int(at.list.Height() / 30) - 1, 0), first, Rows());
    const std::string text = "Showing tracks " + std::to_string(first) + "-" +
                             std::to_string(last) + " of " + std::to_string(Rows()) +
                             " (scroll for more)";
    const IRECT room{at.dialog.L + 16, at.cancelButton.T, at.cancelButton.L - 8, at.cancelButton.B};
    DrawFitted(Text(10.5f, {255, 145, 160, 180}, "Roboto-Regular", Align::Left), text, room);
  }
  DrawBox(g, at.cancelButton, {255, 34, 40, 54}, {255, 65, 78, 100});
  g.DrawText(Text(12, {255, 200, 215, 235}), "CANCEL", at.cancelButton);
  const int count = at.assignment.Count();
  if (count > 0) {
    g.FillRoundRect({255, 0, 215, 245}, at.importButton, 4);
  } else {
    DrawBox(g, at.importButton, {255, 30, 36, 48}, {255, 50, 60, 75});
  }
  g.DrawText(Text(12, count > 0 ? kDark : IColor{255, 100, 115, 130}),
             "IMPORT (" + std::to_string(count) + ")", at.importButton);
}

}  // namespace

void DrawImportDialog(IGraphics& g, const ImportDialog& dialog, const IRECT& area, float scale) {
  Painter(g, dialog, scale).Draw(area);
}

}  // namespace zarvine
