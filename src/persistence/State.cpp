// Saves and restores the whole instrument.
#include "framework/core/UiLoop.h"
#include "plugin/Zarvine.h"

namespace zarvine {

bool Zarvine::SerializeState(iplug::ByteChunk& chunk) { return SerializeParams(chunk); }

int Zarvine::UnserializeState(const iplug::ByteChunk& chunk, int position) {
  offlineRender.Stop();  // it plays what is about to be replaced
  {
    // All at once: one after the other, parameters would restart notes and arpeggiators.
    std::lock_guard lock(engineMutex);
    const BulkUpdate bulk(bulkUpdateActive);
    position = UnserializeParams(chunk, position);
  }
  if (position < 0) return -1;
  if (iplug::IsUiThread()) {
    ResetHistory();
  } else {
    Post([this] { ResetHistory(); });
  }
  return position;
}

void Zarvine::ReadAutosave() {}

}  // namespace zarvine
