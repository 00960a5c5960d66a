/*
 * Sends presses, moves, touches, keys, gestures and file drops into an editor and checks which
 * control they reach and in what order. Recorder controls write each call into a log, and Take
 * hands it over and empties it, so each check covers what came since the last. A press captures
 * its control until release or cancel, and many tests disturb that in between by hiding, locking,
 * forgetting or closing. The last tests drive keyboards, wheels, knobs, switches and buttons and
 * follow the result into MIDI messages, parameter values and host gestures.
 */
#include <gtest/gtest.h>

#include "framework/graphics/KeyboardControls.h"
#include "framework/graphics/StockControls.h"
#include "framework/graphics/VectorControls.h"
#include "support/TestEditor.h"
#include "support/ToolkitPlugin.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

// Writes down what reaches it.
class Recorder : public IControl {
 public:
  using IControl::IControl;
  void Draw(IGraphics&) override {}
  void OnMouseDown(float, float, const IMouseMod&) override {
    log += "down ";
    // Done from inside the press handler, so hiding and locking has to work before the press has
    // been fully dealt with.
    if (hidesPointer) GetUI()->HideMouseCursor(true, true);
  }
  void OnMouseUp(float, float, const IMouseMod&) override { log += "up "; }
  void OnMouseDblClick(float, float, const IMouseMod&) override { log += "double "; }
  void OnTouchCancelled(float, float, const IMouseMod&) override { log += "cancelled "; }
  void OnMouseDrag(float x, float, float dX, float, const IMouseMod&) override {
    log += "drag ";
    lastX = x;
    // Adds up the movement reported, while lastX keeps the position reported; the two part ways
    // when the pointer is locked.
    way += dX;
  }
  void OnMouseOver(float, float, const IMouseMod&) override { log += "over "; }
  void OnMouseOut() override { log += "out "; }
  std::string Take() { return std::exchange(log, ""); }

  bool hidesPointer = false;
  std::string log;
  float lastX = 0, way = 0;
};

// The order of members matters: the layout function fills below and above while the editor is set
// up, so both must be declared earlier, or their null initialisers would wipe the pointers. The
// plugin likewise precedes the editor that uses it and is destroyed after it.
struct Input : testing::Test {
  Recorder* below = nullptr;
  Recorder* above = nullptr;  // hidden at first
  ToolkitPlugin plugin{[this](IGraphics& g) {
    below = g.AttachControl(new Recorder(IRECT{100, 100, 200, 200}), 7);
    above = g.AttachControl(new Recorder(IRECT{0, 0, 600, 400}));
    above->Hide(true);
  }};
  TestEditor editor{plugin};
};

std::string Notes(const std::vector<IMidiMsg>& messages) {
  std::string notes;
  // Whatever isn't a note on is written as "-", so this suits lists that hold notes only: 60 on
  // and then off gives "+60-60".
  for (const IMidiMsg& m : messages) notes += (m.IsNoteOn() ? "+" : "-") + std::to_string(m.data1);
  return notes;
}

}  // namespace

TEST_F(Input, APressStaysWithItsControlWhateverCoversIt) {
  editor.Press({150, 150});
  above->Hide(false);
  below->Hide(true);
  // By now the pressed control is hidden and the other one covers the window, yet drag and release
  // still go to the first.
  editor.Drag({500, 20});
  editor.Release({500, 20});
  EXPECT_EQ(below->Take(), "down drag up ");
  EXPECT_EQ(above->Take(), "");
  editor.Move({500, 30});
  // Hiding a control that has the pointer over it must still tell it that the pointer left, which
  // shows by the next move.
  above->Hide(true);
  editor.Move({500, 40});
  EXPECT_EQ(above->Take(), "over out ");
}

