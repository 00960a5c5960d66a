// Whatever is switched under held notes and the host's sound, nothing clicks.
#include <cmath>
#include <random>
#include <string>
#include <vector>

#include "dsp/MultiModeFilter.h"
#include "engine/ParamIndex.h"
#include "engine/fx/PedalBreaks.h"
#include "fxedition/PlayedEffect.h"
#include "fxedition/engine/ZarvineFXDSP.h"
#include "support/ClickSearch.h"

namespace fxedition {
namespace {

// Builds a patch and a series of changes wholly from one seed, so a click that was found can be
// played again. The constructor makes the patch and strikes three notes; then Switch() makes one
// random change and returns its label, and Edges() renders on and searches what came out.
class SwitchedEffect : public PlayedEffect {
 public:
  explicit SwitchedEffect(int seed) : mRandom(unsigned(seed)) {
    for (int b = 0; b < kPlaying; ++b) {
      SetSlot(b, kSlotOscOn, 1);
      SetSlot(b, kSlotVolume, 30);
      SetSlot(b, kSlotOctave, -Below(2));
      SetSlot(b, kSlotWaveform, Chance(60) ? 0 : Below(9));  // sines hide nothing
      SetSlot(b, kSlotUnison, Chance(70) ? 1 : 1 + Below(8));
      SetSlot(b, kSlotDetune, Below(50));
      SetSlot(b, kSlotPan, Below(200) - 100);
      SetSlot(b, kSlotFilterType, Below(4));
      SetSlot(b, kSlotFilterStyle, Below(4));
      SetSlot(b, kSlotCutoff, 200 + Below(4000));
      SetSlot(b, kSlotFxOn, Chance(20));
      SetSlot(b, kSlotFxDrive, Below(20));
      SetSlot(b, kSlotFxMix, Below(101));
      SetSlot(b, kSlotLegato, Chance(20));
    }
    for (int param = kParamFirstPedal; param < kParamFirstRouting; ++param) {
      host.Automate(param, Below(101) / 100.0);
    }
    // Has to come after the random values, or they would overwrite these zeros. About 70% of the
    // pedals start with no mix.
    for (int pedal = 0; pedal < kPedals; ++pedal) {
      if (Chance(70)) Set(zarvine::kPedalTypeParams[pedal] + zarvine::kPedalMix[pedal], 0);
    }
    for (int m = 0; m < kMacros; ++m) host.Automate(kParamMacro + m, Below(101) / 100.0);
    if (Chance(50)) host.Input(Tone(50 + Below(300), 200000, 0.2));
    host.Render(64);
    // Taken before the notes and before any switch, so the "preset" case goes back to the starting
    // patch while notes are held.
    fx.SerializeState(mSaved);
    // The ranges are 36 to 40, 41 to 45 and 46 to 50, so the three notes are never the same.
    for (int note = 0; note < 3; ++note) host.Note(36 + 5 * note + Below(5), 100);
  }

  std::vector<double> Edges(int frames) { return mEdges.Find(host.Render(frames)); }

