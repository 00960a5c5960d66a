#include "ui/oscillator/ModulatorGainFader.h"

#include "ui/kit/PlainLook.h"
#include "ui/shell/Editor.h"

namespace zarvine {

ModulatorGainFader::ModulatorGainFader(const IRECT& r, int param, int switchParam, int kind)
    : IControl(r, param), mSwitchParam(switchParam), mKind(kind) {
  mIgnoreMouse = true;
}

void ModulatorGainFader::OnAttached() { EditorOf(*this).gainFaders.push_back(this); }

void ModulatorGainFader::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
