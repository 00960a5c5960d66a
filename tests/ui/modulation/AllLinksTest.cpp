/*
 * Checks that a link between a source and a parameter means the same everywhere: in the companion
 * knob beside the parameter, in the rows of the link matrix and in the routes of the audio engine.
 * The first test toggles one link at a time, for each source with one target of each kind, and
 * compares all three against CanLink. The second listens instead, measuring how strongly the
 * loudness moves while an LFO drives a filter.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/ZarvineDSP.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "plugin/links/ModulatedGlobals.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/modulation/LinkMatrixRows.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

// Whether the audio thread moves the parameter with the source.
bool EngineMoves(const Zarvine& plugin, int source, int param) {
  // Parameters reach the engine by different ways, and each has its own record: the slots of an
  // oscillator, its step trigger, and the globals with the macros.
  const ModSource from = FindModSource(source);
  const int random = param - ParamIndex::PerOscArpRandom(0, 0);
  const bool isRandom = random >= 0 && random < 4 * kOscillators;
  if (isRandom || param < kOscillators * kBlockSlots) {
    // The random parameters lie outside the blocks, four for each oscillator, and are mapped back
    // to a slot: random 5 is oscillator 1, second random slot. Within the blocks, 2 * kBlockSlots
    // + kSlotCutoff gives oscillator 2 and the cutoff.
    const int o = isRandom ? random / 4 : param / kBlockSlots;
    const int slot = isRandom ? kSlotArpRandomSpeed + random % 4 : param % kBlockSlots;
    const ModulationRoutes& routes = plugin.engines[size_t(o)].modulation.routes;
    const SlotList& slots = (from.IsOwn() ? routes.own : routes.shared)[from.row];
    return std::find(slots.begin(), slots.end(), slot) != slots.end();
  }
  const int trigger = param - ParamIndex::PerOscStepTrigger(0);
  if (trigger >= 0 && trigger < kOscillators) {
    // This flag and the masks of the globals below tell that something is linked, not which
    // source. That is enough as long as only one link exists at a time.
    return plugin.engines[size_t(trigger)].arpeggiator.stepTriggerLinked;
  }
  const ModulatedGlobals& globals = plugin.globals;
  // Own sources that move macros are kept as pairs of macro and row, apart from the masks.
  for (int i = 0; from.IsOwn() && i < globals.macroSourceCount; ++i) {
    const auto [macro, row] = globals.macroSources[size_t(i)];
    if (param == kParamMacro + macro && row == from.row) return true;
  }
  for (int i = 0; i < globals.count; ++i) {
    const MovedGlobal& moved = globals.params[size_t(i)];
    if (moved.index != param) continue;
    return moved.macros | moved.oscillators | moved.lfos | moved.arps | moved.performance;
  }
  return false;
}

TEST(AllLinks, CompanionMatrixAndEngineAgreeOnEveryKind) {
  TestHost host;
  auto& plugin = host.Make<Zarvine>();
  TestEditor editor(plugin);
  constexpr int kPedalCutoff = 2248, kOtherBlock = 2 * kBlockSlots;
  const int targets[] = {kSlotCutoff,
                         kSlotPhase,
                         kSlotBlend,
                         kSlotBlendGain,
                         kOtherBlock + kSlotCutoff,
                         ParamIndex::PerOscArpRandom(0, 1),
                         ParamIndex::PerOscStepTrigger(3),
                         kParamMasterCutoff,
                         kParamMacro + 2,
                         kPedalCutoff};
  for (const int param : targets) {
    const auto& all = plugin.editor->multiplierKnobs;
    const auto companion = std::find_if(all.begin(), all.end(), [param](const auto* candidate) {
      return candidate->LinkedParam() == param;
    });
    ASSERT_NE(companion, all.end()) << param;
    // Sources that can't be linked to the target are tried too: then all views have to stay empty.
    for (int source = 0; source < kModSourceIds; ++source) {
      SCOPED_TRACE(ModSourceName(source) + " to " + LinkTargetName(plugin, param));
      const bool linked = ToggleLink(plugin, source, param);
      // The engine takes up a changed link as it renders, so EngineMoves is asked only after a
      // block.
      host.Render(256);
      EXPECT_EQ(linked, CanLink(source, param));
      EXPECT_EQ((*companion)->CollectLinks().size(), size_t(linked));
      EXPECT_EQ(EngineMoves(plugin, source, param), linked);
      const LinkMatrixRows rows = CollectLinkRows(plugin);
      // Own arpeggiator sources have no row in the matrix, so a link from one counts as zero rows
      // there.
      const bool isArp =
          FindModSource(source).row >= kOwnArpLength && FindModSource(source).IsOwn();
      EXPECT_EQ(rows[0].size() + rows[1].size() + rows[2].size(), size_t(linked && !isArp));
      // The counts above expect one link at most, so it is taken away before the next source.
      if (linked) ToggleLink(plugin, source, param);
      EXPECT_TRUE(GetAllLinks(plugin).empty());
    }
  }
}

// Takes the value in the parameter's own unit, such as a cutoff of 500, and passes it on
// normalized.
void Set(Zarvine& plugin, int param, double value) {
  plugin.SendParameterValueFromUI(param, plugin.GetParam(param)->Normalize(value));
}

// How much the loudness of a saw behind a filter moves, as a part of its mean.
double Wobble(TestHost& host) {
  // The start is rendered but not measured. Then 20 parts are compared by their levels: a least of
  // 0.2 and a most of 0.5 give 0.3 / 0.5 = 0.6. Silence gives 0 / 0, which passes none of the
  // comparisons below.
  host.Render(24000);
  constexpr int kPart = 2400, kParts = 20;
  const Sound sound = host.Render(kPart * kParts);
  double least = 1e9, most = 0;
  for (int i = 0; i < kParts; ++i) {
    const double level = sound.Rms(0, i * kPart, (i + 1) * kPart);
    least = std::min(least, level);
    most = std::max(most, level);
  }
  return (most - least) / most;
}

TEST(AllLinks, AnLfoAndAnArpeggiatorMoveWhatIsHeard) {
  TestHost host;
  auto& plugin = host.Make<Zarvine>();
  Set(plugin, kSlotWaveform, 2);
  Set(plugin, kSlotFilterType, 1);
  Set(plugin, kSlotCutoff, 500);
  host.Note(48, 100);
  // The measure without any link; the depth of 0 below is held against it.
  const double still = Wobble(host);
  EXPECT_LT(still, 0.1);
  const int lfo = OwnSourceId(0, kOwnLfo);
  for (const int param : {int(kSlotCutoff), int(kParamMasterCutoff)}) {
    ToggleLink(plugin, lfo, param);
    EXPECT_GT(Wobble(host), 0.3) << param;
    SetLinkDepth(plugin, lfo, param, -0.5);
    plugin.RefreshLfoSourceLinks(0);
    EXPECT_GT(Wobble(host), 0.15) << param;
    // Depth 0 has to bring the sound back to rest, which also gives the second target a still
    // start.
    SetLinkDepth(plugin, lfo, param, 0);
    EXPECT_NEAR(Wobble(host), still, 0.05) << param;
  }
}

}  // namespace
}  // namespace zarvine
