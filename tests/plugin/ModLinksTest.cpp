#include "plugin/ModLinks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <random>
#include <set>
#include <vector>

#include "engine/ZarvineDSP.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

constexpr int kBlockParams = kOscillators * kBlockSlots;  // 1752
constexpr int kFirstRandom = 2352, kFirstMacro = 2203;

// What links should do, by the numbers of sources and parameters alone.
struct Model {
  using Link = std::pair<int, int>;  // source, parameter
  std::map<Link, double> depths;

  static int OwnerOf(int source) {  // oscillator; -1: all share it
    if (source >= 13 && source < 45) return (source - 13) / 4;
    if (source >= 45 && source < 69) return (source - 45) / 3;
    return source >= 80 ? source - 80 : -1;
  }
  static int KindOf(int source) {  // the same for the same source of every oscillator
    if (source >= 13 && source < 45) return (source - 13) % 4;
    return source >= 80 ? 7 : 4 + (source - 45) % 3;
  }
  static int BlockOf(int param) {  // -1: all share it
    if (param < kBlockParams) return param / kBlockSlots;
    return param >= kFirstRandom && param < kFirstRandom + 32 ? (param - kFirstRandom) / 4 : -1;
  }
  static bool Allows(int source, int param) {
    if (source == 79 || (param >= kBlockParams && param < 2200) || param > 3502) return false;
    const int slot = param % kBlockSlots, owner = OwnerOf(source), block = BlockOf(param);
    if (param < kBlockParams &&
        (slot == 6 || slot == 40 || slot == 170 || (slot >= 178 && slot <= 189))) {
      return false;
    }
    if (param == 2200 || param == kParamPitchBendRange || param == kParamModWheelRatio)
      return false;
    if (source < 8 && param == kFirstMacro + source) return false;
    return owner < 0 || block < 0 || owner == block;
  }

  // Macros that are moved by what they move, after one more link.
  bool ClosesRing(int source, int param) const {
    if (source >= 8 || param < kFirstMacro || param >= kFirstMacro + 8) return false;
    std::vector<int> open{param - kFirstMacro};
    std::set<int> moved(open.begin(), open.end());
    while (!open.empty()) {
      const int from = open.back();
      open.pop_back();
      for (int to = 0; to < 8; ++to) {
        if (!depths.contains({from, kFirstMacro + to}) || !moved.insert(to).second) continue;
        open.push_back(to);
      }
    }
    return moved.contains(source);
  }
  bool Takes(int source, int param) const {  // a click
    return depths.contains({source, param}) ||
           (Allows(source, param) && !ClosesRing(source, param));
  }

  void Set(int source, int param, double depth) {
    if (!Takes(source, param)) return;
    depths.erase({source, param});
    if (std::abs(depth) <= 1e-15) return;
    if (OwnerOf(source) >= 0 && BlockOf(param) < 0) {  // one oscillator at a time
      std::erase_if(depths, [&](const auto& link) {
        const int other = link.first.first;
        return link.first.second == param && OwnerOf(other) >= 0 && KindOf(other) == KindOf(source);
      });
    }
    depths[{source, param}] = std::clamp(depth, -1.0, 1.0);
  }
  void Toggle(int source, int param) {
    const bool linked = depths.contains({source, param});
    const int slot = param < kBlockParams ? param % kBlockSlots : -1;
    const bool isAlone = source < 8 && slot != 30 && (slot < 215 || slot > 218);  // blend, gains
    for (int macro = 0; !linked && Takes(source, param) && isAlone && macro < 8; ++macro) {
      depths.erase({macro, param});
    }
    Set(source, param, linked ? 0 : 1);
  }
};

int Difference(const Zarvine& plugin, const Model& model) {
  int wrong = 0;
  size_t found = 0;
  for (const ModLink& link : GetAllLinks(plugin)) {
    const auto expected = model.depths.find({link.source, link.param});
    const bool isRight = expected != model.depths.end() && expected->second == link.depth;
    if (!isRight) ADD_FAILURE() << link.source << " moves " << link.param << " by " << link.depth;
    wrong += !isRight;
    ++found;
  }
  for (const auto& [link, depth] : model.depths) {
    wrong += GetLinkDepth(plugin, link.first, link.second) != depth;
  }
  return wrong + int(found != model.depths.size());
}

