#include "ui/shell/HintTexts.h"

#include <gtest/gtest.h>

namespace zarvine {
namespace {

TEST(HintTexts, IdsFirstThenTags) {
  const struct {
    int id, tag;
    const char* text;
  } cases[] = {
      {2529, -1, "FX EQ Slope: Adjusts filter steepness (12-24 dB/oct)."},
      {2864, -1, "FX Reverb Tab: Toggle Basic/Advanced controls."},
      {41, 32, "Cutoff: Filter frequency."},
      {260, -1, "Cutoff: Filter frequency."},
      {72, -1, "LFO Rate: Speed of modulation."},
      {2357, -1, "Rnd Note: Randomizes pitch per step; 1.00 is up to an octave."},
      {2350, -1, ""},
      {46, -1, ""},
      {46, 1454, "Transistor Ladder: Creamy, smooth (Classic Bass & Leads)"},
      {-7, 9961,
       "MIDI Sequencer: Arrange MIDI, audio and automation. Sequence data is saved in presets."},
      {AmountHint(41, 14), -1, "LFO 2 (OSC 1) Amount: Drag up/down to adjust intensity."},
      {AmountHint(0, 50), 32, "ARP 2 Velocity Amount: Drag up/down to adjust intensity."},
      {AmountHint(3502, 87), 32, "ARP 8 Step Amount: Drag up/down to adjust intensity."},
      {AmountHint(0, 99), 32, "Mod Amount: Drag up/down to adjust intensity."},
      {50124, -1, "OSC 5: Click to scroll viewport to Oscillator 5."},
  };
  for (const auto& c : cases) EXPECT_EQ(GetHint(c.id, c.tag), c.text) << c.id << ", " << c.tag;
  EXPECT_EQ(AmountHint(41, 14), 9114);
}

}  // namespace
}  // namespace zarvine
