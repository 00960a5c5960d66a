// What the user does with parameters: undo, previews and what else the editor shows hang on it.
#include <algorithm>
#include <cmath>

#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::OnParamChangeUI(int param, int source) {
  const bool byUser = source == iplug::kUI && !bulkUpdateActive;
  RecordParamChange(param, source);
  if (!pushingAutomatedValues && !bulkUpdateActive && !stateModified.exchange(true)) {
    requests.Ask(kRedrawPresetName);
  }
  const bool outsideGesture = !history.paramGroupOpen || history.paramGroupIndex == param;
  if (byUser && !pushingAutomatedValues && outsideGesture) RecordParamAutomation(param);
  ShowParamChange(param, byUser);
}

void Zarvine::BeginInformHostOfParamChangeFromUI(int param) {
  PluginBase::BeginInformHostOfParamChangeFromUI(param);
  if (!GetParam(param) || !RecordsSteps()) return;
  ShowGesture(param, true);
  OpenParamGroup(param);
}

void Zarvine::EndInformHostOfParamChangeFromUI(int param) {
  PluginBase::EndInformHostOfParamChangeFromUI(param);
  ShowGesture(param, false);
  if (RecordsSteps()) CommitParamGroup();
}

void Zarvine::PasteParam(int param, double value) {
  iplug::IParam* target = GetParam(param);
  if (!target) return;
  target->Set(value);
  OnParamChange(param);
  SendParameterValueFromDelegate(param, target->Normalized(), true);
}

void Zarvine::EditParam(int param, double value) {
  const iplug::IParam* target = GetParam(param);
  if (!target || std::abs(target->Value() - value) < 1e-12) return;
  SendParameterValueFromUI(param, std::clamp(target->Normalize(value), 0.0, 1.0));
}

}  // namespace zarvine
