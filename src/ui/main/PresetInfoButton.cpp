#include "ui/main/PresetInfoButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

PresetInfoButton::PresetInfoButton(const IRECT& r, int kind, const std::string& label)
    : IControl(r), mKind(kind), mLabel(label) {}

void PresetInfoButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, mLabel); }

}  // namespace zarvine
