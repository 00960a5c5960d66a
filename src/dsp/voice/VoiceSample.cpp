// Plays the oscillator's sample: each unison voice moves its own head through it and round its
// loop.
#include "dsp/voice/VoiceSample.h"

#include <algorithm>
#include <cmath>

#include "dsp/SampleLoop.h"

namespace zarvine {

namespace {

// The loop at one moment, in frames of the sample.
struct Loop {
  bool on, pingPong;
  bool stretched;  // grains never meet exactly at its ends
  double start, end;
  double entryStart, entryEnd;  // a head outside of these has yet to reach the loop, or passed it
  double fadeIn, fadeOut;       // parts of the loop's length
  double shortestFade;          // hides what snapped loop points leave

  double Length() const { return end - start; }
};

double FadeCurve(double x, int type) {
  x = std::clamp(x, 0.0, 1.0);
  switch (type) {
    case 1:
      return x * x;
    case 2:
      return 1 - (1 - x) * (1 - x);
    case 3:
      return (3 - 2 * x) * x * x;
    default:
      return x;
  }
}

double Modulo(double x, double length) {
  const double rest = std::fmod(x, length);
  return rest < 0 ? rest + length : rest;
}

// Lengths of the fades at the ends of the loop that a head is in.
struct LoopFades {
  double in, out, cross;

  LoopFades(const Loop& loop, const SampleHead& head) {
    double length = head.loopEnd - head.loopStart;
    if (length <= 0) length = loop.Length() > 0 ? loop.Length() : 1;
    in = length * loop.fadeIn;
    out = length * loop.fadeOut;
    cross =
        std::max(std::min(std::max(in, out), length / 2), std::min(length / 2, loop.shortestFade));
  }
};

// What sounds now reads on as it did and fades out from this gain, under what is to come.
void HandToPartner(SampleHead& head, double gain) {
  head.partnerPosition = head.position;
  head.partnerDirection = head.direction;
  head.partnerStretch = head.stretch;
  head.partnerGain = gain;
  head.gain = 0;
}

// Moves the head; what it played before fades out from where it was.
void Jump(SampleHead& head, double position, int direction, bool leaving) {
  if (head.partnerGain < 0.01) {
    HandToPartner(head, head.gain);
    head.leaving = leaving;
  } else {
    head.stretch = head.partnerStretch;  // which has faded in already, at the same place
  }
  head.position = position;
  head.direction = direction;
  head.jumped = true;
}

void EnterLoop(const Loop& loop, SampleHead& head) {
  const double position = head.position, length = loop.Length();
  const bool forward = head.direction > 0;
  if (forward ? position < loop.entryStart : position >= loop.entryEnd) return;
  if (forward ? position >= loop.entryEnd : position < loop.entryStart) {
    if (length <= 0) return;
    const double rest = Modulo(forward ? position - loop.start : loop.end - position, length);
    HandToPartner(head, 1);
    head.leaving = head.jumped = true;
    if (loop.pingPong) head.direction = -head.direction;
    head.position = forward != loop.pingPong ? loop.start + rest : loop.end - rest;
  }
  head.inLoop = true;
  head.loopStart = loop.start;
  head.loopEnd = loop.end;
}

void TurnAtLoopEnd(const Loop& loop, const LoopFades& fades, SampleHead& head) {
  const double position = head.position, oldStart = head.loopStart, oldEnd = head.loopEnd;
  const bool forward = head.direction > 0;
  if (forward ? position < oldStart || position < oldEnd
              : position > oldEnd || position >= oldStart)
    return;
  head.loopStart = loop.start;
  head.loopEnd = loop.end;
  const double beyond = forward ? position - oldEnd : oldStart - position;
  if (loop.pingPong) {
    const double next =
        forward ? std::max(loop.start, loop.end - beyond) : std::min(loop.end, loop.start + beyond);
    return Jump(head, next, -head.direction, true);
  }
  // The start of the loop has already sounded, fading in under its end.
  const bool fade = fades.cross >= 1e-6;
  const double way = beyond + (fade ? fades.cross : 0);
  const double length = loop.Length();
  const double wrapped = length <= 0 ? 0 : way >= length ? Modulo(way, length) : way;
  const double next = forward ? loop.start + wrapped : loop.end - wrapped;
  const bool windowMoved = forward ? position < loop.end : position >= loop.start;
  if (windowMoved || fade) {
    Jump(head, next, head.direction, windowMoved);
  } else if (loop.stretched) {
    Jump(head, next, head.direction, true);
  } else {
    head.position = next;
    head.gain = 1;
    head.partnerGain = 0;
    head.jumped = true;
  }
}

}  // namespace

// Follows a sample position of one head through the frames of a stretch.
class VoiceSample::Player {
 public:
  Player(const OscillatorState& state, const VoiceSample& voice, const VoiceSpan& span,
         const VoiceFrames& frames)
      : mState(state),
        mParams(mState.params),
        mSpan(span),
        mFrames(frames),
        mSample(*voice.mSample),
        mLast(mSample.Frames() - 1),
        mSampleRate(mSample.sampleRate),
        mBaseRate(mSampleRate / voice.mBaseFrequency),
        mKnobStart((mParams[kSlotLoopShift] + mParams[kSlotLoopStart]) * mLast),
        mKnobEnd((mParams[kSlotLoopShift] + mParams[kSlotLoopEnd]) * mLast),
        mResample(mState.resampleSample),
        mWidthPart(1 - std::exp(-1 / std::max(1.0, 0.05 * mState.sampleRate))),
        mGainPart(0.001 * mState.sampleRate > 1 ? 1 - std::exp(-1 / (0.001 * mState.sampleRate))
                                                : 1) {
    mLoop.on = mParams.Whole(kSlotSampleLoop) != 0;
    mLoop.pingPong = mParams.IsOn(kSlotPingPong);
    mLoop.stretched = !mResample;
    mLoop.fadeIn = std::clamp(mParams[kSlotSampleFadeIn], 0.0, 0.5);
    mLoop.fadeOut = std::clamp(mParams[kSlotSampleFadeOut], 0.0, 0.5);
    mLoop.shortestFade = mParams.IsOn(kSlotZeroCrossSnap) ? 64 : 0;
  }

