#include "ui/routing/FXPedalBody.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

FXPedalBody::FXPedalBody(const IRECT& r, int node, const std::string& name, const IColor& colour)
    : IControl(r), mNode(node), mName(name), mColour(colour) {}

void FXPedalBody::Draw(IGraphics& g) { DrawPlainLook(g, *this, mName); }

}  // namespace zarvine
