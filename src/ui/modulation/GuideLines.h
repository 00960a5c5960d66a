#pragma once

#include <vector>

#include "ui/kit/LinkModeState.h"

namespace zarvine {

class Editor;

// The lines from a source's handle to all that it moves. Where a target is on a page, a tab or a
// panel that isn't shown, the line ends at the button that shows it; where it is scrolled away, at
// the border.
struct GuideLines {
  LinkModeState::Point from;
  std::vector<LinkModeState::Point> to;
};
GuideLines FindGuideLines(const Editor& editor, int source);

}  // namespace zarvine
