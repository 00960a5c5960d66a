#include "dsp/voice/VoiceSet.h"

#include <new>

#include "dsp/voice/VoiceExtras.h"

namespace zarvine {

VoiceSet::VoiceSet(OscillatorState& state)
    : mState(state),
      mVoiceMemory(sizeof(Voice) * kVoices),
      mExtras(sizeof(VoiceExtras) * kVoices),
      mVoices(static_cast<Voice*>(mVoiceMemory.Data())) {
  SpectralTables::Get();
  auto* extras = static_cast<VoiceExtras*>(mExtras.Data());
  for (int i = 0; i < kVoices; ++i) new (mVoices + i) Voice(state, i, extras[i]);
  state.voices = mVoices;
}

VoiceSet::~VoiceSet() {
  mState.voices = nullptr;
  for (Voice& voice : *this) voice.~Voice();
}

void VoiceSet::Prepare() {
  const int frames = mState.blockCapacity;
  if (frames > mLfoLaneFrames) {
    mLfoLanes = ZeroPages(sizeof(double) * size_t(frames) * kLfos * kVoices);
    mLfoLaneFrames = frames;
    double* lane = static_cast<double*>(mLfoLanes.Data());
    for (Voice& voice : *this)
      for (double*& own : voice.mLfoLanes) {
        own = lane;
        lane += frames;
      }
  }
  for (Voice& voice : *this) voice.SetSampleRateAndBlockSize(mState.sampleRate, frames);
}

}  // namespace zarvine
