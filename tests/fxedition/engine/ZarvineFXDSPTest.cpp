#include "fxedition/engine/ZarvineFXDSP.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "dsp/BlendModes.h"
#include "fxedition/engine/Voice.h"
#include "fxedition/plugin/FxParameters.h"
#include "support/Sound.h"

namespace fxedition {
namespace {

using iplug::IMidiMsg;

// The engine of one block at its parameters' defaults, driven directly.
class PlayedBlock : public testing::Test {
 protected:
  PlayedBlock() {
    std::vector<iplug::IParam> params(kParameters);
    DefineFxParameters(params);
    for (int slot = 0; slot < kBlockSlots; ++slot) Set(slot, params[size_t(slot)].Value());
    engine.Reset(48000);
  }
  void Set(int slot, double value) { engine.SetParam(slot, value); }
  void Play(uint8_t kind, int data1, int data2) {
    engine.ProcessMidiMsg(IMidiMsg::Make(kind, 0, data1, data2));
  }
  void On(int key, int velocity = 127) { Play(IMidiMsg::kNoteOn, key, velocity); }
  void Off(int key) { Play(IMidiMsg::kNoteOff, key, 0); }
  Sound Render(int frames) {
    Sound sound{48000, {std::vector<double>(size_t(frames)), std::vector<double>(size_t(frames))}};
    for (int at = 0; at < frames; at += kPiece) {
      const int count = std::min(kPiece, frames - at);
      engine.BeginPiece(time, count, 0);
      double* outputs[2] = {&sound.channels[0][size_t(at)], &sound.channels[1][size_t(at)]};
      engine.ProcessBlock(outputs);
      time.beat += count * time.tempo / 60 / 48000;
    }
    return sound;
  }
  int SoundingVoices() {
    int count = 0;
    engine.ForEachActiveVoice([&](iplug::SynthVoice& voice) { count += voice.GetBusy(); });
    return count;
  }

