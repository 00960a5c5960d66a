#include "ui/modulation/PerformanceSourceControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

PerformanceSourceControl::PerformanceSourceControl(const IRECT& r, int source,
                                                   const std::string& label)
    : IControl(r), mSource(source), mLabel(label) {}

void PerformanceSourceControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, mLabel); }

}  // namespace zarvine
