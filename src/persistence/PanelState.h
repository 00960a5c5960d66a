#pragma once

#include <array>

#include "dsp/Slots.h"
#include "engine/OscillatorPart.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

// What the main window shows, as far as it outlives the window. UI thread; what presets keep is
// also read by hosts that save on another one.
struct PanelState {
  using SavedFlags = std::array<iplug::Relaxed<bool>, kOscillators>;

  int focusedOscillator = -1;  // shown alone with all it is connected to, -1 none
  int focusMask = 0xFF;        // the oscillators that are heard then
  bool bigKeysMode = false;    // the piano roll covers the blocks
  SavedFlags noteHighlight;    // note masks show what sounds
  SavedFlags oscillatorVocoderPage, oscillatorFxPage;  // in place of the main controls
  std::array<int, kOscillators> selectedLfoTab{};
  OscillatorPart copied;                                // the last one, until it is pasted
  std::array<bool, kOscillators + 1> trackRecordArm{};  // the last one is global automation
};

}  // namespace zarvine
