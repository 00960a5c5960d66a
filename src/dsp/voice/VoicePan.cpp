#include "dsp/voice/VoicePan.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

ZARVINE_HOT void VoicePan::Run(double pan, const VoiceSpan& span, VoiceFrames& frames) {
  const VoiceModulation& sum = span.modulation;
  // Less than anybody hears as a step: at which frame it arrives depends on the buffer.
  const auto isCentre = [](double position) { return std::abs(position) < 1e-9; };
  const bool centred = isCentre(pan + sum[kSlotPan]) &&
                       (mPosition.value == SmoothedControl::kUnset || isCentre(mPosition.value));
  frames.panned = !centred || sum.Moves(kSlotPan);
  if (!frames.panned) {
    if (frames.count > 0) mPosition.value = 0;  // from here it glides
    return;
  }
  Frames position;
  sum.Evaluate(kSlotPan, frames.first, frames.count, position);
  for (int i = 0; i < frames.count; ++i) position[i] += pan;
  mPosition.Follow(position, 0.01, frames.count);
  for (int i = 0; i < frames.count; ++i) {
    // Cosine and sine by their series, which ends soon up to a quarter of pi: the compiler works
    // out many frames at once.
    const double angle = std::clamp(position[i], -1.0, 1.0) * (M_PI / 4), square = angle * angle;
    double cosine = 1, sine = 1;
    for (int n = 14; n > 0; n -= 2) {
      cosine = 1 - square * (1.0 / (n * (n - 1))) * cosine;
      sine = 1 - square * (1.0 / (n * (n + 1))) * sine;
    }
    frames.panCosine[i] = cosine;
    frames.panSine[i] = angle * sine;
  }
}

}  // namespace zarvine
