/*
 * Hands its rectangle, text and style to ITextControl unchanged.
 */
#include "ui/routing/FXClippedLabel.h"

namespace zarvine {

FXClippedLabel::FXClippedLabel(const IRECT& r, const std::string& text, const IText& style)
    : ITextControl(r, text, style) {}

}  // namespace zarvine
