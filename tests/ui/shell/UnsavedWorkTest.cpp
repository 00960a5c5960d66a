// Whoever changes the sound is asked before another one takes its place: every control that changes
// what is saved has to tell so.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <string>
#include <typeinfo>

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

TEST(UnsavedWork, IsMarkedByEveryControlThatChangesTheSoundAndByNoOther) {
  const UserFolder user;
  TestHost host{iplug::Deliverable::Standalone};
  auto& synth = host.Make<Zarvine>();
  TestEditor window(synth);
  window.Graphics().Resize(1740, 1900, 1);
  window.Advance(400);
  const auto save = [&] {
    iplug::ByteChunk chunk;
    synth.SerializeState(chunk);
    return chunk;
  };
  std::map<std::string, int> silent, falseAlarms;
  int changes = 0;
  IGraphics& graphics = window.Graphics();
  const auto leaveAll = [&] {
    for (int i = 0; i < 3; ++i) {
      if (graphics.GetMessageBox().IsOpen()) window.AnswerBox(kResultCancel);
      const bool isOpen = graphics.PopupOwner() || graphics.IsTextEntryOpen() ||
                          synth.editor->IsAnyOverlayOpen() || synth.editor->linkMode.IsLinking();
      if (isOpen) window.KeyDown(IKeyPress::kEscape);
      window.Advance(40);
    }
  };
  for (int i = 0; i < graphics.ControlCount(); ++i) {
    IControl* control = graphics.GetControl(i);
    const TestEditor::Point at = TestEditor::CentreOf(control);
    if (control->IsHidden() || graphics.TopControlAt(at.x, at.y) != control) continue;
    if (control->IsKeyboardControl()) continue;
    for (const float way : {0.0f, -30.0f}) {
      if (control->IsHidden()) continue;
      synth.panels.trackRecordArm.fill(false);  // or the song goes on recording what is touched
      synth.stateModified = false;
      const iplug::ByteChunk before = save();
      window.Press(at);
      if (way != 0) window.Drag({at.x + 2, at.y + way});
      window.Release({at.x, at.y + way});
      window.Advance(600);
      leaveAll();
      const iplug::ByteChunk after = save();
      if (before.Size() == after.Size() &&
          std::equal(before.Data(), before.Data() + before.Size(), after.Data())) {
        if (synth.stateModified) ++falseAlarms[typeid(*control).name()];
        continue;
      }
      ++changes;
      const int tag = graphics.TagOf(control);
      const bool isView = tag == kTagFxPage || tag == kTagVocoderPage || tag == kTagVideo;
      if (!synth.stateModified && !isView && tag != kTagPresetReset) {
        ++silent[typeid(*control).name()];
      }
    }
  }
  EXPECT_GT(changes, 70);
  for (const auto& [name, count] : silent) ADD_FAILURE() << name << ": " << count;
  for (const auto& [name, count] : falseAlarms) {
    ADD_FAILURE() << name << " tells of changes and made none: " << count;
  }
}

}  // namespace
}  // namespace zarvine
