/*
 * Opens an editor on a standalone instrument and checks the geometry of its controls. One test
 * collects the rectangles of the controls that take the pointer and compares them in pairs for
 * several widths, top bar modes and keyboard settings. The other counts controls and panel
 * children, then resizes and reopens the window and counts the controls again.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/routing/FXPedalBody.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

class WindowLayout : public testing::Test {
 protected:
  const UserFolder user;
  TestHost host{iplug::Deliverable::Standalone};
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor editor{plugin};

  // What takes the pointer in the top bar and at the bottom, by tag.
  std::map<int, IRECT> Buttons() {
    // Each range includes both ends and follows the order of the tag constants, so a tag that is
    // moved or inserted there can join or leave the test.
    std::map<int, IRECT> buttons;
    const auto add = [&](int first, int last) {
      for (int tag = first; tag <= last; ++tag) {
        const IControl* control = editor.Find(tag);
        if (control && !control->IsHidden() && !control->mIgnoreMouse)
          buttons[tag] = control->mRECT;
      }
    };
    add(kTagNews, kTagRedo);
    add(kTagBigKeys, kTagPresetReset);
    add(kTagVideoSynth, kTagVideoSynth);
    add(kTagUnfocus, kTagMidiSeq);
    add(kTagLinkMatrixButton, kTagFewerOctaves);
    add(kTagPerformanceLink, kTagPerformanceLink);
    add(kTagOctaveUp, kTagOctaveDown);
    add(kTagHold, kTagHold);
    add(kTagWheelRatio, kTagScaleMenu);
    return buttons;
  }
};

TEST_F(WindowLayout, NothingOverlapsAtAnyWidthAndHeightOfTheBars) {
  for (const int width : {566, 679, 680, 1000, 1740}) {
    for (const int mode : {0, 1, 2}) {
      for (const bool hidesKeys : {false, true}) {
        plugin.settings.hideTopPanel = mode;
        plugin.settings.hideBottomPanel = hidesKeys;
        // The settings are written before the resize, so that the layout made by it can take them
        // into account.
        ASSERT_TRUE(editor.Graphics().Resize(width, 800, 1));
        const std::map<int, IRECT> buttons = Buttons();
        // Without this, a nearly empty map would let the loops below pass with little compared.
        EXPECT_GT(buttons.size(), 10u);
        for (const auto& [tag, r] : buttons) {
          EXPECT_FALSE(r.IsEmpty()) << tag;
          for (const auto& [other, place] : buttons) {
            if (other <= tag) continue;
            // Half a unit comes off every side, so neighbours that share an edge or overlap by
            // less than one unit still pass.
            EXPECT_FALSE(r.Grow(-0.5f).Intersects(place.Grow(-0.5f)))
                << tag << " and " << other << " at " << width << ", mode " << mode << ", keys "
                << !hidesKeys;
          }
        }
      }
    }
  }
}

TEST_F(WindowLayout, IsTheSameAfterEveryResizeAndOpening) {
  // The null pointer only carries the type to count; controls of derived classes count as well.
  const auto count = [&](auto* type) {
    int found = 0;
    editor.Graphics().ForAllControlsFunc([&](IControl* control) {
      found += dynamic_cast<std::remove_pointer_t<decltype(type)>*>(control) != nullptr;
    });
    return found;
  };
  const int controls = editor.Graphics().ControlCount();
  EXPECT_EQ(count(static_cast<FXPedalBody*>(nullptr)), 88);
  const auto& children = plugin.editor->panelChildren;
  EXPECT_EQ(std::count_if(children.begin(), children.end(),
                          [](const PanelChild& child) {
                            return child.place.T == 150 && child.place.B == 1717;
                          }),
            kOscillators);
  // Widths run from 600 to 1580 and heights from 500 to 990.
  for (int i = 0; i < 50; ++i) {
    ASSERT_TRUE(editor.Graphics().Resize(600 + 20 * i, 500 + 10 * i, 1));
  }
  EXPECT_EQ(editor.Graphics().ControlCount(), controls);
  editor.Close();
  editor.Open();
  EXPECT_EQ(editor.Graphics().ControlCount(), controls);
}

}  // namespace
}  // namespace zarvine
