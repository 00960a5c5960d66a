#pragma once

#include "sequencer/view/ImportDialog.h"

namespace zarvine {

// Over all of `area`, after the dialog was laid out there.
void DrawImportDialog(IGraphics& g, const ImportDialog& dialog, const IRECT& area, float scale);

}  // namespace zarvine
