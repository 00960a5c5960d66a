// The module of the instrument itself.
#include "plugin/Zarvine.h"

#include "framework/modules/ModuleParts.h"
#include "plugin/PluginInfo.h"

// The parts are made at the first call and stay for the later ones; the factory makes a new
// Zarvine for each call.
const iplug::ModuleParts& iplug::Parts() {
  static const ModuleParts parts{
      zarvine::MakeConfig(Deliverable::Vst3, zarvine::kParameters, zarvine::kPresets),
      "Instrument|Synth", [](const InstanceInfo& instance) -> std::unique_ptr<PluginBase> {
        return std::make_unique<zarvine::Zarvine>(instance);
      }};
  return parts;
}
