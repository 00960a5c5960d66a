#include "dsp/voice/VoicePan.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

void VoicePan::Run(double pan, const VoiceSpan& span, VoiceFrames& frames) {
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
    const double angle = std::clamp(position[i], -1.0, 1.0) * 0.7853981633974483;
    if (std::abs(angle - mAngle) > 1e-7) {
      mAngle = angle;
      mCosine = std::cos(angle);
      mSine = std::sin(angle);
    }
    frames.panCosine[i] = mCosine;
    frames.panSine[i] = mSine;
  }
}

}  // namespace zarvine
