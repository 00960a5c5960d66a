#include "ui/modulation/MacroLabelControl.h"

#include <algorithm>
#include <cmath>

#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/shell/Editor.h"

namespace zarvine {

MacroLabelControl::MacroLabelControl(const IRECT& r, int macro) : IControl(r), mMacro(macro) {
  mDblAsSingleClick = true;
  mTextEntryLength = 10;
}

// Its rectangle reaches over the knob in the bar at the top.
bool MacroLabelControl::IsHit(float x, float y) const {
  return IControl::IsHit(x, y) && std::fabs(y - mTargetRECT.CentreY()) <= 10;
}

void MacroLabelControl::OnMouseDown(float, float, const IMouseMod&) {
  const IText style{.size = 23, .colour = kBlack};
  GetUI()->CreateTextEntry(this, style, mRECT, PluginOf(*this).macroNames[size_t(mMacro)]);
}

void MacroLabelControl::OnTextEntryCompletion(const std::string& text) {
  Zarvine& plugin = PluginOf(*this);
  if (text == plugin.macroNames[size_t(mMacro)]) return;
  plugin.history.RecordMacroNameEdit({mMacro, plugin.macroNames[size_t(mMacro)], text});
  plugin.SetMacroName(mMacro, text);
  plugin.DirtyParametersFromUI();  // the host shows it beside its automation
  plugin.stateModified = true;
  EditorOf(*this).RedrawAll();
}

void MacroLabelControl::Draw(IGraphics& g) {
  if (mMouseIsOver) {
    const float middle = mRECT.CentreY();
    const IRECT line{mRECT.L, std::max(mRECT.T, middle - 10), mRECT.R,
                     std::min(mRECT.B, middle + 10)};
    g.DrawRect({50, 255, 255, 255}, line.Grow(2));
  }
  constexpr float kSmallest = 13;
  const int shade = mMouseIsOver ? 255 : 230;
  const std::string& name = PluginOf(*this).macroNames[size_t(mMacro)];
  IText style = Bold(std::clamp(0.85f * mRECT.Height(), kSmallest, 19.0f),
                     IColor::Opaque(shade, shade, shade));
  const float width = g.MeasureText(style, name).width, room = mRECT.Width();
  if (width > room) style.size = std::max(style.size * room / width, kSmallest);
  g.DrawText(style, name, mRECT);
}

}  // namespace zarvine
