// What oscillators do to each other's voices.
#include <gtest/gtest.h>

#include <cmath>

#include "dsp/BlendModes.h"
#include "dsp/ExchangeLanes.h"
#include "dsp/SpectralBlend.h"
#include "support/TestOscillator.h"

using namespace zarvine;

namespace {

// Two oscillators that play the same notes, and steady inputs for the first one.
struct Pair {
  ExchangeLanes lanes;
  TestOscillator carrier{0}, source{1};
  OscillatorState* all[kOscillators];

  // Both oscillators share one table, in which entry 0 is the carrier and each further entry is
  // the source, so none is left unset. The table and the callbacks hold addresses inside this
  // object: a Pair has to stay where it was made.
  Pair() {
    lanes.SetCapacity(TestOscillator::kBlock);
    for (auto& each : all) each = &source;
    all[0] = &carrier;
    carrier.others = source.others = all;
  }
  // Installs a steady input on both channels of lane 60. The callback keeps `bus` by reference and
  // `value` by copy, so the bus must outlive the rendering, and another value needs another call,
  // which replaces this callback.
  void Feed(LaneBus& bus, double value) {
    carrier.beforeBlock = [this, &bus, value](int, int frames) {
      // Has to come before the writes: a block starts with lanes at zero, so even a steady input
      // is written again for each one.
      lanes.BeginBlock(frames);
      for (int channel = 0; channel < 2; ++channel)
        std::fill_n(bus.Write(60, channel), frames, value);
    };
  }
  // The note sounds on key 69 but takes its lane, 60, from the queue, which must be filled before
  // the note starts. That the two numbers differ shows which of them the buses go by. The result
  // refers to the oscillator's own sound, and later renders lengthen it.
  const std::vector<double>& Play(TestOscillator& osc, int frames) {
    osc.notes.laneQueue[69].Push(60);
    osc.params[kSlotRetrigger] = 1;
    osc.dcBlocker = false;
    osc.Play(69);
    osc.Render(frames);
    return osc.sound.channels[0];
  }
};

}  // namespace

TEST(VoiceExchange, PhaseModulationShiftsTheWave) {
  Pair plain, shifted;
  shifted.carrier.oversample = false;
  shifted.carrier.dfmInput = &shifted.lanes.targets[0].dfm;
  shifted.Feed(shifted.lanes.targets[0].dfm, 0.25);
  const auto& a = plain.Play(plain.carrier, 4800);
  const auto& b = shifted.Play(shifted.carrier, 4800);
  // An input of 0.25 acts like a turn by half a cycle, which negates a sine.
  for (size_t i = 1000; i < a.size(); ++i) ASSERT_NEAR(a[i], -b[i], 1e-6) << i;
}

// The sides stay where a panned modulator has left them in their cycles.
TEST(VoiceExchange, APannedFrequencyModulatorEndsWithoutAStep) {
  Pair pair;
  TestOscillator& osc = pair.carrier;
  LaneBus& bus = pair.lanes.targets[0].afm;
  osc.afmInput = &bus;
  bool sounds = true;
  osc.beforeBlock = [&](int, int frames) {
    pair.lanes.BeginBlock(frames);
    std::fill_n(bus.Write(60, 0), frames, sounds ? 0.3 : 0);
    std::fill_n(bus.Write(60, 1), frames, 0);
  };
  pair.Play(osc, 2560);
  // The callback holds `sounds` by reference, so from the next block on the left lane gets zeros
  // too, while the right one had them all along.
  sounds = false;
  osc.Render(2560);
  const std::vector<double>& right = osc.sound.channels[1];
  double largest = 0;
  for (size_t i = 2000; i < right.size(); ++i)
    largest = std::max(largest, std::abs(right[i] - right[i - 1]));
  // A sine of 440 Hz at a level of 0.35 moves by at most 0.35 · 2π · 440 / 48000 = 0.02 per frame.
  EXPECT_LT(largest, 0.05);
}

TEST(VoiceExchange, FindsItsPitchAgainAfterAnExtremeOne) {
  Pair pair;
  TestOscillator& osc = pair.carrier;
  osc.afmInput = &pair.lanes.targets[0].afm;
  osc.Link(kSharedMacro, kSlotOctave, 2);
  osc.modulation.macro[0] = 1;
  pair.Feed(pair.lanes.targets[0].afm, 20);
  pair.Play(osc, 2560);
  osc.modulation.macro[0] = 0;
  pair.Feed(pair.lanes.targets[0].afm, 0);
  osc.Render(24000);
  // The extreme ends at frame 2560, so the pitch has 9440 frames to settle before it is measured.
  // A phase or frequency that stayed out of range would show here.
  EXPECT_NEAR(osc.sound.Frequency(0, 12000), 440, 0.5);
}

