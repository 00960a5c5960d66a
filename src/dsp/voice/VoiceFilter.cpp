#include "dsp/voice/VoiceFilter.h"

#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/FrameMath.h"
#include "dsp/ResonanceLimit.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

namespace {

double Rise(double x) { return Smoothstep(std::clamp(x, 0.0, 1.0)); }

}  // namespace

void VoiceFilter::StartNote() {
  mEnvelope.StartNote();
  for (MultiModeFilter& form : forms) form.Reset();
  mCutoff.Reset();
  mResonance.Reset();
  for (SmoothedControl& control : mSteepIncrement) control.Reset();
  mLogCutoff = kNoLog;
  mLogStep = 0;
  mInputs[0] = mInputs[1] = {};
  mJoins = mIsComplex = false;
  mEntering = 0;
}

void VoiceFilter::ChangeKind() {
  for (MultiModeFilter& form : forms) form.Reset();
  for (SmoothedControl& control : mSteepIncrement) control.Reset();
  mInputs[0] = mInputs[1] = {};
  mIsComplex = false;
}

void VoiceFilter::LeadIn(VoiceFrames& frames) {
  if (frames.count == 0) return;
  const double fall = SoftInput::Fall(mSampleRate);
  for (int c = 0; c <= int(frames.stereo); ++c)
    mInputs[c].Lead(frames.sound[c], frames.count, fall, mJoins);
  if (!frames.stereo) mInputs[1] = mInputs[0];
  mJoins = false;
  const double* const left = frames.steepSine ? frames.plainSine : frames.sound[0];
  const double* const right = frames.stereo && !frames.steepSine ? frames.sound[1] : left;
  frames.entering.Follow(left, right, frames.count, mSampleRate, mEntering);
}

ZARVINE_HOT void VoiceFilter::LimitResonance(const VoiceSpan& span, const VoiceFrames& frames,
                                             const double* gain, const DcBlocker* blocker,
                                             double* sound) {
  const int count = frames.count;
  if (span.filterType == kFilterOff) return;
  if (frames.steadyFilter && frames.resonance[0] == 0) return;
  if (!MayBendResonance(sound, count)) return;
  Frames entering, resonance;
  frames.entering.Find(entering, count);
  for (int i = 0; i < count; ++i) {
    resonance[i] = frames.resonance[frames.steadyFilter ? 0 : i];
    entering[i] *= gain[i];
    if (blocker) entering[i] *= blocker->Lift(frames.increment[i]);
    if (blocker && frames.panned)
      entering[i] *= std::abs(frames.panCosine[i]) + std::abs(frames.panSine[i]);
  }
  BendResonance(sound, entering, resonance, span.filterStyle, count);
}

void VoiceFilter::Silence() {
  StartNote();
  mEnvelope.Reset();
}

void VoiceFilter::Prepare(const SlotValues& params, double sampleRate, const VoiceSpan& span) {
  const VoiceModulation& sum = span.modulation;
  constexpr struct {
    int kind, slot;
  } kTimes[] = {{kEnvelopeAttack, kSlotFilterAttack},
                {kEnvelopeDecay, kSlotFilterDecay},
                {kEnvelopeRelease, kSlotFilterRelease}};
  bool moves = false;
  for (const auto& time : kTimes) moves |= sum.Worth(time.slot) != 0;
  mSampleRate = mEnvelope.sampleRate = sampleRate;
  for (const auto& time : kTimes) {
    const double ms = params[time.slot];
    mEnvelope.SetTimeConstant(
        time.kind,
        moves ? NormalizedToEnvelopeTime(EnvelopeTimeToNormalized(ms) + sum[time.slot]) : ms);
  }
}

// How fast a "90DEG" cutoff may follow its target without being heard as clicks: slowly after
// large or sudden moves and at low cutoffs.
double VoiceFilter::SteepCutoffCoefficient(double target) {
  const double logTarget = std::log(target);
  const double step = logTarget - mLogCutoff;
  const double turn = std::abs(step - mLogStep);
  mLogCutoff = logTarget;
  mLogStep = step;
  const double now = std::max(1.0, mCutoff.value);
  const double distance = std::abs(logTarget - std::log(now));
  const double motion = std::max({Rise((turn - 1.0 / 4096) / (63.0 / 4096)),
                                  Rise((std::abs(step) - 1.0 / 64) / 0.484375),
                                  Rise((distance - 1.0 / 64) / 0.484375)});
  const double low = 1 - Rise((0.5 * std::log(now * target) - std::log(80.0)) /
                              (std::log(2500.0) - std::log(80.0)));
  const double seconds = mIsComplex ? (0.00125 * low + 0.0018) * motion + 0.00055 * low + 0.0002
                                    : 0.0013 * motion + 0.0002;
  return 1 - std::exp(-1 / (seconds * mSampleRate));
}