TEST_F(Input, OnlyAQuickSecondClickAtTheSamePlaceIsADoubleClick) {
  // The pairs lie on either side of the limits: 499 and 501 ms of waiting, 11 and 13 units of
  // movement. Either movement, during the first press or between the clicks, is enough to make the
  // second press a plain one.
  const struct {
    int waitMs;
    float dragBy, moveBy;
    const char* second;
  } cases[] = {{499, 0, 0, "double up "}, {501, 0, 0, "down up "},    {100, 11, 0, "double up "},
               {100, 13, 0, "down up "},  {100, 0, 11, "double up "}, {100, 0, 13, "down up "}};
  for (const auto& c : cases) {
    editor.Press({150, 150});
    if (c.dragBy > 0) {
      // With dragBy = 13 the pointer goes 6.5 out and 6.5 back and ends where it began, so it is
      // the way travelled that counts, not the distance from the start.
      editor.Drag({150 + c.dragBy / 2, 150});  // there and back
      editor.Drag({150, 150});
    }
    editor.Release({150, 150});
    below->Take();
    editor.Advance(c.waitMs);
    editor.Click({150 + c.moveBy, 150});
    EXPECT_EQ(below->Take(), c.second) << c.waitMs << " ms, " << c.dragBy << ", " << c.moveBy;
    // Longer than the double click time, so the next case begins with a plain press.
    editor.Advance(1000);
  }
  editor.DoubleClick({150, 150});
  editor.Click({150, 150});
  EXPECT_EQ(below->Take(), "down up double up down up ") << "a third press is a plain one";

  editor.Click({150, 150}, {.R = true});
  editor.Click({150, 150});
  EXPECT_EQ(below->Take(), "down up down up ") << "the other button begins anew";
}

TEST_F(Input, ALockedPointerStandsStillWhileTheHandGoesOn) {
  below->hidesPointer = true;
  editor.Press({150, 150});
  // The hand travels 30 * 10 = 300 units, which the control receives as movement, while the
  // position it is told stays at 150.
  for (int i = 1; i <= 30; ++i) editor.Drag({150 + float(i) * 10, 150});
  EXPECT_FLOAT_EQ(below->way, 300);
  EXPECT_FLOAT_EQ(below->lastX, 150);
  float x = 0, y = 0;
  editor.Graphics().PointerPosition(x, y);
  EXPECT_FLOAT_EQ(x, 150);
  EXPECT_TRUE(editor.Window().IsPointerLocked());

  editor.Graphics().HideMouseCursor(false);  // back at its place in the middle of the press
  // Movement is counted from the restored place, 150, and not from where the hand had got to, 450:
  // the step to 152 adds 2 and makes 302.
  editor.Drag({152, 150});
  EXPECT_FLOAT_EQ(below->way, 302);
  EXPECT_FLOAT_EQ(below->lastX, 152);
  editor.Release({152, 150});
  EXPECT_FALSE(editor.Window().IsPointerHidden());

  editor.Press({150, 150}, TestEditor::Touch(1));
  EXPECT_FALSE(editor.Window().IsPointerHidden()) << "a finger has no pointer";
}

TEST_F(Input, ForgottenCapturesReachNobodyAndClosingCancelsTheRest) {
  editor.Press({150, 150});
  // Drops the capture silently: the control hears neither a release nor a cancel, and the rest of
  // the press goes nowhere.
  editor.Graphics().ReleaseMouseCapture();
  editor.Drag({160, 150});
  editor.Release({160, 150});
  EXPECT_EQ(below->Take(), "down ");

  editor.Press({150, 150});
  EXPECT_TRUE(editor.Graphics().IsCaptured(below));
  std::string last;
  struct Watcher : Recorder {
    Watcher(std::string& last) : Recorder(IRECT{0, 0, 50, 50}), last(last) {}
    // Closing the editor destroys the control, so its log is copied out at the last moment into a
    // string that outlives it. It shows that the cancel comes before the destruction.
    ~Watcher() override { last = log; }
    std::string& last;
  };
  editor.Graphics().AttachControl(new Watcher(last));
  editor.Press({20, 20}, TestEditor::Touch(3));
  editor.Close();
  EXPECT_EQ(last, "down cancelled ");
}

