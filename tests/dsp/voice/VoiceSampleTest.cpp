// Oscillators that play a sample.
#include <gtest/gtest.h>

#include <cmath>

#include "support/TestOscillator.h"

using namespace zarvine;

namespace {

// Samples `value` at each frame and labels the result as 48 kHz. A plain function pointer takes
// the functions below as well as lambdas that capture nothing.
std::shared_ptr<const SampleBuffer> Make(int frames, double (*value)(int)) {
  std::vector<float> data(static_cast<size_t>(frames));
  for (int i = 0; i < frames; ++i) data[size_t(i)] = float(value(i));
  return std::make_shared<const SampleBuffer>(std::move(data), 48000);
}

// Rises by 1 over 48000 frames, so that a value tells its place.
double Ramp(int i) { return i / 48000.0; }
// One cycle lasts exactly 100 frames, so lengths and loop points that are multiples of 100 fall on
// its rising zero crossings.
double Tone(int i) { return std::sin(2 * M_PI * 480 * i / 48000); }

// Plays its buffer at the recorded speed on key 60. Full sustain and volume, a short attack and no
// DC blocker let the output equal the sample's values once the attack is over, so tests can read
// positions from it.
struct SampleOscillator : TestOscillator {
  explicit SampleOscillator(std::shared_ptr<const SampleBuffer> buffer) {
    params[kSlotWaveform] = kWaveSample;
    params[kSlotAttack] = 0.001;
    params[kSlotSustain] = params[kSlotVolume] = 1;
    dcBlocker = false;
    sample.Set(std::move(buffer));
    sample.TakeNewest();
  }
};

}  // namespace

TEST(VoiceSample, PingPongNotesStartLaterInTurn) {
  SampleOscillator osc(Make(48000, Ramp));
  osc.params[kSlotPingPong] = 1;
  for (int note = 0; note < 5; ++note) {
    osc.Play(60);
    osc.Render(480);
    const int first = 480 * note;
    // The ramp times 48000 gives the position in the sample, and taking off the 400 frames played
    // leaves where the note began. Note 3 is read at frame 1840, finds position 1120 and so began
    // at 720. The fifth note begins at 0 again.
    EXPECT_NEAR(osc.sound.channels[0][size_t(first) + 400] * 48000 - 400, note % 4 * 240, 1)
        << note;
  }
}

TEST(VoiceSample, PitchFollowsTheKeyOrStays) {
  for (bool resample : {true, false}) {
    SampleOscillator osc(Make(48000, Tone));
    osc.resampleSample = resample;
    osc.Play(72);
    osc.Render(12000);
    // Key 72 is an octave above key 60: resampling doubles the 480 Hz, while stretching keeps
    // them, with a looser tolerance.
    EXPECT_NEAR(osc.sound.Frequency(0, 2400), resample ? 960 : 480, resample ? 1 : 10);
  }
}

TEST(VoiceSample, ReversedItStartsAtItsEnd) {
  SampleOscillator osc(Make(48000, Ramp));
  osc.params[kSlotSampleReverse] = 1;
  osc.Play(60);
  osc.Render(4800);
  // After 4000 frames backwards from 48000 the head is at 44000.
  EXPECT_NEAR(osc.sound.channels[0][4000], 44000 / 48000.0, 1e-3);
}

TEST(VoiceSample, ANoteThatIsSwitchedToItStartsItAnew) {
  SampleOscillator osc(Make(4800, Tone));
  osc.Play(60);
  osc.Render(9600);  // to the end of the sample
  osc.params[kSlotWaveform] = kWaveSine;
  osc.Play(60);
  osc.Render(4800);
  osc.params[kSlotWaveform] = kWaveSample;
  osc.Render(2400);
  // The sample of 4800 frames had long ended under the first note, so going on from the old
  // position would give silence. A sine at full level has an RMS of 0.71.
  EXPECT_GT(osc.sound.Rms(0, 14400), 0.5);
}

