#include "ui/main/SectionZoomTitleHitbox.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

SectionZoomTitleHitbox::SectionZoomTitleHitbox(const IRECT& r, int section, const IRECT& area)
    : IControl(r), mSection(section), mArea(area) {}

void SectionZoomTitleHitbox::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
