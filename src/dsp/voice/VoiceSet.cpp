#include "dsp/voice/VoiceSet.h"

#include "dsp/voice/VoiceExtras.h"

namespace zarvine {

VoiceSet::VoiceSet(OscillatorState& state, int count)
    : mState(state), mExtras(sizeof(VoiceExtras)) {
  SpectralTables::Get();
  while (mVoices.Count() < count) Add();
  state.voices = begin();
}

VoiceSet::~VoiceSet() { mState.voices = nullptr; }

Voice& VoiceSet::Add() {
  auto& extras = *static_cast<VoiceExtras*>(mExtras.Data());
  Voice& voice = mVoices.Add(mState, mVoices.Count(), extras);
  SetUp(voice);
  return voice;
}

void VoiceSet::TouchFirst(int count, bool withSamples) const {
  mVoices.TouchFirst(count);
  const auto& extras = *static_cast<const VoiceExtras*>(mExtras.Data());
  const auto touch = [&](const auto& row) {
    mExtras.TouchPart(row, sizeof(row[0]) * size_t(count));
  };
  touch(extras.steps);
  touch(extras.spreads);
  if (withSamples) touch(extras.sampleHeads);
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