TEST_F(Input, KeysGoToTheControlUnderThePointerThenToTheHandler) {
  struct KeyTaker : Recorder {
    using Recorder::Recorder;
    // Takes only the press of A, so all other keys go on to the handler.
    bool OnKeyDown(float, float, const IKeyPress& key) override { return key.code == 'A'; }
  };
  IGraphics& g = editor.Graphics();
  g.AttachControl(new KeyTaker(IRECT{300, 100, 400, 200}));
  std::string keys;
  g.SetKeyHandlerFunc([&](const IKeyPress& key, bool up) {
    keys += (up ? "-" : "+") + std::string(1, char(key.code));
    return key.code != 'Q';
  });
  editor.Move({350, 150});
  EXPECT_TRUE(editor.KeyDown('A'));
  EXPECT_TRUE(editor.KeyDown('B'));
  EXPECT_FALSE(editor.KeyDown('Q')) << "left to the host";
  // The handler hears this release although the control took the press, hence "-A" with no "+A"
  // before it.
  editor.KeyUp('A');
  EXPECT_EQ(keys, "+B+Q-A");
}

TEST_F(Input, APinchGoesToTheTopControlThatWantsIt) {
  struct Zoomed : Recorder {
    using Recorder::Recorder;
    bool GetWantsGestures() const override { return true; }
    bool OnGesture(const IGestureInfo& info) override {
      log += std::to_string(int(info.scale)) + " ";
      SetTargetAndDrawRECTs({0, 0, 5, 5});  // the rest of the gesture still comes here
      return true;
    }
  };
  auto* zoomed = editor.Graphics().AttachControl(new Zoomed(IRECT{100, 100, 400, 400}));
  // Lies on top but doesn't ask for gestures, so the pinch passes through it to the control
  // beneath.
  editor.Graphics().AttachControl(new Recorder(IRECT{100, 100, 400, 400}));
  EXPECT_TRUE(editor.Pinch({150, 150}, 3));
  EXPECT_EQ(zoomed->log, "1 3 3 ");
  // The first pinch shrank the control to 5 by 5 in the corner, so a new one at the same place
  // finds nobody who wants it.
  EXPECT_FALSE(editor.Pinch({150, 150}, 3));
}

TEST_F(Input, AControlWithoutADoubleClickTakesEachPress) {
  int presses = 0;
  struct Button : IPanelControl {
    Button(int& presses) : IPanelControl({300, 0, 400, 50}, {}), presses(presses) {
      // Set so that the presses reach this panel.
      mIgnoreMouse = false;
    }
    void OnMouseDown(float, float, const IMouseMod&) override { ++presses; }
    int& presses;
  };
  const IControl* button = editor.Graphics().AttachControl(new Button(presses));
  // The five clicks follow at once, so some would count as double clicks. A control that doesn't
  // handle those must get an ordinary press instead.
  for (int i = 0; i < 5; ++i) editor.Click(editor.CentreOf(button));
  EXPECT_EQ(presses, 5);
}

TEST_F(Input, TwoFingersOnOneControlPinch) {
  struct Zoomed : Recorder {
    using Recorder::Recorder;
    bool GetWantsGestures() const override { return true; }
    bool OnGesture(const IGestureInfo& info) override {
      log += "pinch" + std::to_string(int(info.state)) + " ";
      last = info;
      return true;
    }
    IGestureInfo last;
  };
  Zoomed* map = editor.Graphics().AttachControl(new Zoomed(IRECT{300, 0, 600, 400}));
  editor.Press({400, 200}, editor.Touch(1));
  // A second finger on the same control turns the press into a pinch: the first press is
  // cancelled, and from then on neither finger sends drags.
  editor.Press({440, 200}, editor.Touch(2));
  editor.Drag({400, 160}, editor.Touch(1));
  // The fingers began 40 apart side by side and are now 120 apart, one above the other: scale 120
  // / 40 = 3, angle 90 degrees, centre at y = (160 + 280) / 2 = 220.
  editor.Drag({400, 280}, editor.Touch(2));
  EXPECT_FLOAT_EQ(map->last.scale, 3);
  EXPECT_FLOAT_EQ(map->last.angle, 90);
  EXPECT_FLOAT_EQ(map->last.y, 220);
  editor.Release({400, 280}, editor.Touch(2));
  // Lifting one finger ended the pinch. The one left doesn't become a press again, so its drag and
  // release are not logged.
  editor.Drag({500, 160}, editor.Touch(1));
  editor.Release({500, 160}, editor.Touch(1));
  EXPECT_EQ(map->Take(), "down cancelled pinch0 pinch1 pinch1 pinch2 ");
}

