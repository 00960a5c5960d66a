/*
 * Saved states are checked from both ends: what goes out comes back byte for byte, and what comes
 * in may be foreign, cut short, old or damaged. ChangeEverything fills an effect with values from
 * a seed, StateOf takes its bytes, and comparing two such byte strings stands for comparing the
 * whole state. The tests of cut and old states work on a ByteChunk instead, since they need its
 * size and the place where reading stopped.
 */
#include "fxedition/state/FxStateChunk.h"

#include <gtest/gtest.h>

#include <random>

#include "fxedition/PlayedEffect.h"
#include "fxedition/engine/ZarvineFXDSP.h"
#include "support/Damage.h"

namespace fxedition {
namespace {

using Bytes = std::vector<uint8_t>;

Bytes StateOf(ZarvineFX& fx) {
  Bytes bytes;
  EXPECT_TRUE(fx.HostSaveState(bytes));
  return bytes;
}

// Gives everything that is saved another value.
void ChangeEverything(ZarvineFX& fx, uint32_t seed) {
  // The same seed gives the same values, so a failure can be repeated.
  std::mt19937 random(seed);
  const auto part = [&] { return std::uniform_real_distribution<>(-1, 1)(random); };
  for (iplug::IParam& param : fx.Params()) param.SetNormalized((part() + 1) / 2);
  const auto changeAll = [&](auto& rows) {
    for (auto& row : rows) {
      for (auto& depth : row) depth = part();
    }
  };
  const auto changeOwned = [&](auto& rows) {
    for (auto& row : rows) {
      for (auto& link : row) {
        link.depth = part();
        // Owners run from -1 to 7, so that links without an owner's index of 0 or more are saved
        // as well.
        link.owner = int(random() % 9) - 1;
      }
    }
  };
  for (auto& engine : fx.engines) {
    // Shape takes -1 too, beside the numbers of the LFOs, so the loop has to begin there to reach
    // every shape.
    for (int lfo = -1; lfo < kLfos; ++lfo) {
      std::vector<ShapePoint> points(random() % 20);
      for (size_t i = 0; i < points.size(); ++i) {
        // Places rise from 0 and stay below 1: four points lie at 0, 0.25, 0.5 and 0.75. The count
        // may also be 0, which saves an empty shape.
        points[i] = {double(i) / double(points.size()), part(), part()};
      }
      engine->Shape(lfo).SetPoints(points);
    }
    changeAll(engine->links.lfoLinks);
    changeAll(engine->links.macroLinks);
    changeAll(engine->links.perfLinks);
  }
  changeAll(fx.links.macroGlobalLinks);
  changeAll(fx.links.perfGlobalLinks);
  changeOwned(fx.links.lfoOwnedGlobalLinks);
  changeOwned(fx.links.arpOwnedGlobalLinks);
  changeOwned(fx.links.lfoOwnedMacroLinks);
  changeOwned(fx.links.arpOwnedMacroLinks);
  for (int m = 0; m < kMacros; ++m) fx.SetMacroName(m, std::string(random() % 50, char('a' + m)));
  fx.vocoderView = int(random() % 256);
  fx.driveCrushView = int(random() % 256);
  zarvine::FxChainStages stages(1 + random() % 4);
  // Each pedal lands in exactly one of one to four stages, and a stage may stay empty.
  for (int pedal = 0; pedal < kPedals; ++pedal) stages[random() % stages.size()].push_back(pedal);
  fx.ArrangePedals(stages);
}

TEST(FxStateChunk, GivesBackAllThatWasSaved) {
  PlayedEffect played;
  // A fixed size: a field that is added to the state or dropped from it shows up here, even if
  // saving and loading still agree with each other.
  EXPECT_EQ(StateOf(played.fx).size(), 271'644u);
  ChangeEverything(played.fx, 1);
  const Bytes saved = StateOf(played.fx);
  ChangeEverything(played.fx, 2);
  // Without this difference the comparison after the load would prove nothing.
  EXPECT_NE(StateOf(played.fx), saved);
  EXPECT_TRUE(played.fx.HostLoadState(saved.data(), saved.size()));
  EXPECT_EQ(StateOf(played.fx), saved);
  EXPECT_EQ(played.fx.GetParam(kParamMacro)->Name(), played.fx.MacroName(0));
}

TEST(FxStateChunk, RefusesWhatIsNoStateBeforeAnythingChanges) {
  PlayedEffect played;
  ChangeEverything(played.fx, 3);
  const Bytes before = StateOf(played.fx);
  Bytes instruments = before;
  std::copy_n("ZVST", 4, instruments.begin());
  EXPECT_FALSE(played.fx.HostLoadState(instruments.data(), instruments.size()));
  // One byte less than the parameters need is refused, while the test below accepts a state that
  // ends right after them.
  EXPECT_FALSE(played.fx.HostLoadState(before.data(), sizeof(double) * kParameters - 1));
  EXPECT_EQ(StateOf(played.fx), before);
}

// Older states end early, and hosts must not take them for refused ones.
TEST(FxStateChunk, ReadsStatesThatEndAtAnyPlace) {
  PlayedEffect played;
  ChangeEverything(played.fx, 4);
  iplug::ByteChunk whole;
  played.fx.SerializeState(whole);
  std::mt19937 random(5);
  const int params = int(sizeof(double)) * kParameters;
  for (int i = 0; i < 200; ++i) {
    // The first 20 cuts move byte by byte from the end of the parameters, so they also fall inside
    // a value; the others end anywhere before the last byte. DecodeState has to report the whole
    // size each time, as if nothing were left over.
    const int size = params + (i < 20 ? i : int(random() % unsigned(whole.Size() - params)));
    iplug::ByteChunk cut = whole;
    cut.Resize(size);
    SavedState state;
    state.macroNames[0] = "kept";
    EXPECT_EQ(DecodeState(cut, 0, state), size);
  }
}

TEST(FxStateChunk, ReadsOlderOrdersOfPedals) {
  PlayedEffect played;
  iplug::ByteChunk fresh;
  played.fx.SerializeState(fresh);
  constexpr int32_t kStagesMarker = 2967129;
  int at = 0;
  // The marker is searched at every byte, as its offset depends on all that is saved before it.
  // The loop steps once more after the match, so the marker begins at at - 1, and cutting there
  // leaves room for another order.
  for (int32_t found = 0; found != kStagesMarker; ++at) fresh.Get(at, found);
  const auto load = [&](std::vector<int32_t> words) {
    iplug::ByteChunk chunk = fresh;
    chunk.Resize(at - 1);
    for (int32_t word : words) chunk.Put(word);
    EXPECT_EQ(played.fx.UnserializeState(chunk, 0), chunk.Size());
    return played.fx.PedalStages();
  };
  using Stages = zarvine::FxChainStages;
  // Two lanes, each with its count first: 2 pedals (0, 1) and 1 pedal (7). The first of each lane
  // form the first stage, the second ones the next.
  EXPECT_EQ(load({2967128, 2, 2, 0, 1, 1, 7}), (Stages{{0, 7}, {1}}));  // lanes
  EXPECT_EQ(load({3, 1, 7, 9}), (Stages{{1}, {7}, {9}}));               // a plain list
  // The count of 21 stages is refused, so the order from the load before stays, yet the chunk
  // still counts as read to its end.
  EXPECT_EQ(load({kStagesMarker, 21}), (Stages{{1}, {7}, {9}}));        // too many: as it was
}

// What a damaged file does to the sound is anybody's guess, but it is sound.
TEST(FxStateChunk, SurvivesDamage) {
  PlayedEffect played;
  ChangeEverything(played.fx, 6);
  const Bytes bytes = StateOf(played.fx);
  const std::string whole(bytes.begin(), bytes.end());
  std::mt19937 random(7);
  // Enough for all rounds: 300 times 512 samples are 153,600 of these 2,880,000.
  played.host.Input(Tone(300, 48000 * 60));
  for (int i = 0; i < 300; ++i) {
    const std::string damaged = Damaged(whole, 3000, random);
    // The result doesn't matter, for a damaged state may be refused or taken. The same effect goes
    // through all rounds, so each load meets what the earlier ones left.
    played.fx.HostLoadState(damaged.data(), damaged.size());
    const Sound out = played.host.Render(512);
    for (const auto& channel : out.channels) {
      for (double sample : channel) ASSERT_TRUE(std::isfinite(sample)) << i;
    }
  }
}

}  // namespace
}  // namespace fxedition
