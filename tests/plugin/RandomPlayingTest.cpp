// Whatever a player does, every note ends and nothing clicks.
// ZARVINE_STEPS sets how long it goes on, --gtest_random_seed gives other runs.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "dsp/ScaleSnap.h"
#include "plugin/EngineNotes.h"
#include "plugin/HeldKeys.h"
#include "plugin/PlayedInstrument.h"
#include "plugin/Settings.h"

namespace zarvine {
namespace {

using iplug::IMidiMsg;

class RandomPlaying : public PlayedInstrument {
 protected:
  std::mt19937 random{unsigned(GTEST_FLAG_GET(random_seed))};
  int Below(int n) { return int(random() % unsigned(n)); }
  bool Chance(int percent) { return Below(100) < percent; }
  static int Steps(int usual) {
    const char* const wanted = std::getenv("ZARVINE_STEPS");
    return wanted ? std::atoi(wanted) : usual;
  }

  void PlayKey() {
    const uint8_t kind = Chance(50) ? IMidiMsg::kNoteOn : IMidiMsg::kNoteOff;
    Play(kind, 48 + Below(24), 1 + Below(127), Below(3), Below(64));
  }
  void PlayOther() {
    std::lock_guard lock(synth.engineMutex);
    const auto holder = Chance(50) ? HeldKeys::kArrangement : HeldKeys::kPreview;
    const int o = Below(kOscillators), key = 48 + Below(24);
    const bool ends = synth.heldKeys.HeldFor(holder, o)[size_t(key)];
    synth.heldKeys.PlayFor(
        holder, o, IMidiMsg::Make(ends ? IMidiMsg::kNoteOff : IMidiMsg::kNoteOn, 0, key, 90),
        {.sourceKey = key});
  }
  static constexpr int kModes = 12;
  void ChangeMode(int mode) {
    switch (mode) {
      case 0:
        return synth.SetHold(Chance(50));
      case 1:
        return synth.SetOneKeyFlip(Chance(50));
      case 2:
        return synth.SetRecordTrackMask(Chance(40) ? -1 : Below(256));
      case 3:
        return synth.SetScale(Below(12), Below(kScales));
      case 4:
        return synth.StartChordRecording();
      case 5:
        return synth.StopChordRecording();
      case 6:
        return synth.SetChordPlayback(Chance(50));
      case 7:
        return synth.RestoreChord({0, Below(12), -Below(12)}, Chance(70));
      case 8: {
        std::lock_guard lock(synth.engineMutex);
        return synth.heldKeys.SetFocus(Chance(50) ? 255 : Below(256));
      }
      case 9:
        return Play(IMidiMsg::kController, Chance(90) ? 64 : 123, Below(128), Below(3));
      case 10:
        return Set(Below(kOscillators), Chance(80) ? kSlotLegato : kSlotOscOn, Chance(50));
      case 11:
        return Set(Below(kOscillators), Chance(50) ? kSlotSplitOn : kSlotArpOn, Chance(30));
    }
  }
  void LetGo() {
    for (int channel = 0; channel < 3; ++channel) {
      for (int key = 0; key < kKeys; ++key) Play(IMidiMsg::kNoteOff, key, 0, channel);
    }
    synth.StopChordRecording();
    synth.SetHold(false);
    synth.SetRecordTrackMask(-1);
    Play(IMidiMsg::kController, 64, 0);
    std::lock_guard lock(synth.engineMutex);
    for (int o = 0; o < kOscillators; ++o) {
      for (const auto holder : {HeldKeys::kArrangement, HeldKeys::kPreview}) {
        for (int key = 0; key < kKeys; ++key) {
          if (!synth.heldKeys.HeldFor(holder, o)[size_t(key)]) continue;
          synth.heldKeys.PlayFor(holder, o, IMidiMsg::Make(IMidiMsg::kNoteOff, 0, key, 0), {});
        }
      }
    }
  }
};

TEST_F(RandomPlaying, EndsEveryNote) {
  for (int o = 0; o < kOscillators; ++o) {
    Set(o, kSlotOscOn, 1);
    Set(o, kSlotLegato, o % 2);
    Set(o, kSlotSplitLow, 55);
  }
  const int steps = Steps(100'000);
  int mostHeld = 0;
  for (int step = 0; step < steps;) {
    for (int left = 1 + Below(20'000); left > 0; --left, ++step) {
      const int what = Below(100);
      if (what < 80) {
        PlayKey();
      } else if (what < 88) {
        PlayOther();
      } else if (what < 93) {
        ChangeMode(Below(kModes));
      } else {
        host.Render(64, 64);
        mostHeld = std::max(mostHeld, HeldVoices());
      }
      ASSERT_TRUE(synth.heldKeys.IsBalanced()) << "step " << step;
    }
    LetGo();
    host.Render(64, 64);  // some keys still wait for their frame
    ASSERT_FALSE(synth.heldKeys.Any()) << "step " << step;
    for (int o = 0; o < kOscillators; ++o) {
      for (int key = 0; key < kKeys; ++key) {
        ASSERT_FALSE(synth.heldKeys.IsSounding(o, key)) << "step " << step;
        ASSERT_FALSE(synth.engineNotes.IsHeld(o, key)) << "step " << step;
      }
    }
    host.Render(128, 64);
    ASSERT_EQ(HeldVoices(), 0) << "step " << step;
  }
  EXPECT_GT(mostHeld, 10);
}

// Three oscillators with low sines, so that a wave which breaks off stands out from all that music
// does to them.
class WholeInstrument : public RandomPlaying {
 protected:
  static constexpr int kPlaying = 3;
  static constexpr double kJump = 0.02;  // a tenth of one note

  WholeInstrument() {
    synth.settings.enableDCBlocker = false;
    for (int o = 0; o < kOscillators; ++o) {
      Set(o, kSlotOscOn, o < kPlaying);
      Set(o, kSlotVolume, 15);
      Set(o, kSlotRelease, 50);
    }
    for (std::vector<uint8_t>& sound : mSounds) {
      synth.HostSaveState(sound);
      for (int k = 0; k < 10; ++k) ChangeArpeggiator();
      Set(Below(kPlaying), kSlotLegato, Chance(50));
      ChangePolyphony();
    }
  }

  // Says what it did.
  std::string Act() {
    const int what = Below(100);
    if (what < 70) {
      Play(Chance(50) ? IMidiMsg::kNoteOn : IMidiMsg::kNoteOff, 36 + Below(20), 100, Below(2),
           Below(64));
      return "a key";
    }
    if (what < 80) {
      const int mode = Below(kModes);
      ChangeMode(mode);
      // Chords of recorded chords climb out of the range in which a jump can be told.
      const std::vector<int>& chord = synth.heldKeys.Chord();
      if (!chord.empty() && chord.back() > 24) synth.ClearChord();
      return "mode " + std::to_string(mode);
    }
    if (what < 87) return ChangeArpeggiator();
    if (what < 90) return TurnKnob();
    if (what < 92) return PlayOther(), "another player's note";
    if (what < 94) return synth.SetSequencerPlaying(Chance(60), Below(16)), "the transport";
    if (what < 95) return ChangePolyphony(), "the polyphony";
    if (what < 96) {
      synth.arpLink[size_t(Below(kPlaying))] = Below(kPlaying + 1) - 1;
      return "a link";
    }
    if (what < 98) {
      const std::vector<uint8_t>& sound = mSounds[size_t(Below(int(mSounds.size())))];
      synth.HostLoadState(sound.data(), sound.size());
      return "a load";
    }
    synth.Panic();
    return "panic";
  }

  // How far the sound of the next frames leaves its own smooth course at most.
  double Jump(int frames) {
    const Sound sound = host.Render(frames, frames);
    loudest = std::max(loudest, sound.Peak());
    double largest = 0;
    for (size_t c = 0; c < mLast.size(); ++c) {
      std::array<double, 5>& x = mLast[c];
      for (double value : sound.channels[c]) {
        std::rotate(x.begin(), x.begin() + 1, x.end());
        x[4] = value;
        const double expected = (4 * (x[1] + x[3]) - x[0] - x[4]) / 6;
        largest = std::max(largest, std::abs(x[2] - expected));
      }
    }
    return largest;
  }

  double loudest = 0;

 private:
  void ChangePolyphony() {
    synth.HostSetParameter(kParamPolyphony,
                           synth.GetParam(kParamPolyphony)->Normalize(1 + Below(16)));
  }
  std::string TurnKnob() {
    const int slots[] = {kSlotSolo,       kSlotPan,   kSlotGlissando,
                         kSlotSmartGlide, kSlotWidth, kSlotAlwaysGlide};
    const int o = Below(kPlaying), k = Below(int(std::size(slots)) + 1);
    const bool isMaster = k == int(std::size(slots));
    const int param = isMaster ? int(kParamMasterVolume) : ParamIndex::Block(o, slots[k]);
    synth.HostSetParameter(param, Below(51) / 100.0);  // up to its usual volume
    return "parameter " + std::to_string(param);
  }
  std::string ChangeArpeggiator() {
    const int slots[] = {kSlotArpOn,
                         kSlotArpOn,
                         kSlotArpRate,
                         kSlotArpSync,
                         kSlotArpSteps,
                         kSlotArpType,
                         kSlotArpKeyStep,
                         kSlotArpRetrigger,
                         kSlotArpSwing,
                         kSlotStepGate + Below(kArpSteps),
                         kSlotStepPitch + Below(kArpSteps),
                         kSlotStepJoint + Below(kArpSteps)};
    const int slot = slots[Below(int(std::size(slots)))];
    synth.HostSetParameter(ParamIndex::Block(Below(kPlaying), slot), Below(101) / 100.0);
    return "slot " + std::to_string(slot);
  }

  std::array<std::vector<uint8_t>, 6> mSounds;
  std::array<std::array<double, 5>, 2> mLast{};  // frames of each channel
};

TEST_F(WholeInstrument, EndsEveryNoteWithoutAClick) {
  const int rounds = Steps(3000);
  for (int round = 1; round <= rounds; ++round) {
    const std::string change = Act();
    for (int block = 0; block < 4; ++block) {
      ASSERT_LT(Jump(1 + Below(700)), kJump) << "round " << round << ", after " << change;
    }
    if (round % 50) continue;
    LetGo();
    ASSERT_LT(Jump(24000), kJump) << "round " << round;
    ASSERT_EQ(synth.SoundingVoices(), 0) << "round " << round;
  }
  EXPECT_GT(loudest, 0.5);
}

}  // namespace
}  // namespace zarvine
