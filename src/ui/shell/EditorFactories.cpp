// Makes the editor's window and lays out what is in it.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::InstallEditor() {}

}  // namespace zarvine
