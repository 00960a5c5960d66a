#include "plugin/LinkReach.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>

#include "engine/ZarvineDSP.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

using Values = std::map<int, double>;

struct Heard {
  double level, right, brightness, pitch;
};

Heard Listen(TestHost& host, Zarvine& synth, const Values& values) {
  for (const auto& [param, value] : values) {
    synth.SendParameterValueFromUI(param, synth.GetParam(param)->Normalize(value));
  }
  host.Render(4800);
  host.Note(57, 64);
  host.Render(36000);  // envelopes and smoothed values arrive
  const Sound sound = host.Render(24000);
  double steps = 0;
  for (size_t i = 1; i < 24000; ++i) {
    steps += std::pow(sound.channels[0][i] - sound.channels[0][i - 1], 2);
  }
  const double level = sound.Rms(0);
  return {level, sound.Rms(1), std::sqrt(steps / 24000) / level, sound.Frequency(0)};
}

// With the knob where the arc of its link ends, the sound is that of the link.
TEST(LinkReach, IsWhereTheKnobSoundsAsItsLinkDoes) {
  const Values filter{{kSlotWaveform, kWaveSawUp}, {kSlotFilterType, 1}, {kSlotCutoff, 700}};
  const Values pulse{{kSlotWaveform, kWaveSquare}};
  const Values effects{{kSlotFxOn, 1}, {kSlotFxMix, 60}, {kSlotFxDrive, 10}};
  const Values wheel{{kParamModWheelRatio, 0.5}};
  const struct {
    int param;
    int source;
    double depth;
    Values values;
  } cases[] = {{kSlotVolume, kSourceMacro, 0.3, {}},
               {kSlotVolume, kSourceVelocity, -0.4, {}},
               {kSlotVolume, kSourceModWheel, 0.4, wheel},
               {kSlotTune, kSourceMacro, 0.5, {}},
               {kSlotFine, kSourceVelocity, 0.6, {}},
               {kSlotOctave, kSourceMacro, -0.2, {}},
               {kSlotPulseWidth, kSourceMacro, 0.6, pulse},
               {kSlotSustain, kSourceVelocity, -0.8, {}},
               {kSlotPan, kSourceVelocity, 0.5, {}},
               {kSlotCutoff, kSourceMacro, 0.5, filter},
               {kSlotCutoff, kSourceVelocity, -0.5, filter},
               {kSlotResonance, kSourceMacro, 0.8, filter},
               {kSlotFxDrive, kSourceVelocity, 0.5, effects},
               {kSlotFxMix, kSourceMacro, -0.4, effects},
               {kParamMasterCutoff, kSourceMacro + 1, -0.4, filter},
               {kParamMacro + 2, kSourceVelocity, 0.3, {{kParamMacro + 2, -0.2}}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(ModSourceName(c.source) + " to " + std::to_string(c.param));
    Values values = c.values;
    if (c.source < kMacros) values[kParamMacro + c.source] = 0.4;
    TestHost linkedHost, turnedHost;
    auto &linked = linkedHost.Make<Zarvine>(), &turned = turnedHost.Make<Zarvine>();
    if (c.param == kParamMacro + 2) {  // heard by what it moves
      for (Zarvine* synth : {&linked, &turned}) SetLinkDepth(*synth, kSourceMacro + 2, 0, 0.5);
    }
    if (c.source == kSourceModWheel) linkedHost.Midi(iplug::IMidiMsg::Make(0xB0, 0, 1, 90));
    SetLinkDepth(linked, c.source, c.param, c.depth);
    const Heard expected = Listen(linkedHost, linked, values);
    const double source = GetSourceValue(linked, c.source, 0);
    EXPECT_GT(std::abs(source), 0.1);
    const double knob = KnobMovedBy(linked, {c.source, c.depth}, c.param, source);
    EXPECT_GT(std::abs(knob - linked.GetParam(c.param)->Normalized()), 0.01);
    values[c.param] = turned.GetParam(c.param)->Plain(knob);
    const Heard heard = Listen(turnedHost, turned, values);
    EXPECT_NEAR(heard.level / expected.level, 1, 0.02);
    EXPECT_NEAR(heard.right / expected.right, 1, 0.02);
    EXPECT_NEAR(heard.brightness / expected.brightness, 1, 0.02);
    EXPECT_NEAR(heard.pitch / expected.pitch, 1, 0.005);
  }
}

}  // namespace
}  // namespace zarvine
