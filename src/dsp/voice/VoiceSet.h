#pragma once

#include <memory>

#include "dsp/PagedRow.h"
#include "dsp/voice/Voice.h"

namespace zarvine {

// The voices of one oscillator and their memory. The engine owns one and gives the voices to its
// allocator. Most instances never play more than a few at once, so the others aren't made before
// they are needed. What only some notes need (samples, spectral blends, the vocoder) takes real
// memory when a voice first uses it.
class VoiceSet {
 public:
  VoiceSet(OscillatorState& state, int count);  // also sets state.voices
  ~VoiceSet();
  VoiceSet(const VoiceSet&) = delete;

  Voice& operator[](int i) { return mVoices[i]; }
  Voice* begin() { return mVoices.begin(); }
  Voice* end() { return mVoices.end(); }

  // One more, at most kVoices, as Prepare left the others. Allocates nothing.
  Voice& Add();

  // Takes the memory of so many voices before they are made. Any thread.
  void TouchFirst(int count, bool withSamples) const;

  // Of state.sampleRate and state.blockCapacity. Allocates when the capacity grows.
  void Prepare();

 private:
  void SetUp(Voice& voice);

  OscillatorState& mState;
  ZeroPages mExtras, mLfoLanes;
  PagedRow<Voice> mVoices{kVoices};
  int mLfoLaneFrames = 0;
};

}  // namespace zarvine
