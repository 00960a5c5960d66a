#include "engine/fx/FXModDelay.h"

#include <algorithm>
#include <cmath>

#include "dsp/HotLoops.h"
#include "dsp/ReferenceRate.h"

namespace zarvine {

namespace {
constexpr int kSlots = 16384;           // 85 ms at 192 kHz; the longest chorus takes 65
constexpr double kMostFeedback = 0.98;  // at 1 the sound would never end, but grow
constexpr double kGlideSeconds = 0.02;  // in which a delay goes most of the way to another one
constexpr int kPiece = 64;              // frames, a power of two
constexpr int kLeastPiece = 16;         // below, one frame after the other is as fast

// Further voices of a chorus stand at other quarters of the LFO's cycle, and so much later that
// they don't add up where it brings them together.
constexpr struct Place {
  double sine, cosine;
  double seconds;
} kPlaces[] = {{0, 1, 0}, {0, -1, 0.0017}, {1, 0, 0.0031}, {-1, 0, 0.0043}};
}  // namespace

// All voices are equally loud, and so is every number of them.
FXModDelay::Pairs FXModDelay::PairsOf(int voices) {
  Pairs pairs;
  for (int p = 0; p < kPairs; ++p) {
    const int here = std::clamp(voices - 2 * p, 0, 2);
    pairs[size_t(p)] = {std::sqrt(double(here) / voices), here == 1 ? 0.0 : 1.0};
  }
  return pairs;
}

// The right side is ahead by a part of a cycle.
FXModDelay::FXModDelay(Kind kind)
    : mKind(kind),
      mAhead(kind == Kind::Phaser ? Turn{1, 0}
                                  : Turn{std::sin(2 * M_PI * 0.01), std::cos(2 * M_PI * 0.01)}) {
  Init(mSampleRate);
}

void FXModDelay::Init(double sampleRate) {
  mSampleRate = sampleRate;
  HoldSound(sampleRate);
  mBlocker.SetRate(sampleRate);
  mLeft.Allocate(kSlots);
  mRight.Allocate(kSlots);
  Clear();
}

void FXModDelay::ClearSound() {
  mLeft.Clear();
  mRight.Clear();
  mAngle = 0;
  mCentre = Centre();
  mSwing = Swing();
  mPairs = mWantedPairs;
  mFeedbackNow = mFeedback;
  mInputs[0] = mInputs[1] = {};
  mBlocker.Clear();
  mRested = false;
}

void FXModDelay::Prepare() {
  mLeft.Touch();
  mRight.Touch();
}

void FXModDelay::SetParam(int index, double value) {
  if (mKind == Kind::Chorus) {
    if (index == kChorusDelay) mChorusDelayMs = value;
    if (index == kChorusVoices) {
      mVoices = std::clamp(int(std::lround(value)), 1, 2 * kPairs);
      mWantedPairs = PairsOf(mVoices);
    }
    if (index == kChorusDelay || index == kChorusVoices) return;
    if (index == kChorusMix) index = kMix;
  }
  switch (index) {
    case kRate:
      mRateHz = value;
      break;
    case kDepth:
      mDepth = value / 100;
      break;
    case kFeedback:
      mFeedback = std::min(value / 100, kMostFeedback);
      break;
    case kMix:
      mMix = value / 100;
      break;
  }
}

// The delay around which the LFO swings, in samples.
double FXModDelay::Centre() const {
  if (mKind == Kind::Phaser) return 10 * mSampleRate / kReferenceRate;
  return mKind == Kind::Flanger ? 0.005 * mSampleRate : mChorusDelayMs * 0.001 * mSampleRate;
}

// How far the LFO moves the delay either way, in samples.
double FXModDelay::Swing() const {
  if (mKind == Kind::Phaser) return 5 * mSampleRate / kReferenceRate * mDepth;
  return (mKind == Kind::Flanger ? 0.003 : 0.010) * mSampleRate * mDepth;
}

// Frames that can be read before any of them is written.
int FXModDelay::LongestPiece() const {
  return mFeedback == 0 ? kPiece : std::min(kPiece, int(mCentre - mSwing) - 1);
}

// Many frames at once: less than half the time.
ZARVINE_HOT void FXModDelay::RenderPiece(double* left, double* right, int frames, Turn lfo,
                                         Turn step) {
  // All angles up to here, turned by as many steps, are those that follow.
  alignas(64) double sine[kPiece], cosine[kPiece];
  sine[0] = lfo.sine;
  cosine[0] = lfo.cosine;
  for (int done = 1; done < frames; done *= 2) {
    for (int i = 0; i < done; ++i) {
      sine[done + i] = sine[i] * step.cosine + cosine[i] * step.sine;
      cosine[done + i] = cosine[i] * step.cosine - sine[i] * step.sine;
    }
    step = {2 * step.sine * step.cosine, step.cosine * step.cosine - step.sine * step.sine};
  }
  double delays[2][kPiece], wet[2][kPiece];
  const double centre = mCentre, swing = mSwing, longest = kSlots - 1 - kPiece;
  // Without feedback the lines take the whole piece first, and no delay is too short.
  const int written = mFeedback == 0 ? frames : 0;
  for (int i = 0; i < frames; ++i) {
    const double ahead = sine[i] * mAhead.cosine + cosine[i] * mAhead.sine;
    delays[0][i] = std::clamp(centre + swing * sine[i], 1.0, longest) + (written - i);
    delays[1][i] = std::clamp(centre + swing * ahead, 1.0, longest) + (written - i);
  }
  DelayLine* const lines[] = {&mLeft, &mRight};
  double* const sides[] = {left, right};
  double ins[2][kPiece];
  if (HasFeedback()) {
    for (int c = 0; c < 2; ++c) std::copy_n(sides[c], frames, ins[c]);
    mBlocker.Process(ins[0], ins[1], frames);
  }
  for (int c = 0; c < 2; ++c) {
    double* __restrict const x = sides[c];
    double* __restrict const in = ins[c];
    mInputs[c].last = x[frames - 1];
    if (written > 0) lines[c]->Write(HasFeedback() ? in : x, frames);
    lines[c]->Read(delays[c], wet[c], frames);
    if (written == 0) {
      for (int i = 0; i < frames; ++i) in[i] += mFeedback * wet[c][i];
      lines[c]->Write(in, frames);
    }
    for (int i = 0; i < frames; ++i) x[i] = (1 - mMix) * x[i] + mMix * wet[c][i];
  }
}

void FXModDelay::Render(double* left, double* right, int frames) {
  if (mMix < kLeastMix || frames < 1) {
    mRested = true;
    return;
  }
  const int silent = FramesToSound(left, right, frames);
  if (silent == frames) return;
  left += silent, right += silent, frames -= silent;
  if (mRested) {
    mInputs[0].Resume(left[0]);
    mInputs[1].Resume(right[0]);
  }
  mRested = false;
  const bool isSteady = HasTwoVoices() && mFeedbackNow == mFeedback && mCentre == Centre() &&
                        mSwing == Swing() && mInputs[0].IsOver() && mInputs[1].IsOver() &&
                        LongestPiece() >= kLeastPiece;
  if (isSteady)
    RenderSteady(left, right, frames);
  else
    RenderGliding(left, right, frames);
}

// The angle by which the LFO turns in every frame.
double FXModDelay::Angle() const { return 2 * M_PI * mRateHz / mSampleRate; }

void FXModDelay::RenderSteady(double* left, double* right, int frames) {
  const double angle = Angle();
  const Turn step{std::sin(angle), std::cos(angle)};
  const int longest = LongestPiece();
  for (int count; frames > 0; frames -= count, left += count, right += count) {
    count = std::min(frames, longest);
    RenderPiece(left, right, count, {std::sin(mAngle + angle), std::cos(mAngle + angle)}, step);
    mAngle = std::remainder(mAngle + count * angle, 2 * M_PI);
  }
}

// Each pair at its own place of the LFO's cycle.
void FXModDelay::ReadVoices(double centre, double swing, Turn lfo, double& left,
                            double& right) const {
  left = right = 0;
  for (size_t p = 0; p < kPairs; ++p) {
    const auto& [gain, apart] = mPairs[p];
    if (gain == 0) continue;
    const Place& place = kPlaces[p];
    const double sine = lfo.sine * place.cosine + lfo.cosine * place.sine;
    const double cosine = lfo.cosine * place.cosine - lfo.sine * place.sine;
    const double ahead = sine * mAhead.cosine + cosine * mAhead.sine;
    const double delay = centre + place.seconds * mSampleRate;
    left += gain * mLeft.Read(delay + swing * sine);
    right += gain * mRight.Read(delay + swing * (sine + apart * (ahead - sine)));
  }
}

void FXModDelay::RenderGliding(double* left, double* right, int frames) {
  const double angle = Angle(), target = Centre(), wide = Swing();
  const Turn step{std::sin(angle), std::cos(angle)};
  const double fall = SoftInput::Fall(mSampleRate);
  const double glide = 1 / (kGlideSeconds * mSampleRate);
  double centre = mCentre, swing = mSwing, feedback = mFeedbackNow;
  double sine = std::sin(mAngle), cosine = std::cos(mAngle);
  const bool areTwo = HasTwoVoices();
  const auto run = [&](auto move) {
    for (int i = 0; i < frames; ++i) {
      const double next = sine * step.cosine + cosine * step.sine;
      cosine = cosine * step.cosine - sine * step.sine;
      sine = next;
      move();
      double a, b;
      if (areTwo) {
        a = mLeft.Read(centre + swing * sine);
        b = mRight.Read(centre + swing * (sine * mAhead.cosine + cosine * mAhead.sine));
      } else {
        ReadVoices(centre, swing, {sine, cosine}, a, b);
      }
      double l = mInputs[0].Next(left[i], fall), r = mInputs[1].Next(right[i], fall);
      if (HasFeedback()) mBlocker.Process(l, r);
      mLeft.Write(feedback * a + l);
      mRight.Write(feedback * b + r);
      left[i] = (1 - mMix) * left[i] + mMix * a;
      right[i] = (1 - mMix) * right[i] + mMix * b;
    }
  };
  if (centre == target && swing == wide && feedback == mFeedback && mPairs == mWantedPairs)
    run([] {});
  else
    run([&] {
      centre += glide * (target - centre);
      swing += glide * (wide - swing);
      FollowKnob(feedback, mFeedback);
      for (size_t p = 0; p < kPairs; ++p) {
        FollowKnob(mPairs[p].gain, mWantedPairs[p].gain);
        FollowKnob(mPairs[p].apart, mWantedPairs[p].apart);
      }
    });
  mFeedbackNow = feedback;
  constexpr double kArrived = 1e-6;  // samples; a leap would differ with the buffer
  mCentre = std::abs(target - centre) < kArrived ? target : centre;
  mSwing = std::abs(wide - swing) < kArrived ? wide : swing;
  mAngle = std::remainder(mAngle + frames * angle, 2 * M_PI);
}

}  // namespace zarvine
