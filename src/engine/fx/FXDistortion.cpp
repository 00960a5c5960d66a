#include "engine/fx/FXDistortion.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/ReferenceRate.h"

namespace zarvine {

namespace {
constexpr int kPiece = 64;          // frames
constexpr double kHeardMix = 1e-4;  // less is none

// A bent sound has overtones far above half the sample rate, which would come back as wrong notes.
// So what counts is not the curve at each sample but its mean on each half of the ways between
// them, weighed by how near it is. That dulls the treble; a filter with these factors gives it
// back, to 1.4 dB up to 18 kHz. Above it falls, or steep edges would ring far beyond the curve.
constexpr double kNear = 0.325, kFar = 0.175;
constexpr double kSharpIn = 0.15, kSharpOut[2] = {0.85, 0.25};
constexpr double kSharpGain = (1 + kSharpOut[0] + kSharpOut[1]) / (1 + kSharpIn);
// All this takes time. Only what the curve adds to the sound goes that way: the sound itself would
// lose treble where it is mixed in again, and its steep edges would ring. These are its parts in
// the means.
constexpr double kMiddle = 1.5 * kNear + 0.5 * kFar, kSides = (1 - kMiddle) / 2;
constexpr double kLeastWay = 1e-4;  // on a shorter one the mean is that of both ends
constexpr Bending kNoBending{.gain = 0};

double GainOf(double drive) { return std::pow(10, 2 * drive); }  // up to 40 dB

DriveCurve CurveOf(int type) {
  constexpr DriveCurve kCurves[] = {SoftCurve, ValveCurve, HardCurve, FuzzCurve};
  return kCurves[type >= 0 && type < 3 ? type : 3];
}
}  // namespace

void FXDistortion::Init(double sampleRate) {
  mSampleRate = sampleRate;
  Clear();
}

void FXDistortion::ClearSound() {
  for (Channel& channel : mChannels) channel = {};
  for (RecentSound& recent : mRecent) recent.Clear();
  mJumps = true;
}

void FXDistortion::SetParam(int index, double value) {
  switch (index) {
    case kDrive:
      mTarget.drive = value / 100;
      mBending.gain = GainOf(mTarget.drive);
      break;
    case kBias:
      mTarget.bias = mBending.bias = value / 500;
      break;
    case kType:
      mBending.curve = CurveOf(int(std::lround(value)));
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
bool FXDistortion::Controls::Follow(const Controls& target, double part) {
  bool moves = false;
  const auto follow = [&](double& now, double to) {
    const double before = now;
    now += part * (to - now);
    moves |= now != before;
  };
  follow(drive, target.drive);
  follow(bias, target.bias);
  follow(tone, target.tone);
  follow(mix, target.mix);
  moves |= volume != target.volume;
  FollowKnob(volume, target.volume);  // it is heard at once, and clicks sooner
  return moves;
}

// The bias bends silence, too. All that is on its way moves along with that, or turning a knob
// would thump. `more`: how much further the mean of a sound moves.
void FXDistortion::Channel::MoveOffset(double to, double more) {
  const double way = to - std::exchange(offset, to) + more;
  if (way == 0) return;
  for (double* value : {&means[0], &means[1], &bent, &sharp[0], &sharp[1], &tone, &blockerIn})
    *value += way;
}

// A loud sound reaches both ends of the curve wherever the bias is: its mean moves otherwise than
// silence does. That is reckoned once for a knob's whole way, and goes along with it.
void FXDistortion::OweMeans() {
  if (mBending == mMeans) return;
  const Bending before = std::exchange(mMeans, mBending);
  if (before.bias == 0 && mMeans.bias == 0) return;
  for (int side = 0; side < 2; ++side) {
    Channel& channel = mChannels[side];
    const double move = mRecent[side].MeanMove(before, mMeans);
    if (before == kNoBending)
      channel.MoveOffset(channel.offset, move);  // in the middle of a sound
    else
      channel.owed += move;
  }
}

void FXDistortion::TakeRecent(const double* left, const double* right, int count) {
  mRecent[0].Take(left, count, mSampleRate);
  mRecent[1].Take(right, count, mSampleRate);
}

// What the channels hold would grow old, and thump when the mix returns.
void FXDistortion::LeaveOut(const double* left, const double* right, int count) {
  for (Channel& channel : mChannels) channel = {};
  mMeans = kNoBending;
  TakeRecent(left, right, count);
}

// What the curve adds to the sound, with the controls as they stand.
void FXDistortion::Bend(Channel& channel, const double* sound, double* bent, int count) const {
  constexpr int kMost = 2 * kPiece + 4;
  double driven[kMost], value[kMost], integral[kMost], means[kMost];
  const double silence = mNow.bias * mGain;
  driven[0] = channel.driven + (silence - channel.silence);
  for (int i = 0; i < count; ++i) driven[2 * i + 2] = (sound[i] + mNow.bias) * mGain;
  for (int i = 0; i < count; ++i) driven[2 * i + 1] = (driven[2 * i] + driven[2 * i + 2]) / 2;
  const int ways = 2 * count;
  for (int i = ways + 1; i % 4 != 0; ++i) driven[i] = silence;  // at least one
  mBending.curve(driven, value, integral, (ways + 4) / 4 * 4);
  channel.silence = silence;
  const double paid = mFollowed * channel.owed;
  channel.owed -= paid;
  channel.MoveOffset(value[ways + 1], paid);
  std::copy_n(channel.means, 2, means);
  for (int i = 0; i < ways; ++i) {
    const double way = driven[i + 1] - driven[i];
    const double mean = (integral[i + 1] - integral[i]) / way,
                 middle = (value[i] + value[i + 1]) / 2;
    means[i + 2] = std::abs(way) > kLeastWay ? mean : middle;
  }
  for (int i = 0; i < count; ++i) {
    const double* const around = means + 2 * i;
    bent[i] = kFar * (around[0] + around[3]) + kNear * (around[1] + around[2]);
  }
  double past[kPiece + 2];
  std::copy_n(channel.past, 2, past);
  std::copy_n(sound, count, past + 2);
  for (int i = 0; i < count; ++i)
    bent[i] -= kMiddle * past[i + 1] + kSides * (past[i] + past[i + 2]);
  std::copy_n(past + count, 2, channel.past);
  channel.driven = driven[ways];
  std::copy_n(means + ways, 2, channel.means);
}

void FXDistortion::RunPiece(double* left, double* right, int count) {
  if (mNow.drive != mGainDrive) {
    mGainDrive = mNow.drive;
    mGain = GainOf(mNow.drive);
  }
  OweMeans();
  TakeRecent(left, right, count);
  double bent[2][kPiece];
  Bend(mChannels[0], left, bent[0], count);
  Bend(mChannels[1], right, bent[1], count);
  const double part = PartAtRate(mNow.tone * mNow.tone, mSampleRate),
               keep = 1 - PartAtRate(0.001, mSampleRate);
  const double dry = 1 - mNow.mix, wet = mNow.mix * mNow.volume;
  Channel l = mChannels[0], r = mChannels[1];
  const auto finish = [&](Channel& channel, double sound, double& u) {
    const double sharp = kSharpGain * (u + kSharpIn * channel.bent) -
                         kSharpOut[1] * channel.sharp[1] - kSharpOut[0] * channel.sharp[0];
    channel.bent = u;
    channel.sharp[1] = std::exchange(channel.sharp[0], sharp);
    channel.tone += part * (sound + sharp - channel.tone);
    channel.blocker = channel.tone - channel.blockerIn + keep * channel.blocker;
    channel.blockerIn = channel.tone;
    u = channel.blocker;
  };
  for (int i = 0; i < count; ++i) {  // both sides at once: each waits for its last frame
    finish(l, left[i], bent[0][i]);
    finish(r, right[i], bent[1][i]);
  }
  mChannels[0] = l;
  mChannels[1] = r;
  for (int i = 0; i < count; ++i) left[i] = dry * left[i] + wet * bent[0][i];
  for (int i = 0; i < count; ++i) right[i] = dry * right[i] + wet * bent[1][i];
}

void FXDistortion::Render(double* left, double* right, int frames) {
  if (std::exchange(mJumps, false)) mNow = mTarget;
  const double follow = PartAtRate(0.1, mSampleRate);
  for (int count; frames > 0; frames -= count, left += count, right += count) {
    const bool moves = mNow.Follow(mTarget, follow);
    mFollowed = moves ? follow : 1;
    count = moves ? 1 : std::min(kPiece, frames);
    if (mNow.mix >= kHeardMix)
      RunPiece(left, right, count);
    else
      LeaveOut(left, right, count);
  }
}

}  // namespace zarvine
