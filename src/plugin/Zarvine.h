#pragma once

#include <array>

#include "framework/core/PluginBase.h"
#include "plugin/PluginInfo.h"

namespace zarvine {

// The instrument: one object an instance, owning its engines, pedals, arrangement and settings.
class Zarvine : public iplug::PluginBase {
 public:
  explicit Zarvine(const iplug::InstanceInfo& instance);

  void ProcessBlock(double** inputs, double** outputs, int frames) override;
  void ProcessMidiMsg(const iplug::IMidiMsg& message) override;

  int SoundingVoices() const;

 private:
  // Until the engines play: one sine per held key.
  struct KeySine {
    double phase = 0, level = 0, target = 0;
  };
  std::array<KeySine, 128> mKeys;
};

}  // namespace zarvine
