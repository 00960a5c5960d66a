#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "dsp/DcBlocker.h"
#include "dsp/FrameMath.h"
#include "dsp/SampleSlot.h"
#include "dsp/StereoBuffer.h"
#include "engine/Ensemble.h"
#include "engine/fx/CutFade.h"

namespace zarvine {

// One call of ProcessBlock: what it was given, what its steps find out for the later ones, and what
// is left for the next call. Under the engine lock.
struct AudioBlock : OutputBlock {
  double** inputs = nullptr;
  int inputCount = 0;
  int played = 0;          // frames of the host's block that came before this part
  bool rendering = false;  // for the offline render, not for the host

  double beatPosition = 0;  // at the first frame
  bool playing = false, hostPlays = false;
  bool songLeads = false;     // all follows the arrangement's beat, not the host's
  double beatClock = 0;       // beats; goes on while nothing plays
  double transportStart = 0;  // beat of the arrangement at the first frame
  uint64_t playedUntil = 0;   // by that clock: what the player has moved settles

  std::vector<float> micLeft, micRight;
  StereoBuffer input;                     // of the host or the microphone
  StereoBuffer withSidechain;             // ... and the host's "Sidechain"
  const StereoBuffer* listened = &input;  // the one of both that oscillators and takes hear
  StereoBuffer inputSide;                 // the arrangement's clips on the sidechain
  double peak = 0;                        // of the master's output
  SmoothedControl volume;                 // of the master
  std::vector<double> volumeLane;
  DcBlocker dcBlockers[2];
  CutFade cut;                                  // of the master
  std::array<CutFade, kOscillators> busCuts;    // of the oscillators' own outputs
  std::array<bool, kOscillators> modulators{};  // that were heard only through others
  double captureStart = -1;                     // playhead of the sample that the editor watches
  const SampleBuffer* captureSample = nullptr;

  int capacity = 0;  // frames for which everything has room; 0 after a reset

  template <typename F>
  void ForEachCut(F&& use) {
    use(cut);
    for (CutFade& bus : busCuts) use(bus);
  }

  // Makes room for blocks of `most` frames.
  void Grow(int most) {
    capacity = most;
    input.Grow(most);
    withSidechain.Grow(most);
    inputSide.Grow(most);
    GrowTo(most, volumeLane);
    GrowTo(most, micLeft);
    GrowTo(most, micRight);
  }
};

}  // namespace zarvine
