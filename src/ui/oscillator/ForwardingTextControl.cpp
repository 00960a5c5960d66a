#include "ui/oscillator/ForwardingTextControl.h"

#include <algorithm>

#include "ui/kit/EditorStyles.h"

namespace zarvine {

ForwardingTextControl::ForwardingTextControl(const IRECT& r, const std::string& text,
                                             const IText& style, float depth)
    : ITextControl(r, text, style), mHeight(std::max(r.Height(), 1.0f)), mDepth(depth) {}

void ForwardingTextControl::Draw(IGraphics& g) {
  IText text = mStyle;
  const float zoom = std::max(mRECT.Height() / mHeight, 1.0f);
  text.size *= zoom;
  mDepth > 0 ? DrawRaisedText(g, text, mText, mRECT, mDepth * zoom)
             : g.DrawText(text, mText, mRECT);
}

}  // namespace zarvine