TEST_F(Input, ATakenTagAttachesNothingAndDropsFindTheControl) {
  struct DropTaker : Recorder {
    using Recorder::Recorder;
    void OnDrop(const std::string& path) override { log += path; }
  };
  IGraphics& g = editor.Graphics();
  const int count = g.ControlCount();
  // Tag 7 belongs to the fixture's control, so this one isn't added, and looking up the tag still
  // finds the first owner.
  auto* refused = g.AttachControl(new Recorder(IRECT{0, 0, 10, 10}), 7);
  EXPECT_EQ(g.ControlCount(), count);
  EXPECT_EQ(g.GetControlWithTag(7), below);
  EXPECT_EQ(g.TagOf(refused), -1);

  auto* taker = g.AttachControl(new DropTaker(IRECT{300, 100, 400, 200}), 8);
  // Without a drop function the control under the pointer gets the first path only; once one is
  // set below, it receives the whole list.
  editor.DropFiles({"/a b.wav", "/c.wav"}, {350, 150});
  EXPECT_EQ(taker->Take(), "/a b.wav");
  size_t files = 0;
  g.SetFileDropFunc(
      [&](const std::vector<std::string>& paths, float, float) { files = paths.size(); });
  editor.DropFiles({"/a b.wav", "/c.wav"}, {350, 150});
  EXPECT_EQ(files, 2u);
  EXPECT_FALSE(g.dragOverActive);
}

TEST(Keyboard, TwoFingersPlayAndTheCancelledOneEndsItsNote) {
  IVKeyboardControl* keys = nullptr;
  ToolkitPlugin plugin(
      [&](IGraphics& g) {
        keys = g.AttachControl(new IVKeyboardControl({0, 300, 700, 400}, 60, 71));
      },
      700);
  TestEditor editor(plugin);
  // Notes reach the list only when a block runs. Emptying it each time makes each check cover just
  // the last steps.
  const auto played = [&] {
    plugin.RunBlock();
    return Notes(std::exchange(plugin.midi, {}));
  };
  // The seven white keys from 60 to 71 share 700 units, 100 each: x = 50 is 60, 150 is 62 and 250
  // is 64. The height of 390 keeps clear of the black keys, while 310 lies on them.
  const TestEditor::Point c{50, 390}, e{250, 390}, d{150, 390}, cSharp{keys->KeyX(61) + 5, 310};
  const auto first = TestEditor::Touch(1), second = TestEditor::Touch(2);
  editor.Press(c, first);
  editor.Press(e, second);
  EXPECT_EQ(played(), "+60+64");
  editor.Drag(d, second);
  // Leaving 62 ends it, but 60 already sounds under the first finger and isn't started a second
  // time.
  editor.Drag(c, second);  // the other finger holds this key already
  EXPECT_EQ(played(), "-64+62-62");
  editor.Graphics().PointerCancel(c.x, c.y, first);
  EXPECT_EQ(played(), "") << "the second finger is still on it";
  EXPECT_TRUE(keys->IsKeyPressed(60));
  // The last finger leaves 60, which ends only now, and starts 61.
  editor.Drag(cSharp, second);
  editor.Release(cSharp, second);
  EXPECT_EQ(played(), "-60+61-61");

  editor.Press(c, first);
  // Ends the note while the finger is still down, so the release that follows must not send a
  // second note off.
  keys->ReleaseHeldKeys();
  editor.Release(c, first);
  EXPECT_EQ(played(), "+60-60");
}