  // Where the loop is at each frame; the first head decides for all.
  void FindLoops(double pulseWidth) {
    const VoiceModulation& sum = mSpan.modulation;
    const int first = mFrames.first, count = mFrames.count;
    Frames shift, start, end;
    sum.Evaluate(kSlotLoopShift, first, count, shift);
    sum.Evaluate(kSlotLoopStart, first, count, start);
    sum.Evaluate(kSlotLoopEnd, first, count, end);
    const bool moves = sum.Moves(kSlotLoopShift) || sum.Moves(kSlotLoopStart) ||
                       sum.Moves(kSlotLoopEnd) || sum.Moves(kSlotPulseWidth);
    const bool snaps = mParams.IsOn(kSlotZeroCrossSnap);
    for (int i = 0; i < count; ++i) {
      pulseWidth = FollowWidth(pulseWidth, mFrames.pulseWidth[i]);
      double from = mState.loopStart, to = mState.loopEnd;
      if (moves || (snaps && std::abs(pulseWidth - mParams[kSlotPulseWidth]) >= 1e-4)) {
        const double shifted = shift[i] + mParams[kSlotLoopShift];
        from = start[i] + mParams[kSlotLoopStart] + shifted;
        to = end[i] + mParams[kSlotLoopEnd] + shifted;
        mState.AdvanceSampleWavePhase(from, to, std::clamp(pulseWidth, 0.01, 0.99));
      }
      from = std::max(0.0, from);
      to = std::min(1.0, to);
      if (from >= to) to = std::min(1.0, from + 1e-4);
      mStarts[i] = from * mLast;
      mEnds[i] = to * mLast;
    }
  }

