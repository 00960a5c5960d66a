#include "plugin/Zarvine.h"

#include "dsp/AWTables.h"
#include "framework/os/Folders.h"
#include "plugin/GlobalParameters.h"
#include "plugin/OscillatorParameters.h"
#include "ui/shell/EditorPlugin.h"

namespace zarvine {

namespace {

std::array<ZarvineDSP, kOscillators> MakeEngines() {
  return {ZarvineDSP(0), ZarvineDSP(1), ZarvineDSP(2), ZarvineDSP(3),
          ZarvineDSP(4), ZarvineDSP(5), ZarvineDSP(6), ZarvineDSP(7)};
}

}  // namespace

Zarvine::Zarvine(const iplug::InstanceInfo& instance)
    : PluginBase(instance, MakeConfig(instance.kind, kParameters, kPresets)),
      engines(MakeEngines()),
      pedals([this](int param) { return ParamValue(param); }) {
  AWTables::Instance();
  Zarvine* none = nullptr;
  gEditorPlugin.compare_exchange_strong(none, this);
  SetModalOverlayFlag(false);
  capture.mic.Resize(kMicFrames);
  for (int m = 0; m < kMacros; ++m) macroNames[size_t(m)] = "Macro " + std::to_string(m + 1);
  arpLink.fill(-1);
  for (size_t o = 0; o < kOscillators; ++o) {
    mOscillators[o] = &engines[o];
    engines[o].others = mOscillators.data();
  }

  SetupDataFolders();
  metronome.LoadClickSamples();
  ResolveResourcePaths();
  DefineOscillatorParameters(Params());
  DefineGlobalParameters(Params());
  ReadSettingsFile();
  {
    // The engines start from the same values as the table.
    std::lock_guard lock(engineMutex);
    const BulkUpdate bulk(bulkUpdateActive);
    for (int param = 0; param < kParameters; ++param) OnParamChange(param);
  }
  ApplyOversamplingSettings();
  UpdateDcBlockerCoefficient();
  ApplyGlobalTuning();
  ResetRate();
  InitHistory();
  ReadAutosave();
}

Zarvine::~Zarvine() {
  Zarvine* self = this;
  gEditorPlugin.compare_exchange_strong(self, nullptr);
}

}  // namespace zarvine
