// Single notes: pitch, level, start, end and glides.
#include "dsp/voice/Voice.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <complex>

#include "support/AllocationCounter.h"
#include "support/TestOscillator.h"

using namespace zarvine;

namespace {

// The loudest partial that is no harmonic of `frequency`, against the loudest one that is, in dB. A
// tenth of a second holds whole periods of both.
double InharmonicLevel(const double* sound, int frequency) {
  // At 48 kHz this makes the bins 10 Hz apart. `sound` must hold 4800 frames, and `frequency` must
  // be a multiple of 10 for its harmonics to fall on bins.
  constexpr int kSize = 4800;
  double harmonic = 0, other = 0;
  // Bin 0 is left out, so a constant offset counts neither as a harmonic nor as a fault.
  for (int bin = 1; bin < kSize / 2; ++bin) {
    const std::complex<double> turn = std::polar(1.0, -2 * M_PI * bin / kSize);
    std::complex<double> sum = 0, angle = 1;
    for (int i = 0; i < kSize; ++i, angle *= turn) sum += sound[i] * angle;
    // `bin * 10` is the bin's frequency in Hz. For a note of 5000 Hz, bin 1000 is its second
    // harmonic, while a partial of 25 kHz folded back to 23 kHz lands in bin 2300 and counts as
    // foreign.
    double& loudest = bin * 10 % frequency == 0 ? harmonic : other;
    loudest = std::max(loudest, std::abs(sum));
  }
  // Silence gives 0 / 0, which is no number and fails the comparison with the limit.
  return 20 * std::log10(other / harmonic);
}

// `from` must be at least 1, because each frame is compared with the one before it. `to` is
// exclusive, and an empty range gives 0.
double LargestStep(const std::vector<double>& sound, int from, int to) {
  double step = 0;
  for (int i = from; i < to; ++i)
    step = std::max(step, std::abs(sound[size_t(i)] - sound[size_t(i) - 1]));
  return step;
}

}  // namespace

TEST(Voice, PlaysItsKeyAtItsLevelAndEnds) {
  TestOscillator osc;
  const Voice& voice = osc.Play(69);
  osc.Render(48000);
  EXPECT_NEAR(osc.sound.Frequency(0, 24000), 440, 0.01);
  EXPECT_NEAR(osc.sound.Peak(0, 24000), 0.35, 0.0035);
  EXPECT_EQ(osc.sound.channels[0], osc.sound.channels[1]);

  // The loop below goes on until the voice frees itself, and the cap on frames lets the test fail
  // instead of hanging when that doesn't happen.
  osc.Release();
  while (voice.GetBusy() && osc.sound.Frames() < 100000) osc.Render(64);
  // The note takes about 19200 frames to run out. The tolerance of 960 is wide enough for the
  // steps of 64 in which the end is noticed.
  EXPECT_NEAR(osc.sound.Frames() - 48000, 0.40 * 48000, 0.02 * 48000);
  EXPECT_EQ(voice.closingFadeCount, -1);
  EXPECT_EQ(voice.lastKey, -1);
}

TEST(Voice, WavesHoldNothingButHarmonics) {
  const struct {
    int waveform;
    double width, most;  // dB
  } cases[] = {
      {kWaveSine, 0.4, -45},        {kWaveTriangle, 0.5, -90},   {kWaveTriangle, 0.1, -90},
      {kWaveSawUp, 0.5, -90},       {kWaveSawUp, 0.3, -90},      {kWaveSawDown, 0.8, -90},
      {kWaveSquare, 0.1, -90},      {kWaveExpRampUp, 0.5, -90},  {kWaveExpRampUp, 0.9, -85},
      {kWaveExpRampDown, 0.5, -90}, {kWaveExpRampDown, 0.3, -90}};
  for (const auto& test : cases) {
    for (int frequency : {440, 5000}) {
      TestOscillator osc;
      // Key 69 sounds at the tuning itself, so this sets the note's frequency directly.
      osc.tuning = frequency;
      osc.params[kSlotWaveform] = test.waveform;
      osc.params[kSlotPulseWidth] = test.width;
      osc.Play(69);
      osc.Render(52800);
      // The first second is skipped, and the remaining 4800 frames are exactly what the analysis
      // reads.
      EXPECT_LT(InharmonicLevel(&osc.sound.channels[0][48000], frequency), test.most)
          << test.waveform << " at " << frequency << " Hz, width " << test.width;
    }
  }
}

