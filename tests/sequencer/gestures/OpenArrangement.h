#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "sequencer/MidiSeqOverlay.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/shell/Editor.h"

namespace zarvine {

// The arrangement's window, worked with the pointer.
class OpenArrangement : public testing::Test {
 protected:
  using Point = TestEditor::Point;
  using Mod = TestEditor::Mod;

  OpenArrangement() {
    editor.Advance(100);  // the window finds its size
    synth.editor->ShowMidiSequencer();
    editor.Advance(100);
  }

  // On the row of a track.
  Point At(int track, float beat) const {
    const SeqLayout& layout = view.Layout();
    return {layout.BeatToX(beat), layout.TrackTop(track) + layout.TrackBaseHeight() / 2};
  }
  Point AtNote(int pitch, float beat) const {
    const SeqLayout& layout = view.Layout();
    return {layout.BeatToX(beat), layout.PitchTop(pitch) + layout.NoteRowHeight() / 2};
  }
  Point OnRuler(float beat) const {
    return {view.Layout().BeatToX(beat), view.Layout().rulerRect.B - 4};
  }
  static Point MiddleOf(const IRECT& r) { return {r.CentreX(), r.CentreY()}; }

  void Tap(Point at, Mod mod = {.L = true}) {
    editor.Click(at, mod);
    editor.Advance(500);  // the next one is no double click
  }
  void TapTwice(Point at) {
    editor.Click(at);
    editor.Advance(100);
    editor.Click(at);
    editor.Advance(500);
  }
  void Drag(Point from, Point to, int held = 0, Mod mod = {.L = true}) {
    editor.Press(from, mod);
    editor.Advance(held);
    for (int i = 1; i <= 10; ++i) {
      const float share = float(i) / 10;
      editor.Drag({from.x + (to.x - from.x) * share, from.y + (to.y - from.y) * share}, mod);
    }
    editor.Release(to, mod);
    editor.Advance(500);
  }
  void ScrollDown() {  // to the audio tracks
    edit.zoom.scrollY = 1e6f;
    view.ArrangementChanged();
  }
  void Undo() {
    ASSERT_TRUE(synth.history.Undo());
    editor.Advance(50);
  }

  const std::vector<SeqItem>& Items(int track) const {  // as they play
    return track < kGlobalTrack ? synth.project.tracks[size_t(track)].items
                                : synth.project.audioTracks[size_t(track - kMicTrack)].clips;
  }

  const UserFolder user;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor editor{synth};
  MidiSeqOverlay& view = dynamic_cast<MidiSeqOverlay&>(*synth.editor->midiSeqOverlay);
  ArrangementEditor& edit = view.edit;
};

}  // namespace zarvine
