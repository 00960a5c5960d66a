/*
 * Moves a phase through a periodic or random shape, then fades the value by an envelope and scales
 * it by a gain. Retrigger sets where a run begins, and UpdateRate must turn the settings into
 * rateHz before samples are made. After that the phase moves in one of two ways: Tick and Render
 * step it by a fixed increment, or SyncToTransport places it by the song and Tick only reads it.
 * randomCounter goes up as the phase wraps and selects the random values, so the two have to
 * change together.
 */
#include "dsp/LfoGenerator.h"

#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/FrameMath.h"
#include "dsp/ShapeTable.h"
#include "dsp/SyncDivisionTable.h"
#include "dsp/Xorshift.h"

namespace zarvine {

namespace {

// Just short of 1, so that a finished hold rests at the end of its cycle and doesn't wrap to the
// start.
constexpr double kCycleEnd = 0.999999999999999;
// Sums that fall short of a cycle by rounding would jump a frame later in some buffer sizes.
constexpr double kCycleRounding = 1e-10;
constexpr double kMostCycles = 2;        // that a stretch of frames and the start phase add up to
constexpr double kMostFrames = 0x1p41;   // of a song; its times are rounded to 1/1024 frame
constexpr double kArrived = 1e-6;        // less of a gain isn't heard
constexpr double kNoShapeOutput = -100;  // the next sample is not smoothed
constexpr int kRandomMask = 0x3fffffff;

// Without a call of the library, for every sample; |x| < 2^31.
double FastFraction(double x) {
  // The cast cuts towards zero, so -0.25 leaves -0.25 and becomes 0.75. A tiny negative x can
  // round to exactly 1, which Tick turns into 0.
  const double rest = x - int(x);
  return rest < 0 ? rest + 1 : rest;
}
double Fraction(double x) { return x - std::floor(x); }

// Whole cycles; the limit leaves room for the sums that they enter.
int Counter(double cycles) { return int(std::clamp(std::floor(cycles), -0x1p29, 0x1p29)); }

// The first cycle of each pair becomes longer and the second shorter.
double SwingCycles(double cycles, double swing) {
  // At full swing the first cycle lasts 1.6 and the second 0.4: 0.8 maps to 0.5, and 1.8 maps to
  // 1.5.
  const double longer = 1 + 0.6 * swing;
  const double pair = 2 * std::floor(cycles / 2);
  const double inPair = cycles - pair;
  return inPair < longer ? pair + inPair / longer : pair + 1 + (inPair - longer) / (2 - longer);
}

}  // namespace

void LfoGenerator::SetSampleRate(double newSampleRate) {
  sampleRate = envelope.sampleRate = newSampleRate;
  // The part of the remaining way to go per sample for a time constant of 0.8 ms, about 0.028 at
  // 44.1 kHz.
  phaseOffsetCoefficient = 1 - std::exp(-1 / (newSampleRate * 0.0008));
  syncRateCoefficient = 1 - std::exp(-1 / (newSampleRate * 0.015));
  SetEnvelopeTimes(attackMs, decayMs, releaseMs);
}

void LfoGenerator::SetEnvelopeTimes(double attack, double decay, double release) {
  envelope.SetTimeConstant(kEnvelopeAttack, attack);
  envelope.SetTimeConstant(kEnvelopeDecay, decay);
  envelope.SetTimeConstant(kEnvelopeRelease, release);
}

void LfoGenerator::Retrigger(bool noteOn, double newPhase, uint32_t seed, int counter) {
  // Without a seed the LFO counts up its own, so that successive restarts get different ones.
  if (seed == 0) seed = uint32_t(++seedCounter);
  const uint32_t hash = MixBits(seed ? seed : 0x9e3779b9);
  const bool randomRestart = retrigMode > kLfoRetrigOff && perNoteRandom;

  bool restart;
  if (LfoShapeIsRandom(shape)) {
    const bool freeHold = retrigMode == kLfoRetrigOff && hold;
    restart = retrigMode > kLfoRetrigOff || freeHold;
    phase = restart ? 0 : newPhase;
    // A voice that doesn't restart keeps the counter it was given and so goes on with the same
    // random values. The masked hash stays below 2^30, which leaves room to add the whole cycles
    // from Counter without overflow.
    randomCounter = !restart ? counter : randomRestart || freeHold ? int(hash & kRandomMask) : 0;
    holdFinished = false;
    prevShapeOutput = kNoShapeOutput;
    RefreshRandom();
  } else {
    restart = retrigMode == kLfoRetrig || hold || randomRestart ||
              (noteOn && retrigMode != kLfoRetrigPRate);
    phase = newPhase;
    if (!noteOn) prevShapeOutput = kNoShapeOutput;  // was that of the voice's last note
    if (restart) {
      // Scales the 32-bit hash to 0 <= phase < 1; 0x40000000 becomes 0.25.
      phase = perNoteRandom ? hash * 0x1p-32 : 0;
      randomCounter = 0;
      holdFinished = false;
      prevShapeOutput = kNoShapeOutput;
      RefreshRandom();
    }
  }
  // Makes the next SyncToTransport jump to its place instead of gliding there from the restarted
  // phase.
  if (restart) syncInitialised = false;
  holdProgress = 0;
  prevPhase = phase;
  if (!noteOn) gainLag = 0;
  envelope.StartNote();
  phaseOffset = startPhase + startPhaseMod;
  // ShapeValue returns heldRandom for this case without looking at the phase offset, so whole
  // cycles of start phase must enter the counter here.
  if (hold && shape == kLfoRandomSquare) {
    randomCounter += Counter(phaseOffset);
    RefreshRandom();
  }
}

void LfoGenerator::UpdateRate(double tempo) {
  // The knob position is logarithmic: 1 Hz lies at 1/3 of 0.1..100 Hz, and a rateMod of another
  // 1/3 makes it 10 Hz. When synced, the same position selects a division.
  const double knob = std::log(rate / 0.1) / std::log(1000) + rateMod;
  rateHz = sync ? UsableTempo(tempo) / 60 / SyncDivisionAt(knob).beats
                : 0.1 * std::pow(1000, std::clamp(knob, 0.0, 1.0));

  if (std::max({std::abs(attackMod), std::abs(decayMod), std::abs(releaseMod)}) > 0.001) {
    const auto modulated = [](double ms, double mod) {
      return std::clamp(ms + 5000 * mod, 0.1, 5000.0);
    };
    SetEnvelopeTimes(modulated(attackMs, attackMod), modulated(decayMs, decayMod),
                     modulated(releaseMs, releaseMod));
  } else {
    SetEnvelopeTimes(attackMs, decayMs, releaseMs);
  }
}

void LfoGenerator::SyncToTransport(double beatPosition, double tempo) {
  tempo = UsableTempo(tempo);
  // Must come before elapsed is taken, because syncLastTime still counts in seconds of the old
  // tempo.
  if (tempo != syncTempo) FollowTempo(tempo);
  // The last digits of a song's position differ with the host's buffer.
  const double frame = RoundForSums(beatPosition * 60 / tempo * sampleRate, kMostFrames);
  const double time = frame / sampleRate;
  const double elapsed = time - syncLastTime;
  // More than 5 ms back or a quarter of a second ahead is taken as a move within the song, not as
  // playing on.
  const bool jumped = !syncInitialised || elapsed < -0.005 || elapsed > 0.25;
  // A synced rate grows with the tempo, so rate times time depends on the beat alone. Only a free
  // LFO needs the shift.
  if (jumped || sync) syncTimeShift = 0;
  double cycles = std::max(0.0, rateHz) * (time + syncTimeShift);
  if (!std::isfinite(cycles)) return;
  if (sync && swing > 0.001) cycles = SwingCycles(cycles, swing);

  syncLastTime = time;
  if (jumped)
    JumpTo(cycles);
  else
    GlideTowards(cycles, std::max(elapsed, 0.0));
  // prevPhase moves along, or Advance could take this change for a wrap and count a cycle.
  prevPhase = phase = RoundForSums(phase, kMostCycles);
}

// The same beat lies at another time now. A synced LFO stays with the beat, a free one goes on.
void LfoGenerator::FollowTempo(double tempo) {
  // Beat 8 is at 4 s at 120 BPM but at 3 s at 160 BPM; a free LFO then gets 1 s added to its shift
  // and its cycles run on without a step.
  const double sameBeat = syncLastTime * syncTempo / tempo;
  if (!sync) syncTimeShift += syncLastTime - sameBeat;
  syncLastTime = sameBeat;
  syncTempo = tempo;
}

void LfoGenerator::JumpTo(double cycles) {
  syncInitialised = true;
  syncSmoothedRate = std::max(0.0, rateHz);
  phase = Fraction(cycles);
  randomCounter = Counter(cycles);
  RefreshRandom();
}

// Runs at the song's rate, a little faster or slower until it is at its place.
void LfoGenerator::GlideTowards(double cycles, double elapsed) {
  const double songRate = std::max(0.0, rateHz);
  syncSmoothedRate += (songRate - syncSmoothedRate) * syncRateCoefficient;
  // From phase 0.95 to a place at 0.05 the difference is -0.9, which becomes 0.1 forwards.
  double error = Fraction(cycles) - phase;  // the shorter way round
  if (error >= 0.5) error -= 1;
  if (error <= -0.5) error += 1;
  // At 2 Hz the correction is at most 0.3 cycles per second; an error of 0.1 asks for about 0.29.
  const double most = std::max(0.05, 0.15 * songRate);
  const double correction = songRate <= 0 ? 0 : std::clamp(error / 0.35, -most, most);
  // The phase may wait for the song but never runs backwards, which would look like a wrap.
  phase += std::max(0.0, syncSmoothedRate + correction) * elapsed;
  if (phase < 1) return;
  const double whole = std::floor(phase);
  phase -= whole;
  randomCounter += int(whole);
  RefreshRandom();
}

double LfoGenerator::Increment(double tickSampleRate) const {
  // Rounded so that count * increment in Render reaches the same phase as that many single steps.
  return RoundForSums(rateHz / tickSampleRate, kMostCycles);
}

double LfoGenerator::Offset() const {
  // A held LFO gets no allowance for rounding: added to kCycleEnd, it would carry the shape back
  // to its start.
  return RoundForSums(phaseOffset + (hold ? 0 : kCycleRounding), kMostCycles);
}

void LfoGenerator::Advance(double increment) {
  // The last step is cut to what is left of the cycle: at progress 0.98 an increment of 0.05 moves
  // the phase by only 0.02.
  if (hold && holdProgress + increment >= 1) {
    phase += std::max(0.0, kCycleEnd - holdProgress);
    holdFinished = true;
    holdProgress = kCycleEnd;
  } else {
    phase += increment;
    if (hold) holdProgress += increment;
  }
  if (phase >= 1) phase -= std::floor(phase);
  if (prevPhase > phase) {
    ++randomCounter;
    RefreshRandom();
  }
  prevPhase = phase;
}

double LfoGenerator::SoftenJump(double value) {
  if (LfoShapeJumps(shape) && prevShapeOutput > kNoShapeOutput)
    value = 0.1 * prevShapeOutput + 0.9 * value;
  return prevShapeOutput = value;
}

double LfoGenerator::Tick(double tickSampleRate, const double* customTable, bool advance) {
  if (hold && holdFinished) {
    // With a random start the cycle ends where it began, so the phase is left there.
    if (!perNoteRandom) phase = kCycleEnd;
  } else if (advance) {
    Advance(Increment(tickSampleRate));
  }

  const double target = startPhase + startPhaseMod;
  // Lands exactly on the target, since Render takes its fast path only when the two are equal.
  phaseOffset = std::abs(target - phaseOffset) < 1e-9
                    ? target
                    : phaseOffset + (target - phaseOffset) * phaseOffsetCoefficient;

  double x = FastFraction(phase + Offset());
  if (x == 1) x = 0;         // what is left of a tiny negative sum
  if (!(x >= 0 && x < 1)) {  // not finite: would stay so for ever
    phase = phaseOffset = 0;
    return output = 0;
  }
  double value = ShapeValue(x, customTable);
  value = SoftenJump(value);
  if (mirror && LfoShapeMirrorsBySign(shape)) value = -value;

  // Runs even at an amount of 0, so that the envelope keeps its time if the amount rises later.
  const double faded = envelope.Process(std::clamp(sustain + sustainMod, 0.0, 1.0));
  const double amount = std::clamp(envAmount + envAmountMod, 0.0, 1.0);
  // The amount blends between no fade and the full one: 0.25 with the envelope at 0.6 gives 0.9.
  output = (amount * faded + (1 - amount)) * (Gain() + gainLag) * value;
  if (gainLag != 0) gainLag = std::abs(gainLag) < kArrived ? 0 : gainLag * (1 - kGainPart);
  return output;
}

void LfoGenerator::Render(double tickSampleRate, const double* customTable, double* outputs,
                          int frames) {
  const double increment = Increment(tickSampleRate);
  // Whatever changes from sample to sample in other ways than the phase and the envelope, or needs
  // a check for each, goes through Tick.
  const bool plain = !hold && !LfoShapeIsRandom(shape) && gainLag == 0 &&
                     phaseOffset == startPhase + startPhaseMod &&
                     std::isfinite(phase + phaseOffset + increment);
  if (!plain) {
    for (int i = 0; i < frames; ++i) outputs[i] = Tick(tickSampleRate, customTable, true);
    return;
  }

  constexpr int kMost = 64;
  const double level = Gain() * (mirror && LfoShapeMirrorsBySign(shape) ? -1 : 1);
  const double amount = std::clamp(envAmount + envAmountMod, 0.0, 1.0);
  double sustains[kMost], fades[kMost];
  std::fill_n(sustains, kMost, std::clamp(sustain + sustainMod, 0.0, 1.0));
  while (frames > 0) {
    const int count = std::min(frames, kMost);
    const double start = phase + Offset();
    for (int i = 0; i < count; ++i) {
      // i + 1, because Tick also advances before it reads.
      outputs[i] = ShapeValue(FastFraction(start + (i + 1) * increment), customTable);
    }
    if (LfoShapeJumps(shape)) {
      for (int i = 0; i < count; ++i) outputs[i] = SoftenJump(outputs[i]);
    }
    prevShapeOutput = outputs[count - 1];
    envelope.Render(sustains, fades, count);
    for (int i = 0; i < count; ++i) {
      outputs[i] *= (amount * fades[i] + (1 - amount)) * level;
    }
    output = outputs[count - 1];

    phase += count * increment;
    // The shape here isn't random, but the counter must stay right for voices that take it over
    // and for a later change of shape.
    if (phase >= 1) {
      randomCounter += int(phase);
      phase -= int(phase);
      RefreshRandom();
    }
    prevPhase = phase;
    outputs += count;
    frames -= count;
  }
}

double LfoGenerator::ShapeValue(double x, const double* customTable) {
  if (shape == kLfoCustom) {
    return customTable ? ReadShapeTable(customTable, x) : ReadLfoTable(LfoShapeTables[kLfoSine], x);
  }
  if (!LfoShapeIsRandom(shape)) {
    return IsLfoShape(shape) ? ReadLfoTable(LfoShapeTables[shape], x) : 0;
  }
  if (shape == kLfoRandomSquare && hold) return heldRandom;

  // Random shapes need the whole cycles that x has lost: phase 0.75 with offset 0.5 gives 1.25,
  // the next number at a fraction of 0.25.
  const double cycles = phaseOffset + phase + (hold ? 0 : kCycleRounding);
  const int number = randomCounter + Counter(cycles);
  // Hashes only when the cycle changes. The second value is the first of the following cycle,
  // towards which the smooth shape blends.
  if (number != mRandomNumber) {
    mRandomNumber = number;
    mRandomPair[0] = RandomHash(number);
    mRandomPair[1] = RandomHash(number + 1);
  }
  if (shape == kLfoRandomSquare) return mRandomPair[0];
  const double glide = ReadLfoTable(RaisedCosineTable, Fraction(cycles));
  return (1 - glide) * mRandomPair[0] + glide * mRandomPair[1];
}

}  // namespace zarvine
