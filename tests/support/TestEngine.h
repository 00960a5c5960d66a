#pragma once

#include <vector>

#include "engine/ZarvineDSP.h"
#include "support/Sound.h"

// The engine of one oscillator at its default parameters, switched on, played block by block as the
// plug-in does it.
class TestEngine {
 public:
  explicit TestEngine(double sampleRate = 48000, int blockSize = 256, int oscillator = 0);

  void Set(int param, double value) { engine.SetParam(param, value); }
  // `at` counts frames from now.
  void On(int key, int velocity = 127, int at = 0);
  void Off(int key, int at = 0);
  void Midi(uint8_t kind, int data1, int data2, int at = 0);
  // Links a source to a parameter.
  void Link(zarvine::SharedModSource source, int slot, double depth);
  void Link(zarvine::OwnModSource source, int slot, double depth);

  // The sound of the next frames.
  Sound Render(int frames);

  zarvine::ZarvineDSP engine;
  zarvine::EngineBlock block;  // beats run on by themselves

 private:
  struct Waiting {
    int64_t frame;
    iplug::IMidiMsg message;
  };
  int mBlockSize;
  int64_t mFrame = 0;
  std::vector<Waiting> mWaiting;
};
