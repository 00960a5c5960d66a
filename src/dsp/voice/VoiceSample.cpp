// Plays the oscillator's sample: each unison voice moves its own head through it and round its
// loop.
#include "dsp/voice/VoiceSample.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "dsp/FrameMath.h"
#include "dsp/SampleLoop.h"
#include "dsp/SoundReads.h"
#include "dsp/voice/HeadLoop.h"
#include "dsp/voice/SampleReads.h"

namespace zarvine {

namespace {

constexpr double kHeard = 1e-5;          // the gain above which a partner is read
constexpr double kEndFade = 0.002;       // seconds, of a sample that plays once and breaks off
constexpr double kSoftening = 1.0 / 64;  // a frame, while a head gets to another softness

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
        mTuning(state.tuning / 440),
        mRate(state.resampleSample ? mBaseRate : mBaseRate / mTuning),
        mKnobs(voice.LoopEnds(mParams, mParams[kSlotLoopShift] + mParams[kSlotLoopStart],
                              mParams[kSlotLoopShift] + mParams[kSlotLoopEnd])),
        mVoice(voice),
        mResample(mState.resampleSample),
        mStereo(span.hasFm && (span.stereoFm || !std::equal(frames.phaseShift[0],
                                                            frames.phaseShift[0] + frames.count,
                                                            frames.phaseShift[1]))),
        mWidthPart(1 - std::exp(-1 / std::max(1.0, 0.05 * mState.sampleRate))),
        mGainPart(0.001 * mState.sampleRate > 1 ? 1 - std::exp(-1 / (0.001 * mState.sampleRate))
                                                : 1) {
    mLoop.on = mParams.Whole(kSlotSampleLoop) != 0;
    mLoop.pingPong = mParams.IsOn(kSlotPingPong);
    mLoop.stretched = !mResample;
    mLoop.fadeIn = std::clamp(mParams[kSlotSampleFadeIn], 0.0, 0.5);
    mLoop.fadeOut = std::clamp(mParams[kSlotSampleFadeOut], 0.0, 0.5);
    mLoop.fadeInCurve = mParams.Whole(kSlotFadeInCurve);
    mLoop.fadeOutCurve = mParams.Whole(kSlotFadeOutCurve);
    mLoop.shortestFade = mParams.IsOn(kSlotZeroCrossSnap) ? 64 : 0;
    const int different = IsSteady(frames.increment, frames.count) ? 1 : frames.count;
    for (int i = 0; i < different; ++i) {
      mSlowest = std::min(mSlowest, std::abs(frames.increment[i]));
      mFastest = std::max(mFastest, std::abs(frames.increment[i]));
    }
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

  // Plays one head through all frames and adds it to both sides.
  void Play(SampleHead& head, const VoiceWaves::UnisonVoice& voice, double* left, double* right) {
    const int count = mFrames.count;
    for (int side = 0; side <= mStereo; ++side) std::fill_n(mSound[side], count, 0.0);
    for (int i = 0; i < count; ++i) {
      if (mSteady && head.pulseWidth == mFrames.pulseWidth[0] && !head.Softens())
        i = Cross(head, Glide(head, i, voice), voice);
      if (i == count) break;
      Step(head, i, voice);
    }
    for (int side = 0; side <= mStereo; ++side) mReads[side].Finish(mSound[side]);
    for (int i = 0; i < count; ++i) {
      left[i] += mSound[0][i] * voice.LeftAt(i);
      right[i] += mSound[mStereo][i] * voice.RightAt(i);
    }
  }

  double Playhead(const SampleHead& head) const {
    const SampleWarp warp(std::clamp(head.pulseWidth, 0.01, 0.99));
    return warp.ToSample(std::clamp(head.position / mLast, 0.0, 1.0));
  }

 private:
  double FollowWidth(double width, double target) const {
    return width < 0 ? target : width + (target - width) * mWidthPart;
  }

  // The frames from `first` on in which nothing happens to the head: it moves on between the ends
  // of its loop, and all fades are over. Returns the first frame that needs a Step.
  int Glide(SampleHead& head, int first, const VoiceWaves::UnisonVoice& voice) {
    if (head.leaving || head.partnerGain > kHeard) return first;
    if (IsOver(head) && (mResample || head.gain == 0)) return mFrames.count;
    const StraightWay way(*this, head, head.position);
    if (!StaysAsSoft(head, way, voice)) return first;
    const auto [from, to] = CalmRange(head, way);
    const int most = std::min(mFrames.count - first,
                              FramesLeft(head.stretch, way, head.position, head.direction));
    Frames places, gains;
    double position = head.position;
    int count = 0;
    for (; count < most && position > from && position < to; ++count) {
      places[count] = way.PlaceOf(position);
      position += head.direction * RateAt(first + count, voice);
    }
    if (count == 0) return first;
    if (std::abs(head.gain - 1) < 1e-12) {
      std::fill_n(gains, count, 1.0);
    } else {
      double gain = head.gain;
      for (int i = 0; i < count; ++i) gains[i] = gain += (1 - gain) * mGainPart;
    }
    PlayRun(head.stretch, way.piece, places, gains, first, count);
    head.position = position;
    head.gain = gains[count - 1];
    head.partnerGain = 0;
    head.partnerStretch.active = false;
    return first + count;
  }

  // The same while the ends of the loop fade, alone or into each other.
  int Cross(SampleHead& head, int first, const VoiceWaves::UnisonVoice& voice) {
    if (first == mFrames.count || !mLoop.on || !head.inLoop) return first;
    const bool forward = head.direction > 0, hasPartner = head.partnerGain > kHeard;
    const StraightWay way(*this, head, head.position);
    const StraightWay partnerWay(*this, head, head.partnerPosition);
    if (!StaysAsSoft(head, way, voice)) return first;
    int most = std::min(mFrames.count - first,
                        FramesLeft(head.stretch, way, head.position, head.direction));
    if (hasPartner)
      most = std::min(most, FramesLeft(head.partnerStretch, partnerWay, head.partnerPosition,
                                       PartnerDirection(head)));
    if (most == 0) return first;

    const HeadLoop::Fades fades = LoopNow().FadesOf(head);
    Frames places, gains, partnerPlaces, partnerGains;
    int count = 0;
    for (; count < most; ++count) {
      const double position = head.position;
      if (!way.Holds(position) || (forward ? position >= head.loopEnd : position < head.loopStart))
        break;
      const HeadGains before = head;
      mLoop.FollowGains(fades, mGainPart, head);
      const bool jumps = std::abs(head.partnerPosition - before.partnerPosition) > 1;
      if (head.leaving != before.leaving || (head.partnerGain > kHeard) != hasPartner ||
          (hasPartner && (jumps || !partnerWay.Holds(head.partnerPosition)))) {
        static_cast<HeadGains&>(head) = before;
        break;
      }
      places[count] = way.PlaceOf(position);
      gains[count] = head.gain;
      partnerPlaces[count] = partnerWay.PlaceOf(head.partnerPosition);
      partnerGains[count] = head.partnerGain;
      Advance(head, RateAt(first + count, voice));
    }
    if (count == 0) return first;
    PlayRun(head.stretch, way.piece, places, gains, first, count);
    if (hasPartner)
      PlayRun(head.partnerStretch, partnerWay.piece, partnerPlaces, partnerGains, first, count);
    else
      head.partnerStretch.active = false;
    return first + count;
  }

  // One frame of one head.
  void Step(SampleHead& head, int i, const VoiceWaves::UnisonVoice& voice) {
    head.pulseWidth = FollowWidth(head.pulseWidth, mFrames.pulseWidth[i]);
    const SampleWarp warp(std::clamp(head.pulseWidth, 0.01, 0.99));
    const double fm = mSpan.hasFm ? mFrames.frequencyRatio[0][i] : 1;
    const double rate = std::abs(mFrames.increment[i] * voice.ratio * fm) * mRate;
    const double step =
        mResample ? RateAt(i, voice) * warp.Slope(head.position / WayThrough(head)) : PitchStep(1);
    Soften(head, step);
    mLoop.start = mStarts[i];
    mLoop.end = mEnds[i];
    mLoop.entryStart = std::min(mLoop.start, mKnobs.start);
    mLoop.entryEnd = std::max(mLoop.end, mKnobs.end);
    if (mLoop.on && !head.inLoop) mLoop.Enter(head);
    const HeadLoop::Fades fades = mLoop.FadesOf(head);
    if (mLoop.on && head.inLoop && !head.leaving) mLoop.TurnAtEnd(fades, head);

    if (!mResample && IsOver(head))  // in the middle of a grain
      head.gain = std::max(0.0, head.gain - 1 / (kEndFade * mState.sampleRate));
    else
      mLoop.FollowGains(fades, mGainPart, head);
    Read({*this, head, head.direction, EndFade(head, head.direction, step)}, head.position,
         head.stretch, warp, rate, i, head.gain);
    if (head.partnerGain > kHeard && head.partnerPosition >= 0 && head.partnerPosition <= mLast) {
      const int direction = PartnerDirection(head);
      Read({*this, head, direction, EndFade(head, direction, step)}, head.partnerPosition,
           head.partnerStretch, warp, rate, i, head.partnerGain);
    } else {
      head.partnerStretch.active = false;
    }
    Advance(head, rate);
  }

  // The sample between its frames. A head that is not in a loop falls silent at the end.
  struct Reader {
    const Player& player;
    const SampleHead& head;
    const int direction;
    const double endFade;  // frames

    const float* operator()(int first, int count, float* buffer) const {
      const std::vector<float>& data = player.mSample.data;
      const int frames = player.mSample.Frames();
      if (first >= 0 && first + count <= frames) return &data[size_t(first)];
      const bool whole = player.LoopsAsWhole(head), ends = Ends();
      const float before = ends && direction < 0 ? 0 : data.front(), after = ends ? 0 : data.back();
      int frame = whole ? (first % frames + frames) % frames : first;
      for (int i = 0; i < count; ++i, ++frame) {
        if (whole && frame == frames) frame = 0;
        buffer[i] = frame < 0 ? before : frame >= frames ? after : data[size_t(frame)];
      }
      return buffer;
    }

    // Moves x into the sample; false where it is silent.
    bool Place(double& x) const {
      const double last = player.mLast;
      if (!std::isfinite(x)) return false;
      if (player.LoopsAsWhole(head)) {
        if (x < 0 || x >= last + 1) x = WrapInto(last + 1, x);
        return x < last + 1;
      }
      if (Ends() && (x >= last || (x <= 0 && direction < 0))) return false;
      x = std::clamp(x, 0.0, last);
      return true;
    }

    // How loud it still is where the sample breaks off.
    double GainAt(double x) const {
      if (endFade == 0) return 1;
      const double left = direction > 0 ? player.mLast - x : x;
      if (left >= endFade) return 1;
      return Smoothstep(left / endFade);
    }

   private:
    bool Ends() const { return player.PlaysOnce(head); }
  };

  // The positions around one from which the way into the sample is a straight line: the pulse width
  // bends it in the middle, and reading takes in the frames around a place.
  struct StraightWay {
    double from, to, slope, shift = 0;
    SoundPiece piece;

    StraightWay(const Player& player, const SampleHead& head, double position) {
      const SampleWarp warp(std::clamp(head.pulseWidth, 0.01, 0.99));
      const double length = player.WayThrough(head), middle = warp.width * length;
      slope = warp.Slope(position / length);
      if (position >= middle) shift = length * (1 - slope);
      piece = player.PieceOfRun(head, PlaceOf(position));
      from = (piece.from - shift) / slope;
      to = (piece.to - shift) / slope;
      if (position < middle)
        to = std::min(to, middle);
      else
        from = std::max(from, std::nextafter(middle, 0.0));
    }
    bool Holds(double position) const { return position > from && position < to; }
    double PlaceOf(double position) const { return position * slope + shift; }
  };

  double RateAt(int frame, const VoiceWaves::UnisonVoice& voice) const {
    return std::abs(mFrames.increment[frame] * voice.ratio) * mRate;
  }

  int FramesLeft(const SpliceStretch& stretch, const StraightWay& way, double position,
                 int direction) const {
    if (mResample) return kFramesAtOnce;
    return stretch.FramesLeft(way.PlaceOf(position), PitchStep(direction), mSampleRate, way.piece);
  }

  void PlayRun(SpliceStretch& stretch, const SoundPiece& piece, const double* places,
               const double* gains, int first, int count) {
    double* const sound = mSound[0] + first;
    if (mResample) {
      stretch.active = false;
      AddReads(piece, places, gains, sound, count);
    } else {
      stretch.Glide(piece, mSampleRate, places, gains, count, sound);
    }
  }

  // ---- How soft a head reads. FM doesn't count: it is a colour, and its steps are never the same.

  // Brings a head nearer to the softness that fits `step`: frames of the sample from one place to
  // the next. A note begins with it.
  static void Soften(SampleHead& head, double step) {
    const double wanted = SoundCopies::SoftnessFor(step);
    head.softness = head.softness < 0 ? wanted
                                      : head.softness + std::clamp(wanted - head.softness,
                                                                   -kSoftening, kSoftening);
  }

  // Whether a head reads on as softly as it does in all frames.
  bool StaysAsSoft(const SampleHead& head, const StraightWay& way,
                   const VoiceWaves::UnisonVoice& voice) const {
    if (!mResample) return true;
    const SoundCopies::Steps steps = SoundCopies::StepsFor(int(head.softness));
    const double rate = std::abs(voice.ratio) * mRate * way.slope;
    return steps.Hold(mSlowest * rate) && steps.Hold(mFastest * rate);
  }

  // Where many frames from this place on can be read at once. A short wave that loops as a whole
  // has copies that are all ends.
  SoundPiece PieceOfRun(const SampleHead& head, double place) const {
    const int softness = std::max(0, int(head.softness));
    const bool loops = LoopsAsWhole(head);
    SoundPiece piece = loops && softness > 0 ? mSample.copies.PieceAt(softness, place, true)
                                             : mSample.copies.Middle(softness, loops);
    const double longestStep = mResample ? SoundCopies::StepsFor(softness).to : PitchStep(1);
    const double fade = EndFade(head, head.direction, longestStep);
    if (fade > 0 && head.direction > 0) piece.to = std::min(piece.to, mLast - fade);
    if (fade > 0 && head.direction < 0) piece.from = std::max(piece.from, fade);
    return piece;
  }

  // ---- The end of a sample that plays once

  bool PlaysOnce(const SampleHead& head) const {
    return !(head.inLoop && mLoop.on) && (!mLoop.on || mSpan.released);
  }
  bool IsOver(const SampleHead& head) const {
    return !mLoop.on && (head.direction > 0 ? head.position >= mLast : head.position <= 0);
  }

  // How many frames before its end it begins to fade out; 0: it needn't. `step`: frames that it
  // passes in one of the output.
  double EndFade(const SampleHead& head, int direction, double step) const {
    const bool inSwing = direction > 0 ? mSample.endsInSwing : mSample.startsInSwing;
    if (!inSwing || !PlaysOnce(head)) return 0;
    return std::min(kEndFade * mState.sampleRate * step, mLast / 2);
  }

  HeadLoop LoopNow() const {
    HeadLoop loop = mLoop;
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
      const HeadLoop loop = LoopNow();
      const HeadLoop::Fades fades = loop.FadesOf(head);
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

  double PitchStep(int direction) const {
    return direction * mSampleRate / mState.sampleRate * mTuning;
  }

  // Without stretching it turns together with its head.
  int PartnerDirection(const SampleHead& head) const {
    return mResample ? head.direction : head.partnerDirection;
  }

  void Read(const Reader& data, double position, SpliceStretch& stretch, const SampleWarp& warp,
            double rate, int i, double gain) {
    const double length = WayThrough(data.head);
    const double inWave = std::clamp(position / length, 0.0, 1.0);
    const double at = length * warp.ToSample(inWave);
    SplicePositions splice{at, at, 0};
    if (mResample)
      stretch.active = false;
    else
      splice = stretch.Step(at, PitchStep(data.direction),
                            data.direction * rate * warp.Slope(inWave), mSampleRate, data);
    for (int side = 0; side <= mStereo; ++side) {
      const double shift = mSpan.hasFm ? mBaseRate * mFrames.phaseShift[side][i] : 0;
      ReadLater(data, side, i, splice.oldPos + shift, gain * (1 - splice.weight));
      ReadLater(data, side, i, splice.newPos + shift, gain * splice.weight);
    }
  }

  void ReadLater(const Reader& data, int side, int frame, double place, double gain) {
    if (gain == 0 || !data.Place(place)) return;
    gain *= data.GainAt(place);
    mReads[side].Add(data.head.softness, LoopsAsWhole(data.head), place, gain, frame, mSound[side]);
  }

  void Advance(SampleHead& head, double rate) const {
    head.position += head.direction * rate;
    if (!mLoop.on) head.position = std::clamp(head.position, 0.0, mLast);
    if (head.partnerGain > 1e-6) head.partnerPosition += PartnerDirection(head) * rate;
  }

  const OscillatorState& mState;
  const SlotValues& mParams;
  const VoiceSpan& mSpan;
  const VoiceFrames& mFrames;
  const SampleBuffer& mSample;
  const double mLast;  // index of the last frame
  const double mSampleRate;
  const double mBaseRate;          // frames in a period of the base note
  const double mTuning;            // of the instrument: a stretched sample's pitch follows it alone
  const double mRate;              // frames that a head passes in a period of its note
  const VoiceSample::Ends mKnobs;  // of the loop, without modulation
  const VoiceSample& mVoice;
  const bool mResample, mStereo;
  const double mWidthPart, mGainPart;
  double mSlowest = std::numeric_limits<double>::infinity(), mFastest = 0;  // increments
  HeadLoop mLoop;
  Frames mStarts, mEnds;
  bool mSteady = false;  // nothing moves the loop or bends the way through the sample
  Frames mSound[2];      // of one head
  SampleReads mReads[2]{SampleReads(mSample.copies), SampleReads(mSample.copies)};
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
    player.Play(mHeads[u], waves.Unison(state, span, u), frames.sound[0], frames.sound[1]);
  }
  if (state.sampleVoice == mVoice) state.samplePlayhead = float(player.Playhead(mHeads[0]));
}

}  // namespace zarvine
