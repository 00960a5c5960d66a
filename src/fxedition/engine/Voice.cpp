// How notes start and end, and what holds for a whole span of one.
#include "fxedition/engine/Voice.h"

#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/KeyPitch.h"
#include "dsp/Xorshift.h"

namespace fxedition {

namespace {

constexpr int kA4 = 69;

// Keys are counted from A, so bit 0 of the key mask means A.
int SnapKey(int key, int mask) { return zarvine::SnapToMidiMap(key + 3, mask) - 3; }
int ClassFromA(int key) { return zarvine::PitchClass(key - kA4); }

// Twelve semitones double the frequency, and fractions count: 69 gives 440, 81 gives 880.
double ToHz(double semitones) { return 440 * std::exp2((semitones - kA4) / 12); }

double Fraction(double x) { return x - std::floor(x); }

}  // namespace

Voice::Voice(BlockState& block, zarvine::CarrierBandBank& carrier)
    : mBlock(block), mCarrier(carrier) {
  for (auto& side : mPhases) {
    for (int u = 0; u < zarvine::kMaxUnison; ++u) side[u] = double(u) / zarvine::kMaxUnison;
  }
  for (zarvine::DcBlocker& blocker : mBlockers) blocker.coefficient = 0.999;
}

// ---- A note starts

void Voice::Trigger(double velocity, bool retrigger) {
  // Read before mBusy is set below, as the rest of the start depends on whether the voice was
  // silent.
  const bool sounds = GetBusy();
  mVelocityTarget = velocity;
  mModulationWanted = true;
  // A voice taken again during its last fade must stop counting, or FadeOut would silence the new
  // note.
  mFading = 0;
  // A held legato note keeps its envelopes, LFOs and waves. Only the pitch moves, from where it is
  // now to the target that FindPitch sets when modulation is next taken.
  if (mBlock.IsLegato() && sounds && !mGain.released) {
    mGlideStart = mFrequency;
    return;
  }
  // Only a silent voice is emptied. In one that still sounds, waves and filters run on, as a reset
  // could click.
  if (!sounds) StartFresh(velocity);
  mBusy = true;
  mGain.StartNote();
  mFilterEnvelope.StartNote();
  for (int l = 0; l < kLfos; ++l) {
    lfos[l].Retrigger(sounds || retrigger, mBlock.lfos[l].phase, key);
  }
  mLfoFrames = 1;
  mTranspose = mBlock.arpTranspose;
  StartGlide();
}

void Voice::StartFresh(double velocity) {
  const SlotValues& params = mBlock.params;
  mVelocity.value = velocity;
  mAmplitude = 0;
  for (zarvine::SmoothedControl* control :
       {&mPhaseOffset, &mPulseWidth, &mCutoff, &mResonance, &mVolume}) {
    control->Reset();
  }
  for (zarvine::Glide* glide : {&mPan[0], &mPan[1], &mSensitivity, &mEnvelopeAmount}) *glide = {};
  ResetFilters();
  // Noted here so that LeadIntoFilter doesn't take the note's first filter for a switch.
  mFilterType = params.Whole(kSlotFilterType);
  mFilterStyle = params.Whole(kSlotFilterStyle);
  mEntering = 0;
  // With no waves before, AddWaves starts each one at its target level instead of fading it in
  // from 0.
  mWaves = 0;
  for (zarvine::DcBlocker& blocker : mBlockers) blocker.Clear();
  mCrusher.Reset();
  mDrive.Reset(params, mBlock.sampleRate);
  if (params.IsOn(kSlotVocoder)) mCarrier.Init();
  StartPhases();
}

void Voice::ResetFilters() {
  for (zarvine::MultiModeFilter& filter : mFilters) filter.Reset();
  for (zarvine::SoftInput& input : mFilterInputs) input = {};
  mMono = true;
}

// Without "Retrigger" the waves run on with the song, each from a place of its own.
void Voice::StartPhases() {
  const SlotValues& params = mBlock.params;
  // How far the song had come at this note: beat 4 at a tempo of 120 is 2 seconds. The lower limit
  // keeps a tempo of 0 from dividing.
  const double seconds = 60 / std::max(mBlock.time.tempo, 1.0) * mBlock.noteBeat;
  const double semitones = params[kSlotFine] / 100 + params[kSlotTune] + 12 * params[kSlotOctave] +
                           mBlock.pitchBendRange * mBlock.bend + key;
  const double cycles = ToHz(semitones) * seconds;
  const double start = Fraction(0.61803398875 * semitones);
  for (int u = 0; u < zarvine::kMaxUnison; ++u) {
    // Runs from -1 for the first wave to 1 for the last. The detuning curve reaches 50 cents at
    // the ends, but only 17.5 cents at x = 0.5.
    const double x = 2.0 * u / (zarvine::kMaxUnison - 1) - 1;
    const double ratio = std::exp2((0.4 * x * x + 0.6) * x * 50 / 1200);
    mPhases[0][u] = mPhases[1][u] =
        params.IsOn(kSlotRetrigger)
            ? 0
            : Fraction(ratio * cycles + Fraction(0.61803398875 * u + start));
  }
  // By whole frames, so that rounding doesn't change the note.
  uint32_t random =
      uint32_t(std::llround(seconds * mBlock.sampleRate)) + uint32_t(key) * 1234567 + 1;
  // A xorshift generator that starts at 0 would stay there.
  if (random == 0) random = 1;
  mCrusher.random = random;
  mPulseWidthOffset = 0;
  if (params[kSlotPulseWidthRandom] > 0.001) {
    mPulseWidthOffset = (2 * zarvine::RandomUnit(random) - 1) * params[kSlotPulseWidthRandom] / 2;
  }
  for (auto& side : mNoise) {
    // Counting on gives each wave a seed of its own, and the lowest bit keeps it from being 0.
    for (uint32_t& noise : side) noise = zarvine::MixBits(++random) | 1;
  }
}

void Voice::StartGlide() {
  const SlotValues& params = mBlock.params;
  double from = -1;
  if (params[kSlotGlissando] > 0.001) {
    if (params.IsOn(kSlotSmartGlide) && IsKey(key)) {
      // The swap leaves -1 behind, so a start kept for a key serves one note only. At -1,
      // FindPitch puts the note on its target without a glide.
      std::swap(from, mBlock.pitches.glideFrom[size_t(key)]);
    } else if (params.IsOn(kSlotAlwaysGlide)) {
      from = mBlock.lastFrequency;
    }
  }
  mFrequency = mGlideStart = from;
}

// ---- It ends

void Voice::Release() {
  // A second release is ignored, as it would start the release of the envelopes over.
  if (!GetBusy() || mGain.released) return;
  mGain.StartRelease();
  mFilterEnvelope.StartRelease();
  for (FxLfo& lfo : lfos) lfo.envelope.StartRelease();
}

void Voice::Silence() {
  mBusy = false;
  mGain.Reset();
  mFilterEnvelope.Reset();
  mFading = 0;
  mAmplitude = 0;
}

// ---- Where modulation is taken

void Voice::SumModulation(int frame) {
  Offsets& offsets = mOffsets;
  offsets = {};
  const BlockLinks& links = mBlock.links;
  const BlockState::Routes& routes = mBlock.routes;
  offsets[kSlotCutoff] += mBlock.masterCutoff;
  offsets[kSlotResonance] += mBlock.masterResonance;
  offsets.AddShared(mBlock, frame, 2);
  const double note[kPerformanceSources] = {0, 0, mVelocity.value,
                                            inputs[iplug::kVoicePressure].ValueAt(0),
                                            std::clamp(lastKey, 0, 127) / 127.0};
  for (int s : {kVelocity, kAftertouch, kKeytrack}) {
    offsets.Add(note[s], routes.performance[s], links.perfLinks[s]);
  }

  double values[kLfos] = {};
  for (int l = 0; l < kLfos; ++l) {
    if (routes.lfos[l].count == 0) continue;
    FxLfo& lfo = lfos[l];
    // Works with the values of the last round. New ones are copied only once all LFOs have run, so
    // their order doesn't matter.
    offsets.MoveLfo(mBlock, mLfoValues, l, lfo);
    lfo.Prepare(mBlock.sampleRate, mBlock.time.tempo);
    // With "retrig" or "hold" an LFO runs in this voice. Otherwise it reads the block's lane, and
    // only the envelope over it is the note's own. The phase is copied so that a later switch goes
    // on from there.
    if (lfo.retrig || lfo.hold) {
      values[l] = lfo.Tick(mBlock.lfoShapes[l].AudioTable(), mLfoFrames);
    } else {
      lfo.phase = mBlock.lfos[l].phase;
      values[l] = lfo.EnvelopeGain(mLfoFrames) * mBlock.lfoLanes[l][size_t(frame)];
    }
  }
  for (int l = 0; l < kLfos; ++l) {
    mLfoValues[l] = values[l];
    if (values[l] != 0) offsets.Add(values[l], routes.lfos[l], links.lfoLinks[l]);
  }
  mLfoFrames = 0;
  mFilterVelocity = mVelocity.value;
}

void Voice::FindPitch() {
  const SlotValues& params = mBlock.params;
  // A new key is reached within one frame.
  double octaves = inputs[iplug::kVoicePitch].ValueAt(1);
  // A released note keeps its transposition, or the arpeggio's next step would move its tail.
  if (!mGain.released) mTranspose = mBlock.arpTranspose;
  const int pressed = int(std::floor(12 * octaves + kA4 + 0.5));
  const int snapped = SnapKey(pressed + int(std::lround(mTranspose)), params.Whole(kSlotMidiMap));
  // Only a key that was moved gives up its fraction; otherwise a pitch between keys is kept.
  if (snapped != pressed) octaves = (snapped - kA4) / 12.0;
  mKey = snapped;
  mPitch = (params.IsOn(kSlotKeyTrackPitch) ? 12 * octaves + kA4 : kA4) + params[kSlotFine] / 100 +
           params[kSlotTune] + 12 * params[kSlotOctave] +
           params[kSlotNoteTuning + ClassFromA(snapped)] + mBlock.pitchBendRange * mBlock.bend;

  mTarget = ToHz(mPitch);
  if (mFrequency < 0) mFrequency = mTarget;
  mBlock.lastFrequency = mTarget;
  if (IsKey(lastKey)) mBlock.pitches.lastPitch[size_t(lastKey)] = mTarget;
}

void Voice::SetTimes() {
  const auto set = [&](zarvine::EnvelopeGenerator& envelope, int kind, int slot) {
    envelope.sampleRate = mBlock.sampleRate;
    double ms = mBlock.params[slot];
    // The offset is added on the normalized scale, not in milliseconds. Without one, the
    // conversion there and back is spared and the time stays exact.
    if (const double offset = mOffsets[slot]; offset != 0) {
      ms = zarvine::NormalizedToEnvelopeTime(zarvine::EnvelopeTimeToNormalized(ms) + offset);
    }
    envelope.SetTimeConstant(kind, ms);
  };
  set(mGain, zarvine::kEnvelopeAttack, kSlotAttack);
  set(mGain, zarvine::kEnvelopeDecay, kSlotDecay);
  set(mGain, zarvine::kEnvelopeRelease, kSlotRelease);
  set(mFilterEnvelope, zarvine::kEnvelopeAttack, kSlotFilterAttack);
  set(mFilterEnvelope, zarvine::kEnvelopeDecay, kSlotFilterDecay);
  set(mFilterEnvelope, zarvine::kEnvelopeRelease, kSlotFilterRelease);
}

}  // namespace fxedition
