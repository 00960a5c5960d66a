// What the user does with parameters: undo and previews hang on it.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::OnParamChangeUI(int /*param*/, int /*source*/) {}

void Zarvine::BeginInformHostOfParamChangeFromUI(int param) {
  PluginBase::BeginInformHostOfParamChangeFromUI(param);
}

void Zarvine::EndInformHostOfParamChangeFromUI(int param) {
  PluginBase::EndInformHostOfParamChangeFromUI(param);
}

}  // namespace zarvine
