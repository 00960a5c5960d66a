/*
 * Checks a parameter as host, window and engine meet it: the way between plain and normalised
 * values, rounding and limits, the text shown for a value and the value read from a text. Two
 * tests set one parameter from two threads and compare what Value, OwnValue and HeardValue then
 * give. A definition comes before the values, since range, shape, step and texts decide the
 * results.
 */
#include "framework/core/IParam.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <limits>
#include <thread>

namespace iplug {
namespace {

TEST(IParam, PlainValuesComeBackThroughTheirNormalisedForm) {
  struct Range {
    double min, max;
    ParamShape shape;
  };
  for (const Range& range : {Range{-100, 100, ShapeLinear}, Range{0, 500, ShapePowCurve(2)},
                             Range{0.001, 9999.9, ShapePowCurve(3)}, Range{1, 20000, ShapeExp}}) {
    IParam param;
    param.DefineDouble("", range.min, range.min, range.max, 0.1, "", 0, "", range.shape);
    for (int i = 0; i <= 1000; ++i) {
      const double plain = range.min + (range.max - range.min) * i / 1000;
      EXPECT_NEAR(param.Plain(param.Normalize(plain)), plain, 1e-9);
    }
    // The ends must come back exactly, not just nearly, and what lies outside the range is held at
    // them.
    EXPECT_EQ(param.Plain(0), range.min);
    EXPECT_EQ(param.Plain(1), range.max);
    EXPECT_EQ(param.Normalize(range.min - 5), 0);
    EXPECT_EQ(param.Normalize(range.max + 5), 1);
  }
}

// Half way, the power curve gives 0.5 squared of 500, which is 125, and the exponential one the
// geometric mean of 1 and 10000, which is 100.
TEST(IParam, ShapesPutTheirMiddleWhereTheirFormulaSays) {
  IParam param;
  param.DefineDouble("", 50, 0, 500, 0.1, "", 0, "", ShapePowCurve(2));
  param.SetNormalized(0.5);
  EXPECT_DOUBLE_EQ(param.Value(), 125);
  param.DefineDouble("", 1, 1, 10000, 1, "", 0, "", ShapeExp);
  param.SetNormalized(0.5);
  EXPECT_NEAR(param.Value(), 100, 1e-9);
}

// Move, Return and Settle run against a thread that counts the value up. A Return that wrote back
// an older own value would lose the newest one; if that were the last, 500, the loop would not
// end.
TEST(IParam, ReturnsToWhatAHandSetsAtThatMoment) {
  constexpr int kLast = 500;
  IParam param;
  param.DefineInt("", 0, 0, kLast);
  for (int round = 0; round < 300; ++round) {
    param.Set(0);
    std::thread hand([&] {
      for (int value = 1; value <= kLast; ++value) param.Set(value);
    });
    while (param.OwnValue() < kLast) {
      param.Move(0.5);
      param.Return();
      param.Settle();
    }
    hand.join();
    ASSERT_EQ(param.Value(), kLast);
    ASSERT_EQ(param.HeardValue(), kLast);
  }
}

TEST(IParam, IsOneValueAlsoWhenWindowAndHostSetItAtOnce) {
  constexpr int kRounds = 20000;
  IParam param;
  std::atomic<int> begun = 0, done = 0;
  std::thread host([&] {
    for (int round = 1; round <= kRounds; ++round) {
      while (begun < round) std::this_thread::yield();
      param.Set(0.25);
      done = round;
    }
  });
  int torn = 0;
  for (int round = 1; round <= kRounds; ++round) {
    begun = round;
    param.Set(0.75);
    while (done < round) std::this_thread::yield();
    torn += param.Value() != param.OwnValue() || param.HeardValue() != param.OwnValue();
  }
  host.join();
  EXPECT_EQ(torn, 0);
}

TEST(IParam, OnlySteppedKindsRound) {
  IParam loopPoint, steps;
  loopPoint.DefineDouble("", 0, 0, 100, 1);
  loopPoint.Set(12.3456);
  EXPECT_EQ(loopPoint.Value(), 12.3456);
  loopPoint.Set(200);
  EXPECT_EQ(loopPoint.Value(), 100);
  steps.DefineInt("", 3, -24, 24);
  steps.Set(-6.7);
  EXPECT_EQ(steps.Value(), -7);
  // Not a number falls back to the default of 3, not to the -7 held before.
  steps.Set(std::numeric_limits<double>::quiet_NaN());
  EXPECT_EQ(steps.Value(), 3);
}

// The step decides the decimals: 0.25 needs two, 1 and 0 none. A value that rounds to zero loses
// its minus sign, as -0.04 does.
TEST(IParam, ShowsAsManyDecimalsAsItsStep) {
  struct Case {
    double step, value;
    const char* text;
  };
  for (const Case& c :
       {Case{1, 12.6, "13"}, Case{0, 7, "7"}, Case{0.1, 10, "10.0"}, Case{0.25, 1.5, "1.50"},
        Case{0.001, -0.5, "-0.500"}, Case{0.1, -0.04, "0.0"}, Case{0.0001, 0.0123, "0.0123"}}) {
    IParam param;
    param.DefineDouble("", 0, -100, 100, c.step, "ms");
    EXPECT_EQ(param.Display(c.value), c.text);
    EXPECT_FALSE(param.HasDisplayText(c.value));
  }
}

TEST(IParam, ShowsTheTextsOfItsValues) {
  IParam waveform, hold;
  waveform.DefineEnum("Waveform", 1, {"Sine", "Triangle", "Saw"});
  EXPECT_EQ(waveform.Display(), "Triangle");
  // Past the last text, Display holds to the last one, while DisplayTextAt gives an empty text.
  EXPECT_EQ(waveform.Display(9), "Saw");
  EXPECT_TRUE(waveform.HasDisplayText(2));
  double value = 0;
  EXPECT_EQ(waveform.DisplayTextAt(2, &value), "Saw");
  EXPECT_EQ(value, 2);
  EXPECT_EQ(waveform.DisplayTextAt(3), "");
  hold.DefineBool("Hold", true);
  EXPECT_EQ(hold.Display(), "on");
  EXPECT_EQ(hold.Display(0), "off");
}

TEST(IParam, ReadsWhatAPersonTypes) {
  IParam waveform, level, rate, cents, delay;
  waveform.DefineEnum("Waveform", 0, {"Sine", "Saw Up", "Saw Down"});
  level.DefineDouble("Level", 0, -60, 12, 0.1, "dB");
  rate.DefineDouble("Rate", 1, 0.01, 10000, 0.01, "Hz", 0, "", ShapePowCurve(3));
  rate.SetDisplayFunction([](double hz) {
    return hz >= 1000 ? std::to_string(hz / 1000).substr(0, 3) + " kHz" : std::to_string(hz);
  });
  cents.DefineDouble("Tune", 0, -1, 1, 0.01, "cents");
  cents.SetDisplayFunction([](double v) { return std::to_string(int(std::lround(v * 100))); });
  delay.DefineDouble("Delay", 0, 0, 4, 0.01);
  delay.SetDisplayFunction([](double v) {
    // The range includes 4, which would index past the last of the four texts, so it is held
    // below.
    return std::array{"1/1", "1/2", "1/4", "1/8"}[size_t(std::min(v, 3.99))];
  });
  IParam gain, macro, part, voices;
  gain.DefineDouble("Master Vol", 1, 0, 2, 0.01);
  macro.DefineDouble("Macro 1", 0, -1, 1, 0.01);
  voices.DefineDouble("Voices", 1, 0, 24, 1);
  part.DefineDouble("Volume", 50, 0, 200, 0.1, "%");
  IParam time, decay, shownTime;
  time.DefineDouble("Attack", 10, 0, 9999, 0.1, "ms");
  decay.DefineDouble("Reverb Decay", 2, 0.1, 16, 0.1, "s");
  shownTime.DefineDouble("Time", 250, 1, 2000, 0.1);
  shownTime.SetDisplayFunction([](double ms) { return std::to_string(ms) + " ms"; });
  struct Case {
    const IParam& param;
    const char* text;
    double value = 0;
  };
  // A number out of range may be held at its end, as 99 dB is at 12. Texts are read in the form
  // shown: cents show the value times 100, so 12 means 0.12. Units are converted, so 1.5 s in a
  // parameter of ms gives 1500, and -20 dB gives a gain of 0.1 or a volume of 10 %. A bare 80 for
  // a gain up to 2 is taken as percent.
  for (const Case& c :
       {Case{waveform, "saw down", 2}, Case{level, "-3,5", -3.5},   Case{level, " 6 dB", 6},
        Case{level, "99", 12},         Case{rate, "1.5 kHz", 1500}, Case{rate, "440", 440},
        Case{cents, "12", 0.12},       Case{cents, "-300", -1},     Case{delay, "1/4", 2},
        Case{time, "1.5 s", 1500},     Case{time, "1.5", 1.5},      Case{shownTime, "1,5s", 1500},
        Case{shownTime, "80 ms", 80},  Case{gain, "-20 dB", 0.1},   Case{gain, "0.5", 0.5},
        Case{part, "-20dB", 10},       Case{gain, "50 %", 0.5},     Case{gain, "150%", 1.5},
        Case{gain, "300 %", 2},        Case{gain, "80", 0.8},       Case{macro, "-30 %", -0.3},
        Case{macro, "3", 1},           Case{voices, "30", 24},      Case{decay, "800 ms", 0.8},
        Case{time, "1e-05 s", 0.01},   Case{time, "2e+00 s", 2000}, Case{gain, "1e-02 %", 1e-4}}) {
    ASSERT_TRUE(c.param.FromText(c.text)) << c.text;
    EXPECT_NEAR(*c.param.FromText(c.text), c.value, 1e-9) << c.text;
  }
  EXPECT_FALSE(level.FromText("loud"));
  EXPECT_FALSE(level.FromText(""));
  EXPECT_FALSE(waveform.FromText("Noise"));
  // Where a display function gives fixed texts, a plain number is refused too, though 3 lies in
  // the range.
  for (const char* text : {"1/9", "3", "2 Hz"}) EXPECT_FALSE(delay.FromText(text)) << text;

  // Another unit is no number of this one.
  for (const Case& c :
       {Case{gain, "800 ms"}, Case{gain, "300"}, Case{macro, "100 Hz"}, Case{part, "1 s"},
        Case{time, "50 %"}, Case{time, "-6 dB"}, Case{rate, "20 ms"}, Case{level, "50 %"},
        Case{voices, "50 %"}, Case{waveform, "50 %"}, Case{shownTime, "2 kHz"}}) {
    // A bare 300 is refused for the gain, where 80 was read as percent and 300 % was held at 2.
    EXPECT_FALSE(c.param.FromText(c.text)) << c.param.Name() << ' ' << c.text;
  }
}

TEST(IParam, ACopyKeepsEverythingButNameAndValue) {
  IParam original, copy;
  original.DefineEnum("Mode 1", 1, {"a", "b", "c"}, IParam::kCannotAutomate, "Group");
  original.SetDisplayFunction([](double plain) { return plain > 1 ? "high" : "low"; });
  original.Set(2);
  copy.DefineCopy(original, "Mode 2");
  EXPECT_EQ(copy.Name(), "Mode 2");
  // The copy starts at the default of 1, not at the 2 that the original holds.
  EXPECT_EQ(copy.Value(), 1);
  EXPECT_EQ(copy.Display(2), "high");
  EXPECT_EQ(copy.DisplayTextCount(), 3);
  EXPECT_EQ(copy.Kind(), IParam::Type::Enum);
  EXPECT_EQ(copy.Group(), "Group");
  EXPECT_FALSE(copy.CanAutomate());
}

TEST(IParam, AnUndefinedOneIsASwitchWithoutAName) {
  const IParam param;
  EXPECT_EQ(param.Name(), "");
  EXPECT_EQ(param.Value(), 0);
  EXPECT_EQ(param.Max(), 1);
  EXPECT_TRUE(param.CanAutomate());
}

}  // namespace
}  // namespace iplug
