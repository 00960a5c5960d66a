#include "ui/main/ParamHistoryButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

ParamHistoryButton::ParamHistoryButton(const IRECT& r, bool redo) : IControl(r), mRedo(redo) {}

void ParamHistoryButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, mRedo ? "REDO" : "UNDO"); }

}  // namespace zarvine