// A sine of 100 Hz at this level moves by 0.005 from frame to frame.
TEST(Voice, SwitchesUnderAHeldNoteDontClick) {
  const struct {
    int slot;
    double value;
  } cases[] = {{kSlotWaveform, kWaveTriangle},
               {kSlotUnison, 5},
               {kSlotFilterType, 3},
               {kSlotFilterStyle, 3},
               {kSlotFxOn, 1},
               {kSlotFxType, 2},
               {kSlotVocoder, 1},
               {kSlotSidechainAm, 1}};
  std::vector<double> sidechain(TestOscillator::kBlock, -0.8);
  for (const auto& test : cases) {
    // A cycle of 100 Hz lasts 480 frames, so these waits end 20, 140 and 260 frames into one, a
    // quarter of a cycle apart.
    for (int wait : {500, 620, 740}) {  // at different places of the wave
      TestOscillator osc;
      // Key 45 lies two octaves below key 69, which makes 100 Hz of the 400.
      osc.tuning = 400;
      // A change of style can only be heard with a filter that already runs. The same goes for the
      // type of effect two lines below.
      osc.params[kSlotFilterType] = test.slot == kSlotFilterStyle;
      osc.params[kSlotCutoff] = 500;
      osc.params[kSlotFxOn] = test.slot == kSlotFxType;
      osc.params[kSlotFxMix] = 1;
      osc.sidechainLeft = osc.sidechainRight = sidechain.data();
      osc.vocoderEnvelopes.Resize(TestOscillator::kBlock);
      osc.Play(45);
      osc.Render(24000 + wait);
      osc.params[test.slot] = test.value;
      osc.Render(1000);
      // The limit is four times what the sine moves by itself. The range starts before the switch,
      // so the frame of the switch is included.
      EXPECT_LT(LargestStep(osc.sound.channels[0], 24000, osc.sound.Frames()), 0.02)
          << "slot " << test.slot << " after " << wait;
    }
  }
}

TEST(Voice, SteepFiltersFollowTheirSineSoftly) {
  for (int type : {kFilterLowPass, kFilterHighPass}) {
    TestOscillator osc;
    osc.params[kSlotFilterType] = type;
    osc.params[kSlotFilterStyle] = kFilterNinetyDegrees;
    osc.params[kSlotCutoff] = 440;
    osc.Play(69);
    osc.Render(24000);
    const double usual = osc.sound.SharpestBend(0, 12000);
    // The cutoff stays at 440 Hz while the note moves off it into the range the filter lets pass:
    // downwards for the low pass, upwards for the high pass.
    osc.tuning = type == kFilterLowPass ? 432 : 448;
    osc.Render(9600);
    // The range begins 1000 frames before the change of tuning, so a kink at the change itself is
    // caught.
    EXPECT_LT(osc.sound.SharpestBend(0, 23000), 2 * usual) << type;
  }
}

// A resonance answers sound that doesn't go on where it was with a whistle: it was up to 27 times
// as loud as the note.
TEST(Voice, ResonancesDontRingWhenAHeldNoteIsSwitched) {
  struct {
    int slot;
    double from, to;
  } constexpr kSwitches[] = {{kSlotFilterType, kFilterLowPass, kFilterBandPass},
                             {kSlotWaveform, kWaveSine, kWaveTriangle},
                             {kSlotUnison, 1, 5}};
  for (const auto& turned : kSwitches)
    for (int style = kFilterLadder; style <= kFilterNinetyDegrees; ++style) {
      TestOscillator osc;
      osc.params[kSlotRetrigger] = 1;
      osc.params[kSlotFilterType] = kFilterLowPass;
      osc.params[kSlotFilterStyle] = style;
      osc.params[kSlotCutoff] = 4000;
      osc.params[kSlotResonance] = 0.98;
      osc.params[turned.slot] = turned.from;
      osc.Play(43);
      osc.Render(9600);
      osc.params[turned.slot] = turned.to;
      osc.Render(2400);
      // The switch is at frame 9600. From 100 frames later on the peak has to stay below 1, about
      // three times the level of a plain note.
      EXPECT_LT(osc.sound.Peak(0, 9700), 1) << "slot " << turned.slot << ", style " << style;
    }
}

