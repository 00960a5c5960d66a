#pragma once

#include <memory>

#include "dsp/ZeroPages.h"
#include "dsp/voice/Voice.h"

namespace zarvine {

// The kVoices voices of one oscillator and their memory. The engine owns one and gives the voices
// to its allocator. What only some notes need (samples, spectral blends, the vocoder) takes real
// memory when a voice first uses it.
class VoiceSet {
 public:
  explicit VoiceSet(OscillatorState& state);  // also sets state.voices
  ~VoiceSet();
  VoiceSet(const VoiceSet&) = delete;

  Voice& operator[](int i) { return mVoices[i]; }
  Voice* begin() { return mVoices; }
  Voice* end() { return mVoices + kVoices; }

  // Of state.sampleRate and state.blockCapacity. Allocates when the capacity grows.
  void Prepare();

 private:
  OscillatorState& mState;
  ZeroPages mVoiceMemory, mExtras, mLfoLanes;
  Voice* mVoices;
  int mLfoLaneFrames = 0;
};

}  // namespace zarvine
