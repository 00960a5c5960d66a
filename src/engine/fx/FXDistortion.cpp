#include "engine/fx/FXDistortion.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/Tanh.h"

namespace zarvine {

void FXDistortion::Init(double /*sampleRate*/) { Clear(); }

void FXDistortion::Clear() {
  for (Channel& channel : mChannels) channel = {};
  mNow = mTarget;
  mIsNew = true;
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

template <typename Shape>
void FXDistortion::Run(double* left, double* right, int frames, Shape shape) {
  const auto follow = [](double& now, double target) {
    const double before = now;
    now += 0.1 * (target - now);
    return now != before;
  };
  if (std::exchange(mIsNew, false)) {
    // As if silence had gone through it for long: else the bias begins as a thump.
    mNow = mTarget;
    double offset = mNow.bias * std::pow(10, 2 * mNow.drive);
    shape(&offset, 1);
    for (Channel& channel : mChannels) channel = {offset, offset, 0};
  }
  constexpr int kPiece = 64;
  Controls now = mNow;
  for (int i = 0; i < frames;) {
    bool moves = follow(now.drive, mTarget.drive);
    moves |= follow(now.bias, mTarget.bias);
    moves |= follow(now.tone, mTarget.tone);
    moves |= follow(now.volume, mTarget.volume);
    moves |= follow(now.mix, mTarget.mix);
    const int count = moves ? 1 : std::min(kPiece, frames - i);
    if (now.mix >= 0.0001) {
      if (now.drive != mGainDrive) {
        mGainDrive = now.drive;
        mGain = std::pow(10, 2 * now.drive);  // up to 40 dB
      }
      const double part = now.tone * now.tone, bias = now.bias, gain = mGain;
      const double dry = 1 - now.mix, wet = now.mix * now.volume;
      double shaped[2][kPiece];
      for (int c = 0; c < 2; ++c) {
        const double* const sound = (c == 0 ? left : right) + i;
        for (int k = 0; k < count; ++k) shaped[c][k] = (sound[k] + bias) * gain;
        shape(shaped[c], count);
      }
      Channel l = mChannels[0], r = mChannels[1];
      const auto finish = [&](Channel& channel, double& u) {
        channel.tone += part * (u - channel.tone);
        channel.blocker = channel.tone - channel.blockerIn + 0.999 * channel.blocker;
        channel.blockerIn = channel.tone;
        u = channel.blocker;
      };
      for (int k = 0; k < count; ++k) {
        finish(l, shaped[0][k]);
        finish(r, shaped[1][k]);
      }
      mChannels[0] = l;
      mChannels[1] = r;
      for (int k = 0; k < count; ++k) left[i + k] = dry * left[i + k] + wet * shaped[0][k];
      for (int k = 0; k < count; ++k) right[i + k] = dry * right[i + k] + wet * shaped[1][k];
    }
    i += count;
  }
  mNow = now;
}

void FXDistortion::Render(double* left, double* right, int frames) {
  const auto each = [](auto shape) {
    return [shape](double* u, int count) {
      for (int i = 0; i < count; ++i) u[i] = shape(u[i]);
    };
  };
  switch (mType) {
    case kSoft:
      return Run(left, right, frames, [](double* u, int count) { Tanh(u, count); });
    case kValve:
      return Run(left, right, frames, each([](double u) { return u / (std::abs(u) + 1); }));
    case kHard:
      return Run(left, right, frames, each([](double u) { return std::clamp(u, -1.0, 1.0); }));
    default:
      return Run(left, right, frames, each([](double u) { return 1.5 * std::sin(u / 2); }));
  }
}

}  // namespace zarvine
