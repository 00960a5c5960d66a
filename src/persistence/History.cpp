// Undo and redo.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::InitHistory() {}
bool Zarvine::Undo() { return false; }
bool Zarvine::Redo() { return false; }

}  // namespace zarvine
