#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <thread>

#include "dsp/voice/Voice.h"
#include "engine/ZarvineDSP.h"
#include "framework/core/UiLoop.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"

namespace zarvine {

// The instrument between two audio blocks, where notes arrive.
class PlayedInstrument : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();

  void Set(int oscillator, int slot, double value) {
    const int param = ParamIndex::Block(oscillator, slot);
    synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
  }
  // As the audio thread plays a message between two blocks.
  void Play(const iplug::IMidiMsg& message) {
    const iplug::RenderingScope rendering;
    synth.ProcessMidiMsg(message);
  }
  void Play(uint8_t kind, int data1, int data2, int channel = 0, int offset = 0) {
    Play(iplug::IMidiMsg::Make(kind, channel, data1, data2, offset));
  }
  void On(int key, int offset = 0) { Play(iplug::IMidiMsg::kNoteOn, key, 100, 0, offset); }
  void Off(int key, int offset = 0) { Play(iplug::IMidiMsg::kNoteOff, key, 0, 0, offset); }
  void OnOtherThread(const std::function<void()>& function) { std::thread(function).join(); }

  // Keys that voices still hold; after a release they only ring out.
  int HeldVoices() const {
    int held = 0;
    for (const ZarvineDSP& engine : synth.engines) {
      for (const Voice& voice : engine.ActiveVoices()) held += voice.GetBusy() && voice.key >= 0;
    }
    return held;
  }
};

}  // namespace zarvine
