#include "plugin/Zarvine.h"

#include "dsp/AWTables.h"
#include "persistence/DataFolders.h"
#include "plugin/GlobalParameters.h"
#include "plugin/OscillatorParameters.h"
#include "ui/shell/Editor.h"
#include "ui/shell/EditorPlugin.h"

namespace zarvine {

namespace {

std::array<ZarvineDSP, kOscillators> MakeEngines() {
  return {ZarvineDSP(0), ZarvineDSP(1), ZarvineDSP(2), ZarvineDSP(3),
          ZarvineDSP(4), ZarvineDSP(5), ZarvineDSP(6), ZarvineDSP(7)};
}

// Long to compute, so they are kept in a file.
void LoadSawTables() {
  const std::string userData = GetUserDataFolder();
  AWTables::Instance(userData.empty() ? AWTables::Files()
                                      : AWTables::FilesIn(GetFactoryContentFolder(), userData));
}

}  // namespace

Zarvine::Zarvine(const iplug::InstanceInfo& instance)
    : PluginBase(instance, MakeConfig(instance.kind, kParameters, kPresets)),
      engines(MakeEngines()),
      pedals([this](int param) { return ParamValue(param); }) {
  LoadSawTables();
  Zarvine* none = nullptr;
  gEditorPlugin.compare_exchange_strong(none, this);
  capture.mic.Resize(kMicFrames);
  arpLink.fill(-1);
  for (size_t o = 0; o < kOscillators; ++o) {
    mOscillators[o] = &engines[o];
    engines[o].others = mOscillators.data();
  }
  DefineOscillatorParameters(Params());
  DefineGlobalParameters(Params());
  NameMacros();

  SetupDataFolders();
  metronome.LoadClickSamples();
  ResolveResourcePaths();
  FindSampleFolders();
  presetLibrary.Rescan();
  ReadSettingsFile();  // some settings are parameters

  {
    // What sounds starts from the values of the parameters.
    std::lock_guard lock(engineMutex);
    const BulkUpdate bulk(bulkUpdateActive);
    for (int param = 0; param < kParameters; ++param) OnParamChange(param);
    ApplyOversamplingSettings();
    UpdateDcBlockerCoefficient();
    ApplyGlobalTuning();
    ResetRate();
  }
  ResetHistory();
  ReadAutosave();
  InstallEditor();
}

Zarvine::~Zarvine() {
  recording.armed = false;
  offlineRender.Stop();
  Zarvine* self = this;
  if (gEditorPlugin.compare_exchange_strong(self, nullptr)) SetModalOverlayFlag(false);
}

}  // namespace zarvine
