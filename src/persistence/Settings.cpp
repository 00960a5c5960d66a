#include "persistence/Settings.h"

#include <algorithm>

#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::ReadSettingsFile() {}
void Zarvine::WriteSettingsFile() {}

void Zarvine::ApplyOversamplingSettings() { pedals.SetOversampling(GetOversamplingFactor()); }

void Zarvine::ApplyGlobalTuning() {
  const double hz = settings.globalTuning + ParamValue(kParamTune) - 440;
  for (ZarvineDSP& engine : engines) engine.tuning = std::clamp(hz, 200.0, 700.0);
}

void Zarvine::UpdateDcBlockerCoefficient() {
  for (ZarvineDSP& engine : engines) {
    engine.dcBlocker = bool(settings.enableDCBlocker);
    engine.dcBlockerFrequency = double(settings.dcBlockerFrequency);
  }
}

}  // namespace zarvine
