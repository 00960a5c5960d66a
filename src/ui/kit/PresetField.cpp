#include "ui/kit/PresetField.h"

#include <algorithm>
#include <utility>

#include "framework/core/PresetFile.h"
#include "framework/os/Text.h"
#include "ui/kit/CompactButton.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

float ScaleOf(const PresetFieldLook& look) { return look.full ? 1 : CompactScale(look.field); }

// With "…" in place of what has no room. The star of a changed sound stays.
std::string Shortened(const IGraphics& g, const IText& style, std::string text, float room) {
  if (g.MeasureText(style, text).width <= room) return text;
  const std::string end = text.ends_with('*') ? "…*" : "…";
  const auto isInside = [](char c) { return (c & 0xC0) == 0x80; };  // of a character
  while (!text.empty() && g.MeasureText(style, text + end).width > room) {
    while (text.size() > 1 && isInside(text.back())) text.pop_back();
    text.pop_back();
  }
  return text + end;
}

void AskUnless(bool isSafe, IGraphics& graphics, const std::string& question, const char* caption,
               std::function<void()> action) {
  if (isSafe) return action();
  graphics.ShowMessageBox(question, caption, kYesNo, [action = std::move(action)](int answer) {
    if (answer == kResultYes) action();
  });
}

}  // namespace

void DrawPresetGround(IGraphics& g, const IRECT& r) {
  g.FillRect(IColor::Opaque(30, 30, 30), r);
  g.FillRect({100, 0, 0, 0}, {r.L, r.T, r.R, r.T + 2});
  g.FillRect({100, 0, 0, 0}, {r.L, r.T, r.L + 2, r.B});
}

void DrawPresetName(IGraphics& g, const PresetFieldLook& look, const std::string& folder,
                    const std::string& name) {
  const IRECT& r = look.field;
  const float k = ScaleOf(look), height = r.Height();
  const float left = r.L + (look.full ? 8 : 6 * k), edge = look.full ? 2 : k;
  const IRECT above{left, r.T + edge, look.right, r.T + 0.42f * height};
  const IRECT below{left, r.B - 0.58f * height, look.right, r.B - edge};
  const float small = look.full ? 15.5f : std::clamp(0.35f * height, 8.5f * k, 14 * k);
  const float large = look.full ? 20 : std::clamp(0.48f * height, 11 * k, 18 * k);
  const std::string capitals = ToUpper(name);
  g.PathClipRegion({left, r.T, look.right, r.B});
  g.DrawText({.size = small, .colour = IColor::Opaque(160, 160, 160), .align = Align::Left}, folder,
             above);
  // Long names get smaller, and end early before they are too small to read.
  const IText style =
      Bold(std::max(FitCompactLabelFontSize(g, below, capitals, large, 2), 0.75f * large), kWhite,
           Align::Left);
  g.DrawText(style, Shortened(g, style, capitals, below.Width() - 2), below);
  g.PathClipRegion();
}

IRECT PresetArrows(const PresetFieldLook& look) {
  const IRECT& r = look.field;
  return {r.R - 18 * ScaleOf(look), r.T + 2, r.R - 2, r.B - 2};
}

void DrawPresetArrows(IGraphics& g, const PresetFieldLook& look, PresetArrow hovered) {
  const IRECT r = PresetArrows(look);
  const float x = r.CentreX(), y = r.CentreY(), a = look.full ? 5 : 3.5f * ScaleOf(look);
  const auto colour = [hovered](PresetArrow arrow) {
    return hovered == arrow ? kWhite : IColor::Opaque(180, 180, 180);
  };
  g.FillTriangle(colour(PresetArrow::kPrevious), x, y - 2 * a, x - a, y - a / 2, x + a, y - a / 2);
  g.FillTriangle(colour(PresetArrow::kNext), x, y + 2 * a, x - a, y + a / 2, x + a, y + a / 2);
  g.DrawLine({50, 255, 255, 255}, r.L, r.T, r.L, r.B);
}

void AskForPresetName(IControl& button, const std::string& present) {
  IGraphics& graphics = *button.GetUI();
  const float x = button.mRECT.CentreX(), y = button.mRECT.CentreY();
  // In a small window larger than the layout's own texts, so that it stays legible.
  const float unit = std::max(0.5f / graphics.DrawScale(), 1.0f);
  const float half = 150 * unit, right = float(graphics.Width()) - half - 4;
  const float middle = std::max(std::min(x, right), half + 4);
  graphics.ReleaseMouseCapture();
  graphics.CreateTextEntry(&button, {.size = 20 * unit, .colour = kWhite},
                           {middle - half, y - 15 * unit, middle + half, y + 15 * unit}, present);
}

void AskBeforeChangingPreset(IGraphics& graphics, bool hasUnsavedWork, std::function<void()> load) {
  AskUnless(!hasUnsavedWork, graphics,
            "Are you sure you want to change the preset? Unsaved changes will be lost.",
            "Preset Changed", std::move(load));
}

void AskBeforeInitPreset(IGraphics& graphics, bool hasUnsavedWork, std::function<void()> reset) {
  AskUnless(!hasUnsavedWork, graphics,
            "Are you sure you want to initialize the preset? Unsaved changes will be lost.",
            "Init Preset", std::move(reset));
}

void AskBeforeReplacingPreset(IGraphics& graphics, const std::string& name,
                              std::function<void()> replace) {
  AskUnless(false, graphics,
            "The preset '" + iplug::SanitizePresetName(name) + "' already exists. Overwrite?",
            "Overwrite Preset", std::move(replace));
}

}  // namespace zarvine
