#pragma once

namespace zarvine {

class Voice;

constexpr int kSendBanks = 4;  // what an oscillator sends to others: DFM, AFM, AM, blend
constexpr int kNoteTails = 16;

struct StereoValue {
  double left = 0, right = 0;
};

// The end of a note whose voice was taken away: instead of a click, its last value and slope run
// out into silence within a few milliseconds.
struct NoteTail {
  Voice* owner = nullptr;  // renders the tail
  int samplesLeft = 0, length = 0;
  int lane = -1;  // in which the note was heard by other oscillators; -1 none
  StereoValue start, slope;
  StereoValue sendStart[kSendBanks], sendSlope[kSendBanks];
};

}  // namespace zarvine
