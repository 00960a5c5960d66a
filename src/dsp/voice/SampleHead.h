#pragma once

#include "dsp/SpliceStretch.h"

namespace zarvine {

// How loud a head is, and the place that it came from when it jumped, which fades out.
struct HeadGains {
  double gain;
  double partnerPosition, partnerGain;
  int partnerDirection;
  bool leaving;  // the fade after a jump runs by itself, not by position
};

// One place at which a voice reads its sample; each unison voice has one. Positions in frames.
struct SampleHead : HeadGains {
  double position;
  int direction;              // +1 or -1
  double loopStart, loopEnd;  // as they were when the head entered or last jumped
  double pulseWidth;          // smoothed; below 0: takes the next value as it is
  double softness;            // see SoundCopies, between two while it changes; likewise below 0
  bool inLoop;
  bool jumped;  // has been through the loop's end, so that the loop fades in too

  SpliceStretch stretch, partnerStretch;

  bool Softens() const { return softness != int(softness); }
};

}  // namespace zarvine
