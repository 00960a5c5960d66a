#include "plugin/PluginInfo.h"

namespace zarvine {

iplug::PluginConfig MakeConfig(iplug::Deliverable kind, int parameters, int presets) {
  iplug::PluginConfig config;
  config.parameters = parameters;
  config.presets = presets;
  config.channelIO = kind == iplug::Deliverable::Standalone ? "2-2" : "2.2-2.2.2.2.2.2.2.2.2.2";
  config.name = config.product = std::string("Zarvine V ") + kVersion;
  config.maker = "Quendry";
  config.version = 1 << 16 | 0 << 8 | 63;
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

}  // namespace zarvine
