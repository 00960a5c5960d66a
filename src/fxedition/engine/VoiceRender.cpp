// The sound of a note, stage by stage.
#include <algorithm>
#include <cmath>

#include "dsp/BandEdges.h"
#include "dsp/DspTables.h"
#include "dsp/ReferenceRate.h"
#include "dsp/ResonanceLimit.h"
#include "dsp/Waveforms.h"
#include "fxedition/engine/BlendSignals.h"
#include "fxedition/engine/Voice.h"

namespace fxedition {

namespace {

// The count starts one higher and is lowered before use, so the gain runs from 255/256 down to
// 1/256, and the frame after that is the first silent one.
constexpr int kFadeFrames = 255;     // of a released note that has almost died away
// Compared with the smoothed envelope before velocity is applied, so soft notes don't end sooner
// than loud ones.
constexpr double kDeadLevel = 1e-4;  // where it begins

double Wrap(double phase) {
  phase -= double(int64_t(phase));
  return phase < 0 ? phase + 1 : phase;
}

// Rounds the jump of a wave at the start of its cycle; `step` is what the phase moves in a frame.
double RoundEdge(double phase, double step) {
  // The correction goes from 0 up to 1 just before the jump, and from -1 back to 0 just after it.
  // A rising saw less this value passes through 0 at the jump instead of falling from 1 to -1.
  // With a step of 0 neither branch is taken, so nothing divides by 0.
  if (phase < step) {
    const double x = phase / step;
    return 2 * x - x * x - 1;
  }
  if (phase > 1 - step) {
    const double x = (phase - 1) / step;
    return x * x + 2 * x + 1;
  }
  return 0;
}

}  // namespace

void Voice::ProcessSamplesAccumulating(double** inputs, double** outputs, int /*inputCount*/,
                                       int /*outputCount*/, int start, int frames) {
  if (!GetBusy() || frames <= 0) return;
  // A piece may be cut at events, so the regular time to take modulation is only at its start. A
  // note that has just been triggered doesn't wait for that.
  const bool takesModulation = mModulationWanted || (start == 0 && mBlock.time.TakesModulation());
  mModulationWanted = false;
  if (takesModulation) {
    // Comes first, as SetTimes reads the offsets that are summed here. FindPitch sets the target
    // that RunPitch moves to.
    SumModulation(start);
    FindPitch();
    SetTimes();
  }
  // Added after SumModulation has set the count to 0, so the LFOs catch up with these frames next
  // time.
  mLfoFrames += frames;
  Span span{start, frames, mBlock.time.untilModulation - start, takesModulation,
            NoteOffset(std::clamp(lastKey, 0, kKeys - 1))};

  Piece increment, amplitude, fade, gain, resonance;
  zarvine::EnteringLevel entering;
  Sound sound{};
  RunPitch(span, increment);
  // A dying note may end within the span, even at its first frame. The shorter length holds for
  // each stage from here on, and frames after it are left alone.
  span.frames = RunGain(span, inputs[1] + start, amplitude, fade);
  RunVolume(span, inputs[0] + start, gain);
  RunWaves(span, increment, sound);
  Blend(span, sound);
  if (mBlock.params.IsOn(kSlotFxOn)) Crush(span, sound);
  Filter(span, sound, entering, resonance);
  if (mBlock.params.IsOn(kSlotFxOn)) ApplyDrive(span, sound);

  const double pan = std::clamp(mOffsets[kSlotPan], -1.0, 1.0);
  const Lane<const double>& am = mBlock.connections.am;
  for (int i = 0; i < span.frames; ++i) {
    gain[size_t(i)] *= fade[size_t(i)];
    if (!am) continue;
    const int at = span.lane + start + i;
    // The mean of both sides moves the gain around 1: silence leaves the note as it is, -1 mutes
    // it, and 1 doubles it, which is also the limit.
    gain[size_t(i)] *= std::clamp((am.left[at] + am.right[at]) / 2 + 1, 0.0, 2.0);
  }
  for (int c = 0; c < 2; ++c) {
    double* const side = (c ? sound.right : sound.left).data();
    zarvine::Scale(side, amplitude.data(), span.frames);
    mBlockers[c].Process(side, span.frames);
    // Pan lowers one side and leaves the other at full level: an offset of 0.5 gives gains of 1
    // and 0.5.
    mPan[c].Aim(1 - std::max(c ? pan : -pan, 0.0), span.untilModulation, mBlock.fadesOver);
    Piece level;
    for (int i = 0; i < span.frames; ++i) {
      level[size_t(i)] = gain[size_t(i)] * mPan[c].At(i);
      side[i] *= level[size_t(i)];
    }
    // Moves the glide on only after At has read it, since At counts from the start of the span.
    mPan[c].Pass(span.frames);
    // With the filter off, Filter returns before it fills in the entering level and the resonance,
    // so they must not be read here.
    if (mBlock.params.Whole(kSlotFilterType) == zarvine::kFilterOff ||
        !zarvine::MayBendResonance(side, span.frames)) {
      continue;
    }
    Piece heard;
    entering.Find(heard.data(), span.frames);
    for (int i = 0; i < span.frames; ++i) {
      // The side has been through envelope, blocker, volume and pan since the filter. What entered
      // the filter gets the same gains here, so that BendResonance compares like with like.
      heard[size_t(i)] *=
          level[size_t(i)] * amplitude[size_t(i)] * mBlockers[c].Lift(increment[size_t(i)]);
    }
    zarvine::BendResonance(side, heard.data(), resonance.data(),
                           mBlock.params.Whole(kSlotFilterStyle), span.frames);
  }
  // Goes before the vocoder, so other blocks hear the note without it.
  Send(span, sound);
  ProcessVocoder(span, sound);
  // Added, not written, as other notes may already be in the outputs.
  zarvine::Add(outputs[0] + start, sound.left.data(), span.frames);
  zarvine::Add(outputs[1] + start, sound.right.data(), span.frames);
}

// ---- Controls

void Voice::RunPitch(const Span& span, Piece& increment) {
  const SlotValues& params = mBlock.params;
  double tune = mOffsets[kSlotTune], octave = mOffsets[kSlotOctave];
  // An offset of 1 is worth 24 semitones, so 24 steps are whole semitones: 0.26 is 6.24 semitones
  // and becomes 6. For "Octave", an offset of 1 is worth 12 octaves, snapped to whole ones.
  if (params.IsOn(kSlotSnapTune)) tune = std::round(24 * tune) / 24;
  if (params.IsOn(kSlotSnapOctave)) octave = std::round(12 * octave) / 12;
  const double travel = mOffsets[kSlotFine] / 24 + tune + 6 * octave;
  const double perHz = (travel != 0 ? zarvine::FastExp2(2 * travel) : 1) / mBlock.sampleRate;

  const double ms = params[kSlotGlissando];
  // The glide is linear in Hz: from 440 to 880 in 100 ms at 48000 frames a second, it adds 440 /
  // 4800, about 0.092 Hz, in each frame.
  const double step = (mTarget - mGlideStart) / std::max(1.0, ms / 1000 * mBlock.sampleRate);
  for (int i = 0; i < span.frames; ++i) {
    if (ms > 0.5 && mGlideStart > 0 && std::abs(mFrequency - mTarget) > 0.01) {
      mFrequency += step;
      // The last step may pass the target. Ending the glide here lets the line after the branches
      // put the pitch exactly on it.
      if (step > 0 ? mFrequency >= mTarget : mFrequency <= mTarget) mGlideStart = -1;
    } else {
      mGlideStart = -1;
    }
    if (mGlideStart < 0) mFrequency = mTarget;
    increment[size_t(i)] = mFrequency * perHz;
  }
}

int Voice::RunGain(const Span& span, const double* sustain, Piece& amplitude, Piece& fade) {
  Piece level;
  for (int i = 0; i < span.frames; ++i) {
    level[size_t(i)] = std::clamp(sustain[i] + mOffsets[kSlotSustain] / 2, 0.0, 1.0);
  }
  mGain.Render(level.data(), amplitude.data(), span.frames);
  // Together with the feedback of 0.95 this share makes 1, so smoothing leaves a steady level
  // unchanged. mAmplitude carries the state from span to span.
  for (int i = 0; i < span.frames; ++i) amplitude[size_t(i)] *= 0.05;
  mAmplitude = zarvine::FeedBack(amplitude.data(), span.frames, 0.95, mAmplitude);

  const int frames = mGain.released ? FadeOut(span, amplitude, fade) : span.frames;
  if (!mGain.released) std::fill_n(fade.data(), frames, 1.0);

  mSensitivity.Aim(std::clamp(mBlock.params[kSlotVelSens] + mOffsets[kSlotVelSens] / 2, 0.0, 1.0),
                   span.untilModulation, mBlock.fadesOver);
  Piece velocity;
  mVelocity.Follow(mVelocityTarget, 0.002, velocity.data(), frames);
  for (int i = 0; i < frames; ++i) {
    // Sensitivity sets how far velocity can lower the level: at velocity 0.5, a sensitivity of 1
    // halves it, 0.5 leaves 0.75, and 0 leaves it whole.
    amplitude[size_t(i)] *= 1 - (1 - velocity[size_t(i)]) * mSensitivity.At(i);
  }
  mSensitivity.Pass(span.frames);
  return frames;
}

void Voice::EndRelease() {
  // Ends a release early with the same fade that FadeOut begins by itself. A fade that already
  // runs is not started over, as that would make the gain jump up.
  if (mGain.released && mFading == 0) mFading = kFadeFrames + 1;
}

int Voice::FadeOut(const Span& span, const Piece& amplitude, Piece& fade) {
  for (int i = 0; i < span.frames; ++i) {
    if (mFading == 0 && amplitude[size_t(i)] < kDeadLevel) mFading = kFadeFrames + 1;
    // The count lives in the voice, so a fade goes on across spans. When it reaches 0 the voice is
    // free, and the frames before this one are those that still sound.
    if (mFading > 0 && --mFading == 0) {
      Silence();
      return i;
    }
    fade[size_t(i)] = mFading > 0 ? double(mFading) / (kFadeFrames + 1) : 1;
  }
  return span.frames;
}

void Voice::RunVolume(const Span& span, const double* volume, Piece& gain) {
  for (int i = 0; i < span.frames; ++i) {
    // Below 0 the gain would turn the wave over and make it louder again.
    gain[size_t(i)] = std::max(0.0, volume[i] + mOffsets[kSlotVolume]);
  }
  mVolume.Follow(gain.data(), zarvine::kGainPart, span.frames);
}

// ---- Sound

// What the phase moves by in each frame, and where it has come from the start of the span.
void Voice::RunPhase(const Span& span, const Piece& increment, Phases& phases) {
  const SlotValues& params = mBlock.params;
  mPhaseOffset.Follow(params[kSlotPhase] + mOffsets[kSlotPhase], 0.001, phases.offset.data(),
                      span.frames);
  // Keeps both parts of the cycle from vanishing: settings of 0, 0.5 and 1 give 0.01, 0.5 and
  // 0.99, and offsets can't go beyond these ends.
  const double width = std::clamp(
      0.98 * params[kSlotPulseWidth] + 0.01 + mPulseWidthOffset + 0.49 * mOffsets[kSlotPulseWidth],
      0.01, 0.99);
  mPulseWidth.Follow(width, 0.005, phases.width.data(), span.frames);

  const Lane<const double>& fm = mBlock.connections.fm;
  const Lane<const double> side =
      params.IsOn(kSlotSidechainFm) ? mBlock.connections.side : Lane<const double>{};
  phases.stereo = bool(side);
  for (int c = 0; c <= int(phases.stereo); ++c) {
    Piece &step = phases.step[c], &way = phases.way[c];
    step = increment;
    if (fm) {
      // Signals from blocks have a stretch for each key, hence the lane offset. The side input is
      // the same for all notes and is read by the frame alone.
      const int at = span.lane + span.start;
      for (int i = 0; i < span.frames; ++i) {
        // A mean of 0.5 makes the wave run 2.5 times as fast, and -1 makes it run backwards at
        // twice the speed. Users of the step must therefore cope with negative values.
        step[size_t(i)] *= (fm.left[at + i] + fm.right[at + i]) / 2 * 3 + 1;
      }
    }
    if (side) {
      const double* const lane = (c ? side.right : side.left) + span.start;
      for (int i = 0; i < span.frames; ++i) step[size_t(i)] *= 3 * lane[i] + 1;
    }
    double sum = 0;
    for (int i = 0; i < span.frames; ++i) {
      // Stored before this frame's step is added, so the first frame is at 0 and the total leads
      // to the next span. The sum is made once, and AddWaves scales it by the ratio of each wave.
      way[size_t(i)] = sum;
      sum += step[size_t(i)];
    }
    phases.total[c] = sum;
  }
}

template <typename Wave>
void Voice::AddWaves(const Span& span, const Phases& phases, Sound& sound, Wave wave) {
  const bool arrives = span.frames == span.untilModulation;
  // Edges are as round at higher rates, or waves would be brighter there.
  const double edge = std::max(1.0, mBlock.sampleRate / zarvine::kReferenceRate);
  // Waves beyond the present count are still run while they fade out.
  for (int u = 0; u < std::max(mUnison.count, mWaves); ++u) {
    const double ratio = mUnison.ratio[u];
    Piece samples;
    for (int c = 0; c < 2; ++c) {
      const int source = phases.stereo ? c : 0;
      double& start = mPhases[c][u];
      // Without side input both sides are alike, so the right one reuses the samples of the left.
      // Its phase is still moved on below, so that it is in place once the sides part.
      if (c == 0 || phases.stereo) {
        for (size_t i = 0; i < size_t(span.frames); ++i) {
          const double x = Wrap(start + ratio * phases.way[source][i] + phases.offset[i]);
          samples[i] = wave(x, phases.width[i], std::abs(ratio * phases.step[source][i]) * edge,
                            mNoise[c][u]);
        }
      }
      start = Wrap(start + ratio * phases.total[source]);
      // Waves that come, go or move aside do so until modulation is taken again.
      double& level = mLevels[c][u];
      const double to = u < mUnison.count ? (c ? mUnison.right : mUnison.left)[u] : 0;
      // A new note or a block that fades over starts at the target at once. Otherwise a wave goes
      // on from its last level, or from 0 if it has just come.
      const double from = mWaves == 0 || mBlock.fadesOver ? to : u < mWaves ? level : 0;
      // Spread over the time until the next modulation, not over this span: from 0 to 0.5 in 64
      // frames is 1/128 a frame, however the time is cut.
      const double change = (to - from) / span.untilModulation;
      double* const out = (c ? sound.right : sound.left).data();
      for (int i = 0; i < span.frames; ++i) out[i] += (from + i * change) * samples[size_t(i)];
      // On arrival the target itself is stored, so rounding doesn't pile up.
      level = arrives ? to : from + span.frames * change;
    }
  }
  // Waves that leave are dropped only once their fade has arrived at 0.
  mWaves = arrives ? mUnison.count : std::max(mUnison.count, mWaves);
}

void Voice::RunWaves(const Span& span, const Piece& increment, Sound& sound) {
  const SlotValues& params = mBlock.params;
  // A full link spans the whole range: a setting of 1 and an offset of 1 give 64 waves. Fractions
  // are cut off.
  mUnison.Set(
      std::clamp(int(63 * mOffsets[kSlotUnison] + params[kSlotUnison]), 1, zarvine::kMaxUnison),
      std::clamp(params[kSlotDetune] + mOffsets[kSlotDetune], 0.0, 3.0),
      std::clamp(params[kSlotWidth] + mOffsets[kSlotWidth], 0.0, 1.0), params[kSlotPan]);

  Phases phases;
  RunPhase(span, increment, phases);
  const auto add = [&](auto wave) {
    AddWaves(span, phases, sound, [&](double x, double width, double step, uint32_t& /*noise*/) {
      return wave(x, width, step);
    });
  };
  const auto warped = [](double x, double width) { return zarvine::WarpPhase(x, width); };
  switch (params.Whole(kSlotWaveform)) {
    case zarvine::kWaveSine:
      add([&](double x, double width, double) { return zarvine::ReadSine(warped(x, width)); });
      break;
    case zarvine::kWaveTriangle:
      // Goes from -1 at the start to 1 in the middle and back. As it doesn't jump between cycles,
      // it needs no RoundEdge.
      add([&](double x, double width, double) { return 1 - 4 * std::abs(warped(x, width) - 0.5); });
      break;
    case zarvine::kWaveSawUp:
      add([](double x, double, double step) { return 2 * x - 1 - RoundEdge(x, step); });
      break;
    case zarvine::kWaveSawDown:
      add([](double x, double, double step) { return 1 - 2 * x + RoundEdge(x, step); });
      break;
    case zarvine::kWaveSquare:
      add([](double x, double width, double step) {
        // A square jumps twice in a cycle. The second correction measures the phase from the
        // falling edge, and the added 1 keeps that from being negative before Wrap.
        return (x < width ? 1 : -1) + RoundEdge(x, step) - RoundEdge(Wrap(x - width + 1), step);
      });
      break;
    case zarvine::kWaveExpRampUp:
      add([&](double x, double width, double step) {
        const double at = warped(x, width);
        // The square bends the ramp: halfway it is at -0.5, not 0. The edge is rounded by the
        // unwarped phase, as the step is measured in that.
        return 2 * at * at - 1 - RoundEdge(x, step);
      });
      break;
    case zarvine::kWaveExpRampDown:
      add([&](double x, double width, double step) {
        const double at = 1 - warped(x, width);
        return 2 * at * at - 1 + RoundEdge(x, step);
      });
      break;
    case zarvine::kWaveCustom:
      add([&, table = mBlock.customWave.AudioTable()](double x, double width, double) {
        return zarvine::ReadShapeTable(table, warped(x, width));
      });
      break;
    case zarvine::kWaveNoise:
      AddWaves(span, phases, sound,
               [level = zarvine::NoiseLevel(mBlock.sampleRate)](double, double, double,
                                                                uint32_t& noise) {
                 // Draws from the state of this wave and side and stores it back, so the noise
                 // runs on across spans.
                 return level * (2 * zarvine::RandomUnit(noise) - 1);
               });
      break;
  }

  if (params.Whole(kSlotWaveform) != zarvine::kWaveNoise) {
    for (Piece* samples : {&sound.left, &sound.right}) {
      zarvine::FadeHighWaves(samples->data(), increment.data(), mUnison.ratio[mUnison.count - 1],
                             span.frames);
    }
  }

  const Lane<const double>& side = mBlock.connections.side;
  if (!params.IsOn(kSlotSidechainAm) || !side) return;
  for (int i = 0; i < span.frames; ++i) {
    // Silence on the side input leaves the wave as it is, 0.5 makes it 1.5 times as loud, and -1
    // mutes it.
    sound.left[size_t(i)] *= side.left[span.start + i] + 1;
    sound.right[size_t(i)] *= side.right[span.start + i] + 1;
  }
}

void Voice::Blend(const Span& span, Sound& sound) {
  // Each blend works on the result of the one before.
  for (const Connections::Blend& blend : mBlock.connections.blend) {
    if (blend.mode == 0 || !blend.lane) continue;
    for (int i = 0; i < span.frames; ++i) {
      const int at = span.lane + span.start + i;
      double &left = sound.left[size_t(i)], &right = sound.right[size_t(i)];
      left = blendSignals(left, blend.lane.left[at], blend.mode);
      right = blendSignals(right, blend.lane.right[at], blend.mode);
    }
  }
}

void Voice::Crush(const Span& span, Sound& sound) {
  const SlotValues& params = mBlock.params;
  // From dB to a level: -40 gives 0.01. A full link adds 40 dB, but the threshold stays at 1 or
  // below.
  const double gate =
      zarvine::FastPow10(std::min(params[kSlotGate] + 40 * mOffsets[kSlotGate], 0.0) / 20);
  for (int i = 0; i < span.frames; ++i) {
    double &left = sound.left[size_t(i)], &right = sound.right[size_t(i)];
    // Works frame by frame, so the quiet moments of a loud wave are cut too. Both sides must be
    // below the threshold, or one would drop out alone.
    if (std::abs(left) < gate && std::abs(right) < gate) left = right = 0;
  }

  // A full link moves this by 5 octaves, 32 times, within the limits.
  const double cutoff = std::clamp(
      params[kSlotAntiAlias] * zarvine::FastExp2(5 * mOffsets[kSlotAntiAlias]), 20.0, 22000.0);
  const double step = 1 / mBlock.sampleRate;
  mCrusher.amount = 1;
  // The share of a one-pole low-pass: 1000 Hz at 48000 frames a second gives about 0.116. From
  // 19000 Hz up it is 0.
  mCrusher.smoothing = cutoff < 19000 ? step / (1 / (2 * M_PI * cutoff) + step) : 0;
  mCrusher.rate = std::max(1.0, params[kSlotRateReduction] + 50 * mOffsets[kSlotRateReduction]);
  mCrusher.jitter = std::clamp(params[kSlotJitter] + mOffsets[kSlotJitter] / 2, 0.0, 1.0);
  const double bits = std::clamp(params[kSlotBitDepth] + 16 * mOffsets[kSlotBitDepth], 1.0, 32.0);
  // One bit goes to the sign, so 8 bits make 128 levels.
  mCrusher.levels = bits < 31.9 ? std::max(1.0, zarvine::FastExp2(bits - 1)) : 0;
  mCrusher.Process(sound.left.data(), sound.right.data(), span.frames);
}

void Voice::Filter(const Span& span, Sound& sound, zarvine::EnteringLevel& entering,
                   Piece& resonances) {
  const SlotValues& params = mBlock.params;
  Piece sustain, envelope, cutoffs;
  std::fill_n(sustain.data(), span.frames,
              std::clamp(params[kSlotFilterSustain] + mOffsets[kSlotFilterSustain] / 2, 0.0, 1.0));
  // Runs even with the filter off, so that the envelope is in its right place if the filter is
  // turned on during the note.
  mFilterEnvelope.Render(sustain.data(), envelope.data(), span.frames);
  const int type = params.Whole(kSlotFilterType);
  if (type == zarvine::kFilterOff) return;
  const int style = params.Whole(kSlotFilterStyle);
  // Must come before the level is measured, which is to be that of the sound as it enters the
  // filter.
  LeadIntoFilter(type, style, span, sound);
  entering.Follow(sound.left.data(), sound.right.data(), span.frames, mBlock.sampleRate, mEntering);

  RunCutoff(span, envelope, cutoffs);
  mResonance.Follow(std::clamp(params[kSlotResonance] + mOffsets[kSlotResonance] / 2, 0.0, 1.0),
                    0.002, resonances.data(), span.frames);
  const bool band = style == zarvine::kFilterNinetyDegrees && type == zarvine::kFilterBandPass;
  for (int i = 0; i < span.frames; ++i) {
    // The resonance is a reference, so what the loop sets here also reaches BendResonance later.
    double cutoff = cutoffs[size_t(i)], &resonance = resonances[size_t(i)];
    zarvine::MultiModeFilter::PrepareStyle(style, mBlock.sampleRate, cutoff, resonance);
    double &left = sound.left[size_t(i)], &right = sound.right[size_t(i)];
    const auto run = [&](int first, int response, double at, double peak, bool* mono) {
      zarvine::MultiModeFilter::ProcessStereo(mFilters[first], mFilters[first + 1], left, right,
                                              left, right, response, style, at, peak,
                                              mBlock.sampleRate, mono, 2);
    };
    if (band) {
      // This band is a high-pass at the lower edge followed by a low-pass at the upper one, each
      // with filters of its own. The resonance goes into finding the edges, so 0 is handed on
      // afterwards.
      double low = 0, high = 0;
      zarvine::GetBandEdges(cutoff, resonance, mBlock.sampleRate, low, high);
      run(2, zarvine::kFilterHighPass, low, 0, nullptr);
      run(0, zarvine::kFilterLowPass, high, 0, nullptr);
      resonance = 0;
    } else {
      run(0, type, cutoff, resonance, &mMono);
    }
  }
}

// In Hz, moved by links, the key, the velocity and the filter's envelope.
void Voice::RunCutoff(const Span& span, const Piece& envelope, Piece& cutoff) {
  const SlotValues& params = mBlock.params;
  const double track =
      std::clamp(params[kSlotFilterKeyTrack] + mOffsets[kSlotFilterKeyTrack], 0.0, 1.0);
  // A full link moves the cutoff by 4 octaves. Key tracking turns around key 60: at full tracking,
  // a pitch of 72 doubles the cutoff.
  const double hz =
      params[kSlotCutoff] * std::exp2(4 * mOffsets[kSlotCutoff] + track * (mPitch - 60) / 12);
  mEnvelopeAmount.Aim(params[kSlotFilterEnvAmount] + mOffsets[kSlotFilterEnvAmount],
                      span.untilModulation, mBlock.fadesOver);
  const double velocity =
      std::clamp(params[kSlotFilterVelocity] + mOffsets[kSlotFilterVelocity], 0.0, 1.0);
  mCutoff.Follow(hz, 0.002, cutoff.data(), span.frames, 1e-3);
  for (int i = 0; i < span.frames; ++i) {
    cutoff[size_t(i)] *= 1 - (1 - mFilterVelocity) * velocity;
    const double amount = mEnvelopeAmount.At(i);
    // At full amount the envelope opens the filter by 10 octaves; an amount of 0.1 at its peak
    // doubles the cutoff.
    if (amount != 0) cutoff[size_t(i)] *= zarvine::FastExp2(10 * envelope[size_t(i)] * amount);
  }
  mEnvelopeAmount.Pass(span.frames);
}

// After a switch, what another filter has left would burst out of this one, and a step in the sound
// would ring in its resonance.
void Voice::LeadIntoFilter(int type, int style, const Span& span, Sound& sound) {
  // Compared before the new type and style are noted, or a switch would go unseen.
  const bool isNew = type != mFilterType || style != mFilterStyle;
  mFilterType = type;
  mFilterStyle = style;
  if (isNew) ResetFilters();
  const double fall = zarvine::SoftInput::Fall(mBlock.sampleRate);
  const bool joins = isNew || mBlock.fadesOver;
  mFilterInputs[0].Lead(sound.left.data(), span.frames, fall, joins);
  mFilterInputs[1].Lead(sound.right.data(), span.frames, fall, joins);
}

void Voice::ApplyDrive(const Span& span, Sound& sound) {
  const SlotValues& params = mBlock.params;
  const auto follow = [&](double& knob, int slot, double least) {
    if (mBlock.fadesOver) knob = params[slot];
    // The knob goes a tenth of the remaining way each time modulation is taken: from 0 to 1 by
    // 0.1, 0.19, 0.271. The offset isn't stored in it, so links aren't slowed down by this.
    if (span.takesModulation) knob += 0.1 * (params[slot] - knob);
    return std::clamp(knob + mOffsets[slot], least, 1.0);
  };
  mDrive.type = params.Whole(kSlotFxType);
  mDrive.MoveTo(follow(mDrive.driveKnob, kSlotFxDrive, 0), follow(mDrive.biasKnob, kSlotFxBias, -1),
                follow(mDrive.toneKnob, kSlotFxTone, 0), follow(mDrive.mixKnob, kSlotFxMix, 0),
                span.untilModulation, mBlock.fadesOver);
  double* const sides[] = {sound.left.data(), sound.right.data()};
  mDrive.Process(sides, 2, span.frames);
}

// ---- Other blocks and the host's side input

void Voice::Send(const Span& span, const Sound& sound) {
  for (int bank = 0; bank < 3; ++bank) {
    // The first two banks receive the note at double level.
    const double gain = bank < 2 ? 2 : 1;
    for (const Lane<double>& target : mBlock.connections.sends[bank]) {
      if (!target) continue;
      const int at = span.lane + span.start;
      for (int i = 0; i < span.frames; ++i) {
        // Sends are added, as several notes may share a stretch. The place is the one where Blend
        // and the modulation by other blocks read.
        target.left[at + i] += gain * sound.left[size_t(i)];
        target.right[at + i] += gain * sound.right[size_t(i)];
      }
    }
  }
}

void Voice::ProcessVocoder(const Span& span, Sound& sound) {
  const SlotValues& params = mBlock.params;
  const Lane<const double>& side = mBlock.connections.side;
  // Without a side input the note passes unchanged.
  if (!params.IsOn(kSlotVocoder) || !side) return;
  const double track = params[kSlotVocTrack];
  mCarrier.SetBandCount(params.Whole(kSlotVocBands));
  // Key 60 leaves the bands where they are; at full tracking, key 72 moves them up by a factor of
  // 2. The snapped key counts here, not bend or tuning.
  mCarrier.Rescale(track > 0.001 ? std::exp2((mKey - 60) * track / 12) : 1, mBlock.sampleRate);
  mCarrier.Process(sound.left.data(), sound.right.data(), span.start, span.frames, mBlock.vocoder,
                   mBlock.sampleRate, params[kSlotVocSibilance], side.left, side.right);
}

}  // namespace fxedition
