#include "ui/oscillator/ForwardingTextControl.h"

#include <algorithm>

namespace zarvine {

ForwardingTextControl::ForwardingTextControl(const IRECT& r, const std::string& text,
                                             const IText& style)
    : ITextControl(r, text, style), mHeight(std::max(r.Height(), 1.0f)) {}

void ForwardingTextControl::Draw(IGraphics& g) {
  IText text = mStyle;
  text.size *= std::max(mRECT.Height() / mHeight, 1.0f);
  g.DrawText(text, mText, mRECT);
}

}  // namespace zarvine
