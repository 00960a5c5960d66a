// From a MIDI message to the engines that play it.
#include "plugin/Zarvine.h"

namespace zarvine {

using iplug::IMidiMsg;

void Zarvine::ProcessMidiMsg(const IMidiMsg& message) {
  if (bulkUpdateActive || offlineRender.active) return;
  std::lock_guard lock(engineMutex);
  ApplyChangedParams();
  if (message.IsNoteOn()) {
    heldKeys.keys[message.data1] = {true, message.data2, message.Channel()};
  } else if (message.IsNoteOff()) {
    heldKeys.keys[message.data1] = {};
  }
  for (ZarvineDSP& engine : engines) {
    if (message.Kind() == IMidiMsg::kPitchBend) {
      engine.modulation.pitchBend = ((message.data2 << 7 | message.data1) - 8192) / 8192.0;
    } else if (message.Kind() == IMidiMsg::kController && message.data1 == 1) {
      engine.modulation.modWheel = message.data2 / 127.0;
    }
    engine.ProcessMidiMsg(message, {.sourceKey = message.IsNoteOn() ? message.data1 : -1});
  }
}

void Zarvine::ReleaseLiveKey(int /*key*/, int /*offset*/, bool /*keepKeyState*/) {}

}  // namespace zarvine