// Whatever is swept, through any filter: it would hurt.
TEST(Voice, ResonancesStayBelowTheirLimit) {
  // 10 dB above full level, a factor of 3.16.
  const double most = std::pow(10, 10 / 20.0);
  for (int style = kFilterLadder; style <= kFilterNinetyDegrees; ++style)
    for (int type : {kFilterLowPass, kFilterBandPass, kFilterHighPass})
      for (int waveform : {kWaveSine, kWaveSawUp}) {
        TestOscillator osc;
        osc.dcBlocker = false;
        osc.params[kSlotVolume] = osc.params[kSlotSustain] = 1;
        osc.params[kSlotWaveform] = waveform;
        osc.params[kSlotFilterType] = type;
        osc.params[kSlotFilterStyle] = style;
        osc.params[kSlotResonance] = 1;
        osc.Play(57);
        // Steps of 1% from 100 Hz to 8 kHz make 441 blocks of 128 frames, a sweep of about 1.2
        // seconds that crosses the note's 220 Hz and many of its harmonics.
        for (double hz = 100; hz < 8000; hz *= 1.01) {
          osc.params[kSlotCutoff] = hz;
          osc.Render(128);
        }
        EXPECT_LE(osc.sound.Peak(0, 0), most) << style << " " << type << " " << waveform;
      }
}

// Also when the volume is high, the sound is quiet, was louder when it began, or the resonance low.
TEST(Voice, ResonancesStayNearWhatEnters) {
  const struct {
    int waveform, unison, style;
    double resonance, volume;
  } cases[] = {{kWaveCustom, 1, kFilterStateVariable, 1, 5},
               {kWaveSawUp, 16, kFilterStateVariable, 1, 2},
               {kWaveSawUp, 1, kFilterNinetyDegrees, 0.2, 1}};
  for (const auto& test : cases) {
    TestOscillator osc;
    osc.dcBlocker = false;
    // A quiet drawn wave, between -0.05 and 0.05. New points reach the sound in two steps: the
    // table is rebuilt from them, then the audio side's table is refreshed, in this order.
    osc.drawnWave.points = {{0, -0.05}, {1, 0.05}};
    osc.drawnWave.RebuildTable();
    osc.drawnWave.RefreshAudioTable();
    osc.params[kSlotSustain] = osc.params[kSlotRetrigger] = 1;
    osc.params[kSlotDetune] = 0.2;
    osc.params[kSlotVolume] = test.volume;
    osc.params[kSlotWaveform] = test.waveform;
    osc.params[kSlotUnison] = test.unison;
    osc.params[kSlotFilterType] = kFilterLowPass;
    osc.params[kSlotFilterStyle] = test.style;
    osc.params[kSlotResonance] = test.resonance;
    osc.Play(57);
    osc.Render(96000);
    for (double hz = 100; hz < 8000; hz *= 1.01) {
      osc.params[kSlotCutoff] = hz;
      osc.Render(128);
    }
    // Without this lower bound a filter that hardly resonates would pass. The peak must lie
    // between 2 and 3.16.
    EXPECT_GT(osc.sound.Peak(0, 96000), 2) << test.waveform;
    EXPECT_LE(osc.sound.Peak(0, 96000), std::pow(10, 10 / 20.0)) << test.waveform;
  }
}

// What is loud for another reason passes as it is: "Volume" only scales it.
TEST(Voice, FiltersBendNothingButResonance) {
  struct Case {
    int type, style, waveform, unison;
    double resonance;
  };
  std::vector<Case> cases = {{kFilterLowPass, kFilterNinetyDegrees, kWaveSine, 16, 0.9},
                             {kFilterLowPass, kFilterLadder, kWaveSawUp, 16, 0.3},
                             {kFilterBandPass, kFilterNinetyDegrees, kWaveSquare, 1, 1}};
  // Adds each type with each style at no resonance, where the filter should change nothing but the
  // spectrum.
  for (int type : {kFilterLowPass, kFilterBandPass, kFilterHighPass})
    for (int style = kFilterLadder; style <= kFilterNinetyDegrees; ++style)
      cases.push_back({type, style, kWaveSquare, 1, 0});
  for (const Case& test : cases) {
    const auto play = [&](double volume) {
      TestOscillator osc;
      osc.params[kSlotRetrigger] = 1;
      osc.params[kSlotVolume] = volume;
      osc.params[kSlotWaveform] = test.waveform;
      osc.params[kSlotUnison] = test.unison;
      osc.params[kSlotFilterType] = test.type;
      osc.params[kSlotFilterStyle] = test.style;
      // Just above the note's 220 Hz, so that the fundamental passes near the filter's corner.
      osc.params[kSlotCutoff] = 235;
      osc.params[kSlotResonance] = test.resonance;
      osc.Play(57);
      osc.Render(9600);
      return osc.sound.channels[0];
    };
    // The volumes are 100 times apart, and so must the sounds be, frame by frame. A limit that
    // went by loudness alone would bend the loud one, whose peak is checked to be above 2.
    const std::vector<double> soft = play(0.1), loud = play(10);
    EXPECT_GT(*std::max_element(loud.begin(), loud.end()), 2);
    for (size_t i = 0; i < loud.size(); ++i)
      ASSERT_NEAR(loud[i], 100 * soft[i], 1e-9) << test.type << " " << test.style;
  }
}

