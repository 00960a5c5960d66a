// The module of the effects edition.
#include "fxedition/plugin/ZarvineFX.h"

#include "framework/modules/ModuleParts.h"

// A function's static, so the returned reference stays valid; each call of the factory makes a new
// ZarvineFX that its caller owns.
const iplug::ModuleParts& iplug::Parts() {
  static const ModuleParts parts{fxedition::MakeFxConfig(), "Fx|Effect",
                                 [](const InstanceInfo& instance) -> std::unique_ptr<PluginBase> {
                                   return std::make_unique<fxedition::ZarvineFX>(instance);
                                 }};
  return parts;
}
