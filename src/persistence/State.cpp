// Saves and restores the whole instrument.
#include "plugin/Zarvine.h"

namespace zarvine {

bool Zarvine::SerializeState(iplug::ByteChunk& chunk) { return SerializeParams(chunk); }

int Zarvine::UnserializeState(const iplug::ByteChunk& chunk, int position) {
  return UnserializeParams(chunk, position);
}

void Zarvine::ReadAutosave() {}

}  // namespace zarvine
