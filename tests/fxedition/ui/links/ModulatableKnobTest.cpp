#include "fxedition/ui/links/ModulatableKnob.h"

#include "fxedition/ui/EffectWindow.h"

namespace fxedition {
namespace {

constexpr int kTone = 2222, kVolume = 2223, kDelayMode = 2258;

class EffectKnobTest : public EffectWindow {
 protected:
  Point At(int param) { return editor.CentreOf(Find<ModulatableKnob>(param)); }
  double Value(int param) { return fx.GetParam(param)->Normalized(); }
  void Turn(int param, float up, OpenedEditor::Mod mod = {.L = true}) {
    const Point at = At(param);
    editor.Press(at, mod);
    editor.Drag({at.x, at.y - up}, mod);
    editor.Release({at.x, at.y - up}, mod);
    editor.Advance(500);  // the next press is no second click
  }
};

TEST_F(EffectKnobTest, TurnsOverItsRangeWithin480UnitsOrFinely) {
  Turn(kTone, -480);
  EXPECT_EQ(Value(kTone), 0);
  Turn(kTone, 120);
  EXPECT_NEAR(Value(kTone), 0.25, 1e-6);
  Turn(kTone, 240, {.L = true, .S = true});
  EXPECT_NEAR(Value(kTone), 0.35, 1e-6);
  Turn(kTone, 480);
  EXPECT_EQ(Value(kTone), 1);
  // Menus have their whole range in 150 units, and rest on their entries.
  const int last = fx.GetParam(kDelayMode)->DisplayTextCount() - 1;
  Turn(kDelayMode, 150.0f / float(last) + 5);
  EXPECT_EQ(fx.ParamValue(kDelayMode), 1);
}

TEST_F(EffectKnobTest, ASecondClickRestoresTheDefaultOfAllKnobsOnTheWay) {
  Turn(kTone, 100);
  Turn(kVolume, -100);
  editor.Click(At(kTone));
  editor.Press(At(kTone));
  EXPECT_EQ(fx.ParamValue(kTone), fx.GetParam(kTone)->Default());
  EXPECT_NE(fx.ParamValue(kVolume), fx.GetParam(kVolume)->Default());
  editor.Drag(At(kVolume));
  editor.Release(At(kVolume));
  EXPECT_EQ(fx.ParamValue(kVolume), fx.GetParam(kVolume)->Default());
}

TEST_F(EffectKnobTest, AltTurnsTheSameKnobOfAllBlocks) {
  const int param = FxParamLayout::Block(2, kSlotWidth);
  editor.Graphics().AttachControl(new ModulatableKnob({900, 800, 960, 860}, param));
  Turn(param, 120, {.L = true, .A = true});
  const double value = Value(param);
  EXPECT_NE(fx.ParamValue(param), fx.GetParam(param)->Default());
  for (int b = 0; b < kBlocks; ++b) EXPECT_EQ(Value(FxParamLayout::Block(b, kSlotWidth)), value);
}

}  // namespace
}  // namespace fxedition
