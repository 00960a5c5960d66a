// The module of the effects edition.
#include "fxedition/plugin/ZarvineFX.h"

#include "framework/modules/ModuleParts.h"

const iplug::ModuleParts& iplug::Parts() {
  static const ModuleParts parts = [] {
    PluginConfig config = fxedition::MakeFxConfig();
    config.hasEditor = false;  // it has no window yet: hosts show knobs of their own
    return ModuleParts{config, "Fx|Effect",
                       [](const InstanceInfo& instance) -> std::unique_ptr<PluginBase> {
                         return std::make_unique<fxedition::ZarvineFX>(instance);
                       }};
  }();
  return parts;
}