  // One frame of one head.
  StereoValue Step(SampleHead& head, int i, double increment) {
    head.pulseWidth = FollowWidth(head.pulseWidth, mFrames.pulseWidth[i]);
    const SampleWarp warp(std::clamp(head.pulseWidth, 0.01, 0.99));
    const double rate = std::abs(increment) * mBaseRate;
    mLoop.start = mStarts[i];
    mLoop.end = mEnds[i];
    mLoop.entryStart = std::min(mLoop.start, mKnobStart);
    mLoop.entryEnd = std::max(mLoop.end, mKnobEnd);
    if (mLoop.on && !head.inLoop) EnterLoop(mLoop, head);
    const LoopFades fades(mLoop, head);
    if (mLoop.on && head.inLoop && !head.leaving) TurnAtLoopEnd(mLoop, fades, head);

    const StereoValue main =
        Read(head, head.position, head.direction, head.stretch, warp, rate, i, true);
    FollowGains(fades, head);
    StereoValue partner;
    if (head.partnerGain > 1e-5 && head.partnerPosition >= 0 && head.partnerPosition <= mLast)
      partner = Read(head, head.partnerPosition, PartnerDirection(head), head.partnerStretch, warp,
                     rate, i, false);
    else
      head.partnerStretch.active = false;
    const StereoValue out = {main.left * head.gain + partner.left * head.partnerGain,
                             main.right * head.gain + partner.right * head.partnerGain};
    Advance(head, rate);
    return out;
  }

  double Playhead(const SampleHead& head) const {
    const SampleWarp warp(std::clamp(head.pulseWidth, 0.01, 0.99));
    return warp.ToSample(std::clamp(head.position / mLast, 0.0, 1.0));
  }

 private:
  double FollowWidth(double width, double target) const {
    return width < 0 ? target : width + (target - width) * mWidthPart;
  }

  // The sample between its frames. A head that is not in a loop falls silent at the end.
  double ReadData(const SampleHead& head, int direction, double x) const {
    if (head.inLoop && mLoop.on) {
      x = std::clamp(x, 0.0, mLast);
    } else {
      const bool ends = !mLoop.on || mSpan.released;
      if (x >= mLast && ends) return 0;
      if (x <= 0 && direction < 0 && ends) return 0;
    }
    if (!std::isfinite(x)) return 0;
    x = std::clamp(x, 0.0, mLast);
    const int j = std::min(int(x), int(mLast) - 1);
    const double a = mSample.data[j], b = mSample.data[size_t(j) + 1];
    return a + (b - a) * (x - j);
  }

  // Without stretching it turns together with its head.
  int PartnerDirection(const SampleHead& head) const {
    return mResample ? head.direction : head.partnerDirection;
  }

  StereoValue Read(const SampleHead& head, double position, int direction, SpliceStretch& stretch,
                   const SampleWarp& warp, double rate, int i, bool main) const {
    const auto data = [&](double x) { return ReadData(head, direction, x); };
    const double inWave = std::clamp(position / mLast, 0.0, 1.0);
    const double at = mLast * warp.ToSample(inWave);
    const double shifts[2] = {mSpan.hasFm ? mBaseRate * mFrames.phaseShift[0][i] : 0,
                              mSpan.hasFm ? mBaseRate * mFrames.phaseShift[1][i] : 0};
    const bool stereo = mSpan.stereoFm || shifts[0] != shifts[1];
    if (mResample) {
      stretch.active = false;
      const double left = data(at + shifts[0]);
      return {left, stereo ? data(at + shifts[1]) : left};
    }
    const SplicePositions splice =
        stretch.Step(at, direction * mSampleRate / mState.sampleRate,
                     direction * rate * warp.Slope(inWave), mSampleRate, data);
    const bool over = !mLoop.on && (direction > 0 ? position >= mLast : position <= 0);
    if (main && over) return {};
    const double left = SpliceStretch::Read(splice, data, shifts[0]);
    return {left, stereo ? SpliceStretch::Read(splice, data, shifts[1]) : left};
  }

