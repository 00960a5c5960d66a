#pragma once

#include <vector>

namespace zarvine {

struct Metronome {
  std::vector<float> accentClick, beatClick;
  bool loaded = false;

  void LoadClickSamples();  // once; silences the clicks that sound
};

}  // namespace zarvine
