// Live keys that are recorded into the tracks of the arrangement.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::SetRecordTrackMask(int mask, int /*targetMask*/) { heldKeys.recordTrackMask = mask; }
void Zarvine::ReleaseRecordKey(int /*channel*/, int /*key*/, int /*offset*/, bool /*keep*/,
                               bool /*silent*/) {}
void Zarvine::ReleaseAllRecordKeys(bool /*silent*/) {}
void Zarvine::ReleaseRecordMappedNotes(int /*oscillator*/) {}

}  // namespace zarvine
