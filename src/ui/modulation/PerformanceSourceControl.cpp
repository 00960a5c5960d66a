/*
 * A source handle with a fixed label; pressing, dragging and highlighting all come from
 * SourceHandle, and only the drawing is added.
 */
#include "ui/modulation/PerformanceSourceControl.h"

namespace zarvine {

PerformanceSourceControl::PerformanceSourceControl(const IRECT& r, int source,
                                                   const std::string& label)
    : SourceHandle(r, source), mLabel(label) {}

void PerformanceSourceControl::Draw(IGraphics& g) {
  DrawFace(g, {.label = mLabel, .textSize = 16, .letterSize = 12});
}

}  // namespace zarvine
