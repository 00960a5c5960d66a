#include "fxedition/ui/links/MacroLabelControl.h"

#include <algorithm>

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/Editor.h"

namespace fxedition {

namespace {
constexpr float kAside = 10;  // free between two macros
}  // namespace

MacroLabelControl::MacroLabelControl(const IRECT& r, int macro) : IControl(r), mMacro(macro) {
  mDblAsSingleClick = true;
  mTextEntryLength = 30;
}

IRECT MacroLabelControl::Line() const {
  const float y = mRECT.CentreY();
  return {mRECT.L, y - 10, mRECT.R, y + 10};
}

bool MacroLabelControl::IsHit(float x, float y) const {
  return IControl::IsHit(x, y) && Line().Contains(x, y);
}

void MacroLabelControl::OnMouseDown(float, float, const IMouseMod&) {
  const IText style{.size = 18, .colour = IColor::Opaque(0, 0, 0)};
  GetUI()->CreateTextEntry(this, style, Line().Grow(kAside, 2), PluginOf(*this).MacroName(mMacro));
}

void MacroLabelControl::OnTextEntryCompletion(const std::string& text) {
  PluginOf(*this).SetMacroName(mMacro, text);
  PluginOf(*this).DirtyParametersFromUI();  // the host shows it beside its automation
  SetDirty(false);
}

void MacroLabelControl::Draw(IGraphics& g) {
  constexpr float kSmallest = 13;
  const int shade = mMouseIsOver ? 255 : 200;
  if (mMouseIsOver) g.DrawRect({50, 255, 255, 255}, Line().Grow(2));
  const std::string name = PluginOf(*this).MacroName(mMacro);
  const IRECT room = Line().Grow(kAside, 2);
  IText text{.size = 18, .colour = IColor::Opaque(shade, shade, shade), .font = "Roboto-Bold"};
  const float width = g.MeasureText(text, name).width, least = kSmallest / text.size;
  const float fit = room.Width() / std::max(width, room.Width());
  text.size *= std::max(fit, least);
  if (fit < least) text.align = Align::Left;  // its beginning tells most
  g.PathClipRegion(room);
  g.DrawText(text, name, room);
  g.PathClipRegion();
}

}  // namespace fxedition
