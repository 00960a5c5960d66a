#include "engine/fx/FxTail.h"

#include <algorithm>
#include <cmath>

#include "dsp/SyncDivisionTable.h"
#include "engine/ParamIndex.h"

namespace zarvine {

namespace {

constexpr double kFadeSeconds = 3;     // the end of a tail
constexpr double kLevelSeconds = 2;    // in which the remembered level falls to a third
constexpr double kLongestDelay = 2.7;  // s; the pedal halves what its line can't hold

}  // namespace

void FxTailEstimate::Add(FxNodeId node, double tempo, const std::function<double(int)>& readParam) {
  const auto read = [&](int param) { return readParam(ParamIndex::FxParamForRow(node, param)); };
  const int type = GetFxNodePedalType(node);
  if (type == kPedalDelay) {
    const bool sync = read(kParamDelaySync) >= 0.5;
    const double beat = 60 / (tempo > 10 ? tempo : 120);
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

void FxTail::Follow(double peak, bool silent, int frames, double sampleRate,
                    const FxTailEstimate& estimate) {
  const int fadeFrames = int(kFadeSeconds * sampleRate);
  if (!silent) {
    mLevel = std::max(peak, mLevel * std::exp(-frames / (kLevelSeconds * sampleRate)));
    const double db = 20 * std::log10(std::max(mLevel, 1e-10));
    double seconds = std::clamp((db + 60) * 43 / 60 + 2, 2.0, 45.0);
    seconds = std::max(seconds, estimate.delay);
    if (estimate.reverb > 0) seconds = std::max({seconds, estimate.reverb, 3.0});
    mFramesLeft = int(sampleRate * seconds);
    mSilentTime = 0;
    mGain = 1;
    return;
  }
  mSilentTime += frames / sampleRate;
  if (mSilentTime < estimate.firstEcho) {
    mFramesLeft = std::max(mFramesLeft, fadeFrames);
    mGain = 1;
  }
  const int before = std::min(mFramesLeft, fadeFrames);
  mFramesLeft = std::max(mFramesLeft - frames, 0);
  if (mFramesLeft >= fadeFrames) {
    mGain = 1;
  } else {
    // Falls by 57 dB over the fade, in blocks of any length.
    const double slow = 3.2 * sampleRate;
    mGain *= std::pow((mFramesLeft + slow) / (before + slow), 10);
  }
  if (mGain < kTailEnd || mFramesLeft == 0) mGain = mFramesLeft = 0;
}

}  // namespace zarvine