  std::string Switch() {
    const struct {
      const char* name;
      // The new value is drawn from 0 to values - 1 and may be the one already set.
      int slot, values;
    } kSwitches[] = {{"waveform", kSlotWaveform, 9}, {"unison", kSlotUnison, 9},
                     {"filter", kSlotFilterType, 4}, {"filter style", kSlotFilterStyle, 4},
                     {"effect", kSlotFxOn, 2},       {"effect's type", kSlotFxType, 4},
                     {"solo", kSlotSolo, 2},         {"on", kSlotOscOn, 2}};
    constexpr int kBlockSwitches = int(std::size(kSwitches));
    // The eight rows of the table take 0 to 7, and 8 to 19 become cases 0 to 11 below. A new row
    // widens the draw by itself, but a new case needs a larger 12.
    const int block = Below(kPlaying), what = Below(kBlockSwitches + 12);
    if (what < kBlockSwitches) {
      SetSlot(block, kSwitches[what].slot, Below(kSwitches[what].values));
      return kSwitches[what].name;
    }
    const auto turn = [&](int param) {
      host.Automate(param, Below(101) / 100.0);
      return "knob " + std::string(fx.GetParam(param)->Name());
    };
    switch (what - kBlockSwitches) {
      case 0:
      case 1:
        return turn(FxParamLayout::Block(block, Below(kBlockSlots)));
      case 2:
      case 3:
        return turn(kParamFirstPedal + Below(kPedalParams));
      case 4:
        host.Automate(kParamMacro + Below(kMacros), Below(101) / 100.0);
        return "macro";
      case 5:
      case 6: {
        BlockLinks& links = fx.engines[size_t(block)]->links;
        const int slot = Below(kBlockSlots);
        // A macro gets the link in 60% of the draws, the wheel in 30% of the other 40%, which is
        // 12%, and an LFO in the remaining 28%.
        iplug::Relaxed<double>& depth = Chance(60)   ? links.macroLinks[Below(kMacros)][slot]
                                        : Chance(30) ? links.perfLinks[kModWheel][slot]
                                                     : links.lfoLinks[Below(kLfos)][slot];
        // Toggles the link: an existing depth goes to 0, and 0 becomes a depth from -1 to 1 in
        // steps of 0.01. A draw of 100 gives 0 and leaves it unlinked.
        depth = depth == 0 ? Below(201) / 100.0 - 1 : 0;
        links.changed = true;
        // Looked up by the bare slot without Block(), so the label doesn't tell which block was
        // linked.
        return "link " + std::string(fx.GetParam(slot)->Name());
      }
      case 7: {
        // These links are counted from kFirstGlobal, not from parameter 0.
        const int global = kParamFirstPedal - kFirstGlobal + Below(kPedalParams);
        iplug::Relaxed<double>& depth = fx.links.macroGlobalLinks[Below(kMacros)][global];
        depth = depth == 0 ? Below(201) / 100.0 - 1 : 0;
        fx.links.changed = true;
        return "pedal's link";
      }
      case 8:
        // The first two can't be the same pedal, but the third may repeat one of them.
        fx.ArrangePedals({{Below(5)}, {5 + Below(5)}, {Below(kPedals)}});
        return "pedals' order";
      case 9:
        host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kController, 0, 1, Below(128)));
        return "wheel";
      case 10:
        fx.UnserializeState(mSaved, 0);
        return "preset";
      default:
        // Only 11 gets here. Notes 36 to 47 overlap the held ones, so a held note may be struck
        // again.
        host.Note(36 + Below(12), 100);
        return "note";
    }
  }

 private:
  static constexpr int kPlaying = 3;

  // Gives 0 to n - 1, so n must be above 0. A plain remainder is the same with every standard
  // library, which the standard distributions don't promise.
  int Below(int n) { return int(mRandom() % unsigned(n)); }
  bool Chance(int percent) { return Below(100) < percent; }

  std::mt19937 mRandom;
  iplug::ByteChunk mSaved;
  EdgeFinder mEdges;
};

TEST(EffectSwitching, HeldNotesGoOnWithoutAClick) { SearchForClicks<SwitchedEffect>(); }

// A sine hides nothing.
TEST(EffectSwitching, MacrosAndTheirLinksMoveABlockSoftly) {
  for (int slot : {kSlotPan, kSlotVelSens, kSlotFilterEnvAmount, kSlotFxDrive, kSlotFxBias,
                   kSlotFxMix, kSlotAntiAlias}) {
    // Both ways end with the macro and the depth at 1. Linked, the depth is there from the start
    // and the macro jumps from 0 to 1; otherwise the macro waits at 1 and the depth jumps.
    for (bool linked : {false, true}) {
      PlayedEffect played;
      played.SetSlot(0, kSlotVolume, 100);
      played.SetSlot(0, kSlotFilterType, zarvine::kFilterLowPass);
      played.SetSlot(0, kSlotFxOn, 1);
      played.SetSlot(0, kSlotFxMix, 20);
      iplug::Relaxed<double>& depth = played.fx.engines[0]->links.macroLinks[0][slot];
      depth = linked;
      played.Set(kParamMacro, !linked);
      played.host.Note(33, 100);
      EdgeFinder edges;
      // The result is dropped: the start of the note is not what is tested, and the finder has
      // then seen the settled sound.
      edges.Find(played.host.Render(24000));
      if (linked) played.Set(kParamMacro, 1);
      depth = 1;
      played.fx.engines[0]->links.changed = true;
      EXPECT_LT(Highest(edges.Find(played.host.Render(2400)), 0, 2400), 0.02)
          << slot << (linked ? ": macro" : ": link");
    }
  }
}

TEST(EffectSwitching, ALinkOfAMacroAtRestIsNotHeard) {
  Sound sounds[2];
  for (int linked : {0, 1}) {
    PlayedEffect played;
    played.host.Note(45, 100);
    played.host.Render(24000);
    played.fx.engines[0]->links.macroLinks[0][kSlotVolume] = linked;
    // Raised in both runs, so that the depth is the only difference between them.
    played.fx.engines[0]->links.changed = true;
    sounds[linked] = played.host.Render(4800);
  }
  // Without this, two silent renders would pass as equal.
  EXPECT_GT(sounds[0].Peak(), 0.01);
  EXPECT_EQ(sounds[0].channels, sounds[1].channels);
}

}  // namespace
}  // namespace fxedition
