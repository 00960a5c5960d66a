#include "engine/fx/FXDistortion.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/Tanh.h"

namespace zarvine {

namespace {
constexpr int kPiece = 64;          // frames
constexpr double kHeardMix = 1e-4;  // less is none
}  // namespace

void FXDistortion::Init(double /*sampleRate*/) { Clear(); }

void FXDistortion::ClearSound() {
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

// Moves the controls on by one frame; false: they are there.
bool FXDistortion::Controls::Follow(const Controls& target) {
  bool moves = false;
  const auto follow = [&](double& now, double to) {
    const double before = now;
    now += 0.1 * (to - now);
    moves |= now != before;
  };
  follow(drive, target.drive);
  follow(bias, target.bias);
  follow(tone, target.tone);
  follow(volume, target.volume);
  follow(mix, target.mix);
  return moves;
}

template <typename Shape>
void FXDistortion::Run(double* left, double* right, int frames, Shape shape) {
  if (std::exchange(mIsNew, false)) {
    // As if silence had gone through it for long: else the bias begins as a thump.
    mNow = mTarget;
    double offset = mNow.bias * std::pow(10, 2 * mNow.drive);
    shape(&offset, 1);
    for (Channel& channel : mChannels) channel = {offset, offset, 0};
  }
  for (int count; frames > 0; frames -= count, left += count, right += count) {
    count = mNow.Follow(mTarget) ? 1 : std::min(kPiece, frames);
    if (mNow.mix >= kHeardMix) RunPiece(left, right, count, shape);
  }
}

// Distorts with the controls as they stand.
template <typename Shape>
void FXDistortion::RunPiece(double* left, double* right, int count, Shape shape) {
  if (mNow.drive != mGainDrive) {
    mGainDrive = mNow.drive;
    mGain = std::pow(10, 2 * mNow.drive);  // up to 40 dB
  }
  const double part = mNow.tone * mNow.tone, bias = mNow.bias, gain = mGain;
  const double dry = 1 - mNow.mix, wet = mNow.mix * mNow.volume;
  double shaped[2][kPiece];
  for (int c = 0; c < 2; ++c) {
    const double* const sound = c == 0 ? left : right;
    for (int i = 0; i < count; ++i) shaped[c][i] = (sound[i] + bias) * gain;
    shape(shaped[c], count);
  }
  Channel l = mChannels[0], r = mChannels[1];
  const auto finish = [&](Channel& channel, double& u) {
    channel.tone += part * (u - channel.tone);
    channel.blocker = channel.tone - channel.blockerIn + 0.999 * channel.blocker;
    channel.blockerIn = channel.tone;
    u = channel.blocker;
  };
  for (int i = 0; i < count; ++i) {  // both sides at once: each waits for its last frame
    finish(l, shaped[0][i]);
    finish(r, shaped[1][i]);
  }
  mChannels[0] = l;
  mChannels[1] = r;
  for (int i = 0; i < count; ++i) left[i] = dry * left[i] + wet * shaped[0][i];
  for (int i = 0; i < count; ++i) right[i] = dry * right[i] + wet * shaped[1][i];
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
