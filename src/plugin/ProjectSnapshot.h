#pragma once

namespace zarvine {

// The arrangement: tracks, items, notes, automation and audio clips.
struct ProjectSnapshot {
  float length = 16;   // beats
  double tempo = 120;  // BPM
  int numerator = 4, denominator = 4;
};

}  // namespace zarvine