// They would come back at another pitch.
TEST(Voice, WavesBeyondHalfTheSampleRateAreSilent) {
  // Half the sample rate is 24000 Hz. A tone of 30000 Hz would come back at 18000, and one of
  // 47000 at 1000.
  const struct {
    int tuning;
    double level;
  } kCases[] = {{12000, 0.35}, {19000, 0.35}, {25000, 0}, {30000, 0}, {47000, 0}};
  for (const auto& [tuning, level] : kCases)
    for (bool mirrored : {false, true}) {
      TestOscillator osc;
      osc.tuning = tuning;
      osc.mirrorWave = mirrored;
      osc.Play(69);
      osc.Render(24000);
      // √2 times the RMS is the amplitude of a sine, so this compares with the usual level of
      // 0.35.
      EXPECT_NEAR(std::sqrt(2) * osc.sound.Rms(0, 12000), level, 0.001) << tuning;
    }
  TestOscillator drawn;
  drawn.params[kSlotWaveform] = kWaveCustom;
  drawn.tuning = 25000;
  drawn.Play(69);
  drawn.Render(24000);
  EXPECT_EQ(drawn.sound.Peak(0, 12000), 0);
}

// Each overlapping note starts the tremolo at its loudest.
TEST(Voice, LegatoNotesDontClickWithATremolo) {
  TestOscillator osc;
  osc.tuning = 400;
  // With a single voice each new note has to take over the one that sounds.
  osc.activeVoices = 1;
  osc.params[kSlotLegato] = 1;
  osc.Link(kOwnLfo, kSlotVolume, 0.4);
  for (LfoGenerator* lfo : {&osc.lfos[0], &osc.set[0].lfos[0]}) {
    lfo->retrigMode = kLfoRetrig;
    lfo->rate = 3;
    lfo->gain = 1;
    // A quarter of a cycle in, a sine is at its top, so a restart would make the level jump to its
    // highest.
    lfo->startPhase = 0.25;
  }
  osc.Play(45);
  for (int note = 0; note < 8; ++note) {
    // The growing length lets the notes meet the tremolo, whose cycle lasts 16000 frames, at
    // different places.
    osc.Render(6000 + 77 * note);
    // The arrival has to be queued on the key before that key is played. The keys alternate
    // between 46 and 47, so a note is never followed by itself.
    osc.notes.arrivals[46 + note % 2].Push({.tied = true, .followsOther = true});
    osc.Play(46 + note % 2);
  }
  EXPECT_LT(LargestStep(osc.sound.channels[0], 3000, osc.sound.Frames()), 0.03);
}

// In steps it would whine: at their 187.5 Hz and its own 2, alone and above the note's 110 Hz.
TEST(Voice, ASlowLfoMovesTheDistortionEvenly) {
  for (int slot : {kSlotFxDrive, kSlotFxBias, kSlotFxTone, kSlotFxMix}) {
    TestOscillator osc;
    osc.params[kSlotFxOn] = 1;
    osc.params[kSlotFxDrive] = osc.params[kSlotFxTone] = osc.params[kSlotFxMix] = 0.5;
    osc.Link(kOwnLfo, slot, 0.3);
    for (LfoGenerator* lfo : {&osc.lfos[0], &osc.set[0].lfos[0]}) {
      lfo->retrigMode = kLfoRetrig;
      lfo->rate = 2;
      lfo->gain = 1;
    }
    osc.Play(45);
    // The first second is left to settle. In the two that follow, 189.5 Hz has 379 periods and
    // 299.5 Hz has 599, so neither leaks into the other measurements.
    osc.Render(48000 + 96000);  // two seconds hold whole periods of all
    const auto level = [&](double hz) { return osc.sound.LevelAt(hz, 0, 48000); };
    EXPECT_LT(level(189.5) + level(299.5), 1e-6 * level(110)) << "slot " << slot;
  }
}

