// Starts, stops and moves the arrangement.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::SetSequencerPlaying(bool /*playing*/, double /*beat*/) {}
void Zarvine::QueueSequencerJump(double /*target*/, double /*quantum*/, double /*loopStart*/,
                                 double /*loopEnd*/) {}
void Zarvine::CancelSequencerJump() {}
void Zarvine::SetLoopFromPlayhead(bool /*arm*/, double /*firstEnd*/, double /*nextStart*/,
                                  double /*nextEnd*/) {}
void Zarvine::SetLoopRange(double /*start*/, double /*end*/) {}

}  // namespace zarvine
