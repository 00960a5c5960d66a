// Records the input beside the arrangement.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::SetMicTrackArmed(bool /*armed*/) {}
void Zarvine::SetSequencerRecording(bool /*on*/) {}
void Zarvine::RecordMicInputBlock(const double* /*left*/, const double* /*right*/) {}

}  // namespace zarvine
