// Brings the settings into effect.
#include "plugin/Settings.h"

#include <algorithm>

#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/AudioBlock.h"
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::ApplyOversamplingSettings() {
  settings.oversampling = RoundedOversampling(settings.oversampling);
  settings.filterOversampling = RoundedOversampling(settings.filterOversampling);
  std::lock_guard lock(engineMutex);
  // Notes that sound go on in another way.
  block.ForEachCut([&](CutFade& cut) { cut.BeginAt(engines[0].sampleRate); });
  for (ZarvineDSP& engine : engines) {
    engine.oversample = !settings.lqMode;
    engine.oversampling = GetOversamplingFactor();
    engine.filterOversampling = GetFilterOversamplingFactor();
  }
  pedals.SetOversampling(GetFilterOversamplingFactor());
}

void Zarvine::ApplyGlobalTuning() {
  const double hz = settings.globalTuning + ParamValue(kParamTune) - 440;
  for (ZarvineDSP& engine : engines) engine.tuning = std::clamp(hz, 200.0, 700.0);
}

void Zarvine::UpdateDcBlockerCoefficient() {
  std::lock_guard lock(engineMutex);
  block.ForEachCut([&](CutFade& cut) { cut.BeginAt(engines[0].sampleRate); });
  for (ZarvineDSP& engine : engines) {
    engine.dcBlocker = bool(settings.enableDCBlocker);
    engine.dcBlockerFrequency = double(settings.dcBlockerFrequency);
  }
  for (DcBlocker& blocker : block.dcBlockers) {
    if (GetSampleRate() > 100) blocker.SetFrequency(settings.dcBlockerFrequency, GetSampleRate());
    if (!settings.enableDCBlocker) blocker.Clear();
  }
}

int Zarvine::GetOversamplingFactor() const {
  return settings.enableOversampling && !settings.lqMode
             ? RoundedOversampling(settings.oversampling)
             : 1;
}

int Zarvine::GetFilterOversamplingFactor() const {
  return settings.enableFilterOversampling ? RoundedOversampling(settings.filterOversampling) : 1;
}

}  // namespace zarvine
