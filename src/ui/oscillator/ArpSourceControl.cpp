#include "ui/oscillator/ArpSourceControl.h"

#include <algorithm>

#include "dsp/Slots.h"

namespace zarvine {

ArpSourceControl::ArpSourceControl(const IRECT& r, int oscillator, int output,
                                   const std::string& label)
    : BlockWidget(r, OwnSourceId(oscillator, kOwnArpLength + output)), mLabel(label) {}

void ArpSourceControl::Draw(IGraphics& g) {
  constexpr float kHeight = 19;
  const float scale = std::max(1.0f, mRECT.Height() / kHeight);  // the panel's zoom
  DrawFace(g, {.label = mLabel, .textSize = 13, .letterSize = 11, .scale = scale});
}

}  // namespace zarvine
