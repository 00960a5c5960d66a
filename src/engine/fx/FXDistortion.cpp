#include "engine/fx/FXDistortion.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

void FXDistortion::Init(double /*sampleRate*/) { Clear(); }

void FXDistortion::Clear() {
  for (Channel& channel : mChannels) channel = {};
  mNow = mTarget;
}

void FXDistortion::SetParam(int index, double value) {
  switch (index) {
    case kDrive:
      mTarget.drive = value / 100;
      break;
    case kBias:
      mTarget.bias = value / 500;
      break;
    case kType:
      mType = int(std::lround(value));
      break;
    case kTone:
      mTarget.tone = value / 100;
      break;
    case kVolume:
      mTarget.volume = value / 100;
      break;
    case kMix:
      mTarget.mix = value / 100;
      break;
  }
}

void FXDistortion::Render(double* left, double* right, int frames) {
  switch (mType) {
    case kSoft:
      return Run(left, right, frames, [](double u) { return std::tanh(u); });
    case kValve:
      return Run(left, right, frames, [](double u) { return u / (std::abs(u) + 1); });
    case kHard:
      return Run(left, right, frames, [](double u) { return std::clamp(u, -1.0, 1.0); });
    default:
      return Run(left, right, frames, [](double u) { return 1.5 * std::sin(u / 2); });
  }
}

template <typename Shape>
void FXDistortion::Run(double* left, double* right, int frames, Shape shape) {
  const auto follow = [](double& now, double target) { now += 0.1 * (target - now); };
  Controls now = mNow;
  for (int i = 0; i < frames; ++i) {
    follow(now.drive, mTarget.drive);
    follow(now.bias, mTarget.bias);
    follow(now.tone, mTarget.tone);
    follow(now.volume, mTarget.volume);
    follow(now.mix, mTarget.mix);
    if (now.mix < 0.0001) continue;

    if (now.drive != mGainDrive) {
      mGainDrive = now.drive;
      mGain = std::pow(10, 2 * now.drive);  // up to 40 dB
    }
    for (int c = 0; c < 2; ++c) {
      Channel& channel = mChannels[c];
      double& sample = c == 0 ? left[i] : right[i];
      channel.tone += now.tone * now.tone * (shape((sample + now.bias) * mGain) - channel.tone);
      channel.blocker = channel.tone - channel.blockerIn + 0.999 * channel.blocker;
      channel.blockerIn = channel.tone;
      sample = (1 - now.mix) * sample + now.mix * channel.blocker * now.volume;
    }
  }
  mNow = now;
}

}  // namespace zarvine