TEST(VoiceSample, LoopsBetweenItsPointsWithoutSteps) {
  // Bit 0 turns on ping-pong, bit 1 reverse, bit 2 stretching on another key, and bit 3 takes the
  // fades away, so the 16 modes cover all their combinations.
  for (int mode = 0; mode < 16; ++mode) {
    SampleOscillator osc(Make(48000, Tone));
    osc.resampleSample = !(mode & 4);
    osc.params[kSlotSampleLoop] = 1;
    osc.params[kSlotPingPong] = mode & 1;
    osc.params[kSlotSampleReverse] = mode >> 1 & 1;
    osc.params[kSlotSampleFadeIn] = osc.params[kSlotSampleFadeOut] = mode & 8 ? 0 : 0.2;
    osc.params[kSlotPhase] = 0.15;
    // From 4800 to 9600 lie 48 whole cycles. Even without a fade the jump back therefore meets the
    // tone in the same phase.
    osc.loopStart = osc.params[kSlotLoopStart] = 0.1;
    osc.loopEnd = osc.params[kSlotLoopEnd] = 0.2;
    osc.Play(mode & 4 ? 65 : 60);
    osc.Render(48000);
    EXPECT_GT(osc.sound.Rms(0, 43200), 0.4) << mode;
    // The tone itself moves by up to 2π / 100 = 0.063 per frame.
    EXPECT_LT(osc.sound.SteepestStep(0, 100, 48000), 0.1) << mode;
  }
}

// A loop that moves, however little, is followed frame by frame; one that rests many frames at
// once.
TEST(VoiceSample, ALoopSoundsTheSameWhetherItRestsOrMoves) {
  const auto buffer = Make(24000, [](int i) { return std::sin(0.03 * i) + std::sin(0.047 * i); });
  enum { kStretched = 1, kReversed = 2, kPingPong = 4, kShort = 8 };  // shorter than a grain
  // Modes 8 to 11 put the short loop with stretching and reverse, but not with ping-pong. It spans
  // 0.013 of 24000 frames, or 312.
  for (int mode = 0; mode < 12; ++mode) {
    Sound sounds[2];
    for (bool moves : {false, true}) {
      SampleOscillator osc(buffer);
      osc.resampleSample = !(mode & kStretched);
      osc.params[kSlotSampleReverse] = bool(mode & kReversed);
      osc.params[kSlotPingPong] = bool(mode & kPingPong);
      osc.params[kSlotSampleLoop] = 1;
      osc.params[kSlotSampleFadeIn] = 0.1;
      osc.params[kSlotSampleFadeOut] = 0.3;
      osc.loopStart = osc.params[kSlotLoopStart] = 0.1;
      osc.loopEnd = osc.params[kSlotLoopEnd] = mode & kShort ? 0.113 : 0.4;
      // Far too weak to be heard: the link is there to make the loop count as moving, so that it
      // is followed frame by frame.
      if (moves) osc.Link(kOwnLfo, kSlotLoopEnd, 2e-7);
      for (LfoGenerator* lfo : {&osc.lfos[0], &osc.set[0].lfos[0]}) {
        lfo->retrigMode = kLfoRetrig;
        lfo->rate = 3;
        lfo->gain = 1;
      }
      osc.Play(64);
      osc.Render(48000);
      sounds[moves] = osc.sound;
    }
    double apart = 0;
    for (size_t i = 0; i < 48000; ++i)
      apart = std::max(apart, std::abs(sounds[0].channels[0][i] - sounds[1].channels[0][i]));
    // Two identical results would mean that the link had no effect and the same path was compared
    // with itself.
    EXPECT_GT(apart, 0) << mode;
    EXPECT_LT(apart, 0.02) << mode;
  }
}

TEST(VoiceSample, TakesANewSampleWhileItPlaysAndLeavesTheOldOneToOthers) {
  SampleOscillator osc(Make(48000, Ramp));
  // A weak pointer doesn't keep the buffer alive, so it tells when the last owner has let go.
  std::weak_ptr<const SampleBuffer> old = osc.sample.Get();
  osc.Play(60);
  osc.Render(1000);
  osc.sample.Set(Make(48000, Tone));
  osc.sample.FreeUnused();
  EXPECT_FALSE(old.expired());  // the audio thread has yet to see the new one
  osc.Render(4800);
  EXPECT_NEAR(osc.sound.Frequency(0, 2000), 480, 1);
  // The render has taken up the new buffer by now, so this call can release the old one, which the
  // same call before it had to keep.
  osc.sample.FreeUnused();
  EXPECT_TRUE(old.expired());
}

