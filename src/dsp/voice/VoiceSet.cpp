#include "dsp/voice/VoiceSet.h"

#include "dsp/voice/VoiceExtras.h"

namespace zarvine {

VoiceSet::VoiceSet(OscillatorState& state, int count)
    : mState(state), mExtras(sizeof(VoiceExtras)) {
  SpectralTables::Get();
  mExtras.StaySparse();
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

void VoiceSet::TakeMemory(const VoiceNeeds& needs) const {
  auto& extras = *static_cast<VoiceExtras*>(mExtras.Data());
  const auto take = [&](auto* first) { TakePages(first, sizeof *first * size_t(needs.voices)); };
  mVoices.TakeMemory(needs.voices);
  take(extras.steps);
  take(extras.spreads);
  if (needs.sample) take(extras.sampleHeads);
  if (needs.vocoder) take(extras.carriers);
  for (int source = 0; source < kOscillators; ++source) {
    if (!(needs.spectralBlends >> source & 1)) continue;
    for (int voice = 0; voice < needs.voices; ++voice)
      TakePages(&extras.spectral[voice][source], sizeof(SpectralBlendState));
  }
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
