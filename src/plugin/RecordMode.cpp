// Live keys that are recorded into the tracks of the arrangement.
#include "plugin/HeldKeys.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::SetRecordTrackMask(int mask, int targetMask) {
  std::lock_guard lock(engineMutex);
  const bool changes = mask != heldKeys.RecordTracks();
  if (targetMask == -2 && !changes) return;
  recordedMidi.noteTracks = targetMask == -2 ? mask : targetMask;
  if (!changes) return;
  heldKeys.SetRecordTracks(mask);
  if (mask < 0) recordedMidi.Discard();
  requests.Ask(kRedrawKeyboards);
}

}  // namespace zarvine
