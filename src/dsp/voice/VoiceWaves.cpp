#include "dsp/voice/VoiceWaves.h"

#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/SteepSineGain.h"
#include "dsp/WaveSpan.h"
#include "dsp/Waveforms.h"

namespace zarvine {

namespace {

// Into 0..1, without a call of the library; |x| < 2^63. Modulated pitches can move further in a
// frame than an int counts.
double Wrap(double x) {
  x -= double(int64_t(x));
  return x < 0 ? x + 1 : x;
}

}  // namespace

VoiceWaves::VoiceWaves(UnisonSpread& spread) : mSpread(spread) { Silence(); }

void VoiceWaves::Silence() {
  for (int u = 0; u < kMaxUnison; ++u) {
    mDriftRandom[u] = uint32_t(u) * 12345 + 1;
    uint32_t random = mDriftRandom[u];
    mDrift[u] = (RandomUnit(random) * 2 - 1) * 2.5e-5;
  }
  if (mIsSpread) mSpread.count = 0;  // it keeps what is nearly right
  mIsSpread = false;
  cycleMarks.Clear();
  mPhaseOffset.value = 0;
  mPulseWidthOffset = 0;
  mNoise = 1;
}

void VoiceWaves::Prepare(const SlotValues& params, VoiceSpan& span, int keep) {
  const VoiceModulation& sum = span.modulation;
  span.unison = std::clamp(int(63 * sum[kSlotUnison] + params[kSlotUnison]), 1, kMaxUnison);
  if (keep > 0) span.unison = keep;
  if (!mTables) mTables = &AWTables::Instance();
  if (span.unison == 1) {
    mWidth = mOldWidth = -1;
    return;
  }
  const bool glides = mWidth >= 0 && mSpread.count == span.unison;
  if (!glides) mOldWidth = -1;
  mWidth = std::clamp(params[kSlotWidth] + sum[kSlotWidth], 0.0, 1.0);
  mIsSpread = true;
  mSpread.Set(span.unison, std::clamp(params[kSlotDetune] + sum[kSlotDetune], 0.0, 3.0),
              glides ? mSpread.width : mWidth);
}

// Waves that jumped to another place would click.
void VoiceWaves::MoveApart(const VoiceSpan& span, int passed) {
  mWidthPassed = passed;
  if (passed > 0) return;
  mOldWidth = -1;
  if (std::abs(mWidth - mSpread.width) <= 0.001) return;
  mOldWidth = mSpread.width;
  mSpread.Set(span.unison, mSpread.detune, mWidth);
}

// The waves drift a little, each in its own way.
void VoiceWaves::Drift(int unison) {
  for (int u = 0; u < unison; ++u)
    mDrift[u] = 0.999 * mDrift[u] + (RandomUnit(mDriftRandom[u]) * 2 - 1) * 2e-6;
}

// Notes the times at which the first wave begins a cycle.
void VoiceWaves::MarkCycles(const OscillatorState& state, const VoiceSpan& span,
                            const VoiceFrames& frames, double ratio, const double* increments) {
  double phase = mPhases[0][0];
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

ZARVINE_HOT void VoiceWaves::RunControls(const OscillatorState& state, const VoiceSpan& span,
                                         VoiceFrames& frames) {
  const VoiceModulation& sum = span.modulation;
  const int first = frames.first, count = frames.count;
  if (span.unison > 1 && (state.blockStart + uint64_t(first)) % kStepFrames == 0)
    Drift(span.unison);
  if (span.unison > 1) MoveApart(span, int((state.blockStart + uint64_t(first)) % kFramesAtOnce));
  mPhaseOffset.Follow(sum[kSlotPhase], 0.001, frames.phaseOffset, count);
  Add(frames.phaseOffset, state.lanes.phase + first, count);

  const double* width = state.lanes.pulseWidth + first;
  const auto limited = [&](double x) {
    return std::clamp(0.98 * x + 0.01 + mPulseWidthOffset, 0.01, 0.99);
  };
  frames.steadyWidth = IsSteady(width, count);
  if (frames.steadyWidth)
    std::fill_n(frames.pulseWidth, count, limited(width[0]));
  else
    std::transform(width, width + count, frames.pulseWidth, limited);
  if (sum.Moves(kSlotPulseWidth) || sum.Worth(kSlotPulseWidth) != 0) {
    Frames offset;
    sum.Evaluate(kSlotPulseWidth, first, count, offset);
    for (int i = 0; i < count; ++i)
      frames.pulseWidth[i] = std::clamp(frames.pulseWidth[i] + 0.49 * offset[i], 0.01, 0.99);
    frames.steadyWidth = IsSteady(frames.pulseWidth, count);
  }
}

void VoiceWaves::Render(const OscillatorState& state, const VoiceSpan& span, VoiceFrames& frames) {
  if (frames.count == 0) return;
  std::fill_n(frames.sound[0], frames.count, 0.0);
  if (frames.stereo) std::fill_n(frames.sound[1], frames.count, 0.0);
  // An oscillator without its sample plays a sine.
  const bool noSample = span.waveform == kWaveSample;
  const bool isPlain = noSample || (span.waveform <= kWaveExpRampDown && !frames.steepSine);
  const bool oversamples = state.oversample && !noSample && state.oversampling > 2;
  if (isPlain && !span.hasFm)
    AddPlainWaves(state, span, frames, oversamples ? int(state.oversampling) : 1);
  else
    AddWaves(state, span, frames);
  // Others run out of partials before.
  if (!noSample && span.waveform != kWaveSine && span.waveform != kWaveCustom) return;
  const double highest = span.unison > 1 ? mSpread.ratio[span.unison - 1] : 1;
  for (int c = 0; c <= int(frames.stereo); ++c)
    FadeHighWaves(frames.sound[c], frames.increment, highest, frames.count);
}

VoiceWaves::UnisonVoice VoiceWaves::Unison(const OscillatorState& state, const VoiceSpan& span,
                                           int u) const {
  const double sign = state.mirrorWave && WaveMirrorsBySign(span.waveform) ? -1 : 1;
  if (span.unison == 1) return {1, sign, sign};
  UnisonVoice voice{(mDrift[u] + 1) * mSpread.ratio[u], mSpread.left[u] * sign,
                    mSpread.right[u] * sign};
  if (mOldWidth < 0) return voice;
  const UnisonSpread::Gains old = mSpread.GainsAt(mOldWidth, u);
  voice.leftWay = voice.left - old.left * sign;
  voice.rightWay = voice.right - old.right * sign;
  voice.left = old.left * sign;
  voice.right = old.right * sign;
  voice.passed = mWidthPassed;
  return voice;
}

// `reads` above 1 take the mean of that many places within each frame.
void VoiceWaves::AddPlainWaves(const OscillatorState& state, const VoiceSpan& span,
                               VoiceFrames& frames, int reads) {
  WaveSpan waves;
  waves.frames = frames.count;
  waves.increments = frames.increment;
  const bool noSample = span.waveform == kWaveSample;
  const int waveform = noSample ? int(kWaveSine) : span.waveform;
  const bool bends = !frames.steadyWidth || frames.pulseWidth[0] != 0.5;
  const bool isPlainAtHalf =
      waveform == kWaveSine || waveform == kWaveSawUp || waveform == kWaveSawDown;
  if (!noSample && (bends || !isPlainAtHalf)) waves.widths = frames.pulseWidth;
  Frames offsets;
  waves.left = frames.sound[0];
  waves.right = frames.stereo ? frames.sound[1] : nullptr;
  const double cycles = waves.Begin();
  if (state.trackWaveform)
    MarkCycles(state, span, frames, Unison(state, span, 0).ratio, frames.increment);
  for (int u = 0; u < span.unison; ++u) {
    const UnisonVoice voice = Unison(state, span, u);
    const double ratio = voice.ratio;
    const bool moves = voice.Moves();
    const double left = (moves ? 1 : voice.left) / reads, right = voice.right / reads;
    Frames wave;
    if (moves) {
      std::fill_n(wave, frames.count, 0.0);
      waves.left = wave;
      waves.right = nullptr;
    }
    // Detuned waves move by inexact sums: rounding these where a buffer ends would show.
    const double start = span.unison > 1 ? mPhases[0][u] : RoundForSums(mPhases[0][u]);
    for (int read = 0; read < reads; ++read) {
      if (read > 0) {
        const double ahead = ratio * read / reads;
        for (int i = 0; i < frames.count; ++i)
          offsets[i] = frames.phaseOffset[i] + ahead * frames.increment[i];
      }
      waves.offsets = read > 0 ? offsets : frames.phaseOffset;
      AddWave(waves, *mTables, waveform, start, ratio, left, right);
    }
    mPhases[0][u] = mPhases[1][u] = Wrap(start + ratio * cycles);
    if (!moves) continue;
    for (int i = 0; i < frames.count; ++i) {
      frames.sound[0][i] += wave[i] * voice.LeftAt(i);
      frames.sound[1][i] += wave[i] * voice.RightAt(i);
    }
    waves.left = frames.sound[0];
    waves.right = frames.sound[1];
  }
}

// Drawn waves and noise, and any wave when something modulates its phase from frame to frame.
void VoiceWaves::AddWaves(const OscillatorState& state, const VoiceSpan& span,
                          VoiceFrames& frames) {
  const int count = frames.count, factor = state.oversampling;
  const bool noSample = span.waveform == kWaveSample;
  const int waveform = noSample ? int(kWaveSine) : span.waveform;
  const bool oversamples =
      state.oversample && !noSample && (factor > 2 || (factor == 2 && span.hasFm));
  const WaveReader wave{state.drawnWave.AudioTable(), state.oversample, mNoise,
                        NoiseLevel(state.sampleRate)};
  if (frames.steepSine) std::fill_n(frames.plainSine, count, 0.0);
  for (int u = 0; u < span.unison; ++u) {
    const UnisonVoice voice = Unison(state, span, u);
    const double ratio = voice.ratio;
    Frames increments[2];
    for (int c = 0; c < 2; ++c)
      for (int i = 0; i < count; ++i)
        increments[c][i] =
            frames.increment[i] * ratio * (span.hasFm ? frames.frequencyRatio[c][i] : 1);
    if (u == 0 && state.trackWaveform) MarkCycles(state, span, frames, 1, increments[0]);

    const auto read = [&](int c, int i, double phase) {
      const double increment = increments[c][i];
      const double width = noSample ? 0.5 : frames.pulseWidth[i];
      const double x =
          Wrap(phase + frames.phaseOffset[i] + (span.hasFm ? frames.phaseShift[c][i] : 0));
      if (!oversamples) return wave.Read(waveform, x, width);
      double sum = 0;
      for (int m = 0; m < factor; ++m)
        sum += wave.Read(waveform, Wrap(x + m * increment / factor), width);
      return sum / factor;
    };
    double& phaseLeft = mPhases[0][u];
    double& phaseRight = mPhases[1][u];
    SteepSineGain filter(state.sampleRate, span.filterType);
    for (int i = 0; i < count; ++i) {
      const bool stereo = span.hasFm && (span.stereoFm || increments[0][i] != increments[1][i] ||
                                         frames.phaseShift[0][i] != frames.phaseShift[1][i] ||
                                         phaseLeft != phaseRight);
      double left = read(0, i, phaseLeft);
      if (frames.steepSine) {
        frames.plainSine[i] += left * voice.LeftAt(i);
        left *= filter.At(std::abs(frames.steepIncrement[i] * ratio) * state.sampleRate,
                          frames.cutoff[i], frames.resonance[i]);
      }
      const double right = stereo ? read(1, i, phaseRight) : left;
      phaseLeft = Wrap(phaseLeft + increments[0][i]);
      phaseRight = stereo ? Wrap(phaseRight + increments[1][i]) : phaseLeft;
      frames.sound[0][i] += left * voice.LeftAt(i);
      frames.sound[1][i] += right * voice.RightAt(i);
    }
  }
}

}  // namespace zarvine
