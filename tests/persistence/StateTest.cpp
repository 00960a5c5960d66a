#include <gtest/gtest.h>

#include <cmath>
#include <thread>

#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "persistence/History.h"
#include "persistence/StateChunk.h"
#include "support/ScratchFolder.h"
#include "support/TestHost.h"
#include "support/UsedInstrument.h"

namespace zarvine {
namespace {

using iplug::ByteChunk;

ByteChunk Save(Zarvine& synth) {
  ByteChunk chunk;
  EXPECT_TRUE(synth.SerializeState(chunk));
  return chunk;
}

// The section that holds the first difference, or "".
std::string Difference(const ByteChunk& a, const ByteChunk& b) {
  const int size = std::min(a.Size(), b.Size());
  const int at = int(std::mismatch(a.Data(), a.Data() + size, b.Data()).first - a.Data());
  if (at == size) return a.Size() == b.Size() ? "" : "the sizes differ";
  const auto decoded = DecodeState(a);
  for (int s = 0; s < kStateSections; ++s) {
    const SectionSpan span = decoded->sections[size_t(s)];
    if (at < span.begin || at >= span.end) continue;
    return "section " + std::to_string(s) + " at " + std::to_string(at - span.begin);
  }
  return "at " + std::to_string(at);
}

ByteChunk Cut(const ByteChunk& chunk, int begin, int end) {
  ByteChunk part;
  part.Append(chunk.Data() + begin, size_t(end - begin));
  return part;
}

template <typename T>
void Overwrite(ByteChunk& chunk, int position, T value) {
  std::memcpy(chunk.Data() + position, &value, sizeof value);
}

class State : public testing::Test {
 protected:
  const ScratchFolder folder;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
};

// Stored states and other programs rely on these places.
TEST_F(State, OfAFreshInstrumentHasItsSectionsInTheirPlaces) {
  const ByteChunk chunk = Save(synth);
  const struct {
    int position;
    std::string_view bytes;
  } marks[] = {{0, "ZVST"},
               {199624, {"\x37\x13\0\0", 4}},
               {468296, {"\xf1\xc0\0\0", 4}},
               {470260, {"\xb5\xa4\0\0", 4}},
               {517460, "TSRP"},
               {547356, "PLPS"},
               {572210, "OCSO"},
               {767734, "HCKS"},
               {768064, "SSWV"},
               {798172, "LFKH"},
               {798177, "2KNL"}};
  for (const auto& [position, bytes] : marks) {
    ASSERT_GE(chunk.Size(), position + 4);
    EXPECT_EQ(std::string_view(reinterpret_cast<const char*>(chunk.Data()) + position, 4), bytes)
        << position;
  }
  const auto decoded = DecodeState(chunk);
  ASSERT_EQ(decoded->verdict, StateVerdict::kLoadable);
  EXPECT_EQ(decoded->end, chunk.Size());
  const std::pair<StateSection, int> unmarked[] = {{kSectionParams, 44},
                                                   {kSectionOscillators, 28068},
                                                   {kSectionPerformanceLinks, 199644},
                                                   {kSectionGlobalLfoLinks, 269812},
                                                   {kSectionStages, 468252}};
  for (const auto& [section, position] : unmarked) {
    EXPECT_EQ(decoded->sections[section].begin, position) << section;
  }
}

TEST_F(State, OfAFullyUsedInstrumentComesBackToTheSameBytesAndTheSameSound) {
  UseEverything(synth, folder.Path());
  const ByteChunk chunk = Save(synth);
  TestHost other;
  Zarvine& loaded = other.Make<Zarvine>();
  ASSERT_EQ(loaded.UnserializeState(chunk, 0), chunk.Size());
  EXPECT_EQ(Difference(chunk, Save(loaded)), "");
  EXPECT_FALSE(loaded.history.CanUndo());

  for (TestHost* each : {&host, &other}) {
    each->Note(50, 100, 100, 20000);
    each->Note(57, 70, 9000, 20000);
  }
  const Sound first = host.Render(48000), again = other.Render(48000);
  EXPECT_GT(first.Peak(), 0.01);
  EXPECT_TRUE(first.channels == again.channels);
}

// Else the next preset takes unsaved work away unasked.
TEST_F(State, KnowsWhetherTheSoundIsThatOfItsPreset) {
  for (bool modified : {true, false}) {
    synth.stateModified = modified;
    const ByteChunk chunk = Save(synth);
    synth.stateModified = !modified;
    EXPECT_EQ(synth.UnserializeState(chunk, 0), chunk.Size());
    EXPECT_EQ(bool(synth.stateModified), modified);
  }
}

// The next note may come with the next frame.
TEST_F(State, LinksArpeggiatorsAtOnce) {
  synth.GetParam(ParamIndex::Block(2, kSlotArpOn))->Set(1);
  synth.arpLink[0] = 1;
  synth.arpLink[1] = 2;
  const ByteChunk chunk = Save(synth);
  TestHost other;
  Zarvine& loaded = other.Make<Zarvine>();
  loaded.UnserializeState(chunk, 0);
  EXPECT_TRUE(loaded.engines[0].arp.on);
}

TEST_F(State, ThatEndsBetweenSectionsLoadsWithoutThem) {
  UseEverything(synth, folder.Path());
  const ByteChunk chunk = Save(synth);
  const StateSections sections = DecodeState(chunk)->sections;
  // Without an arrangement, or whole.
  const StateSection lasts[] = {kSectionOscillators, kSectionPerformanceLinks, kSectionStages,
                                kSectionTune,        kSectionBreathLinks,      kSectionOneKeyFlip};
  for (StateSection last : lasts) {
    SCOPED_TRACE(last);
    TestHost other;
    Zarvine& used = other.Make<Zarvine>();
    UseEverything(used, folder.Path(), 2);
    const int end = sections[last].end;
    ASSERT_EQ(used.UnserializeState(Cut(chunk, 0, end), 0), end);

    const auto left = DecodeState(Save(used));
    const SavedOscillator& oscillator = left->state.oscillators[5];
    const auto has = [&](StateSection section) { return section <= last; };
    EXPECT_EQ(oscillator.links.own[kOwnLfo][kSlotFine],
              synth.engines[5].modulation.depths.own[0][kSlotFine]);
    EXPECT_EQ(oscillator.links.own[kOwnArpNote][kSlotFine], 0);
    EXPECT_EQ(oscillator.links.shared[kSharedOsc][kSlotFine] != 0, has(kSectionOscLinks));
    EXPECT_EQ(oscillator.arpLink, has(kSectionArpLink) ? 3 : -1);
    EXPECT_EQ(oscillator.media.samplePath.empty(), !has(kSectionSamplePaths));
    EXPECT_EQ(left->state.stages,
              has(kSectionStages) ? synth.pedals.Stages() : used.pedals.Stages());
    EXPECT_EQ(left->state.chord.empty(), !has(kSectionScaleAndChord));
    EXPECT_EQ(left->state.project.audioTracks.size(), has(kSectionProject) ? 2u : 1u);
  }
}

TEST_F(State, ThatIsRefusedChangesNothing) {
  UseEverything(synth, folder.Path());
  synth.history.Reset();
  synth.SendParameterValueFromUI(kParamMasterVolume, 0.3);
  const ByteChunk before = Save(synth);
  TestHost other;
  const ByteChunk fresh = Save(other.Make<Zarvine>());
  const StateSections sections = DecodeState(fresh)->sections;

  const auto changed = [&](int position, int32_t value) {
    ByteChunk chunk = fresh;
    Overwrite(chunk, position, value);
    return chunk;
  };
  const struct {
    const char* what;
    ByteChunk chunk;
    int notice = kNoPresetNotice;
  } cases[] = {
      {"nothing", {}},
      {"no header's length", Cut(fresh, 0, 43)},
      {"cut among the parameters", Cut(fresh, 0, 20000)},
      {"cut in a section", Cut(fresh, 0, sections[kSectionOscLinks].end - 1)},
      {"cut in the arrangement", Cut(fresh, 0, sections[kSectionProject].end - 1)},
      {"a newer version", changed(4, 2), kIncompatiblePreset},
      {"another format", changed(12, 2), kIncompatiblePreset},
      {"no format", changed(12, 0)},
      {"too many stages", changed(sections[kSectionStages].begin, 89)},
      {"a stage of more nodes than there are bytes",
       changed(sections[kSectionStages].begin + 4, 1 << 30)},
      {"a negative number of points", changed(sections[kSectionOscillators].begin + 4, -1)},
  };
  for (const auto& [what, chunk, notice] : cases) {
    SCOPED_TRACE(what);
    EXPECT_EQ(synth.UnserializeState(chunk, 0), -1);
    EXPECT_EQ(synth.requests.newerPresetNotice, notice);
    EXPECT_EQ(Difference(before, Save(synth)), "");
    EXPECT_TRUE(synth.history.CanUndo());
  }
}

TEST_F(State, OfANewerRevisionLoadsWhatIsKnown) {
  UseEverything(synth, folder.Path());
  ByteChunk chunk = Save(synth);
  Overwrite(chunk, 16, 9);
  TestHost other;
  Zarvine& loaded = other.Make<Zarvine>();
  EXPECT_GT(loaded.UnserializeState(chunk, 0), 0);
  EXPECT_EQ(loaded.requests.newerPresetNotice, kNewerPreset);
  EXPECT_EQ(Difference(Save(synth), Save(loaded)), "");
}

TEST_F(State, OfAnOldUnisonKeepsTheStrengthOfItsModulation) {
  const auto param = [](int slot) { return 44 + 8 * slot; };  // of the first oscillator
  ByteChunk chunk = Save(synth);
  Overwrite(chunk, 16, 4);
  Overwrite(chunk, param(kSlotUnison), 4.0);
  Overwrite(chunk, param(kSlotDfm), 1.0);
  Overwrite(chunk, param(kSlotDfmGain), 80.0);
  for (const auto& [sendTo, gain] : {std::pair{1.0, 80.0}, {2.0, 20.0}, {3.0, 20.0}}) {
    Overwrite(chunk, param(kSlotSendTo), sendTo);
    EXPECT_GT(synth.UnserializeState(chunk, 0), 0);
    EXPECT_EQ(synth.ParamValue(kSlotDfmGain), gain) << sendTo;
    EXPECT_EQ(synth.requests.legacyDetuneNotice, gain < 80) << sendTo;
  }
}

// The oldest states begin with their parameters.
TEST_F(State, WithoutAHeaderIsRecognisedByItsLayout) {
  for (int params : {202, 215, 7}) {
    SCOPED_TRACE(params);
    ByteChunk chunk;
    for (int i = 0; i < 2350; ++i) chunk.Put(i == 3 * params + 1 ? 2.0 : i == 2203 ? 0.25 : 0.0);
    chunk.Put(int32_t(8));
    for (int o = 0; o < 8; ++o) {
      for (int shape = 0; shape < 5; ++shape) {
        chunk.Put(int32_t(2));
        for (double value : {0.0, 0.5, 1.0, 0.5}) chunk.Put(value);
      }
      for (int i = 0; i < 12 * params; ++i) chunk.Put(i == 2 ? 0.5 : 0.0);
    }
    chunk.Put(int32_t(4919));
    ASSERT_EQ(synth.UnserializeState(chunk, 0), chunk.Size());
    EXPECT_EQ(synth.ParamValue(ParamIndex::Block(3, kSlotWaveform)), 2);
    EXPECT_EQ(synth.ParamValue(kParamMacro), 0.25);
    EXPECT_EQ(synth.ParamValue(kParamTune), synth.GetParam(kParamTune)->Default());
    EXPECT_EQ(synth.engines[7].drawnWave.Lookup(0.3), 0.5);
    EXPECT_EQ(synth.engines[7].modulation.depths.own[kOwnLfo][2], 0.5);
  }
}

// One such value in a reverb would mute an instrument for good.
TEST_F(State, ReadsWhatIsNoNumberAsTheDefault) {
  ByteChunk chunk = Save(synth);
  const StateSections sections = DecodeState(chunk)->sections;
  const double nan = std::nan(""), infinity = HUGE_VAL;
  Overwrite(chunk, 44 + 8 * kParamReverbDecay, nan);
  Overwrite(chunk, 44 + 8 * kSlotVolume, infinity);
  Overwrite(chunk, sections[kSectionOscillators].begin + 8, nan);  // a point
  Overwrite(chunk, sections[kSectionPerformanceLinks].begin, -infinity);
  Overwrite(chunk, sections[kSectionVideos].begin + 16, nan);  // an end
  Overwrite(chunk, sections[kSectionSwing].begin + 4, nan);
  ASSERT_GT(synth.UnserializeState(chunk, 0), 0);
  TestHost other;
  EXPECT_EQ(Difference(Save(other.Make<Zarvine>()), Save(synth)), "");
}

TEST_F(State, BringsLinksAndShapesIntoTheirRange) {
  ByteChunk chunk = Save(synth);
  const StateSections sections = DecodeState(chunk)->sections;
  Overwrite(chunk, sections[kSectionOscillators].begin + 8 + 8, 1e30);  // height of the first point
  Overwrite(chunk, sections[kSectionPerformanceLinks].begin, -1e300);
  ASSERT_GT(synth.UnserializeState(chunk, 0), 0);
  EXPECT_EQ(synth.engines[0].drawnWave.points[0].y, 1);
  EXPECT_EQ(synth.engines[0].modulation.depths.shared[kSharedModWheel][0], -1);
}

TEST_F(State, KeepsEachPedalOnceAndOnlyThoseThatThereAre) {
  UseEverything(synth, folder.Path());
  ByteChunk chunk = Save(synth);
  const int stages = DecodeState(chunk)->sections[kSectionStages].begin;
  // {{chorus}, {EQ, reverb 2}, {volume 3}}
  Overwrite(chunk, stages + 16, int32_t(kPedalChorus));
  Overwrite(chunk, stages + 20, int32_t(88));
  ASSERT_GT(synth.UnserializeState(chunk, 0), 0);
  EXPECT_EQ(synth.pedals.Stages(), (FxChainStages{{kPedalChorus}, {}, {12}}));
}

// Hosts load in threads of their own, and may save again before the editor has noticed.
TEST_F(State, ComesBackOnAHostsThreadToo) {
  UseEverything(synth, folder.Path());
  const ByteChunk chunk = Save(synth);
  TestHost other;
  Zarvine& loaded = other.Make<Zarvine>();
  std::thread([&] {
    EXPECT_EQ(loaded.UnserializeState(chunk, 0), chunk.Size());
    EXPECT_EQ(Difference(chunk, Save(loaded)), "");
  }).join();
  other.Render(4800);
  EXPECT_EQ(Difference(chunk, Save(loaded)), "");
  EXPECT_EQ(loaded.engines[1].drawnWave.points, synth.engines[1].drawnWave.points);
}

}  // namespace
}  // namespace zarvine
