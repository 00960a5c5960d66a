#include "ui/main/CompactMacroButton.h"

#include "ui/kit/PlainLook.h"
#include "ui/modulation/MacroOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

CompactMacroButton::CompactMacroButton(const IRECT& r) : IControl(r) {}

void CompactMacroButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "MACRO"); }

std::string CompactMacroButton::HintTextAt(float, float) const {
  return EditorOf(*this).macroPanel->IsHidden() ? "Show Macros: Open the macro control panel."
                                                : "Hide Macros: Close the macro control panel.";
}

}  // namespace zarvine