  // The gains at the ends of a loop follow the head's position; all others glide within 1 ms.
  void FollowGains(const LoopFades& fades, SampleHead& head) const {
    const double position = head.position;
    const bool forward = head.direction > 0;
    double gain = 1, partnerGain = 0;
    bool gainIsSet = false, partnerIsSet = false;
    if (mLoop.on && head.inLoop && fades.cross > 1e-6) {
      const auto fadeIn = [&](double x) { return FadeCurve(x, mParams.Whole(kSlotFadeInCurve)); };
      const auto fadeOut = [&](double x) { return FadeCurve(x, mParams.Whole(kSlotFadeOutCurve)); };
      const double ahead = forward ? head.loopEnd - position : position - head.loopStart;
      const double behind = forward ? position - head.loopStart : head.loopEnd - position;
      if (mLoop.pingPong) {
        if (fades.out > 1e-6 && ahead < fades.out) gain = fadeOut(ahead / fades.out);
        if (fades.in > 1e-6 && behind < fades.in && head.jumped)
          gain = std::min(gain, fadeIn(behind / fades.in));
        gainIsSet = gain < 0.999999;
      } else if (ahead < fades.cross) {
        const double u = std::clamp(1 - ahead / fades.cross, 0.0, 1.0);
        gain = fadeOut(1 - u);
        partnerGain = fadeIn(u);
        if (!head.leaving) {
          head.partnerPosition =
              forward ? head.loopStart + u * fades.cross : head.loopEnd - u * fades.cross;
          head.partnerDirection = head.direction;
        }
        gainIsSet = partnerIsSet = true;
      }
    }
    if (head.leaving) {
      gainIsSet = partnerIsSet = false;
      partnerGain = 0;
    }
    head.gain = gainIsSet ? gain : head.gain + (gain - head.gain) * mGainPart;
    head.partnerGain = partnerIsSet
                           ? partnerGain
                           : head.partnerGain + (partnerGain - head.partnerGain) * mGainPart;
    if (head.leaving && head.partnerGain < 0.001) head.leaving = false;
  }

  void Advance(SampleHead& head, double rate) const {
    head.position += head.direction * rate;
    if (!mLoop.on) head.position = std::clamp(head.position, 0.0, mLast);
    if (head.partnerGain > 1e-6) head.partnerPosition += PartnerDirection(head) * rate;
  }

  const OscillatorState& mState;
  const BlockValues& mParams;
  const VoiceSpan& mSpan;
  const VoiceFrames& mFrames;
  const SampleBuffer& mSample;
  const double mLast;  // index of the last frame
  const double mSampleRate;
  const double mBaseRate;             // frames in a period of the base note
  const double mKnobStart, mKnobEnd;  // of the loop, without modulation
  const bool mResample;
  const double mWidthPart, mGainPart;
  Loop mLoop;
  Frames mStarts, mEnds;
};

bool VoiceSample::IsPlayable() const {
  return mSample && mSample->Frames() > 1 && mSample->sampleRate > 0;
}

void VoiceSample::Render(OscillatorState& state, const VoiceWaves& waves, const VoiceSpan& span,
                         VoiceFrames& frames) {
  Player player(state, *this, span, frames);
  player.FindLoops(mHeads[0].pulseWidth);
  std::fill_n(frames.sound[0], frames.count, 0.0);
  std::fill_n(frames.sound[1], frames.count, 0.0);
  for (int u = 0; u < span.unison; ++u) {
    SampleHead& head = mHeads[u];
    const VoiceWaves::UnisonVoice voice = waves.Unison(state, span, u);
    for (int i = 0; i < frames.count; ++i) {
      const double fm = span.hasFm ? frames.frequencyRatio[0][i] : 1;
      const StereoValue value = player.Step(head, i, frames.increment[i] * voice.ratio * fm);
      frames.sound[0][i] += value.left * voice.left;
      frames.sound[1][i] += value.right * voice.right;
    }
  }
  if (state.sampleVoice == mVoice) state.samplePlayhead = float(player.Playhead(mHeads[0]));
}

}  // namespace zarvine