TEST(Wheels, BendSpringsBackAndModulationStays) {
  IWheelControl *bend = nullptr, *modulation = nullptr;
  ToolkitPlugin plugin([&](IGraphics& g) {
    bend = g.AttachControl(new IWheelControl({0, 0, 30, 100}));
    modulation = g.AttachControl(new IWheelControl({40, 0, 70, 100}, 1));
  });
  TestEditor editor(plugin);
  editor.Press({15, 50});
  editor.Drag({15, 0});
  editor.Release({15, 0});
  editor.Press({55, 90});
  // Far beyond the wheel's top; the value stops at 1 and the message at 127.
  editor.Drag({55, -200});
  editor.Release({55, -200});
  plugin.RunBlock();
  ASSERT_EQ(plugin.midi.size(), 3u);
  // A bend is 14 bits, low seven first: 127 + 127 * 128 = 16383 at the top, then 64 * 128 = 8192,
  // the middle, once let go. Releasing the modulation wheel sends nothing, so three messages are
  // all.
  EXPECT_EQ(plugin.midi[0].data1 | plugin.midi[0].data2 << 7, 16383);
  EXPECT_EQ(plugin.midi[1].data1 | plugin.midi[1].data2 << 7, 8192);
  EXPECT_EQ(plugin.midi[2].status, 0xB0);
  EXPECT_EQ(plugin.midi[2].data2, 127);
  EXPECT_DOUBLE_EQ(modulation->GetValue(), 1);
}

TEST(VectorControls, SwitchesStepKnobsHoldTheGestureAndButtonsRunOnce) {
  IVSwitchControl* wave = nullptr;
  IVKnobControl *level = nullptr, *stepped = nullptr;
  IVButtonControl* button = nullptr;
  int clicks = 0;
  ToolkitPlugin plugin([&](IGraphics& g) {
    wave = g.AttachControl(new IVSwitchControl({0, 0, 80, 30}, ToolkitPlugin::kWave));
    level = g.AttachControl(new IVKnobControl({100, 0, 180, 80}, ToolkitPlugin::kLevel));
    stepped = g.AttachControl(new IVKnobControl({300, 0, 380, 80}, ToolkitPlugin::kWave));
    button = g.AttachControl(new IVButtonControl(
        {200, 0, 280, 30}, [&](IControl*) { ++clicks; }, "GO"));
  });
  TestEditor editor(plugin);
  std::string waves;
  // Four settings and five clicks, so the last click shows that the switch wraps round after
  // Noise.
  for (int i = 0; i < 5; ++i) {
    editor.Click(editor.CentreOf(wave));
    waves += plugin.GetParam(ToolkitPlugin::kWave)->Display() + " ";
  }
  EXPECT_EQ(waves, "Saw Square Noise Sine Saw ");

  plugin.SendParameterValueFromUI(ToolkitPlugin::kLevel, 0.9);
  EXPECT_DOUBLE_EQ(level->GetValue(), 0.9);
  editor.Press(editor.CentreOf(level));
  EXPECT_EQ(plugin.openGestures, 1);
  EXPECT_TRUE(editor.Window().IsPointerLocked());
  editor.Release(editor.CentreOf(level));
  EXPECT_EQ(plugin.openGestures, 0);
  // This click follows the release at once and in the same place, so it counts as a double click
  // and resets the parameter.
  editor.Click(editor.CentreOf(level));  // the second click: back to the default
  EXPECT_DOUBLE_EQ(plugin.GetParam(ToolkitPlugin::kLevel)->Value(), 50);

  editor.Press(editor.CentreOf(stepped));
  // The four settings lie at 0, 1/3, 2/3 and 1. While held the knob keeps 0.45; on release 0.45 *
  // 3 = 1.35 rounds to step 1, which is 1/3.
  stepped->SetValueFromUserInput(0.45);
  EXPECT_DOUBLE_EQ(stepped->GetValue(), 0.45) << "follows the hand";
  editor.Release(editor.CentreOf(stepped));
  EXPECT_DOUBLE_EQ(stepped->GetValue(), 1 / 3.0) << "shows the step";

  // Both presses of a double click run the action. The button stays lit for a moment and goes dark
  // within 130 ms.
  editor.DoubleClick(editor.CentreOf(button));
  EXPECT_EQ(clicks, 2);
  EXPECT_DOUBLE_EQ(button->GetValue(), 1);
  editor.Advance(130);
  EXPECT_DOUBLE_EQ(button->GetValue(), 0);
}
