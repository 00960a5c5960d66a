#pragma once

#include <memory>

#include "dsp/PagedRow.h"
#include "dsp/voice/Voice.h"

namespace zarvine {

// What the notes of a sound use.
struct VoiceNeeds {
  int voices = 0;
  bool sample = false, vocoder = false;
  unsigned spectralBlends = 0;  // a bit for each source
};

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

  // Takes their memory before they are made. Any thread but the audio thread.
  void TakeMemory(const VoiceNeeds& needs) const;

  // Takes over state.sampleRate and state.blockCapacity. Allocates when the capacity grows.
  void Prepare();

 private:
  void SetUp(Voice& voice);

  OscillatorState& mState;
  ZeroPages mExtras, mLfoLanes;
  PagedRow<Voice> mVoices{kVoices};
  int mLfoLaneFrames = 0;
};

}  // namespace zarvine
