#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::Panic() {}

}  // namespace zarvine
