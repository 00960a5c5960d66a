#pragma once

#include <functional>
#include <vector>

#include "dsp/voice/VoiceSet.h"
#include "support/Sound.h"

// An oscillator without an engine: its voices, their surroundings at the default parameters, and
// nothing that changes by itself.
struct TestOscillator : zarvine::OscillatorState {
  static constexpr int kBlock = 256;

  explicit TestOscillator(int number = 0, double rate = 48000);

  // Lanes follow the parameters at once.
  void Render(int frames);
  zarvine::Voice& Play(int key, double velocity = 1, int voice = 0);
  void Release(int voice = 0);

  // A link of the given depth; the source's value is up to the test.
  void Link(zarvine::SharedModSource source, int slot, double depth);
  void Link(zarvine::OwnModSource source, int slot, double depth);

  zarvine::VoiceSet set{*this, zarvine::kVoices};
  Sound sound;                                             // all that was rendered so far
  std::function<void(int first, int frames)> beforeBlock;  // the frame counts from the start

 private:
  void FillLanes(int frames);
  std::vector<double> mLanes[9], mMacros[zarvine::kMacros], mLfos[zarvine::kLfos];
};