  ZarvineFXDSP engine;
  SongTime time;
};

TEST_F(PlayedBlock, CountsPitchFromA) {
  On(69);
  EXPECT_NEAR(Render(24000).Frequency(0, 4800), 440, 0.01);
  Off(69);
  Render(48000);
  Set(kSlotMidiMap, 1);  // only A
  On(70);
  EXPECT_NEAR(Render(24000).Frequency(0, 4800), 440, 0.01);
  Off(70);
  Render(48000);
  Set(kSlotMidiMap, 4095);
  Set(kSlotNoteTuning, 1);  // of A, in semitones
  On(69);
  On(72);
  const Sound out = Render(48000);
  EXPECT_GT(out.LevelAt(466.16, 0, 4800), 0.1);
  EXPECT_GT(out.LevelAt(523.25, 0, 4800), 0.1);
}

TEST_F(PlayedBlock, ControllersLiftThePedalAndEndReleases) {
  Set(kSlotRelease, 10000);
  Play(IMidiMsg::kController, 64, 127);
  On(60);
  Render(4800);
  Off(60);
  const auto level = [&] { return Render(24000).Rms(0, 12000); };
  const double held = level();
  Play(IMidiMsg::kController, 121, 0);
  const double released = level();
  EXPECT_LT(released, 0.95 * held);
  Play(IMidiMsg::kController, 123, 0);
  EXPECT_GT(level(), 0.5 * released);
  Play(IMidiMsg::kController, 120, 0);
  EXPECT_EQ(level(), 0);
}

TEST_F(PlayedBlock, PlaysAsManyVoicesAsPolyphonyAllows) {
  engine.SetParam(kParamPolyphony, 1);
  On(60);
  Render(4800);
  On(64);
  const Sound out = Render(24000);
  EXPECT_EQ(SoundingVoices(), 1);
  EXPECT_NEAR(out.Frequency(0, 4800), 329.63, 0.01);
  Off(64);
  Off(60);
  EXPECT_EQ(Render(96000).Peak(0, 90000), 0);
  EXPECT_EQ(SoundingVoices(), 0);
}

TEST_F(PlayedBlock, ItsArpeggiatorKeepsTime) {
  Set(kSlotArpOn, 1);
  Set(kSlotArpRate, 1.67);  // "1/4"
  Set(kSlotRelease, 1);
  for (int step = 0; step < kArpSteps; ++step) Set(kSlotStepGate + step, 0.5);
  On(60);
  On(67);
  const Sound out = Render(48000);
  int steps = 0;
  for (int i = 0; i < 80; ++i) {
    const bool before = i > 0 && out.Peak(0, (i - 1) * 600, i * 600) > 0.01;
    steps += !before && out.Peak(0, i * 600, (i + 1) * 600) > 0.01;
  }
  EXPECT_EQ(steps, 8);
  // The lower key, then the upper one.
  EXPECT_NEAR(out.Frequency(0, 500, 2800), 261.63, 5);
  EXPECT_NEAR(out.Frequency(0, 6500, 8800), 392, 5);
}

TEST_F(PlayedBlock, NotesEndWhateverHappensMeanwhile) {
  On(60);
  Render(4800);
  Set(kSlotSplitOn, 1);
  Set(kSlotSplitLow, 70);
  Off(60);
  EXPECT_EQ(Render(96000).Peak(0, 90000), 0);
  On(60);  // outside the split
  EXPECT_EQ(Render(4800).Peak(), 0);
  for (int controller : {123, 120}) {
    On(72);
    EXPECT_GT(Render(4800).Peak(), 0.1);
    Play(IMidiMsg::kController, controller, 0);
    EXPECT_EQ(Render(96000).Peak(0, 90000), 0) << controller;
  }
}

TEST_F(PlayedBlock, HearsWhatIsConnected) {
  std::vector<double> lane(size_t(kKeys * kPiece), 0.5), silent(size_t(kKeys * kPiece));
  On(69);
  const double plain = Render(9600).Peak(0, 4800);
  engine.connections.am = {lane.data(), lane.data()};
  EXPECT_NEAR(Render(9600).Peak(0, 4800), 1.5 * plain, 0.01);
  engine.connections.am = {};
  engine.connections.fm = {lane.data(), lane.data()};
  EXPECT_NEAR(Render(9600).Frequency(0, 4800), 2.5 * 440, 1);
  engine.connections.fm = {};
  engine.connections.blend[3] = {{silent.data(), silent.data()}, zarvine::kBlendMultiply};
  EXPECT_LT(Render(9600).Peak(0, 4800), 1e-3);
  engine.connections.blend[3] = {};
  engine.connections.sends[0][1] = {silent.data(), silent.data()};
  Render(kPiece);
  EXPECT_GT(*std::max_element(&silent[size_t(NoteOffset(69))], &silent[size_t(NoteOffset(70))]),
            plain);
}

TEST_F(PlayedBlock, HighPassesTakeTheBassAwayInEveryStyle) {
  Set(kSlotFilterType, zarvine::kFilterHighPass);
  Set(kSlotCutoff, 440);
  for (int style = 0; style <= zarvine::kFilterNinetyDegrees; ++style) {
    Set(kSlotFilterStyle, style);
    const auto levelOf = [&](int key) {
      On(key);
      const double level = Render(24000).Rms(0, 12000);
      Off(key);
      Render(48000);
      return level;
    };
    const double low = levelOf(45), high = levelOf(105);  // two octaves below, three above
    EXPECT_LT(low, 0.01 * high) << style;
    EXPECT_GT(high, 0.05) << style;
  }
}

TEST_F(PlayedBlock, GlidesBetweenNotes) {
  Set(kSlotLegato, 1);
  Set(kSlotGlissando, 100);
  On(57);
  Render(9600);
  On(69);
  const Sound out = Render(9600);
  EXPECT_EQ(SoundingVoices(), 1);
  EXPECT_NEAR(out.Frequency(0, 1600, 3200), 330, 30);
  EXPECT_NEAR(out.Frequency(0, 5000), 440, 1);
}

}  // namespace
}  // namespace fxedition
