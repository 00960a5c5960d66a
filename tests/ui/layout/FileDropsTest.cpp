#include <gtest/gtest.h>

#include "framework/core/PresetFile.h"
#include "media/OscillatorMedia.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/Zarvine.h"
#include "support/Sound.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/kit/IPopupMenuControl.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

struct FileDrops : testing::Test {
  UserFolder folder;
  TestHost host;
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor editor{plugin};
  std::string wav = folder / "one.wav";

  FileDrops() {
    WriteFile(wav, "");
    Sound{.channels = {std::vector<double>(1000, 0.5)}}.SaveWav(wav);
  }
  std::string SampleOf(int oscillator) const {
    return plugin.media[size_t(oscillator)].Get()->samplePath;
  }
};

TEST_F(FileDrops, ASoundOpensTheSlicerOnTheOscillatorBeneath) {
  const auto display = TestEditor::CentreOf(plugin.editor->waveformMenus[1]);
  editor.DropFiles({folder / "read me.txt", wav}, display);
  EXPECT_TRUE(editor.FindText("OSC 2 — Import Sample Slicer"));
  EXPECT_EQ(SampleOf(1), "") << "not before it is cut";
}

TEST_F(FileDrops, APresetIsImportedWhereverItFalls) {
  iplug::ByteChunk state;
  plugin.GetParam(kParamMasterVolume)->Set(0.25);
  ASSERT_TRUE(plugin.SerializeState(state));
  ASSERT_TRUE(WriteFxpFile(folder / "quiet.fxp", "quiet", state));
  plugin.GetParam(kParamMasterVolume)->Set(1);
  editor.DropFiles({folder / "quiet.fxp"}, {300, 500});
  EXPECT_EQ(plugin.ParamValue(kParamMasterVolume), 0.25);
  EXPECT_EQ(plugin.presetLibrary.CurrentDisplayName(), "quiet");

  plugin.EditParam(kParamMasterVolume, 0.5);
  editor.DropFiles({folder / "quiet.fxp"}, {300, 500});
  EXPECT_EQ(plugin.ParamValue(kParamMasterVolume), 0.5) << "unsaved: it asks";
  editor.AnswerBox(kResultYes);
  EXPECT_EQ(plugin.ParamValue(kParamMasterVolume), 0.25);
}

TEST_F(FileDrops, BesideThemAMenuAsksForTheOscillator) {
  editor.DropFiles({wav}, {800, 5});
  auto& menu = dynamic_cast<IPopupMenuControl&>(*editor.Graphics().GetPopupPresenter());
  ASSERT_TRUE(menu.TakesPointer());
  EXPECT_TRUE(menu.Choose({8}));
  EXPECT_TRUE(editor.FindText("OSC 8 — Import Sample Slicer"));
}

TEST_F(FileDrops, AnOverlayHidesTheDisplaysBeneath) {
  const auto display = TestEditor::CentreOf(plugin.editor->waveformMenus[1]);
  editor.DropFiles({wav}, display);
  ASSERT_TRUE(editor.FindText("OSC 2 — Import Sample Slicer"));
  editor.DropFiles({wav}, display);
  auto& menu = dynamic_cast<IPopupMenuControl&>(*editor.Graphics().GetPopupPresenter());
  ASSERT_TRUE(menu.TakesPointer());
  EXPECT_TRUE(menu.Choose({5}));
  EXPECT_TRUE(editor.FindText("OSC 5 — Import Sample Slicer"));
}

}  // namespace
}  // namespace zarvine
