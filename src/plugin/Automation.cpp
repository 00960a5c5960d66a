// Moves parameters as the arrangement says.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::ApplyAutomationLanes() {}

}  // namespace zarvine