TEST(VoiceSample, WithoutASampleItPlaysASine) {
  SampleOscillator osc(nullptr);
  osc.Play(69);
  osc.Render(24000);
  // With no buffer the key counts as for other waves: 69 gives 440 Hz, not a pitch relative to key
  // 60.
  EXPECT_NEAR(osc.sound.Frequency(0, 4800), 440, 0.1);
}

// A single cycle, the shortest of loops, has the pitch of the other waves.
TEST(VoiceSample, ALoopOverTheWholeSampleLastsAllItsFrames) {
  for (bool reversed : {false, true}) {
    for (int key : {60, 48}) {  // from frame to frame, and over its seam between two of them
      SampleOscillator osc(Make(100, Tone));
      osc.params[kSlotSampleLoop] = 1;
      osc.params[kSlotSampleReverse] = reversed;
      osc.Play(key);
      osc.Render(48000);
      const double hz = 480 * std::exp2((key - 60) / 12.0);
      // One frame too few in the loop would show: 48000 / 99 is 484.8 Hz instead of 480.
      EXPECT_NEAR(osc.sound.Frequency(0, 4800), hz, 0.01) << key;
      // For a pure sine the level is √2 times the RMS. A flaw at the seam would add to the RMS but
      // not to the level.
      EXPECT_NEAR(osc.sound.LevelAt(hz, 0, 24000), std::sqrt(2.0) * osc.sound.Rms(0, 24000), 1e-4);
    }
  }
}

TEST(VoiceSample, LoopPointsCountInOrder) {
  const auto play = [](double start, double end) {
    SampleOscillator osc(Make(48000, Ramp));
    osc.params[kSlotSampleLoop] = 2;
    osc.loopStart = osc.params[kSlotLoopStart] = start;
    osc.loopEnd = osc.params[kSlotLoopEnd] = end;
    osc.Play(60);
    osc.Render(24000);
    return osc.sound;
  };
  // The ramp reads as a position, so a peak above 0.45 means that the head came close to the later
  // of the two points, though that one was given as the start.
  EXPECT_GT(play(0.5, 0.3).Peak(0, 12000), 0.45);
  EXPECT_EQ(play(0.5, 0.3).Peak(0, 12000), play(0.3, 0.5).Peak(0, 12000));
}

// At their own pitch, and an octave below.
TEST(VoiceSample, SinesOfAnotherRateStayClean) {
  constexpr double kRate = 44100;
  for (double hz : {1000.0, 10000.0, 15000.0}) {
    std::vector<float> sine(size_t{44100});
    for (size_t i = 0; i < sine.size(); ++i)
      sine[i] = float(0.5 * std::sin(2 * M_PI * hz * double(i) / kRate));
    for (int key : {60, 48}) {
      SampleOscillator osc(std::make_shared<const SampleBuffer>(sine, kRate));
      osc.Play(key);
      osc.Render(28800);
      const double level = osc.sound.LevelAt(key == 60 ? hz : hz / 2, 0, 4800);
      const double all = osc.sound.Rms(0, 4800);
      // A sine of this level has a mean square of level² / 2, and what remains of the total is
      // noise and false tones. The lower bound keeps rounding from putting a negative number under
      // the root.
      const double rest = std::sqrt(std::max(1e-12, all * all - level * level / 2)) / all;
      EXPECT_LT(20 * std::log10(rest), -60) << hz << " Hz, key " << key;
    }
  }
}

