// The waves of a voice: up to 64 of them, spread in pitch and from left to right.
#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/SteepSineGain.h"
#include "dsp/Voice.h"
#include "dsp/VoiceSpan.h"
#include "dsp/WaveSpan.h"
#include "dsp/Waveforms.h"

namespace zarvine {

namespace {

// Into 0..1, without a call of the library; |x| < 2^31.
double Wrap(double x) {
  x -= int(x);
  return x < 0 ? x + 1 : x;
}

void Spread(UnisonSpread& spread, int count, double detune, double width) {
  if (spread.count == count && std::abs(detune - spread.detune) <= 0.001 &&
      std::abs(width - spread.width) <= 0.001)
    return;
  spread.count = count;
  spread.detune = detune;
  spread.width = width;
  for (int u = 0; u < count; ++u) {
    const double x = count < 2 ? 0 : 2.0 * u / (count - 1) - 1;
    const double side = (0.4 * x * x + 0.6) * x;
    const double angle = (std::clamp(side * width, -1.0, 1.0) + 1) * 0.25 * 3.14159265;
    spread.ratio[u] = FastExp2(side * detune * 50 / 1200);
    spread.left[u] = std::cos(angle) / std::sqrt(count);
    spread.right[u] = std::sin(angle) / std::sqrt(count);
  }
}

}  // namespace

void Voice::PrepareUnison(VoiceSpan& span) {
  const BlockValues& params = state.params;
  const VoiceModulation& sum = span.modulation;
  span.unison = std::clamp(int(63 * sum[kSlotUnison] + params[kSlotUnison]), 1, kMaxUnison);
  // The voices drift a little, each in its own way.
  if (span.unison == 1)
    mDrift[0] = 0;
  else
    for (int u = 0; u < span.unison; ++u)
      mDrift[u] = 0.999 * mDrift[u] + (RandomUnit(mDriftRandom[u]) * 2 - 1) * 2e-6;
  Spread(state.unison, span.unison, std::clamp(params[kSlotDetune] + sum[kSlotDetune], 0.0, 3.0),
         std::clamp(params[kSlotWidth] + sum[kSlotWidth], 0.0, 1.0));
}

// Notes the times at which the first wave begins a cycle.
void Voice::MarkCycles(const VoiceSpan& span, const VoiceFrames& frames, double phase, double ratio,
                       const double* increments) {
  const uint64_t start = state.blockStart + uint64_t(frames.first);
  if (start != cycleMarks.nextFrame) cycleMarks.count = 0;
  cycleMarks.nextFrame = start + uint64_t(frames.count);
  const bool periodic = span.waveform != kWaveNoise && span.waveform != kWaveSample;
  for (int i = 0; i < frames.count; ++i) {
    const double increment = increments[i] * ratio;
    if (!periodic || !(increment > 0 && increment < 1)) {
      cycleMarks.count = 0;
    } else if (phase + increment >= 1) {
      cycleMarks.Add(double(start) + i + (1 - phase) / increment);
    }
    phase = Wrap(phase + increment);
  }
}

void Voice::RenderOscillator(const VoiceSpan& span, VoiceFrames& frames) {
  std::fill_n(frames.sound[0], frames.count, 0.0);
  std::fill_n(frames.sound[1], frames.count, 0.0);
  const double width = frames.pulseWidth[0];
  // An oscillator without its sample plays a sine.
  const bool noSample = span.waveform == kWaveSample;
  const bool isSaw = span.waveform == kWaveSawUp || span.waveform == kWaveSawDown;
  const bool bends = !frames.steadyWidth || width != 0.5;
  const bool isPlain = noSample || (span.waveform == kWaveSine && !bends && !frames.steepSine) ||
                       (isSaw && !bends) || (span.waveform == kWaveSquare && frames.steadyWidth);
  const bool oversamples = state.oversample && !noSample && state.oversampling > 2;
  if (frames.count == 0) return;
  if (isPlain && !span.hasFm && (!oversamples || IsSteady(frames.increment, frames.count)))
    AddPlainWaves(span, frames, oversamples ? int(state.oversampling) : 1);
  else
    AddWaves(span, frames);
}

Voice::UnisonVoice Voice::Unison(const VoiceSpan& span, int u) const {
  const double sign = state.mirrorWave && LfoWaveMirrorsBySign(span.waveform) ? -1 : 1;
  if (span.unison == 1) return {1, sign, sign};
  const UnisonSpread& spread = state.unison;
  return {(mDrift[u] + 1) * spread.ratio[u], spread.left[u] * sign, spread.right[u] * sign};
}

// `reads` above 1 take the mean of that many places within each frame.
void Voice::AddPlainWaves(const VoiceSpan& span, VoiceFrames& frames, int reads) {
  WaveSpan waves;
  waves.frames = frames.count;
  waves.increments = frames.increment;
  waves.offsets = frames.phaseOffset;
  waves.left = frames.sound[0];
  waves.right = frames.sound[1];
  const double cycles = waves.Begin();
  if (state.trackWaveform)
    MarkCycles(span, frames, mPhases[0][0], Unison(span, 0).ratio, frames.increment);
  for (int u = 0; u < span.unison; ++u) {
    const UnisonVoice voice = Unison(span, u);
    const double ratio = voice.ratio, left = voice.left / reads, right = voice.right / reads;
    const double start = mPhases[0][u];
    for (int read = 0; read < reads; ++read) {
      const double phase = Wrap(start + ratio * frames.increment[0] * read / reads);
      if (span.waveform == kWaveSquare)
        AddPulse(waves, *mTables, phase, ratio, frames.pulseWidth[0], left, right);
      else if (span.waveform == kWaveSawUp)
        AddSaw(waves, *mTables, phase, ratio, left, right);
      else if (span.waveform == kWaveSawDown)
        AddSaw(waves, *mTables, phase, ratio, -left, -right);
      else
        AddSine(waves, phase, ratio, left, right);
    }
    mPhases[0][u] = mPhases[1][u] = Wrap(start + ratio * cycles);
  }
}

// Any wave, also when something modulates its phase from frame to frame.
void Voice::AddWaves(const VoiceSpan& span, VoiceFrames& frames) {
  const int count = frames.count, factor = state.oversampling;
  const bool noSample = span.waveform == kWaveSample;
  const int waveform = noSample ? int(kWaveSine) : span.waveform;
  const bool oversamples =
      state.oversample && !noSample && (factor > 2 || (factor == 2 && span.hasFm));
  const WaveReader wave{*mTables, state.drawnWave.AudioTable(), state.oversample, span.hasFm,
                        mNoiseState};
  for (int u = 0; u < span.unison; ++u) {
    const auto [ratio, leftGain, rightGain] = Unison(span, u);
    Frames increments[2];
    for (int c = 0; c < 2; ++c)
      for (int i = 0; i < count; ++i)
        increments[c][i] =
            frames.increment[i] * ratio * (span.hasFm ? frames.frequencyRatio[c][i] : 1);
    if (u == 0 && state.trackWaveform) MarkCycles(span, frames, mPhases[0][0], 1, increments[0]);

    SawMip mips[2];
    const auto read = [&](int c, int i, double phase) {
      const double increment = increments[c][i];
      const double width = noSample ? 0.5 : frames.pulseWidth[i];
      const double x =
          Wrap(phase + frames.phaseOffset[i] + (span.hasFm ? frames.phaseShift[c][i] : 0));
      mips[c].Update(std::abs(increment));
      if (!oversamples) return wave.Read(waveform, x, width, mips[c]);
      double sum = 0;
      for (int m = 0; m < factor; ++m)
        sum += wave.Read(waveform, Wrap(x + m * increment / factor), width, mips[c]);
      return sum / factor;
    };
    double& phaseLeft = mPhases[0][u];
    double& phaseRight = mPhases[1][u];
    SteepSineGain filter(state.sampleRate, span.filterType);
    for (int i = 0; i < count; ++i) {
      const bool stereo = span.hasFm && (span.stereoFm || increments[0][i] != increments[1][i] ||
                                         frames.phaseShift[0][i] != frames.phaseShift[1][i]);
      double left = read(0, i, phaseLeft);
      if (frames.steepSine)
        left *= filter.At(std::abs(increments[0][i]) * state.sampleRate, frames.cutoff[i],
                          frames.resonance[i]);
      const double right = stereo ? read(1, i, phaseRight) : left;
      phaseLeft = Wrap(phaseLeft + increments[0][i]);
      phaseRight = stereo ? Wrap(phaseRight + increments[1][i]) : phaseLeft;
      frames.sound[0][i] += left * leftGain;
      frames.sound[1][i] += right * rightGain;
    }
  }
}

}  // namespace zarvine
