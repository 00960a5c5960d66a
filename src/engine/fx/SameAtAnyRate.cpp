#include "engine/fx/SameAtAnyRate.h"

#include <algorithm>

namespace zarvine {

void SameAtAnyRate::Init(double sampleRate) {
  const size_t count = std::max(size_t(1), size_t(sampleRate / 44100));
  if (count != mPedals.size()) {
    mPedals.resize(count);
    for (auto& pedal : mPedals) {
      if (pedal) continue;
      pedal = mMake();
      pedal->SetOversampling(mOversampling);
      for (size_t i = 0; i < mSettings.size(); ++i) {
        if (mIsSet >> i & 1) pedal->SetParam(int(i), mSettings[i]);
      }
    }
  }
  for (size_t i = 1; i < count; ++i) mPedals[i]->PlayAlong(*mPedals[0]);
  for (auto& pedal : mPedals) pedal->Init(sampleRate / double(count));
  mNext = 0;
}

void SameAtAnyRate::SetParam(int index, double value) {
  if (index < 0 || index >= int(mSettings.size())) return;
  mSettings[size_t(index)] = value;
  mIsSet |= 1u << index;
  for (auto& pedal : mPedals) pedal->SetParam(index, value);
}

void SameAtAnyRate::Prepare() {
  for (auto& pedal : mPedals) pedal->Prepare();
}

void SameAtAnyRate::SetTempo(double bpm, bool playing) {
  for (auto& pedal : mPedals) pedal->SetTempo(bpm, playing);
}

void SameAtAnyRate::SetSwing(double amount) {
  for (auto& pedal : mPedals) pedal->SetSwing(amount);
}

void SameAtAnyRate::TakePreset() {
  for (auto& pedal : mPedals) pedal->TakePreset();
}

void SameAtAnyRate::SetOversampling(int factor) {
  mOversampling = factor;
  for (auto& pedal : mPedals) pedal->SetOversampling(factor);
}

void SameAtAnyRate::LetMixSwing(bool swings) {
  for (auto& pedal : mPedals) pedal->LetMixSwing(swings);
}

void SameAtAnyRate::ForgetOldSound() {
  for (auto& pedal : mPedals) pedal->ForgetOldSound();
}

void SameAtAnyRate::JoinSoftly() {
  for (auto& pedal : mPedals) pedal->JoinSoftly();
}

void SameAtAnyRate::ClearSound() {
  for (auto& pedal : mPedals) pedal->Clear();
  mNext = 0;
}

void SameAtAnyRate::Render(double* left, double* right, int frames) {
  if (mPedals.size() == 1) return mPedals[0]->Process(left, right, frames);
  const auto count = [this](bool (FXBase::*does)() const) {
    return std::count_if(mPedals.begin(), mPedals.end(),
                         [does](const auto& pedal) { return (*pedal.*does)(); });
  };
  // What one of them did by itself would set its LFOs apart from the others' for good.
  if (count(&FXBase::ReturnsOldSound) > 0) ForgetOldSound();
  const int waiting = int(count(&FXBase::WaitsForSound));
  if (waiting > 0) {
    if (waiting < int(mPedals.size())) ClearSound();  // a bad sample has made one start anew
    int silent = 0;
    while (silent < frames && left[silent] == 0 && right[silent] == 0) ++silent;
    TakeTurns(left, right, silent);
    left += silent, right += silent, frames -= silent;
    if (frames == 0) return;
    for (auto& pedal : mPedals) pedal->mIsWaiting = false;
    mNext = 0;  // the first one is never behind
  }
  TakeTurns(left, right, frames);
}

void SameAtAnyRate::TakeTurns(double* left, double* right, int frames) {
  constexpr int kPiece = 64;  // frames of each pedal
  const int step = int(mPedals.size());
  for (int count; frames > 0; frames -= count, left += count, right += count) {
    count = std::min(frames, kPiece * step);
    for (int pedal = 0; pedal < step; ++pedal) {  // the leader first, whose turn it may be
      const int first = (pedal - mNext + step) % step;
      if (first >= count) continue;
      double ownLeft[kPiece], ownRight[kPiece];
      int own = 0;
      for (int i = first; i < count; i += step, ++own) {
        ownLeft[own] = left[i];
        ownRight[own] = right[i];
      }
      mPedals[size_t(pedal)]->Process(ownLeft, ownRight, own);
      for (int i = first, k = 0; k < own; i += step, ++k) {
        left[i] = ownLeft[k];
        right[i] = ownRight[k];
      }
    }
    mNext = (mNext + count) % step;
  }
}

}  // namespace zarvine
