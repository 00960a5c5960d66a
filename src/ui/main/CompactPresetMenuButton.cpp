#include "ui/main/CompactPresetMenuButton.h"

#include <algorithm>

#include "framework/os/Text.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/shell/Editor.h"

namespace zarvine {

void CompactPresetMenuButton::Draw(IGraphics& g) {
  const ButtonColours colours = CompactButtonPalette(false, mMouseIsOver);
  DrawCompactButtonFrame(g, mRECT, colours.fill, colours.outline, kButtonOutline);
  const float k = CompactScale(mRECT);
  const IRECT name{mRECT.L + 4 * k, mRECT.T, mRECT.R - 19 * k, mRECT.B};
  const IText style = Bold((name.Width() < 55 * k ? 9.5f : 11) * k, colours.content, Align::Left);
  g.PathClipRegion(name);
  g.DrawText(style, iplug::ToUpper(PluginOf(*this).presetLibrary.CurrentDisplayName()), name);
  g.PathClipRegion();
  const float x = mRECT.R - 12 * k, y = mRECT.CentreY();
  g.FillTriangle(colours.content, x - 4 * k, y - 1.75f * k, x + 4 * k, y - 1.75f * k, x,
                 y + 2.45f * k);
}

}  // namespace zarvine