TEST(VoiceExchange, AmplitudeModulationMutesAndDoubles) {
  Pair plain;
  const auto& a = plain.Play(plain.carrier, 4800);
  for (double input : {-1.0, 1.0, 3.0}) {
    Pair modulated;
    modulated.carrier.amInput = &modulated.lanes.targets[0].am;
    modulated.Feed(modulated.lanes.targets[0].am, input);
    const auto& b = modulated.Play(modulated.carrier, 4800);
    // The gain is 1 + input, held between 0 and 2: -1 mutes, 1 doubles, and 3 gives no more than 1
    // does.
    const double gain = input < 0 ? 0 : 2;
    for (size_t i = 1000; i < a.size(); ++i) ASSERT_NEAR(gain * a[i], b[i], 1e-6) << i;
  }
}

TEST(VoiceExchange, BlendsByModeAndBySpectrum) {
  Pair plain;
  const auto& a = plain.Play(plain.carrier, 9600);
  for (BlendMode mode : {kBlendNot, kBlendSpectral}) {
    Pair blended;
    LaneBus& bus = blended.lanes.targets[0].blend[1];
    blended.carrier.blendInputs[1].lanes = &bus;
    blended.carrier.blendInputs[1].value = mode;
    blended.Feed(bus, 0);
    const auto& b = blended.Play(blended.carrier, 9600);
    if (mode == kBlendNot) {
      for (size_t i = 0; i < a.size(); ++i) ASSERT_NEAR(a[i], -b[i], 1e-12) << i;
    } else {  // "Subtract" of silence
      EXPECT_NEAR(blended.carrier.sound.Peak(0, 7200), plain.carrier.sound.Peak(0, 7200), 0.002);
      // The spectral blend answers 512 frames late, so the note is not yet heard in the first 128.
      EXPECT_LT(blended.carrier.sound.Peak(0, 0, 128), 1e-3);
    }
  }
}

// What the blend's rings took in comes out 512 frames later, when no fade hides it any more.
TEST(VoiceExchange, ASpectralBlendDoesNotRepeatAStep) {
  const struct {
    int slot;
    double value;
  } kSwitches[] = {{kSlotWaveform, kWaveTriangle}, {kSlotUnison, 5}, {kSlotSidechainFm, 1}};
  std::vector<double> side(TestOscillator::kBlock, 0.125);
  for (const auto& [slot, value] : kSwitches)
    for (int wait : {0, 50, 100}) {  // at different places of the wave
      Pair pair;
      TestOscillator& osc = pair.carrier;
      LaneBus& bus = pair.lanes.targets[0].blend[1];
      osc.blendInputs[1].lanes = &bus;
      osc.blendInputs[1].value = kBlendSpectral;
      osc.tuning = 400;
      osc.sidechainLeft = osc.sidechainRight = side.data();
      pair.Feed(bus, 0);
      const std::vector<double>& sound = pair.Play(osc, 9600 + wait);
      // `sound` is the buffer that the next render appends to, so its present length marks the
      // switch. The 2000 frames that follow reach well past the blend's delay of 512.
      const size_t switched = sound.size();
      osc.params[slot] = value;
      osc.Render(2000);
      // A sine of 400 Hz at this level moves by 0.02 from frame to frame.
      for (size_t i = switched + 300; i < sound.size(); ++i)
        ASSERT_LT(std::abs(sound[i] - sound[i - 1]), 0.04) << "slot " << slot << ", frame " << i;
    }
}

TEST(VoiceExchange, RecoversFromAnInputThatIsNoNumber) {
  Pair pair;
  TestOscillator& osc = pair.carrier;
  for (int slot : {kSlotSidechainAm, kSlotFxOn, kSlotFilterType}) osc.params[slot] = 1;
  osc.params[kSlotFxMix] = 0.5;
  osc.params[kSlotCrushMix] = 50;
  osc.params[kSlotAntiAlias] = 5000;
  std::vector<double> sidechain(TestOscillator::kBlock);
  osc.sidechainLeft = sidechain.data();
  // Puts one NaN into the block that starts at frame 1280, at its tenth frame, and takes it out
  // again in the next block.
  osc.beforeBlock = [&](int first, int) { sidechain[9] = first == 5 * 256 ? NAN : 0; };
  const auto& sound = pair.Play(osc, 4800);
  for (double x : sound) ASSERT_TRUE(std::isfinite(x));
  // Finite sound alone would also be met by a note that fell silent for good, so it must still be
  // heard about 2700 frames later.
  EXPECT_GT(osc.sound.Peak(0, 4000), 0.1);
}

