#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "dsp/DcBlocker.h"
#include "dsp/ExchangeLanes.h"
#include "dsp/FrameMath.h"
#include "dsp/NoteTail.h"
#include "dsp/SampleSlot.h"
#include "engine/fx/CutFade.h"
#include "engine/fx/FxRouting.h"
#include "engine/fx/FxTail.h"

namespace zarvine {

// How an oscillator is heard and whom it feeds, from its parameters.
struct OscRoutingRecord {
  bool on = false, dfm = false, afm = false, am = false, solo = false;
  int sendMask = 0;  // bit t: it feeds oscillator t; never itself
  double blend = 0;  // 0..23, with its modulation
  int spectralBlend = 0;

  bool UsesFmOrAm() const { return dfm || afm || am; }
};

template <typename T>
void GrowTo(int frames, std::vector<T>& buffer) {
  if (int(buffer.size()) < frames) buffer.resize(size_t(frames));
}

struct StereoBuffer {
  std::vector<double> left, right;

  void Grow(int frames) {
    GrowTo(frames, left);
    GrowTo(frames, right);
  }
  void Clear(int frames) {
    std::fill_n(left.begin(), frames, 0.0);
    std::fill_n(right.begin(), frames, 0.0);
  }
};

// What the audio block keeps of an oscillator.
struct PlayedOscillator {
  OscRoutingRecord routing;
  bool active = false;        // it sounds, or may start to in this block
  bool routedSource = false;  // it feeds others and is heard only through them

  FxTail tail;  // its pedals ring on after it fell silent
  // Of a routed source: how loud each key last was. Its pedals' tail reaches the same notes.
  std::array<float, kKeys> keyLevels{};

  float meterLeft = 0, meterRight = 0;
  double sourceValue = 0;  // smoothed mean of its output, as the modulation source "OSC"
  StereoBuffer output, sidechain;
  std::vector<double> mono;  // its output, for step triggers
  SmoothedControl heard;     // 0 while another one's Solo keeps it out of the master
  std::vector<double> heardLane;

  void Grow(int frames) {
    output.Grow(frames);
    sidechain.Grow(frames);
    GrowTo(frames, mono);
    GrowTo(frames, heardLane);
  }
  void Silence() {
    tail.Clear();
    keyLevels.fill(0);
    meterLeft = meterRight = 0;
    sourceValue = 0;
    std::fill(mono.begin(), mono.end(), 0.0);
    heard.Reset();
  }
};

// One call of ProcessBlock: what it was given, what its steps find out for the later ones, and what
// is left for the next call. Under the engine lock.
struct AudioBlock {
  double** inputs = nullptr;
  double** outputs = nullptr;
  double* master[2] = {};  // the first two outputs; null where there is none
  int inputCount = 0, outputCount = 0;
  int frames = 0;
  bool rendering = false;  // for the offline render, not for the host

  double tempo = 120;       // BPM
  double beatPosition = 0;  // at the first frame
  bool playing = false;
  double beatClock = 0;       // beats; goes on while nothing plays
  double transportStart = 0;  // beat of the arrangement at the first frame

  std::array<PlayedOscillator, kOscillators> oscillators;
  bool anySolo = false;
  ExchangeLanes lanes;
  FxOscillators pedalInputs;

  std::vector<float> micLeft, micRight;
  StereoBuffer input;                                   // of the host or the microphone
  StereoBuffer inputSide;                               // the arrangement's clips on the sidechain
  StereoBuffer track;                                   // one of its audio tracks
  std::array<std::vector<double>, kMacros> macroLanes;  // what LFOs and arpeggiators add to macros
  uint8_t movedMacros = 0;                              // that they add anything to
  std::array<StereoBuffer, kSendBanks> taps;            // what a routed source sends, by kind
  StereoBuffer toPedals, fromPedals;                    // of a routed source
  std::vector<double> loudestKey;                       // its level in each frame
  SmoothedControl volume;                               // of the master
  std::vector<double> volumeLane;
  DcBlocker dcBlockers[2];
  CutFade cut;               // of the master
  double captureStart = -1;  // playhead of the sample that the editor watches
  const SampleBuffer* captureSample = nullptr;

  // Room for blocks of so many frames.
  void Grow(int most) {
    for (PlayedOscillator& played : oscillators) played.Grow(most);
    for (StereoBuffer& tap : taps) tap.Grow(most);
    for (StereoBuffer* buffer : {&input, &inputSide, &track, &toPedals, &fromPedals})
      buffer->Grow(most);
    for (std::vector<double>& lane : macroLanes) GrowTo(most, lane);
    GrowTo(most, loudestKey);
    GrowTo(most, volumeLane);
    GrowTo(most, micLeft);
    GrowTo(most, micRight);
  }
};

}  // namespace zarvine
