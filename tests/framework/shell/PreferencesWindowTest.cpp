#include "framework/shell/PreferencesWindow.h"

#include <gtest/gtest.h>

#include "framework/graphics/HeadlessWindow.h"
#include "framework/graphics/IGraphics.h"
#include "framework/shell/IPlugAPP.h"
#include "support/FakeClock.h"
#include "support/FakeDevices.h"
#include "support/ScratchFolder.h"
#include "support/ToolkitPlugin.h"

namespace iplug {
namespace {

using namespace igraphics;

// A menu that is answered at once, with the item that the test has named.
class AnsweredMenu : public PopupPresenter {
 public:
  explicit AnsweredMenu(const std::string& wanted) : PopupPresenter(IRECT{}), mWanted(wanted) {}
  bool IsFree() const override { return true; }
  bool TakesPointer() const override { return false; }
  void Draw(IGraphics&) override {}
  void Open(IPopupMenu& menu, const IRECT&) override {
    for (int i = 0; i < menu.Count(); ++i) {
      if (menu.GetItem(i).text == mWanted) menu.SetChosenIndex(i);
    }
    GetUI()->SetControlValueAfterPopupMenu(&menu);
  }

 private:
  const std::string& mWanted;
};

TEST(PreferencesWindow, PlaysThroughTheChosenDevicesOrSaysThatItCant) {
  const FakeClock clock;
  const ScratchFolder folder;
  FakeAudio audio;
  audio.drivers = {"ALSA"};
  audio.devices = {{0, "Card", 2, 2, {48000}, 48000, 0, true, true},
                   {1, "Interface", 0, 8, {48000, 96000}, 96000, 0, false, false}};
  FakeMidi midi;
  midi.inputs = {"Keys", "Pads"};
  ProgramParts parts;
  parts.dataFolder = folder / "data";
  parts.makePlugin = [](const InstanceInfo&) {
    return std::make_unique<ToolkitPlugin>([](IGraphics&) {});
  };
  parts.sound.make = audio.Factory();
  parts.midi = midi.Make();
  IPlugAPP app(std::move(parts));
  ASSERT_TRUE(app.Start());

  IGraphics* graphics = nullptr;
  SetWindowMaker([&](IGraphics& made) {
    graphics = &made;
    return std::make_unique<HeadlessWindow>();
  });
  std::string wanted;
  PreferencesWindow window(app, [&] { return std::make_unique<AnsweredMenu>(wanted); });
  window.Show(nullptr);
  const auto press = [&](int control) {
    const IRECT& r = graphics->GetControl(control)->mTargetRECT;
    graphics->PointerDown(r.CentreX(), r.CentreY(), {.L = true});
    graphics->PointerUp(r.CentreX(), r.CentreY(), {.L = true});
  };
  const auto choose = [&](int row, const char* text) {
    wanted = text;
    press(1 + row);  // the background comes first
  };
  const auto apply = [&] {
    if (audio.Main()) audio.Main()->isGone = true;  // needs no fading out
    press(graphics->ControlCount() - 2);
  };

  choose(1, "Interface");
  choose(2, "None");
  choose(3, "96000 Hz");
  choose(4, "256 frames (5.3 ms)");
  choose(5, "Pads");
  apply();
  ShellSettings expected;
  expected.outputDevice = "Interface";
  expected.inputDevice = "";
  expected.sampleRate = 96000;
  expected.bufferSize = 256;
  expected.midiInputs = {{"Pads"}};
  EXPECT_EQ(ReadShellSettings(folder / "data/shell.ini"), expected);
  EXPECT_EQ(audio.Main()->How().rate, 96000);
  EXPECT_TRUE(midi.IsOpen("Pads"));
  EXPECT_FALSE(midi.IsOpen("Keys"));
  EXPECT_FALSE(graphics->GetMessageBox().IsOpen());

  choose(1, "Card");
  audio.accepts = [](const FakeAudio::Attempt& attempt) { return attempt.output != 0; };
  apply();
  EXPECT_TRUE(graphics->GetMessageBox().IsOpen());
  EXPECT_EQ(audio.Main()->How().output, 1);  // plays on where it did
  EXPECT_EQ(app.Sound().Settings(), expected);

  window.Close();
  EXPECT_TRUE(window.IsOpen());  // its own handlers may still run
  app.Plugin().Tick();
  EXPECT_FALSE(window.IsOpen());
  audio.Main()->isGone = true;
  SetWindowMaker(nullptr);
}

}  // namespace
}  // namespace iplug