namespace {

// What moves the cutoff, each a factor on the Hz of some frames from `first` on.

// The master's lane is null while it stands still, and part of the sum. Both add up before the
// power is taken, which isn't exact.
ZARVINE_KERNEL void FollowLinks(const VoiceModulation& sum, const double* master, int first,
                                int count, double* hz) {
  if (sum.Moves(kSlotCutoff) || master) {
    Frames octaves;
    sum.Evaluate(kSlotCutoff, first, count, octaves);
    if (master) Add(octaves, master + first, count);
    for (int i = 0; i < count; ++i) octaves[i] = 4 * VoiceModulation::WorthOf(octaves[i]);
    ScaleByExp2(hz, octaves, count);
  } else if (sum.Worth(kSlotCutoff) != 0) {
    const double factor = FastExp2(4 * sum[kSlotCutoff]);
    for (int i = 0; i < count; ++i) hz[i] *= factor;
  }
}

ZARVINE_KERNEL void FollowKey(double knob, double track, const VoiceSpan& span, int first,
                              int count, double* hz) {
  const VoiceModulation& sum = span.modulation;
  const double octaves = (span.pitch - 60) / 12;
  // Exact in all cases, or what moves would be heard coming to rest where a span ends.
  if (sum.Moves(kSlotFilterKeyTrack)) {
    Frames way;
    sum.Evaluate(kSlotFilterKeyTrack, first, count, way);
    for (int i = 0; i < count; ++i)
      hz[i] *= std::exp2(octaves * std::clamp(knob + way[i], 0.0, 1.0));
  } else {
    const double factor = std::exp2(octaves * track);
    for (int i = 0; i < count; ++i) hz[i] *= factor;
  }
  if (!span.bend->Moves() || track == 0) return;
  for (int i = 0; i < count; ++i) {
    const double bend = span.bend->ValueAt(first - span.first + i) - span.bend->endValue;
    hz[i] *= std::exp2(track * bend);
  }
}

ZARVINE_KERNEL void FollowEnvelope(double amount, const double* envelope,
                                   const VoiceModulation& sum, int first, int count, double* hz) {
  Frames octaves;
  sum.Evaluate(kSlotFilterEnvAmount, first, count, octaves);
  for (int i = 0; i < count; ++i) octaves[i] = 10 * (amount + octaves[i]) * envelope[i];
  ScaleByExp2(hz, octaves, count);
}

ZARVINE_KERNEL void FollowVelocity(double knob, const double* velocity, const VoiceModulation& sum,
                                   int first, int count, double* hz) {
  Frames depth;
  sum.Evaluate(kSlotFilterVelocity, first, count, depth);
  for (int i = 0; i < count; ++i)
    hz[i] *= 1 - (1 - velocity[i]) * std::clamp(knob + depth[i], 0.0, 1.0);
}

}  // namespace

// Returns whether the envelope rests: then only its first value counts.
bool VoiceFilter::RunEnvelope(double knob, const VoiceModulation& sum, const VoiceFrames& frames,
                              double* envelope) {
  const bool rests = mEnvelope.stage == kEnvelopeSustain && !sum.Moves(kSlotFilterSustain);
  const int count = rests ? std::min(frames.count, 1) : frames.count;
  Frames sustain;
  sum.Evaluate(kSlotFilterSustain, frames.first, count, sustain);
  for (int i = 0; i < count; ++i)
    sustain[i] = std::clamp(knob + 0.5 * VoiceModulation::WorthOf(sustain[i]), 0.0, 1.0);
  mEnvelope.Render(sustain, envelope, count);
  return rests;
}

// The cutoff of each frame before it is smoothed, in Hz. Returns how many were worked out: only one
// when it is the same in all of them, as it is most of the time.
ZARVINE_HOT int VoiceFilter::FindCutoff(const SlotValues& params, const ControlLanes& lanes,
                                        const VoiceSpan& span, const VoiceFrames& frames,
                                        double* hz) {
  const VoiceModulation& sum = span.modulation;
  const int first = frames.first;
  const double amount = params[kSlotFilterEnvAmount], velocity = params[kSlotFilterVelocity];
  const double trackKnob = params[kSlotFilterKeyTrack];
  const double track = std::clamp(trackKnob + sum[kSlotFilterKeyTrack], 0.0, 1.0);
  const bool byEnvelope = sum.Moves(kSlotFilterEnvAmount) ||
                          VoiceModulation::WorthOf(amount + sum[kSlotFilterEnvAmount]) != 0;
  const bool byVelocity = sum.Moves(kSlotFilterVelocity) ||
                          VoiceModulation::WorthOf(velocity + sum[kSlotFilterVelocity]) > 0;

  Frames envelope;
  const bool rests = RunEnvelope(params[kSlotFilterSustain], sum, frames, envelope);
  const bool steady = !(span.bend->Moves() && track > 0) && !lanes.masterCutoff &&
                      !sum.Moves(kSlotCutoff) && !sum.Moves(kSlotFilterKeyTrack) &&
                      (!byEnvelope || (rests && !sum.Moves(kSlotFilterEnvAmount))) &&
                      (!byVelocity || (!sum.Moves(kSlotFilterVelocity) &&
                                       IsSteady(frames.velocity, frames.count))) &&
                      IsSteady(lanes.cutoff + first, frames.count);
  const int count = steady ? std::min(frames.count, 1) : frames.count;
  if (rests && count > 0) std::fill_n(envelope, count, envelope[0]);

  std::copy_n(lanes.cutoff + first, count, hz);
  FollowLinks(sum, lanes.masterCutoff, first, count, hz);
  FollowKey(trackKnob, track, span, first, count, hz);
  if (byEnvelope) FollowEnvelope(amount, envelope, sum, first, count, hz);
  if (byVelocity) FollowVelocity(velocity, frames.velocity, sum, first, count, hz);
  return count;
}

