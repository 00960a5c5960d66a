// The pitch of a voice: its key, everything that bends it, and glides.
#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/KeyPitch.h"
#include "dsp/voice/Voice.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

double Voice::PitchBend() const {
  return state.pitchBendRange * state.modulation.appliedPitchBend +
         12 * inputs[iplug::kVoicePitchBend].endValue;
}

void Voice::UpdatePitch(VoiceSpan& span) {
  double octaves = inputs[iplug::kVoicePitch].ValueAt(span.frames / 2);
  rampKey = int(std::floor(12 * octaves + 69.5));
  if (rampKey >= 0) currentKey = rampKey;
  if (!IsReleased() && IsKey(currentKey)) state.notes.voice[currentKey] = this;

  const int arpKeys = state.arp.on ? int(std::lround(arpNoteOffsetInUse)) : 0;
  const int snapped = SnapKey(state, rampKey + arpKeys);
  pitchClass = PitchClass(snapped);
  if (snapped != rampKey || state.arp.on) octaves = (snapped - 69) / 12.0;
  span.keyPitch = state.params.IsOn(kSlotKeyTrackPitch) ? 12 * octaves + 69 : 69;
  span.bend = &inputs[iplug::kVoicePitchBend];
  span.pitch = span.keyPitch + TuningOffset(state, snapped) + PitchBend();
  targetFrequency = SemitonesToHz(state, span.pitch);
  if (glidePending && span.bend->Moves()) {  // a bend moves both ends of a glide
    const double ratio = std::exp2(span.bend->endValue - span.bend->startValue);
    currentFrequency *= ratio;
    glideStartFrequency *= ratio;
  }
  if (currentFrequency < 0) currentFrequency = targetFrequency;
  if (state.notes.newest == this) state.notes.glideSourcePitch = targetFrequency;
  if (IsKey(key)) state.notes.lastPitch[key] = targetFrequency;
}

namespace {

// Factor on the frequency; offsets of "Tune", "Fine" and "Octave" in knob travel.
double PitchRatio(const SlotValues& params, double tune, double fine, double octave) {
  if (tune == 0 && fine == 0 && octave == 0) return 1;
  if (params.IsOn(kSlotSnapTune)) tune = std::round(tune * 24) / 24;
  if (params.IsOn(kSlotSnapOctave)) octave = std::round(octave * 12) / 12;
  const double travel = fine / 24 + tune + 6 * octave;
  return std::abs(travel) > 0.001 ? FastExp2(2 * travel) : 1;
}

}  // namespace

ZARVINE_HOT void Voice::RunPitch(const VoiceSpan& span, VoiceFrames& frames) {
  const VoiceModulation& sum = span.modulation;
  const int count = frames.count;
  double* const increment = frames.increment;
  const double perHz = 1 / state.sampleRate;
  if (glidePending) {
    RunGlide(span, frames);
  } else {
    currentFrequency = targetFrequency;
    std::fill_n(increment, count, targetFrequency);
  }
  const iplug::VoiceControlRamp& bend = *span.bend;
  if (bend.Moves()) {  // the target is where it ends
    const int at = frames.first - span.first, moving = std::min(bend.rampEnd - at, count);
    const double step = std::exp2((bend.endValue - bend.startValue) / bend.rampEnd);
    double ratio = std::exp2(bend.ValueAt(at) - bend.endValue);
    for (int i = 0; i < moving; ++i, ratio *= step) increment[i] *= ratio;
  }
  if (sum.Moves(kSlotTune) || sum.Moves(kSlotFine) || sum.Moves(kSlotOctave)) {
    Frames tune, fine, octave;
    sum.Evaluate(kSlotTune, frames.first, count, tune);
    sum.Evaluate(kSlotFine, frames.first, count, fine);
    sum.Evaluate(kSlotOctave, frames.first, count, octave);
    if (state.params.IsOn(kSlotSnapTune) || state.params.IsOn(kSlotSnapOctave)) {
      for (int i = 0; i < count; ++i)
        increment[i] *= PitchRatio(state.params, tune[i], fine[i], octave[i]) * perHz;
      return;
    }
    Frames octaves;
    for (int i = 0; i < count; ++i) {
      const double travel = fine[i] / 24 + tune[i] + 6 * octave[i];
      octaves[i] = std::abs(travel) > 0.001 ? 2 * travel : 0;
      increment[i] *= perHz;
    }
    ScaleByExp2(increment, octaves, count);
  } else {
    const double ratio =
        PitchRatio(state.params, sum[kSlotTune], sum[kSlotFine], sum[kSlotOctave]) * perHz;
    for (int i = 0; i < count; ++i) increment[i] *= ratio;
  }
}

// Glides move in a straight line in Hz, over the time of "Glissando" or over 3 ms for legato notes
// without it.
void Voice::RunGlide(const VoiceSpan& span, VoiceFrames& frames) {
  const double target = targetFrequency, way = target - glideStartFrequency;
  Frames glissando;
  span.modulation.Evaluate(kSlotGlissando, frames.first, frames.count, glissando);
  for (int i = 0; i < frames.count; ++i) {
    if (glidePending) {
      const double ms = mGlideHold > 0 ? 3 : 1000 * glissando[i] + state.params[kSlotGlissando];
      if (mGlideHold > 0) --mGlideHold;
      glidePending = ms > 0.5 && std::abs(currentFrequency - target) > 0.01 && way != 0;
      currentFrequency += way / std::max(1.0, ms / 1000 * state.sampleRate);
      if (way > 0 ? currentFrequency >= target : currentFrequency <= target) glidePending = false;
    }
    if (!glidePending) currentFrequency = target;
    frames.increment[i] = currentFrequency;
  }
  if (!glidePending) mGlideHold = 0;
}

}  // namespace zarvine
