// What the instrument's window costs. Controls.cpp has the toolkit alone.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "SteadyTime.h"
#include "framework/core/PresetFile.h"
#include "persistence/presets/PresetFolders.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/main/PresetDisplayControl.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/shell/Editor.h"

using namespace zarvine;

namespace {

struct Opened {
  explicit Opened(float scale = 1) {
    graphics.Resize(1740, 1156, scale);
    window.Advance(500);
    window.KeyDown(IKeyPress::kEscape);  // today's news
  }
  UserFolder user;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window{synth};
  IGraphics& graphics = window.Graphics();
};

// With the first frame, which draws and measures everything for the first time.
void Opening(benchmark::State& state) {
  TestHost host;
  TestEditor window(host.Make<Zarvine>());
  for (auto _ : state) {
    state.PauseTiming();
    window.Close();
    state.ResumeTiming();
    window.Open();
    window.Graphics().Frame();
  }
}
BENCHMARK(Opening)->Unit(benchmark::kMillisecond);  // 10 ms

// Argument: scale in percent.
void WholeWindowPaintedAnew(benchmark::State& state) {
  Opened open(float(state.range(0)) / 100);
  for (auto _ : state) {
    open.graphics.Invalidate();
    open.graphics.Frame();
  }
}
BENCHMARK(WholeWindowPaintedAnew)->Arg(50)->Arg(100)->Unit(benchmark::kMicrosecond);  // 4 ms

// The blocks glide from one end of the strip to the other and back.
void FrameWhileGliding(benchmark::State& state) {
  Opened open;
  PluginScrollControl& panel = *open.synth.editor->scrollControl;
  int goal = 0;
  for (auto _ : state) {
    if (!panel.Scroll().IsMoving()) panel.ScrollToOscillator(goal = 7 - goal);
    open.graphics.Frame();
  }
}
BENCHMARK(FrameWhileGliding)->Unit(benchmark::kMicrosecond);  // 2 ms

// From the click to the first frame with the menu, without the wait for a second click.
void MenuOf2000Presets(benchmark::State& state) {
  Opened open;
  iplug::ByteChunk sound;
  open.synth.SerializeState(sound);
  std::filesystem::create_directories(GetUserPresetsFolder());
  for (int i = 0; i < 2000; ++i) {
    WriteFxpFile(GetUserPresetsFolder() + "/Preset " + std::to_string(i) + ".fxp", "", sound);
  }
  open.synth.presetLibrary.Rescan();
  const IRECT& display = open.synth.editor->presetDisplay->mRECT;
  for (auto _ : state) {
    state.PauseTiming();
    open.window.KeyDown(IKeyPress::kEscape);
    open.window.Advance(1000);
    state.ResumeTiming();
    open.window.Click({display.L + 20, display.CentreY()});
    while (!open.graphics.PopupOwner()) open.window.Advance(20);
    open.graphics.Frame();
  }
}
BENCHMARK(MenuOf2000Presets)->Unit(benchmark::kMillisecond);  // 100 ms

void OneKnobTurned(benchmark::State& state) {
  Opened open;
  double value = 0;
  for (auto _ : state) {
    value = value > 0.9 ? 0 : value + 0.01;
    open.synth.SendParameterValueFromUI(kSlotPan, value);
    open.graphics.Frame();
  }
}
BENCHMARK(OneKnobTurned)->Unit(benchmark::kMicrosecond);

// Some 120 knobs in view, each with the rings of an LFO and of a macro, and all in motion.
void EveryRingMoves(benchmark::State& state) {
  Opened open;
  int shown = 0;
  for (const ModulatableKnob* knob : open.synth.editor->modulatableKnobs) {
    const int param = knob->GetParamIdx();
    if (param >= kOscillators * kBlockSlots) continue;
    ToggleLink(open.synth, OwnSourceId(param / kBlockSlots, kOwnLfo), param);
    ToggleLink(open.synth, kSourceMacro, param);
    if (!knob->IsHidden()) ++shown;
  }
  open.window.Advance(100);
  double value = 0;
  for (auto _ : state) {
    value = value > 0.9 ? 0 : value + 0.01;
    open.synth.SendParameterValueFromUI(kParamMacro, value);
    for (ModulatableKnob* knob : open.synth.editor->modulatableKnobs) knob->SetDirty(false);
    open.graphics.Frame();
  }
  state.counters["knobs"] = shown;
}
BENCHMARK(EveryRingMoves)->Unit(benchmark::kMicrosecond);

// Eight oscillators that all send to all: 13,700 cards, small and close to one another.
void DensestRoutingScrolled(benchmark::State& state) {
  Opened open;
  for (int o = 0; o < kOscillators; ++o) {
    open.synth.EditParam(ParamIndex::Block(o, kSlotSendTo), 255);
    open.synth.EditParam(ParamIndex::Block(o, kSlotDfm), 1);
  }
  open.synth.editor->ShowRoutingMatrix();
  const IRECT area = open.synth.editor->Areas().panels;
  const auto wheel = [&](IMouseMod mod, float notches) {
    open.graphics.Wheel(area.CentreX(), area.CentreY(), mod, notches);
  };
  wheel({.C = true}, -20);
  wheel({}, -5);
  for (auto _ : state) {
    wheel({.S = true}, -3);
    open.graphics.Frame();
  }
}
BENCHMARK(DensestRoutingScrolled)->Unit(benchmark::kMicrosecond);

void TickWithoutAChange(benchmark::State& state) {
  Opened open;
  for (auto _ : state) open.synth.OnIdle();
}
BENCHMARK(TickWithoutAChange)->Unit(benchmark::kMicrosecond);  // 5 us

// What ticks and frames take in 20 ms: the sound goes on and the window with it.
void ShowSound(benchmark::State& state, Opened& open) {
  const double sound = open.host.BlockWork().seconds, before = SteadyTime::ThreadSeconds();
  open.host.Render(960);
  state.SetIterationTime(SteadyTime::ThreadSeconds() - before -
                         (open.host.BlockWork().seconds - sound));
}

// While a chord plays; argument: how many oscillators, each with four LFOs.
void TickWhileNotesPlay(benchmark::State& state) {
  Opened open;
  for (int o = 0; o < int(state.range(0)); ++o) {
    open.synth.EditParam(ParamIndex::Block(o, kSlotOscOn), 1);
  }
  for (const int key : {48, 55, 64}) open.host.Note(key, 100);
  for (auto _ : state) ShowSound(state, open);
}
BENCHMARK(TickWhileNotesPlay)->Arg(1)->Arg(8)->UseManualTime()->Unit(benchmark::kMicrosecond);

// In a window so large that all blocks are seen. Each shows the display of one LFO
// at a time; here three of them stand below one another.
void TickWhile24LfoDisplaysMove(benchmark::State& state) {
  Opened open;
  open.graphics.Resize(4340, 2400, 0.5f);
  open.window.Advance(500);
  Editor& editor = *open.synth.editor;
  for (int o = 0; o < kOscillators; ++o) {
    open.synth.EditParam(ParamIndex::Block(o, kSlotOscOn), 1);
    for (int l = 0; l < 3; ++l) {
      ToggleLink(open.synth, OwnSourceId(o, kOwnLfo + l), ParamIndex::Block(o, kSlotPan));
      IControl* display = editor.envelopePreviews.lfoDisplays[size_t(o)][size_t(l)];
      display->Hide(false);
      const float down = float(l) * (display->mRECT.Height() + 10);
      display->SetTargetAndDrawRECTs(display->mRECT.Move(0, down));
    }
  }
  for (const int key : {48, 55, 64}) open.host.Note(key, 100);
  open.host.Render(9600);
  const auto drawn = [&] {
    int64_t calls = 0;
    for (const auto& displays : editor.envelopePreviews.lfoDisplays) {
      for (const IControl* display : displays) calls += open.window.DrawCalls(display);
    }
    return calls;
  };
  int moving = 0;
  for (auto _ : state) {
    const int64_t before = drawn();
    ShowSound(state, open);
    moving = int(drawn() - before);
  }
  state.counters["moving"] = moving;
}
BENCHMARK(TickWhile24LfoDisplaysMove)->UseManualTime()->Unit(benchmark::kMicrosecond);

}  // namespace