TEST(Voice, TunesByEveryPitchParameter) {
  struct {
    int slot;
    double value;
    double semitones;
  } cases[] = {{kSlotTune, 7, 7},
               {kSlotFine, 50, 0.5},
               {kSlotOctave, -1, -12},
               {kSlotMidiMap, 1, 3},
               {kSlotNoteTuning + 9, 0.5, 0.5},
               {kSlotKeyTrackPitch, 0, 0}};
  // The entry for a single note's tuning is offset by 9 because key 69 is 5 · 12 + 9. Without key
  // tracking, key 50 has to sound like key 69.
  for (const auto& test : cases) {
    TestOscillator osc;
    osc.params[test.slot] = test.value;
    osc.Play(test.slot == kSlotKeyTrackPitch ? 50 : 69);
    osc.Render(24000);
    EXPECT_NEAR(osc.sound.Frequency(0, 12000), 440 * std::exp2(test.semitones / 12), 0.05)
        << test.slot;
  }
}

TEST(Voice, SpreadsUnisonFromLeftToRight) {
  TestOscillator osc;
  osc.params[kSlotUnison] = 2;
  osc.params[kSlotDetune] = osc.params[kSlotWidth] = 1;
  osc.Play(69);
  osc.Render(96000);
  // The two voices lie 50 cents below and above 440 Hz. Full width gives each a side to itself, or
  // the two would beat and spoil the measurement.
  EXPECT_NEAR(osc.sound.Frequency(0, 48000), 427.5, 0.1);
  EXPECT_NEAR(osc.sound.Frequency(1, 48000), 452.9, 0.1);
}

TEST(Voice, GlidesForThreeMillisecondsInLegato) {
  TestOscillator osc;
  osc.params[kSlotLegato] = 1;
  Voice& voice = osc.Play(57);
  osc.Render(4800);
  // Marks the coming note as tied before it is played, so it goes on in the same voice and `voice`
  // stays the one to watch.
  osc.notes.arrivals[69].Push({.tied = true});
  osc.Play(69);
  osc.Render(72);
  // Three milliseconds are 144 frames. After 72 of them the pitch is halfway in Hz between 220 and
  // 440. After 143 it is still below its goal, and after 145 it is there exactly.
  EXPECT_NEAR(voice.currentFrequency, 330, 3);
  osc.Render(71);
  EXPECT_LT(voice.currentFrequency, 440);
  osc.Render(2);
  EXPECT_EQ(voice.currentFrequency, 440);
}

TEST(Voice, GlidesFromTheLastNote) {
  TestOscillator osc;
  osc.params[kSlotAlwaysGlide] = 1;
  osc.params[kSlotGlissando] = 100;
  osc.Play(57);
  osc.Render(4800);
  // The note goes to voice 1, while the one it glides from sounds on voice 0: the starting pitch
  // comes from the oscillator's last note, not from the voice's own past.
  const Voice& voice = osc.Play(69, 1, 1);
  osc.Render(2400);
  // The glide lasts 100 ms, or 4800 frames, so half of it is over here.
  EXPECT_NEAR(voice.currentFrequency, 330, 1);
  osc.Render(2401);
  EXPECT_EQ(voice.currentFrequency, 440);
}

// A new note on a sounding voice starts afresh while the old one runs out smoothly.
TEST(Voice, LeavesNoClickWhenItsNoteIsReplaced) {
  for (int busyTails : {0, kNoteTails}) {
    TestOscillator osc;
    osc.params[kSlotAttack] = 0.001;
    osc.Play(45);
    osc.Render(4800);
    const double smooth = LargestStep(osc.sound.channels[0], 2400, 4800);
    // In the second round each tail is taken, so the replaced note finds none free and must still
    // end without a click.
    for (int i = 0; i < busyTails; ++i) osc.tails[size_t(i)].samplesLeft = 1000;
    osc.Play(45);
    osc.Render(480);
    EXPECT_LT(LargestStep(osc.sound.channels[0], 4800, 5280), 3 * smooth + 0.06) << busyTails;
    osc.set[0].HandOffToTail();
    osc.Render(10);
    // A second call must neither start the tail again nor cut it short.
    osc.set[0].HandOffToTail();  // there is nothing left to hand off
    osc.Render(470);
    EXPECT_LT(LargestStep(osc.sound.channels[0], 5280, 5760), 2 * smooth) << busyTails;
    EXPECT_FALSE(osc.set[0].GetBusy());
    // The tail began at frame 5280 and has ended completely within 420 frames.
    EXPECT_EQ(osc.sound.Peak(0, 5700), 0);
  }
}

