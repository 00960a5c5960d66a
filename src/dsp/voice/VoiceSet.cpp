#include "dsp/voice/VoiceSet.h"

#include <new>

#include "dsp/voice/VoiceExtras.h"

namespace zarvine {

VoiceSet::VoiceSet(OscillatorState& state, int count)
    : mState(state),
      mVoiceMemory(sizeof(Voice) * kVoices),
      mExtras(sizeof(VoiceExtras) * kVoices),
      mVoices(static_cast<Voice*>(mVoiceMemory.Data())) {
  SpectralTables::Get();
  while (mCount < count) Add();
  state.voices = mVoices;
}

VoiceSet::~VoiceSet() {
  mState.voices = nullptr;
  for (Voice& voice : *this) voice.~Voice();
}

Voice& VoiceSet::Add() {
  auto* extras = static_cast<VoiceExtras*>(mExtras.Data());
  Voice* voice = new (mVoices + mCount) Voice(mState, mCount, extras[mCount]);
  ++mCount;
  SetUp(*voice);
  return *voice;
}

void VoiceSet::Prepare() {
  const int frames = mState.blockCapacity;
  if (frames > mLfoLaneFrames) {
    mLfoLanes = ZeroPages(sizeof(double) * size_t(frames) * kLfos * kVoices);
    mLfoLaneFrames = frames;
  }
  for (Voice& voice : *this) SetUp(voice);
}

void VoiceSet::SetUp(Voice& voice) {
  double* lane = static_cast<double*>(mLfoLanes.Data()) + voice.index * kLfos * mLfoLaneFrames;
  for (double*& own : voice.mLfoLanes) {
    own = lane;
    lane += mLfoLaneFrames;
  }
  voice.SetSampleRateAndBlockSize(mState.sampleRate, mState.blockCapacity);
}

}  // namespace zarvine
