/*
 * A control that draws the text "V.SYNTH" through the shared plain look.
 */
#include "ui/main/VideoSynthButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

VideoSynthButton::VideoSynthButton(const IRECT& r) : IControl(r) {}

void VideoSynthButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "V.SYNTH"); }

}  // namespace zarvine
