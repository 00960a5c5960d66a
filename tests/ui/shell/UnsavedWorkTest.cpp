// Whoever changes the sound is asked before another one takes its place: every control that changes
// what is saved has to tell so, and to let it be taken back.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <string>
#include <typeinfo>

#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "persistence/StateChunk.h"
#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

bool IsSame(const iplug::ByteChunk& a, const iplug::ByteChunk& b) {
  return std::equal(a.Data(), a.Data() + a.Size(), b.Data(), b.Data() + b.Size());
}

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
    chunk.Resize(DecodeState(chunk)->sections[kSectionFurtherLinks].end);  // without the mark
    return chunk;
  };
  std::map<std::string, int> silent, falseAlarms, kept, lost;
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
      // The first edit of an arrangement leaves the empty lane that is shown.
      synth.editor->arrangement->ToggleMute(0);
      synth.history.Undo();
      synth.history.Reset();
      synth.stateModified = false;
      const iplug::ByteChunk before = save();
      window.Press(at);
      if (way != 0) window.Drag({at.x + 2, at.y + way});
      window.Release({at.x, at.y + way});
      window.Advance(600);
      leaveAll();
      const iplug::ByteChunk after = save();
      if (IsSame(before, after)) {
        if (synth.stateModified) ++falseAlarms[typeid(*control).name()];
        continue;
      }
      ++changes;
      const int tag = graphics.TagOf(control);
      const bool isView = tag == kTagFxPage || tag == kTagVocoderPage || tag == kTagVideo;
      if (isView || tag == kTagPresetReset) continue;
      if (!synth.stateModified) ++silent[typeid(*control).name()];
      int steps = 0;
      while (synth.history.Undo()) ++steps;
      window.Advance(100);
      if (!IsSame(save(), before)) ++kept[typeid(*control).name()];
      while (steps-- > 0) synth.history.Redo();
      window.Advance(100);
      if (!IsSame(save(), after)) ++lost[typeid(*control).name()];
      synth.history.Reset();
    }
  }
  EXPECT_GT(changes, 70);
  for (const auto& [name, count] : silent) ADD_FAILURE() << name << ": " << count;
  for (const auto& [name, count] : kept) ADD_FAILURE() << "undo keeps " << name << ": " << count;
  for (const auto& [name, count] : lost) ADD_FAILURE() << "redo loses " << name << ": " << count;
  for (const auto& [name, count] : falseAlarms) {
    ADD_FAILURE() << name << " tells of changes and made none: " << count;
  }
}

}  // namespace
}  // namespace zarvine
