// The overlays for samples with one of ten minutes.
#include <benchmark/benchmark.h>

#include <cmath>
#include <thread>

#include "engine/ZarvineDSP.h"
#include "framework/core/BackgroundWork.h"
#include "media/WavExport.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/overlays/SampleEditorOverlay.h"
#include "ui/overlays/SampleSlicerOverlay.h"
#include "ui/shell/Editor.h"

using namespace zarvine;

namespace {

// An instrument with the long sample loaded and looped and its window open, all ready before a
// benchmark starts its clock.
struct TenMinutes {
  TenMinutes() {
    // 26,460,000 samples, about 106 MB as floats.
    std::vector<float> sound(size_t(600) * 44'100);
    // The phase grows with the square of the time, so the pitch climbs from nothing to about 370
    // Hz.
    for (size_t i = 0; i < sound.size(); ++i) sound[i] = std::sin(float(i) * float(i) * 1e-9f);
    WriteFile(path, "");
    WriteWav16(path, sound, 1, 44'100, 1);
    synth.LoadOscillatorSample(0, path);
    for (const auto& [slot, value] : {std::pair(kSlotWaveform, 10), {kSlotSampleLoop, 1}}) {
      const int param = ParamIndex::Block(0, slot);
      synth.SendParameterValueFromUI(param, synth.GetParam(param)->Normalize(value));
    }
    window.Graphics().Resize(1740, 1156, 1);
    window.Advance(500);
  }
  // The order of the members matters: the path needs the folder, the synth its host, the window
  // the synth, and the last line follows a pointer in the synth. The constructor's body runs after
  // them all, and they are destroyed in reverse.
  UserFolder user;
  const std::string path = user / "long.wav";
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window{synth};
  Editor& editor = *synth.editor;
};

void OpeningTheEditor(benchmark::State& state) {
  TenMinutes open;
  auto* overlay = open.editor.Find<SampleEditorOverlay>();
  for (auto _ : state) {
    overlay->SetOscillator(0);
    open.editor.ShowOverlay(overlay, true);
    // Drawing the first frame is part of what opening costs; hiding the overlay again isn't and is
    // left out.
    open.window.Graphics().Frame();
    state.PauseTiming();
    open.editor.ShowOverlay(overlay, false);
    state.ResumeTiming();
  }
}
BENCHMARK(OpeningTheEditor)->Unit(benchmark::kMillisecond);

// The loop follows the hand, which moves by a pixel each frame.
void DraggingTheLoop(benchmark::State& state) {
  TenMinutes open;
  auto* overlay = open.editor.Find<SampleEditorOverlay>();
  overlay->SetOscillator(0);
  open.editor.ShowOverlay(overlay, true);
  TestEditor::Point at = TestEditor::CentreOf(overlay);
  at.y -= 100;
  // Pressed once and never let go, so every iteration is one step of the same drag.
  open.window.Press(at);
  float moved = 0;
  for (auto _ : state) {
    // Goes 1, 2 and on to 199 pixels right of the press, then back to 0, so the hand stays in the
    // overlay however many iterations are run.
    open.window.Drag({at.x + std::fmod(++moved, 200.0f), at.y});
    open.window.Graphics().Frame();
  }
}
BENCHMARK(DraggingTheLoop)->Unit(benchmark::kMillisecond);

void OpeningTheSlicer(benchmark::State& state) {
  TenMinutes open;
  for (auto _ : state) {
    open.editor.OpenSampleSlicer(0, open.path);
    open.window.Graphics().Frame();
    // Timed are only the opening and its first frame. The work in the background is waited for off
    // the clock, so that it is over before the slicer is closed and doesn't run into the next
    // iteration.
    state.PauseTiming();
    while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
    open.window.Advance(40);
    open.editor.ShowOverlay(open.editor.Find<SampleSlicerOverlay>(), false);
    state.ResumeTiming();
  }
}
BENCHMARK(OpeningTheSlicer)->Unit(benchmark::kMillisecond);

}  // namespace
