#include "ui/main/SharedImportOscChooserControl.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

SharedImportOscChooserControl::SharedImportOscChooserControl(const IRECT& r) : IControl(r) {}

void SharedImportOscChooserControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
