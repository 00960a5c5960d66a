/*
 * Plays the synth engine without a plug-in around it. The constructor loads default parameters and
 * resets the engine; notes and other MIDI wait in a list sorted by absolute frame until Render()
 * reaches their block. Each block then runs in a fixed order: begin, MIDI, LFOs, sound, end.
 * Position and beats carry over from one Render() to the next.
 */
#include "support/TestEngine.h"

#include <algorithm>

#include "dsp/AWTables.h"
#include "engine/ParamIndex.h"
#include "plugin/GlobalParameters.h"
#include "plugin/OscillatorParameters.h"
#include "plugin/PluginInfo.h"

using namespace zarvine;
using iplug::IMidiMsg;

namespace {

// Built once and shared by all engines, only to read default values from.
const std::vector<iplug::IParam>& Defaults() {
  static const std::vector<iplug::IParam> params = [] {
    std::vector<iplug::IParam> all(kParameters);
    DefineOscillatorParameters(all);
    DefineGlobalParameters(all);
    return all;
  }();
  return params;
}

}  // namespace

TestEngine::TestEngine(double sampleRate, int blockSize, int oscillator)
    : engine(oscillator), mBlockSize(blockSize) {
  AWTables::Instance();  // built before anything plays, as the plug-in does
  for (int slot = 0; slot < kBlockSlots; ++slot) Set(slot, Defaults()[size_t(slot)].Default());
  for (int param = kFirstGlobalParam; param < kParamFirstPedal; ++param) {
    Set(param, Defaults()[size_t(param)].Default());
  }
  Set(kParamTune, Defaults()[kParamTune].Default());
  // Must follow the loop over the slots, which would put the default back.
  Set(kSlotOscOn, 1);
  engine.Reset(sampleRate, blockSize);
}

void TestEngine::Midi(uint8_t kind, int data1, int data2, int at) {
  const Waiting event{mFrame + at, IMidiMsg::Make(kind, 0, data1, data2)};
  // upper_bound places an event behind those already waiting for the same frame, so they play in
  // the order of the calls.
  const auto later =
      std::upper_bound(mWaiting.begin(), mWaiting.end(), event,
                       [](const Waiting& a, const Waiting& b) { return a.frame < b.frame; });
  mWaiting.insert(later, event);
}

void TestEngine::On(int key, int velocity, int at) { Midi(IMidiMsg::kNoteOn, key, velocity, at); }
void TestEngine::Off(int key, int at) { Midi(IMidiMsg::kNoteOff, key, 0, at); }

void TestEngine::Link(SharedModSource source, int slot, double depth) {
  engine.modulation.depths.shared[source][slot] = depth;
  engine.modulation.routesDirty = true;
}

void TestEngine::Link(OwnModSource source, int slot, double depth) {
  engine.modulation.depths.own[source][slot] = depth;
  engine.modulation.routesDirty = true;
  // A new link can change whether an LFO is needed, so the engine is told its index, counted from
  // kOwnLfo.
  if (source < kOwnLfo + kLfos) engine.UpdateLfoActive(source - kOwnLfo);
}

Sound TestEngine::Render(int frames) {
  Sound sound;
  sound.rate = engine.sampleRate;
  sound.channels.assign(2, std::vector<double>(size_t(frames)));
  // With blocks of 256, 600 frames run as 256, 256 and 88.
  for (int done = 0; done < frames; done += block.frames) {
    block.frames = std::min(mBlockSize, frames - done);
    engine.BeginBlock(block);
    size_t played = 0;
    for (; played < mWaiting.size(); ++played) {
      Waiting& event = mWaiting[played];
      if (event.frame >= mFrame + block.frames) break;
      // Offsets count from the start of the block: frame 300 in the block that starts at 256 gets
      // 44. Later events stay for a following block.
      event.message.offset = int(event.frame - mFrame);
      engine.ProcessMidiMsg(event.message);
    }
    mWaiting.erase(mWaiting.begin(), mWaiting.begin() + ptrdiff_t(played));
    engine.ProcessLfos();
    double* outputs[] = {&sound.channels[0][size_t(done)], &sound.channels[1][size_t(done)]};
    engine.ProcessBlock(outputs);
    engine.EndBlock();
    block.beatPosition += block.frames / engine.sampleRate * block.tempo / 60;
    mFrame += block.frames;
  }
  return sound;
}
