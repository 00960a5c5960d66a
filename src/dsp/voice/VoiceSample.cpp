// Plays the oscillator's sample: each unison voice moves its own head through it and round its
// loop.
#include "dsp/voice/VoiceSample.h"

#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"
#include "dsp/SampleLoop.h"
#include "dsp/SoundReads.h"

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

constexpr double kHeard = 1e-5;  // the gain above which a partner is read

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
        mKnobs(voice.LoopEnds(mParams, mParams[kSlotLoopShift] + mParams[kSlotLoopStart],
                              mParams[kSlotLoopShift] + mParams[kSlotLoopEnd])),
        mVoice(voice),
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
      const VoiceSample::Ends ends = mVoice.LoopEnds(mParams, from, to);
      mStarts[i] = ends.start;
      mEnds[i] = ends.end;
    }
    mSteady =
        !mSpan.hasFm && mFrames.steadyWidth && IsSteady(mStarts, count) && IsSteady(mEnds, count);
  }

  // Plays the frames from `first` on in which nothing happens to the head: it moves on between the
  // ends of its loop, and all fades are over. Returns the first frame that needs a Step.
  int Glide(SampleHead& head, int first, const VoiceWaves::UnisonVoice& voice, double* left,
            double* right) const {
    if (!mSteady || head.pulseWidth != mFrames.pulseWidth[0] || head.leaving ||
        head.partnerGain > kHeard)
      return first;
    if (!mLoop.on && (head.direction > 0 ? head.position >= mLast : head.position <= 0))
      return mFrames.count;  // it has played all of it
    const StraightWay way(*this, head, head.position);
    const auto [from, to] = CalmRange(head, way);

    Frames places, gains;
    double positions[kFramesAtOnce + 1] = {head.position};
    int count = 0;
    for (int i = first; i < mFrames.count; ++i, ++count) {
      const double position = positions[count];
      if (!(position > from && position < to)) break;
      places[count] = way.PlaceOf(position);
      positions[count + 1] =
          position + head.direction * (std::abs(mFrames.increment[i] * voice.ratio) * mBaseRate);
    }
    if (std::abs(head.gain - 1) < 1e-12) {
      std::fill_n(gains, count, 1.0);
    } else {
      double gain = head.gain;
      for (int i = 0; i < count; ++i) gains[i] = gain += (1 - gain) * mGainPart;
    }
    Frames sound;
    std::fill_n(sound, count, 0.0);
    if (mResample) {
      head.stretch.active = false;
      AddReads(mSample.data.data(), places, gains, sound, count);
    } else {
      count = head.stretch.Glide(places, gains, count, PitchStep(head.direction), mSampleRate,
                                 Reader{*this, head, head.direction}, sound);
    }
    if (count == 0) return first;
    for (int i = 0; i < count; ++i) {
      left[first + i] += sound[i] * voice.left;
      right[first + i] += sound[i] * voice.right;
    }
    head.position = positions[count];
    head.gain = gains[count - 1];
    head.partnerGain = 0;
    head.partnerStretch.active = false;
    return first + count;
  }

  // The same while one end of the loop fades into the other, and until its partner is silent. Not
  // for stretched sounds: starting anew at the grains of both made the longest block 3 times as
  // long.
  int Cross(SampleHead& head, int first, const VoiceWaves::UnisonVoice& voice, double* left,
            double* right) const {
    if (!mResample || !mSteady || head.pulseWidth != mFrames.pulseWidth[0] || !mLoop.on ||
        mLoop.pingPong || !head.inLoop || head.leaving || head.partnerGain <= kHeard)
      return first;
    const LoopFades fades(LoopNow(), head);
    const bool forward = head.direction > 0;
    const StraightWay way(*this, head, head.position),
        partnerWay(*this, head, head.partnerPosition);
    Frames places, gains, partnerPlaces, partnerGains;
    double positions[kFramesAtOnce + 1], partnerPositions[kFramesAtOnce + 1];
    SampleHead next = head;
    int count = 0;
    for (int i = first; i < mFrames.count; ++i, ++count) {
      positions[count] = next.position;
      partnerPositions[count] = next.partnerPosition;
      if (!way.Holds(next.position) ||
          (forward ? next.position >= head.loopEnd : next.position < head.loopStart))
        break;
      FollowGains(fades, next);
      if (next.partnerGain <= kHeard || !partnerWay.Holds(next.partnerPosition)) break;
      places[count] = way.PlaceOf(next.position);
      partnerPlaces[count] = partnerWay.PlaceOf(next.partnerPosition);
      gains[count] = next.gain;
      partnerGains[count] = next.partnerGain;
      Advance(next, std::abs(mFrames.increment[i] * voice.ratio) * mBaseRate);
    }
    positions[count] = next.position;
    partnerPositions[count] = next.partnerPosition;
    Frames sound;
    std::fill_n(sound, count, 0.0);
    AddReads(mSample.data.data(), places, gains, sound, count);
    AddReads(mSample.data.data(), partnerPlaces, partnerGains, sound, count);
    if (count == 0) return first;
    for (int i = 0; i < count; ++i) {
      left[first + i] += sound[i] * voice.left;
      right[first + i] += sound[i] * voice.right;
    }
    head.position = positions[count];
    head.partnerPosition = partnerPositions[count];
    head.partnerDirection = next.partnerDirection;
    head.gain = gains[count - 1];
    head.partnerGain = partnerGains[count - 1];
    head.stretch.active = head.partnerStretch.active = false;
    return first + count;
  }

  // One frame of one head.
  StereoValue Step(SampleHead& head, int i, double increment) {
    head.pulseWidth = FollowWidth(head.pulseWidth, mFrames.pulseWidth[i]);
    const SampleWarp warp(std::clamp(head.pulseWidth, 0.01, 0.99));
    const double rate = std::abs(increment) * mBaseRate;
    mLoop.start = mStarts[i];
    mLoop.end = mEnds[i];
    mLoop.entryStart = std::min(mLoop.start, mKnobs.start);
    mLoop.entryEnd = std::max(mLoop.end, mKnobs.end);
    if (mLoop.on && !head.inLoop) EnterLoop(mLoop, head);
    const LoopFades fades(mLoop, head);
    if (mLoop.on && head.inLoop && !head.leaving) TurnAtLoopEnd(mLoop, fades, head);

    const StereoValue main =
        Read(head, head.position, head.direction, head.stretch, warp, rate, i, true);
    FollowGains(fades, head);
    StereoValue partner;
    if (head.partnerGain > kHeard && head.partnerPosition >= 0 && head.partnerPosition <= mLast)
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
  struct Reader {
    const Player& player;
    const SampleHead& head;
    const int direction;

    double operator()(double x) const {
      if (!Place(x)) return 0;
      const int frame = int(x);
      return ReadSound(player.mSample.Around(frame, player.LoopsAsWhole(head)), x - frame);
    }
    double Line(double x) const {
      if (!Place(x)) return 0;
      const std::vector<float>& data = player.mSample.data;
      const size_t frame = size_t(x), next = frame + 1 < data.size() ? frame + 1 : 0;
      return data[frame] + (data[next] - data[frame]) * (x - double(frame));
    }
    const float* Plain(double from, double to) const {
      return from >= kSincBefore && to < player.mSample.Frames() - (kSincFrames - kSincBefore)
                 ? player.mSample.data.data()
                 : nullptr;
    }

   private:
    // Moves x into the sample; false where it is silent.
    bool Place(double& x) const {
      const double last = player.mLast;
      if (!std::isfinite(x)) return false;
      if (player.LoopsAsWhole(head)) {
        x = Modulo(x, last + 1);
        return x < last + 1;
      }
      const bool ends =
          !(head.inLoop && player.mLoop.on) && (!player.mLoop.on || player.mSpan.released);
      if (ends && (x >= last || (x <= 0 && direction < 0))) return false;
      x = std::clamp(x, 0.0, last);
      return true;
    }
  };

  // The positions around one from which the way into the sample is a straight line: the pulse width
  // bends it in the middle, and reading takes in the frames around a place.
  struct StraightWay {
    double from, to, slope, shift = 0;

    StraightWay(const Player& player, const SampleHead& head, double position) {
      const SampleWarp warp(std::clamp(head.pulseWidth, 0.01, 0.99));
      const double length = player.WayThrough(head), middle = warp.width * length;
      slope = warp.Slope(position / length);
      if (position >= middle) shift = length * (1 - slope);
      from = (kSincBefore - shift) / slope;
      to = (player.mSample.Frames() - (kSincFrames - kSincBefore) - 1e-6 - shift) / slope;
      if (position < middle)
        to = std::min(to, middle);
      else
        from = std::max(from, std::nextafter(middle, 0.0));
    }
    bool Holds(double position) const { return position > from && position < to; }
    double PlaceOf(double position) const { return position * slope + shift; }
  };

  Loop LoopNow() const {
    Loop loop = mLoop;
    loop.start = mStarts[0];
    loop.end = mEnds[0];
    return loop;
  }

  // Where a head is far from what happens at the loop's ends and the sample's.
  std::pair<double, double> CalmRange(const SampleHead& head, const StraightWay& way) const {
    const bool forward = head.direction > 0;
    double from = way.from, to = way.to;
    if (mLoop.on && !head.inLoop) {
      if (forward)
        to = std::min({to, mStarts[0], mKnobs.start});
      else
        from = std::max({from, mEnds[0], mKnobs.end});
    } else if (mLoop.on) {
      const Loop loop = LoopNow();
      const LoopFades fades(loop, head);
      const double ahead = loop.pingPong ? fades.out : fades.cross;
      const double behind = loop.pingPong && head.jumped ? fades.in : 0;
      if (behind > 0) {
        from = std::max(from, head.loopStart + (forward ? behind : 0));
        to = std::min(to, head.loopEnd - (forward ? 0 : behind));
      }
      if (forward)
        to = std::min(to, head.loopEnd - ahead);
      else
        from = std::max(from, head.loopStart + ahead);
    }
    return {from, to};
  }

  // A loop over the whole sample is read across its seam, which is one step more.
  bool LoopsAsWhole(const SampleHead& head) const {
    return mLoop.on && head.inLoop && head.loopEnd > mLast;
  }
  double WayThrough(const SampleHead& head) const { return mLast + LoopsAsWhole(head); }

  double PitchStep(int direction) const { return direction * mSampleRate / mState.sampleRate; }

  // Without stretching it turns together with its head.
  int PartnerDirection(const SampleHead& head) const {
    return mResample ? head.direction : head.partnerDirection;
  }

  StereoValue Read(const SampleHead& head, double position, int direction, SpliceStretch& stretch,
                   const SampleWarp& warp, double rate, int i, bool main) const {
    const Reader data{*this, head, direction};
    const double length = WayThrough(head);
    const double inWave = std::clamp(position / length, 0.0, 1.0);
    const double at = length * warp.ToSample(inWave);
    const double shifts[2] = {mSpan.hasFm ? mBaseRate * mFrames.phaseShift[0][i] : 0,
                              mSpan.hasFm ? mBaseRate * mFrames.phaseShift[1][i] : 0};
    const bool stereo = mSpan.stereoFm || shifts[0] != shifts[1];
    if (mResample) {
      stretch.active = false;
      const double left = data(at + shifts[0]);
      return {left, stereo ? data(at + shifts[1]) : left};
    }
    const SplicePositions splice = stretch.Step(
        at, PitchStep(direction), direction * rate * warp.Slope(inWave), mSampleRate, data);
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
  const double mBaseRate;          // frames in a period of the base note
  const VoiceSample::Ends mKnobs;  // of the loop, without modulation
  const VoiceSample& mVoice;
  const bool mResample;
  const double mWidthPart, mGainPart;
  Loop mLoop;
  Frames mStarts, mEnds;
  bool mSteady = false;  // nothing moves the loop or bends the way through the sample
};

bool VoiceSample::IsPlayable() const {
  return mSample && mSample->Frames() > 1 && mSample->sampleRate > 0;
}

ZARVINE_HOT void VoiceSample::Render(OscillatorState& state, const VoiceWaves& waves,
                                     const VoiceSpan& span, VoiceFrames& frames) {
  Player player(state, *this, span, frames);
  player.FindLoops(mHeads[0].pulseWidth);
  std::fill_n(frames.sound[0], frames.count, 0.0);
  std::fill_n(frames.sound[1], frames.count, 0.0);
  for (int u = 0; u < span.unison; ++u) {
    SampleHead& head = mHeads[u];
    const VoiceWaves::UnisonVoice voice = waves.Unison(state, span, u);
    for (int i = 0; i < frames.count; ++i) {
      i = player.Glide(head, i, voice, frames.sound[0], frames.sound[1]);
      i = player.Cross(head, i, voice, frames.sound[0], frames.sound[1]);
      if (i == frames.count) break;
      const double fm = span.hasFm ? frames.frequencyRatio[0][i] : 1;
      const StereoValue value = player.Step(head, i, frames.increment[i] * voice.ratio * fm);
      frames.sound[0][i] += value.left * voice.left;
      frames.sound[1][i] += value.right * voice.right;
    }
  }
  if (state.sampleVoice == mVoice) state.samplePlayhead = float(player.Playhead(mHeads[0]));
}

}  // namespace zarvine
