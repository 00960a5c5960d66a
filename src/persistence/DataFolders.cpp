// The folders of presets, samples and recordings.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::SetupDataFolders() {}
void Zarvine::ResolveResourcePaths() {}
void Zarvine::FindSampleFolders() {}

}  // namespace zarvine
