#include "ui/oscillator/BlendModeButton.h"

#include "ui/kit/PlainLook.h"
#include "ui/shell/Editor.h"

namespace zarvine {

BlendModeButton::BlendModeButton(const IRECT& r, int param) : IControl(r, param) {}

void BlendModeButton::OnAttached() { EditorOf(*this).blendButtons.push_back(this); }

void BlendModeButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "BLEND"); }

}  // namespace zarvine
