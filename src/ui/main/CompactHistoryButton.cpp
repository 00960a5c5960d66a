#include "ui/main/CompactHistoryButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CompactHistoryButton::CompactHistoryButton(const IRECT& r, bool redo) : IControl(r), mRedo(redo) {}

void CompactHistoryButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, mRedo ? "REDO" : "UNDO"); }

}  // namespace zarvine
