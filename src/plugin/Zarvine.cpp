#include "plugin/Zarvine.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

using iplug::IMidiMsg;

Zarvine::Zarvine(const iplug::InstanceInfo& instance)
    : PluginBase(instance, MakeConfig(instance.kind, kParameters, kPresets)) {}

void Zarvine::ProcessMidiMsg(const IMidiMsg& message) {
  if (message.IsNoteOn()) {
    mKeys[message.data1].target = 0.35 * message.data2 / 127.0;
  } else if (message.IsNoteOff()) {
    mKeys[message.data1].target = 0;
  } else if (message.Kind() == IMidiMsg::kController && message.data1 >= 120) {
    for (KeySine& key : mKeys) key.target = 0;
  }
}

void Zarvine::ProcessBlock(double** /*inputs*/, double** outputs, int frames) {
  for (int c = 0; c < ConnectedOutputs(); ++c) {
    if (outputs[c]) std::fill_n(outputs[c], frames, 0.0);
  }
  const double rate = GetSampleRate() > 0 ? GetSampleRate() : 44100.0;
  const double follow = 1 - std::exp(-1 / (0.003 * rate));  // 3 ms, so that keys don't click
  for (int key = 0; key < 128; ++key) {
    KeySine& sine = mKeys[size_t(key)];
    if (sine.target == 0 && sine.level < 1e-5) continue;
    const double step = 440.0 * std::exp2((key - 69) / 12.0) / rate;
    for (int t = 0; t < frames; ++t) {
      sine.level += (sine.target - sine.level) * follow;
      const double value = sine.level * std::sin(2 * M_PI * sine.phase);
      sine.phase += step;
      if (sine.phase >= 1) sine.phase -= 1;
      for (int c = 0; c < std::min(2, ConnectedOutputs()); ++c) {
        if (outputs[c]) outputs[c][t] += value;
      }
    }
  }
}

int Zarvine::SoundingVoices() const {
  return int(std::count_if(mKeys.begin(), mKeys.end(),
                           [](const KeySine& key) { return key.target > 0 || key.level >= 1e-5; }));
}

}  // namespace zarvine
