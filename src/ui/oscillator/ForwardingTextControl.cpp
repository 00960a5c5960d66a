#include "ui/oscillator/ForwardingTextControl.h"

namespace zarvine {

ForwardingTextControl::ForwardingTextControl(const IRECT& r, const std::string& text,
                                             const IText& style)
    : ITextControl(r, text, style) {}

}  // namespace zarvine