// Twice and eight times as fast a tone of 15 kHz would fold back to 18 and 24 kHz.
TEST(VoiceSample, PlayedUpwardsNothingFoldsBack) {
  enum { kLoops = 1, kPingPong = 2, kReversed = 4, kStretched = 8 };
  const auto tones = [](int i) { return 0.5 * (Tone(i) + std::sin(2 * M_PI * 15000 * i / 48000)); };
  for (int mode : {0, int(kLoops), kLoops | kPingPong, int(kReversed), int(kStretched)}) {
    for (int key : {72, 96}) {
      // Ten seconds are enough for the fastest case, which reads 8 · 24000 = 192000 frames, so the
      // sample doesn't end before the measurement does.
      std::vector<float> data(size_t{480000});
      for (size_t i = 0; i < data.size(); ++i) data[i] = float(tones(int(i)));
      const double speed = std::exp2((key - 60) / 12.0);
      // What is stretched keeps its pitch, but not a rate that is too high for the output.
      SampleOscillator osc(
          std::make_shared<const SampleBuffer>(data, mode & kStretched ? 48000 * speed : 48000));
      osc.resampleSample = !(mode & kStretched);
      osc.params[kSlotSampleLoop] = mode & kLoops;
      osc.params[kSlotPingPong] = bool(mode & kPingPong);
      osc.params[kSlotSampleReverse] = bool(mode & kReversed);
      osc.Play(mode & kStretched ? 60 : key);
      osc.Render(24000);
      const double tone = osc.sound.LevelAt(480 * speed, 0, 2400), all = osc.sound.Rms(0, 2400);
      EXPECT_GT(tone, 0.4) << mode << ", key " << key;
      // The tone of 15 kHz should be gone altogether: if it folded back, it would lift the RMS
      // above that of the lower tone alone.
      EXPECT_NEAR(all, tone / std::sqrt(2), 0.002) << mode << ", key " << key;
    }
  }
}

// From one softness to the next nothing clicks, and no level changes.
TEST(VoiceSample, AGlideOverThreeOctavesIsSmooth) {
  SampleOscillator osc(
      Make(480000, [](int i) { return 0.5 * std::sin(2 * M_PI * 48 * i / 48000); }));
  osc.Link(kOwnLfo, kSlotFine, 40);
  osc.params[kSlotSampleLoop] = 1;
  for (LfoGenerator* lfo : {&osc.lfos[0], &osc.set[0].lfos[0]}) {
    lfo->retrigMode = kLfoRetrig;
    lfo->rate = 1;
    lfo->gain = 1;
  }
  osc.Play(60);
  osc.Render(24000);
  // The tone starts at 48 Hz, so 300 Hz lies more than two and a half octaves higher.
  EXPECT_GT(osc.sound.Frequency(0, 11000, 13000), 300);
  EXPECT_NEAR(osc.sound.Peak(0, 100), 0.5, 0.001);
  EXPECT_LT(osc.sound.SharpestBend(0, 100), 0.0025);  // that of the highest tone
}

// At its end, or at its start when it plays backwards.
TEST(VoiceSample, BreaksOffWithoutAClick) {
  for (bool stretched : {false, true}) {
    for (bool reversed : {false, true}) {
      for (int key : {48, 60, 84}) {
        // In full swing at both ends.
        SampleOscillator osc(
            Make(24001, [](int i) { return std::cos(2 * M_PI * 100 * i / 48000); }));
        osc.resampleSample = !stretched;
        osc.params[kSlotSampleReverse] = reversed;
        osc.Play(key);
        osc.Render(60000);
        const double speed = std::exp2((key - 60) / 12.0);
        // The sample's last frame is 24000, which key 48 reaches after 48000 frames, key 60 after
        // 24000 and key 84 after 6000. The 60000 frames rendered go past each of them.
        const int end = int(24000 / speed);
        // The fastest tone, 100 Hz played four times as fast, moves by 2π · 400 / 48000 = 0.052
        // per frame.
        EXPECT_LT(osc.sound.SteepestStep(0, 480, 60000), 0.06) << stretched << reversed << key;
        // Grains run ahead of a slow head.
        const int before = end - (stretched ? 4000 : 600);
        EXPECT_GT(osc.sound.Peak(0, before, end - 100), 0.95) << stretched << reversed << key;
        EXPECT_EQ(osc.sound.Peak(0, end + 100), 0) << stretched << reversed << key;
      }
    }
  }
}

// At its own key a sample sounds with the other oscillators, whatever they are tuned to.
TEST(VoiceSample, FollowsTheTuning) {
  for (bool resample : {true, false}) {
    SampleOscillator osc(Make(48000, Tone));
    osc.resampleSample = resample;
    osc.tuning = 415;
    osc.Play(60);
    osc.Render(40000);
    // The expected pitch is 480 · 415 / 440 = 452.7 Hz, with stretching as well, although that
    // ignores the key.
    EXPECT_NEAR(osc.sound.Frequency(0, 2400), 480 * 415 / 440.0, resample ? 0.1 : 5) << resample;
  }
}
