// Plays the arrangement's notes, block by block.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::AdvanceTransport(int /*frames*/, double /*tempo*/) {}
void Zarvine::ResyncArrangement() {}

}  // namespace zarvine
