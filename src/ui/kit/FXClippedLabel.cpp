/*
 * Draws the text only where it lies within visiblePart, then lifts the clip.
 */
#include "ui/kit/FXClippedLabel.h"

namespace zarvine {

void FXClippedLabel::Draw(IGraphics& g) {
  g.PathClipRegion(visiblePart);
  ITextControl::Draw(g);
  g.PathClipRegion();
}

}  // namespace zarvine
