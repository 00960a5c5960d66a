// The sound that a fresh instrument starts with.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::ResetToInitPreset() {}
void Zarvine::ResetOscillatorsToDefaults(int /*mask*/) {}

}  // namespace zarvine
