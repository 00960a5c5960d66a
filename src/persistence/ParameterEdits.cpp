// What the user does with parameters: undo, previews and what else the editor shows hang on it.
#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "persistence/Autosave.h"
#include "persistence/History.h"
#include "plugin/ParamFollower.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/OpenProject.h"

namespace zarvine {

void Zarvine::OnParamChangeUI(int param, int source) {
  const bool byUser = source == iplug::kUI && !bulkUpdateActive;
  // "Snap" moves the loop as well: one step with the switch.
  const bool snaps = byUser && history.RecordsSteps() && param < kOscillators * kBlockSlots &&
                     param % kBlockSlots == kSlotZeroCrossSnap && ParamValue(param) >= 0.5;
  const bool opensGroup = snaps && touchedParam < 0;
  if (opensGroup) history.OpenParamGroup(param);
  const double before = history.ValueBefore(param);
  history.RecordParamChange(param, byUser);
  if (snaps) SnapLoopToZeroCrossings(param / kBlockSlots);
  if (opensGroup) history.CommitParamGroup();
  if (!pushingAutomatedValues && !bulkUpdateActive && !stateModified) {
    if (byUser && touchedParam >= 0) {
      stateModified.Try();
    } else {
      stateModified = true;
    }
    if (source == iplug::kHost) stateModified.TakeNews();  // it did so itself
    requests.Ask(kRedrawPresetName);
  }
  if (!pushingAutomatedValues) autosave.hasChanged = true;
  if (openProject && byUser && touchedParam < 0) {
    history.ExtendParamStep(param, [&] {
      openProject->RecordParamAutomation(param, before);
      openProject->EndParamAutomation(param);
    });
  } else if (byUser && touchedParam == param) {
    RecordHeldParam();
  }
  if (paramFollower) paramFollower->OnParamChanged(param, byUser);
}

void Zarvine::RecordHeldParam() {
  const int held = touchedParam;
  if (openProject && held >= 0) openProject->RecordParamAutomation(held, history.ValueBefore(held));
}

void Zarvine::SnapLoopToZeroCrossings(int o) {
  const auto param = [&](int slot) { return OwnParamValue(ParamIndex::Block(o, slot)); };
  const double shift = param(kSlotLoopShift);
  double start = param(kSlotLoopStart) + shift;
  double end = param(kSlotLoopEnd) + shift;
  const std::shared_ptr<const SampleBuffer> sample = engines[size_t(o)].sample.Get();
  const double pulseWidth = param(kSlotPulseWidth) / 100;
  if (sample && sample->Frames() > 1) {
    start = SnapToZeroCrossing(pulseWidth, *sample, start);
    end = SnapToZeroCrossing(pulseWidth, *sample, end);
  }
  if (start > end) std::swap(start, end);
  const std::pair<int, double> moved[] = {
      {kSlotLoopShift, 0}, {kSlotLoopStart, start}, {kSlotLoopEnd, end}};
  for (const auto& [slot, value] : moved) {
    const int index = ParamIndex::Block(o, slot);
    if (std::abs(OwnParamValue(index) - value) <= 1e-9) continue;
    SendParameterValueFromUI(index, GetParam(index)->Normalize(value));
  }
}

void Zarvine::RecordCompoundEdit(const std::function<void()>& action) {
  history.RecordCompoundEdit(action);
}
void Zarvine::OnPressBegins() { history.BeginPress(); }
void Zarvine::OnPressEnds() { history.EndPress(); }

void Zarvine::BeginInformHostOfParamChangeFromUI(int param) {
  PluginBase::BeginInformHostOfParamChangeFromUI(param);
  if (!GetParam(param) || !history.RecordsSteps()) return;
  if (paramFollower) paramFollower->OnGesture(param, true);
  history.OpenParamGroup(param);
}

void Zarvine::EndInformHostOfParamChangeFromUI(int param) {
  PluginBase::EndInformHostOfParamChangeFromUI(param);
  if (paramFollower) paramFollower->OnGesture(param, false);
  if (history.RecordsSteps()) history.CommitParamGroup();
}

void Zarvine::PasteParam(int param, double value) {
  iplug::IParam* target = GetParam(param);
  if (!target) return;
  target->Set(value);
  OnParamChange(param);
  SendParameterValueFromDelegate(param, target->Normalized(), true);
  requests.Ask(kTellHost);
}

void Zarvine::EditParam(int param, double value) {
  const iplug::IParam* target = GetParam(param);
  const auto has = [value](double known) { return std::abs(known - value) < 1e-12; };
  if (!target || (has(target->Value()) && has(target->OwnValue()))) return;
  SendParameterValueFromUI(param, std::clamp(target->Normalize(value), 0.0, 1.0));
}

}  // namespace zarvine