TEST(VoiceExchange, SendsToTheLaneOfItsNote) {
  Pair pair;
  TestOscillator& source = pair.source;
  for (int bank = 0; bank < kSendBanks; ++bank) {
    ExchangeLanes::Target& target = pair.lanes.targets[0];
    // The order matters: the index of a bus is the send bank that feeds it.
    LaneBus* const buses[] = {&target.dfm, &target.afm, &target.am, &target.blend[1]};
    source.sends[bank][0] = buses[bank];
  }
  source.monoMix = &pair.lanes.sources[1].monoMix;
  source.beforeBlock = [&](int, int frames) { pair.lanes.BeginBlock(frames); };
  pair.Play(source, 256 * 40);

  // The lanes hold just the newest block, the last of 40, so they are compared with the frames
  // from 256 · 39 = 9984 on.
  const double* out = &source.sound.channels[0][256 * 39];
  const ExchangeLanes::Target& target = pair.lanes.targets[0];
  for (int i = 0; i < 256; ++i) {
    ASSERT_NEAR(target.dfm.Read(60)[i], out[i], 1e-3);
    // Frequency and amplitude lanes receive twice the sound, the phase and blend lanes receive it
    // as it is, and the mono mix is an exact copy.
    ASSERT_NEAR(target.afm.Read(60)[i], 2 * out[i], 2e-3);
    ASSERT_NEAR(target.am.Read(60, 1)[i], 2 * out[i], 2e-3);
    ASSERT_NEAR(target.blend[1].Read(60)[i], out[i], 1e-3);
    ASSERT_EQ(pair.lanes.sources[1].monoMix.Read(60)[i], out[i]);
  }
  EXPECT_FALSE(target.dfm.IsUsed(kSharedLane));
  EXPECT_FALSE(target.dfm.IsUsed(69));
}

TEST(ExchangeLanes, TakeMemoryOnlyForKeysThatSound) {
  ExchangeLanes lanes;
  lanes.SetCapacity(512);
  for (int block = 0; block < 3; ++block) {
    lanes.BeginBlock(512);
    // Adding instead of assigning shows that a lane is cleared between blocks: otherwise the
    // second block would read 2.
    for (int key = 0; key < 10; ++key) lanes.targets[3].am.Write(key)[511] += 1;
    EXPECT_EQ(lanes.targets[3].am.Read(9)[511], 1);
    EXPECT_EQ(lanes.targets[3].am.Read(9, 1)[511], 0);
    EXPECT_EQ(lanes.targets[3].am.Read(10)[511], 0);
  }
  // Ten keys with two channels take 20 of these 21 stretches of 512 doubles. Three blocks need no
  // more than one, since memory is used again.
  EXPECT_EQ(lanes.TouchedBytes(), 21 * 512 * sizeof(double));
}

// The spectrum of a modulated sine must not grow with the rate.
TEST(VoiceExchange, ModulatesAsStronglyAtAnySampleRate) {
  const auto sideband = [](double rate) {
    Pair pair;
    TestOscillator osc(0, rate);
    osc.others = pair.all;
    // The local oscillator takes the place of the pair's own carrier, which has no choice of rate
    // here.
    pair.all[0] = &osc;
    LaneBus& bus = pair.lanes.targets[0].dfm;
    osc.dfmInput = &bus;
    // `first` counts on from block to block, which keeps the modulator's sine unbroken. Its 4000
    // Hz around a carrier of 440 Hz put a sideband at 4440 Hz.
    osc.beforeBlock = [&](int first, int frames) {
      pair.lanes.BeginBlock(frames);
      double* const lane = bus.Write(60);
      for (int i = 0; i < frames; ++i)
        lane[i] = 0.05 * std::sin(2 * M_PI * 4000 * (first + i) / rate);
    };
    pair.Play(osc, int(rate));
    return osc.sound.LevelAt(4440, 0, int(rate / 2));
  };
  const double usual = sideband(48000);
  EXPECT_GT(usual, 0.01);
  EXPECT_NEAR(sideband(96000), usual, 0.1 * usual);
}

TEST(VoiceExchange, CrushedSoundsHoldTheirValuesAsLongAtAnySampleRate) {
  const auto steps = [](double rate) {
    TestOscillator osc(0, rate);
    // A DC blocker would let the held values drift, and then nearly each frame would count as a
    // change.
    osc.dcBlocker = false;
    osc.params[kSlotFxOn] = 1;
    osc.params[kSlotCrushMix] = 100;
    osc.params[kSlotRateReduction] = 11;
    osc.Play(69);
    osc.Render(int(rate));
    int changes = 0;
    const auto& sound = osc.sound.channels[0];
    for (size_t i = size_t(rate / 2); i < sound.size(); ++i) changes += sound[i] != sound[i - 1];
    return changes;
  };
  // Half a second is counted, so 2400 changes mean 4800 values a second, each held for 10 frames
  // at 48 kHz and for 20 at 96 kHz.
  EXPECT_NEAR(steps(48000), 2400, 5);
  EXPECT_NEAR(steps(96000), 2400, 5);
}
