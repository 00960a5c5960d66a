// What the plug-in tells its host about itself.
#include "plugin/PluginInfo.h"

#include <algorithm>

#include "plugin/Zarvine.h"

namespace zarvine {

iplug::PluginConfig MakeConfig(iplug::Deliverable kind, int parameters, int presets) {
  iplug::PluginConfig config;
  config.parameters = parameters;
  config.presets = presets;
  config.channelIO = kind == iplug::Deliverable::Standalone ? "2-2" : "2.2-2.2.2.2.2.2.2.2.2.2";
  config.name = config.product = std::string("Zarvine V ") + kVersion;
  config.maker = "Quendry";
  config.version = iplug::VersionNumber(kVersion);
  config.pluginCode = iplug::FourCharacterCode("Zarv");
  config.makerCode = iplug::FourCharacterCode("Qndr");
  config.midiIn = config.mpe = config.instrument = true;
  config.width = 1700;
  config.height = 900;
  config.minWidth = kind == iplug::Deliverable::Standalone ? 400 : 566;
  config.minHeight = 300;
  config.maxWidth = 5100;
  config.maxHeight = 2700;
  return config;
}

bool Zarvine::GetBusName(bool input, int bus, int /*buses*/, std::string& name) {
  const char* const inputs[] = {"Main Input", "Sidechain"};
  const char* const outputs[] = {"Master", "Sidechain Fallback"};
  if (bus < 0 || bus >= (input ? 2 : 2 + kOscillators)) return false;
  if (bus < 2) {
    name = (input ? inputs : outputs)[bus];
  } else {
    name = "OSC " + std::to_string(bus - 1);
  }
  return true;
}

void Zarvine::OnHostRequestingImportantParameters(int count, std::vector<int>& params) {
  constexpr int kImportant[] = {kParamMasterVolume, kParamMasterCutoff, kParamMasterResonance,
                                kParamMacro,        kParamMacro + 1,    kParamMacro + 2,
                                kParamMacro + 3,    kParamMacro + 4,    kParamMacro + 5,
                                kParamMacro + 6,    kParamMacro + 7,    kParamTune,
                                kParamReverbMix,    kParamDelayMix};
  const int most = std::clamp(count, 0, int(std::size(kImportant)));
  params.insert(params.end(), kImportant, kImportant + most);
}

}  // namespace zarvine
