#pragma once

#include <array>
#include <atomic>
#include <memory>

#include "dsp/Slots.h"
#include "framework/core/Relaxed.h"
#include "plugin/AudioFifo.h"

namespace zarvine {

constexpr int kLevelMeters = 32;
constexpr int kMasterMeter = 8;      // the oscillators come before it
constexpr int kTrackMeter = 9;       // audio track t is kTrackMeter + t; the first shows the input
constexpr int kMicFrames = 48000;    // of the microphone's ring
constexpr int kMicBuffered = 16384;  // more than that is too old to play

// Sound and levels that leave the audio thread for the editor, and the microphone's way in.
struct Capture {
  std::array<iplug::Relaxed<float>, kLevelMeters> levels;
  struct StereoLevel {
    iplug::Relaxed<float> left, right;
  };
  std::array<StereoLevel, kOscillators> oscillatorLevels;
  iplug::Relaxed<double> tempo = 120;  // that everything follows, the host's or the instrument's

  iplug::Relaxed<bool> micEnabled = true;  // "Enable Microphone Input"
  iplug::Relaxed<bool> micState = false;   // the program has an input open
  AudioFifo mic;

  // The output beside the playhead of one oscillator's sample, while the sample editor asks for it.
  std::atomic<bool> positionWanted{false};
  std::atomic<int> positionOscillator{-1};
  AudioFifo output;
  // A film is made of that, from its first frame until it can be saved; who clears this throws it
  // away. It may be finished after the instrument has gone.
  const std::shared_ptr<std::atomic<bool>> makesFilm = std::make_shared<std::atomic<bool>>(false);
  // What makes it outlives the window: the next one asks where to save the film.
  std::shared_ptr<void> filmRecorder;
};

}  // namespace zarvine
