#include "ui/oscillator/ArpGridControl.h"

#include <algorithm>

#include "engine/ParamIndex.h"
#include "ui/kit/PlainLook.h"

namespace zarvine {

ArpGridControl::ArpGridControl(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void ArpGridControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "STEPS"); }

// Rows of lengths, notes and velocities; above them the joints between the steps.
std::optional<int> ArpGridControl::HintIdAt(float x, float y) const {
  constexpr float kLeft = 16, kJoints = 20, kBottom = 120, kRow = (kBottom - kJoints) / 3;
  const float cell = (mRECT.Width() - kLeft) / kArpSteps;
  x -= mRECT.L + kLeft;
  y -= mRECT.T;
  if (x < 0 || x >= cell * kArpSteps || y < 0 || y >= kBottom) return std::nullopt;
  if (y >= kJoints) {
    const int row = std::min(int((y - kJoints) / kRow), 2);
    return ParamIndex::Block(mOscillator, kSlotStepGate + row * kArpSteps + int(x / cell));
  }
  const int joint = int(x / cell + 0.5f);
  if (joint < 1 || joint >= kArpSteps) return std::nullopt;
  return ParamIndex::Block(mOscillator, kSlotStepJoint + joint - 1);
}

}  // namespace zarvine
