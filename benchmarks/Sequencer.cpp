// What the arrangement's window costs a frame with a big song: 16 ms at most is the goal.
#include <benchmark/benchmark.h>

#include "plugin/Zarvine.h"
#include "sequencer/MidiSeqOverlay.h"
#include "support/MediaFiles.h"
#include "support/ScratchFolder.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/shell/Editor.h"

using namespace zarvine;

namespace {

// 200 items with 99,200 notes, and 200 clips.
ProjectSnapshot FullArrangement(const std::string& sound) {
  ProjectSnapshot project;
  project.length = 100;
  // Item i lies on track i % 8 from beat i / 8 * 4, so each of the eight tracks gets 25 items end
  // to end: item 17 is on track 1, from beat 8 to 12.
  for (int i = 0; i < 200; ++i) {
    SeqItem& item = project.tracks[size_t(i % 8)].items.emplace_back();
    item.start = float(i / 8 * 4);
    item.length = 4;
    // The last note begins at 495 * 0.008 = 3.96 and so ends within the item's 4 beats. 7 shares
    // no factor with 60, so all the pitches from 36 to 95 pass before one comes again.
    for (int n = 0; n < 496; ++n) {
      item.notes.push_back({float(n) * 0.008f, 0.007f, 36 + n * 7 % 60});
    }
  }
  for (int i = 0; i < 200; ++i) {
    SeqItem& clip = project.audioTracks.front().clips.emplace_back();
    clip.start = float(i) / 2;
    clip.length = 0.6f;
    clip.filePath = sound;
  }
  return project;
}

struct OpenArrangement {
  OpenArrangement() {
    MakeTone(sound, 440, 48000, 2);
    synth.SubmitProject(FullArrangement(sound), 0);
    window.Graphics().Resize(1740, 1156, 1);
    window.Advance(500);
    synth.editor->ShowMidiSequencer();
    window.Advance(500);
    view.edit.SelectItem(0, 0);
    view.ArrangementChanged();
  }

  // The order of these members matters, as they are initialised from top to bottom: the path needs
  // the folder, the window needs the synth, and the view is looked up in the editor once the
  // window is there.
  const ScratchFolder folder;
  const std::string sound = folder / "tone.wav";
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window{synth};
  MidiSeqOverlay& view = dynamic_cast<MidiSeqOverlay&>(*synth.editor->midiSeqOverlay);
};

// By hand: with all that a movement of the pointer changes.
void DragItem(benchmark::State& state, OpenArrangement& open) {
  const SeqLayout& layout = open.view.Layout();
  // Beat 1 at half the height of the first track is inside its first item, which spans beats 0 to
  // 4, so the press lands on that item.
  const float y = layout.TrackTop(0) + layout.TrackBaseHeight() / 2, x = layout.BeatToX(1);
  open.window.Press({x, y});
  open.window.Advance(20);
  int frame = 0;
  for (auto _ : state) {
    open.window.Drag({x + float(++frame % 800), y});
    open.window.Graphics().Frame();
  }
  open.window.Release({x, y});
}

void ItemDragged(benchmark::State& state) {
  OpenArrangement open;
  DragItem(state, open);
}
BENCHMARK(ItemDragged)->Unit(benchmark::kMicrosecond)->MeasureProcessCPUTime();

// With 15,000 points of automation, half of them below the item.
void ItemOverCurveDragged(benchmark::State& state) {
  OpenArrangement open;
  AutomationLane lane{ParamIndex::Block(0, kSlotCutoff), "Cutoff", {}, false};
  // 1,875 points to a beat: 15,000 of them cover beats 0 to 8, and the first 7,500 share the
  // item's four beats.
  for (int i = 0; i < 15'000; ++i) lane.points.push_back({float(i) / 1875, float(i % 100) / 100});
  open.view.edit.tracks[0].lanes = {lane};
  open.view.edit.tracks[0].lanesShown = true;
  open.view.edit.Edited();
  DragItem(state, open);
}
BENCHMARK(ItemOverCurveDragged)->Unit(benchmark::kMicrosecond)->MeasureProcessCPUTime();

void ArrangementPlayed(benchmark::State& state) {
  OpenArrangement open;
  int frame = 0;
  for (auto _ : state) {
    // The cursor walks a tenth of a beat a frame, from 0.1 to 99.9 and then from 0 again.
    // SetDirty(false) asks for a repaint without setting off the control's action.
    open.view.edit.cursorBeat = float(++frame % 1000) / 10;
    open.view.SetDirty(false);
    open.window.Graphics().Frame();
  }
}
BENCHMARK(ArrangementPlayed)->Unit(benchmark::kMicrosecond)->MeasureProcessCPUTime();

void ArrangementScrolled(benchmark::State& state) {
  OpenArrangement open;
  const IRECT& area = open.view.mRECT;
  int frame = 0;
  for (auto _ : state) {
    // Frames 1 to 19 send -1, 20 to 39 send 1, and so on, so the view goes back and forth instead
    // of resting at one end.
    const float notches = ++frame / 20 % 2 ? 1 : -1;
    open.window.Graphics().Wheel(area.CentreX(), area.CentreY(), {.S = true}, notches);
    open.window.Graphics().Frame();
  }
}
BENCHMARK(ArrangementScrolled)->Unit(benchmark::kMicrosecond)->MeasureProcessCPUTime();

void ArrangementZoomed(benchmark::State& state) {
  OpenArrangement open;
  int frame = 0;
  for (auto _ : state) {
    open.view.Layout().ZoomAroundX(1 + float(++frame % 100) / 100, 900);
    open.view.ArrangementChanged();
    open.window.Graphics().Frame();
  }
}
BENCHMARK(ArrangementZoomed)->Unit(benchmark::kMicrosecond)->MeasureProcessCPUTime();

}  // namespace
