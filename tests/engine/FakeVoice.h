#pragma once

#include <vector>

#include "dsp/voice/SynthVoice.h"

// A voice without sound: busy from its start until the test ends it, and logs what it is told.
struct FakeVoice : iplug::SynthVoice {
  struct Span {
    int start, frames;
    bool operator==(const Span&) const = default;
  };

  bool GetBusy() const override { return busy; }
  void Trigger(double level, bool) override {
    busy = true;
    lastLevel = level;
    ++triggers;
  }
  void Release() override { ++releases; }
  void ProcessSamplesAccumulating(double**, double**, int, int, int start, int frames) override {
    spans.push_back({start, frames});
  }

  bool busy = false;
  double lastLevel = 0;
  int triggers = 0, releases = 0;
  std::vector<Span> spans;
};
