#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "songedit/ArrangementEditor.h"
#include "support/TestHost.h"

namespace zarvine {

// An instrument whose arrangement is edited without a window.
class EditedArrangement : public testing::Test, public SeqWindow {
 protected:
  EditedArrangement() { edit.ShowIn(*this); }

  void ShowMessage(const std::string& text, const std::string& /*caption*/) override {
    messages.push_back(text);
  }

  ItemRef Add(int track, float start, float length, std::vector<SeqNote> notes = {}) {
    SeqItem item;
    item.start = start;
    item.length = length;
    item.notes = std::move(notes);
    edit.tracks[size_t(track)].items.push_back(item);
    edit.Edited();
    return {track, int(edit.tracks[size_t(track)].items.size()) - 1};
  }
  void Select(const std::vector<ItemRef>& items) {
    edit.selectedItems.clear();
    for (const ItemRef& ref : items) edit.SelectItem(ref.track, ref.item);
  }
  std::vector<SeqItem>& Items(int track) { return edit.tracks[size_t(track)].items; }
  // Whatever the working copy holds was sent, and can be saved.
  void ExpectStored() {
    EXPECT_TRUE(messages.empty()) << messages.back();
    iplug::ByteChunk chunk;
    ProjectSnapshot::WriteChunk(chunk, synth.project);
    ProjectSnapshot read;
    ASSERT_EQ(ProjectSnapshot::ReadChunk(chunk, 0, read), chunk.Size());
    EXPECT_TRUE(read == synth.project);
  }
  bool Undo() {
    edit.recorder.StopRecording();
    const bool done = synth.history.Undo();
    edit.ShowRestoredProject();
    return done;
  }

  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  ArrangementEditor edit{synth};
  std::vector<std::string> messages;
};

}  // namespace zarvine
