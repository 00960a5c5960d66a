// The window draws only what changed. What a control shows of another one, or of a switch that
// isn't its own, must be new all the same.
#include <gtest/gtest.h>

#include "engine/ParamIndex.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/oscillator/ForwardingToggleControl.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

class Redraw : public testing::Test {
 protected:
  Redraw() {
    window.Graphics().Resize(1740, 1156, 1);  // where displays are large enough to hide something
    window.Advance(500);
  }

  template <typename Control>
  TestEditor::Point Find(int slot) {
    for (const PanelChild& child : plugin.editor->panelChildren) {
      auto* control = dynamic_cast<Control*>(child.control);
      if (control && control->GetParamIdx() == slot) return TestEditor::CentreOf(control);
    }
    throw std::runtime_error("no such control");
  }
  // "" when all drawn anew looks the same.
  std::string WhatIsOld() {
    window.Advance(100);
    const TestImage shown = window.Pixels();
    window.Graphics().Invalidate();
    window.Graphics().Frame();
    return CompareImages(window.Pixels(), shown, "old");
  }

  const UserFolder user;
  TestHost host;
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor window{plugin};
};

TEST_F(Redraw, DisplaysFollowTheKnobThatIsTurned) {
  for (const int slot : {int(kSlotAttack), int(kSlotCutoff), LfoSlot(0, kLfoDecay)}) {
    const auto at = Find<ModulatableKnob>(slot);
    window.Press(at);
    for (const float way : {20.f, 40.f}) {
      window.Drag({at.x, at.y - way});
      EXPECT_EQ(WhatIsOld(), "") << slot << " " << way;
    }
    window.Release(at);
    window.Advance(1500);
    EXPECT_EQ(WhatIsOld(), "") << slot << ", the wave again";
  }
}

// What hides the display of the second oscillator leaves a little of its marker.
TEST_F(Redraw, MarkersComeBackBesideThePanelOverTheirDisplay) {
  window.Graphics().Resize(1740, 1156, 0.5f);
  window.Click(TestEditor::CentreOf(window.Find(kTagVideoSynth)));
  window.Advance(500);
  const auto at = Find<ModulatableKnob>(ParamIndex::Block(1, kSlotAttack));
  window.Press(at);
  window.Drag({at.x, at.y - 20});
  EXPECT_EQ(WhatIsOld(), "");
  window.Release(at);
  window.Advance(3000);
  EXPECT_EQ(WhatIsOld(), "");
}

TEST_F(Redraw, SendFollowsTheSwitchesOfItsWays) {
  plugin.SendParameterValueFromUI(kSlotSendTo, plugin.GetParam(kSlotSendTo)->Normalize(0b10));
  for (const int slot : {int(kSlotDfm), int(kSlotAfm), int(kSlotAm)}) {
    for (const bool on : {true, false}) {
      window.Advance(1000);  // else it is a double click
      window.Click(Find<ForwardingToggleControl>(slot));
      EXPECT_EQ(plugin.ParamValue(slot), on) << slot;
      EXPECT_EQ(WhatIsOld(), "") << slot;
    }
  }
}

}  // namespace
}  // namespace zarvine