ZARVINE_HOT void VoiceFilter::RunControls(const SlotValues& params, const ControlLanes& lanes,
                                          const VoiceSpan& span, VoiceFrames& frames) {
  frames.steepSine = frames.steadyFilter = false;
  if (span.filterType == kFilterOff || frames.count == 0) return;
  const int count = frames.count;
  double* const hz = frames.cutoff;
  double* const resonance = frames.resonance;
  const double* const knob = lanes.resonance + frames.first;
  const int found = FindCutoff(params, lanes, span, frames, hz);
  const VoiceModulation& sum = span.modulation;
  const bool moves = sum.Moves(kSlotResonance);
  const double offset = 0.5 * sum.Worth(kSlotResonance);
  const bool steep = span.filterStyle == kFilterNinetyDegrees;

  // Nothing moves: neither the controls nor what follows them.
  if (!steep && !moves && found == 1 && mCutoff.value == hz[0] && !lanes.masterResonance &&
      IsSteady(knob, count)) {
    mLogCutoff = kNoLog;
    mLogStep = 0;
    resonance[0] = std::clamp(knob[0] + offset, 0.0, 1.0);
    MultiModeFilter::PrepareStyle(span.filterStyle, mSampleRate, hz[0], resonance[0]);
    if (mResonance.value == resonance[0]) {
      frames.steadyFilter = true;
      return;
    }
    std::fill_n(hz, count, hz[0]);
    std::fill_n(resonance, count, resonance[0]);
    mResonance.Follow(resonance, 0.01, count);
    return;
  }

  if (found < count) std::fill_n(hz, count, hz[0]);
  sum.Evaluate(kSlotResonance, frames.first, count, resonance);
  if (lanes.masterResonance) Add(resonance, lanes.masterResonance + frames.first, count);
  for (int i = 0; i < count; ++i)
    resonance[i] = std::clamp(knob[i] + 0.5 * VoiceModulation::WorthOf(resonance[i]), 0.0, 1.0);
  if (steep) {
    const bool plainSine = span.waveform == kWaveSine && frames.steadyWidth &&
                           std::abs(frames.pulseWidth[0] - 0.5) <= 1e-6;
    mIsComplex |= span.hasInputs || !plainSine;
    frames.steepSine = !mIsComplex;
    FollowSteepCutoff(hz, count);
    if (frames.steepSine) FollowSteepSine(frames);
  } else {
    mLogCutoff = kNoLog;
    mLogStep = 0;
    mCutoff.Follow(hz, 0.3, count);
  }
  const double rate = mSampleRate;
  if (span.filterStyle == kFilterLadder) {  // a plain loop
    for (int i = 0; i < count; ++i)
      MultiModeFilter::PrepareStyle(kFilterLadder, rate, hz[i], resonance[i]);
  } else {
    for (int i = 0; i < count; ++i)
      MultiModeFilter::PrepareStyle(span.filterStyle, rate, hz[i], resonance[i]);
  }
  mResonance.Follow(resonance, 0.01, count);
}

// Where the filter is steep, a sine's level would leap with its pitch.
void VoiceFilter::FollowSteepSine(VoiceFrames& frames) {
  constexpr double kSeconds = 0.001;
  std::copy_n(frames.increment, frames.count, frames.steepIncrement);
  for (SmoothedControl& control : mSteepIncrement)  // one alone would begin with a corner
    control.Follow(frames.steepIncrement, 1 / (kSeconds * mSampleRate), frames.count);
}

void VoiceFilter::FollowSteepCutoff(double* hz, int count) {
  const double highest = std::min(20000.0, 0.49 * mSampleRate);
  for (int i = 0; i < count; ++i) {
    const double target = std::clamp(hz[i], 1.0, highest);
    double& now = mCutoff.value;
    if (now == SmoothedControl::kUnset) {
      now = target;
      mLogCutoff = std::log(target);
      mLogStep = 0;
    } else if (now != target || mLogStep != 0) {
      const double part = SteepCutoffCoefficient(target);
      const double from = std::log(std::max(1.0, now));
      now = std::exp(from + (mLogCutoff - from) * part);
      if (std::abs(now - target) < 1e-12 * target) now = target;
    }
    hz[i] = now;
  }
}

}  // namespace zarvine
