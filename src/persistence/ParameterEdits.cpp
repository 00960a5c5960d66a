// What the user does with parameters: undo, previews and what else the editor shows hang on it.
#include "plugin/Zarvine.h"
#include "ui/shell/RedrawControls.h"

namespace zarvine {

void Zarvine::OnParamChangeUI(int param, int source) {
  const bool byUser = source == iplug::kUI && !bulkUpdateActive;
  RecordParamChange(param, source);
  if (!pushingAutomatedValues && !bulkUpdateActive && !stateModified.exchange(true)) {
    RedrawPresetName(*this);
  }
  const bool outsideGesture = !history.paramGroupOpen || history.paramGroupIndex == param;
  if (byUser && !pushingAutomatedValues && outsideGesture) RecordParamAutomation(param);
  if (byUser) envelopePreviews.Show(param);
  ShowParamChange(param);
}

void Zarvine::BeginInformHostOfParamChangeFromUI(int param) {
  PluginBase::BeginInformHostOfParamChangeFromUI(param);
  if (!GetParam(param) || !RecordsSteps()) return;
  envelopePreviews.BeginGesture(param);
  OpenParamGroup(param);
}

void Zarvine::EndInformHostOfParamChangeFromUI(int param) {
  PluginBase::EndInformHostOfParamChangeFromUI(param);
  envelopePreviews.EndGesture(param);
  if (RecordsSteps()) CommitParamGroup();
}

void Zarvine::PasteParam(int param, double value) {
  iplug::IParam* target = GetParam(param);
  if (!target) return;
  target->Set(value);
  OnParamChange(param);
  SendParameterValueFromDelegate(param, target->Normalized(), true);
}

}  // namespace zarvine