TEST(ModLinks, BehaveAsTheirModel) {
  TestHost host;
  auto& plugin = host.Make<Zarvine>();
  Model model;
  std::mt19937 random(7);
  const auto pick = [&random](int first, int last) {
    return std::uniform_int_distribution(first, last)(random);
  };
  const std::pair<int, int> regions[] = {{0, 1751},    {40, 60},     {1752, 2199}, {2200, 2213},
                                         {2350, 2383}, {2384, 3502}, {219, 259},   {2203, 2210}};
  const auto edit = [&] {
    for (int i = 0; i < 20000; ++i) {
      const int source = pick(0, 87);
      const auto [first, last] = regions[pick(0, 7)];
      // Few parameters, so that links meet.
      const int param = std::min(first + pick(0, 40), last);
      if (i % 3 == 0) {
        const double depth = pick(0, 4) == 0 ? 0 : pick(-15, 15) / 10.0;
        SetLinkDepth(plugin, source, param, depth);
        model.Set(source, param, depth);
      } else {
        const bool takes = model.Takes(source, param);
        ASSERT_EQ(ToggleLink(plugin, source, param), takes) << source << " " << param;
        model.Toggle(source, param);
      }
      if (i % 500 != 0) continue;
      ASSERT_EQ(Difference(plugin, model), 0) << source << " " << param;
    }
  };
  plugin.RecordCompoundEdit(edit);  // thousands of steps would take long
  ASSERT_GT(model.depths.size(), 1000u);
  EXPECT_EQ(Difference(plugin, model), 0);

  iplug::ByteChunk saved;
  ASSERT_TRUE(plugin.SerializeState(saved));
  TestHost secondHost;
  auto& second = secondHost.Make<Zarvine>();
  second.UnserializeState(saved, 0);
  secondHost.Render(4800);
  EXPECT_EQ(Difference(second, model), 0);
}

TEST(ModLinks, AMacroTakesThePlaceOfAnother) {
  TestHost host;
  auto& plugin = host.Make<Zarvine>();
  AddLink(plugin, kSourceMacro + 4, 41);
  SetLinkDepth(plugin, kSourceVelocity, 41, 0.5);
  AddLink(plugin, kSourceMacro + 1, 41);
  const auto links = GetLinks(plugin, 41);
  ASSERT_EQ(links.size(), 2u);
  EXPECT_EQ(links[0].source, kSourceMacro + 1);
  EXPECT_EQ(links[0].depth, 1);
  EXPECT_EQ(links[1].depth, 0.5);
  SetLinkDepth(plugin, kSourceMacro + 1, 41, 0.2);
  AddLink(plugin, kSourceMacro + 1, 41);  // the same again: whole
  EXPECT_EQ(GetLinkDepth(plugin, kSourceMacro + 1, 41), 1);

  for (int macro = 0; macro < 3; ++macro) ToggleLink(plugin, kSourceMacro + macro, kSlotBlend);
  EXPECT_EQ(GetLinks(plugin, kSlotBlend).size(), 3u);  // a blend keeps what is pressed onto it
  AddLink(plugin, kSourceMacro + 4, kSlotBlend);
  EXPECT_EQ(GetLinks(plugin, kSlotBlend).size(), 1u);
}

// Patches can hold links to what takes none any more.
TEST(ModLinks, ALinkThatDoesNothingCanBeRemoved) {
  TestHost host;
  auto& plugin = host.Make<Zarvine>();
  for (const int param : {int(kParamMasterVolume), int(kSlotPulseWidthRandom)}) {
    RestoreLinkDepth(plugin, kSourceVelocity, param, 0.5);
    SetLinkDepth(plugin, kSourceVelocity, param, 0.7);
    EXPECT_EQ(GetLinkDepth(plugin, kSourceVelocity, param), 0.5);
    SetLinkDepth(plugin, kSourceVelocity, param, 0);
    EXPECT_TRUE(GetAllLinks(plugin).empty());
    RestoreLinkDepth(plugin, kSourceVelocity, param, 0.5);
    EXPECT_TRUE(ToggleLink(plugin, kSourceVelocity, param));
    EXPECT_TRUE(GetAllLinks(plugin).empty());
  }
}

// In any order, also when one moves the next.
TEST(ModLinks, MacrosFollowOthersAtOnce) {
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  SetLinkDepth(synth, kSourceMacro + 5, kParamMacro + 3, 0.5);
  SetLinkDepth(synth, kSourceMacro + 3, kParamMacro, 0.5);
  host.Render(256);  // takes the links over
  synth.HostSetParameter(kParamMacro + 5, 0.9);
  host.Render(256);
  const auto& macros = synth.engines[0].modulation.macro;
  EXPECT_NEAR(macros[5], 0.8, 1e-9);
  EXPECT_NEAR(macros[3], 0.8, 1e-9);
  EXPECT_NEAR(macros[0], 0.8, 1e-9);
}

}  // namespace
}  // namespace zarvine
