#include "engine/fx/FxTail.h"

#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"
#include "dsp/SyncDivisionTable.h"
#include "engine/ParamIndex.h"

namespace zarvine {

namespace {

constexpr double kFadeSeconds = 3;     // the end of a tail
constexpr double kLevelSeconds = 2;    // in which the remembered level falls to a third
constexpr double kSilence = 1e-7;      // both channels together
constexpr int kStretch = 32;           // frames with one level
constexpr int kJoinFrames = 256;       // in which a new sound takes its share
constexpr double kLongestDelay = 2.7;  // s; the pedal halves what its line can't hold

}  // namespace

void FxTailEstimate::Add(FxNodeId node, double tempo, const std::function<double(int)>& readParam) {
  const auto read = [&](int param) { return readParam(ParamIndex::FxParamForRow(node, param)); };
  const int type = GetFxNodePedalType(node);
  if (type == kPedalDelay) {
    const bool sync = read(kParamDelaySync) >= 0.5;
    const double beat = 60 / UsableTempo(tempo);
    const auto seconds = [&](int param) {
      const double ms = read(param);
      double time = sync ? beat * SyncDivisionAt((ms - 1) / 1999).beats : ms * 0.001;
      while (time > kLongestDelay) time /= 2;
      return time;
    };
    const double time = std::max(seconds(kParamDelayTime1), seconds(kParamDelayTime2));
    const double feedback = std::clamp(read(kParamDelayFeedback) / 100, 0.01, 0.9999);
    const double tail = std::log(1e-4) * time / std::log(feedback);
    delay = std::max(delay, std::clamp(tail, 0.25, kLongestTail));
    firstEcho = std::max(firstEcho, time + 0.1);
  } else if (type == kPedalReverb) {
    reverb = std::max(reverb, read(kParamReverbDecay) * 2.5);
    firstEcho = std::max(firstEcho, 0.5);
  }
}

void FxTail::Follow(const double* left, const double* right, int frames, int playsUntil,
                    double sampleRate, const FxTailEstimate& estimate) {
  const auto isSilent = [&](int i) { return std::abs(left[i]) + std::abs(right[i]) < kSilence; };
  int silent = 0;
  while (silent < frames && isSilent(silent)) ++silent;
  // A tail that fades has left its share to others until it sounds again.
  const bool begins = IsOver() || (GainAt(mFrames) < 1 && silent < frames);
  mSounded = begins ? -silent : std::min(mSounded + mFrames, kJoinFrames);
  mFrames = frames;
  mSampleRate = sampleRate;
  int sounding = 0;  // frames up to the last sound
  for (int at = 0, count; at < frames; at += count) {
    count = std::min(kStretch, frames - at);
    const double level = PeakOf(left + at, count, 0) + PeakOf(right + at, count, 0);
    if (at >= playsUntil && level < kSilence) continue;
    mLevel = std::max(level, mLevel * (1 - count / (kLevelSeconds * sampleRate)));
    sounding = at + count;
  }
  while (sounding > playsUntil && isSilent(sounding - 1)) --sounding;
  if (sounding > 0 && mLevel >= kSilence) {
    const double db = 20 * std::log10(std::max(mLevel, 1e-10));
    double seconds = std::clamp((db + 60) * 43 / 60 + 2, 2.0, 45.0);
    seconds = std::max({seconds, estimate.delay, estimate.firstEcho + kFadeSeconds});
    if (estimate.reverb > 0) seconds = std::max({seconds, estimate.reverb, 3.0});
    mFramesLeft = int(sampleRate * seconds);
  }
  mFramesLeft = std::max(mFramesLeft - (frames - sounding), -frames);
}

double FxTail::GainAt(int frame) const {
  const double left = mFramesLeft + mFrames - frame, fade = kFadeSeconds * mSampleRate;
  if (left >= fade) return 1;
  if (left <= 0) return 0;
  const double slow = 3.2 * mSampleRate;
  return std::pow((left + slow) / (fade + slow), 10);  // falls by 57 dB
}

double FxTail::JoinedAt(int frame) const {
  return std::clamp(double(mSounded + frame + 1) / kJoinFrames, 0.0, 1.0);
}

}  // namespace zarvine
