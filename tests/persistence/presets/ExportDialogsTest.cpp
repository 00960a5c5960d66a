#include <gtest/gtest.h>

#include "persistence/presets/PresetLibrary.h"
#include "plugin/Zarvine.h"
#include "support/FakeDesktop.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

TEST(ExportDialogs, WriteArchivesOrSayWhyNot) {
  const UserFolder user;
  const ScratchFolder folder;
  FakeDesktop desktop;
  TestHost host;
  auto& synth = host.Make<Zarvine>();
  EXPECT_FALSE(synth.ExportSamplesDialog()) << "no editor is open";
  TestEditor editor(synth);
  const auto& box = editor.Graphics().GetMessageBox();
  const auto answer = [&](const std::string& path, bool opened) {
    EXPECT_TRUE(opened);
    editor.Advance(20);
    return box.IsOpen() ? box.Text() : std::filesystem::exists(path) ? "saved" : "nothing";
  };

  desktop.AnswerNext(folder / "all");
  EXPECT_EQ(answer(folder / "all.zip", synth.ExportSamplesDialog()),
            "No user, recorded, or imported samples found to export.");
  editor.AnswerBox(iplug::igraphics::kResultOK);
  WriteFile(user / "User Samples/a.wav", "a");
  desktop.AnswerNext(folder / "all");
  EXPECT_EQ(answer(folder / "all.zip", synth.ExportSamplesDialog()), "saved");
  EXPECT_EQ(desktop.questions.back().name, "UserSamples");

  ASSERT_TRUE(synth.presetLibrary.SavePresetAs("Glass"));
  const std::string preset = synth.presetLibrary.CurrentPresetPath();
  desktop.AnswerNext(folder / "Glass.FXP");
  EXPECT_EQ(answer(folder / "Glass.FXP", synth.ExportPresetDialog(preset)), "saved");
  EXPECT_EQ(desktop.questions.back().name, "Glass");
  const std::string before = ReadFile(preset);
  desktop.AnswerNext(preset);
  synth.ExportPresetDialog(preset);
  editor.Advance(20);
  editor.AnswerBox(iplug::igraphics::kResultYes);  // to replace it
  EXPECT_EQ(answer(preset, true), "Choose another name: here is the preset itself.");
  EXPECT_EQ(ReadFile(preset), before);
  EXPECT_FALSE(synth.ExportPresetDialog(folder.Path()));
}

}  // namespace
}  // namespace zarvine
