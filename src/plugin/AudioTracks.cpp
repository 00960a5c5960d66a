// Plays the arrangement's audio clips.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::RenderArrangementAudio(double* /*left*/, double* /*right*/, bool /*inputSide*/) {}

}  // namespace zarvine
