#include "dsp/OscillatorState.h"

namespace zarvine {

double OscillatorState::GetLfoOutput(int lfo) const {
  if (lfo < 0 || lfo >= kLfos || !(lfoUsedInside[lfo] || lfoLinkedOutside[lfo])) return 0;
  return lfoDisplay[lfo].valid ? double(lfoDisplay[lfo].output) : lfoOutput[lfo];
}

}  // namespace zarvine
