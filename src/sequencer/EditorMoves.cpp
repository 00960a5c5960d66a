// What the arrangement's editor takes from the rest of the editor: moved parameters and undo.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::RecordParamAutomation(int /*param*/) {}
void Zarvine::ThinRecordedAutomation(int /*param*/) {}
void Zarvine::StopArrangementRecording() {}
void Zarvine::ShowRestoredProject() {}

}  // namespace zarvine
