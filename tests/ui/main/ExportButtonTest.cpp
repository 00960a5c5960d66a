/*
 * Clicks the export button before and after some rendered audio and checks that it redraws itself
 * while the recording is armed and that the recording folder isn't empty afterwards.
 */
#include "ui/main/ExportButton.h"

#include <gtest/gtest.h>

#include "plugin/LiveRecording.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/shell/ControlTags.h"

namespace zarvine {
namespace {

TEST(ExportButton, StartsAndEndsARecordingAndMovesMeanwhile) {
  const UserFolder user;
  TestHost host(iplug::Deliverable::Standalone);
  auto& plugin = host.Make<Zarvine>();
  TestEditor editor(plugin);
  IControl* button = editor.Find(kTagExport);
  editor.Advance(100);
  int64_t drawn = editor.DrawCalls(button);
  editor.Advance(200);
  // At rest 200 ms bring no redraw, so the draws counted later come from the recording.
  EXPECT_EQ(editor.DrawCalls(button), drawn);
  editor.Click(TestEditor::CentreOf(button));
  ASSERT_TRUE(plugin.recording.armed);
  host.Render(4800);
  drawn = editor.DrawCalls(button);
  editor.Advance(200);
  // A single redraw for the new state wouldn't be enough.
  EXPECT_GT(editor.DrawCalls(button), drawn + 3);
  editor.Click(TestEditor::CentreOf(button));
  EXPECT_FALSE(plugin.recording.armed);
  EXPECT_FALSE(std::filesystem::is_empty(user / "Recorded"));
}

}  // namespace
}  // namespace zarvine