// Filters run side by side, and each note has a unison of its own.
TEST(Voice, SoundsTheSameTogetherAndAlone) {
  const auto render = [](int first, int last) {
    TestOscillator osc;
    osc.params[kSlotWaveform] = kWaveSawUp;
    osc.params[kSlotFilterType] = kFilterLowPass;
    osc.params[kSlotCutoff] = 3000;
    osc.params[kSlotUnison] = 3;
    osc.Link(kSharedVelocity, kSlotDetune, 1);
    osc.Link(kSharedVelocity, kSlotUnison, 0.1);
    // The third argument names the voice. Velocities of 0, 0.1 and 0.2 reach detune and unison
    // through the links, so the notes differ in both.
    for (int i = first; i < last; ++i) osc.Play(50 + 3 * i, 0.1 * i, i);
    osc.Render(4800);
    return osc.sound.channels[0];
  };
  std::vector<double> together = render(0, 3);
  for (int voice = 0; voice < 3; ++voice) {
    const std::vector<double> alone = render(voice, voice + 1);
    // Takes each note's solo rendering off the mix. If notes influenced each other, for example
    // through a shared filter state, something would remain.
    for (size_t i = 0; i < alone.size(); ++i) together[i] -= alone[i];
  }
  for (double rest : together) ASSERT_NEAR(rest, 0, 1e-9);
}

TEST(Voice, PansWithoutAStep) {
  TestOscillator osc;
  osc.Play(45);
  osc.Render(4800);
  const double smooth = LargestStep(osc.sound.channels[0], 2400, 4800);
  osc.params[kSlotPan] = 1;
  osc.Render(4800);
  EXPECT_LT(LargestStep(osc.sound.channels[0], 4800, 9600), 1.5 * smooth);
  // Panned fully to the right, the left side is silent 2400 frames after the change.
  EXPECT_LT(osc.sound.Peak(0, 7200), 0.001);
}

TEST(Voice, IsSilentAtOnceAfterAHardReset) {
  TestOscillator osc;
  osc.Play(60);
  osc.Render(1000);
  // Replaces the note on voice 0, which leaves the old one running out, so the reset has to
  // silence both.
  osc.Play(62);
  osc.set[0].HardReset();
  EXPECT_FALSE(osc.set[0].GetBusy());
  osc.Render(256);
  EXPECT_EQ(osc.sound.Peak(0, 1000), 0);
}

TEST(Voice, StartsWavesWhereTheSongSays) {
  const auto start = [](double beat, bool retrigger) {
    TestOscillator osc;
    osc.noteBeat = beat;
    osc.params[kSlotRetrigger] = retrigger;
    osc.params[kSlotAttack] = 0.001;
    osc.Play(60);
    osc.Render(64);
    return osc.sound.channels[0];
  };
  // The vectors are compared in full. Without retrigger the beat decides where the wave starts:
  // the same beat repeats it exactly and another changes it. With retrigger the beat has no say.
  EXPECT_EQ(start(4, false), start(4, false));
  EXPECT_NE(start(4, false), start(5, false));
  EXPECT_EQ(start(4, true), start(5, true));
  EXPECT_NEAR(start(4, true)[0], 0, 1e-9);  // the cycle starts with the note
}

TEST(Voice, GivesEachNoteAPulseWidthOfItsOwn) {
  const auto widths = [] {  // of notes that start together
    std::vector<double> found;
    TestOscillator osc;
    osc.params[kSlotWaveform] = kWaveSquare;
    osc.params[kSlotPulseWidthRandom] = 0.9;
    for (int note = 0; note < 8; ++note) {
      // Empties both channels, since a render appends: the frames from 2400 on then belong to this
      // note.
      osc.sound.channels.assign(2, {});
      osc.Play(60);
      osc.Render(4800);
      const auto& sound = osc.sound.channels[0];
      const auto [low, high] = std::minmax_element(sound.begin() + 2400, sound.end());
      // The wave has two levels, so the share of frames above their middle is the pulse width.
      // Taking the middle from the measured extremes makes it independent of an offset.
      const double middle = (*low + *high) / 2;
      found.push_back(double(std::count_if(sound.begin() + 2400, sound.end(),
                                           [&](double sample) { return sample > middle; })) /
                      2400);
    }
    return found;
  };
  const std::vector<double> once = widths();
  const auto [narrow, wide] = std::minmax_element(once.begin(), once.end());
  EXPECT_GT(*wide - *narrow, 0.3);
  // A second, fresh oscillator has to find the same widths in the same order.
  EXPECT_EQ(widths(), once);  // a song sounds the same again
}
