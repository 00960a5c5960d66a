#include "ui/main/SharedImportOscChooserControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

SharedImportOscChooserControl::SharedImportOscChooserControl(const IRECT& r) : IControl(r) {
  mIgnoreMouse = true;
}

void SharedImportOscChooserControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
