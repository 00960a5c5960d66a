#pragma once

#include <array>
#include <string>
#include <vector>

#include "framework/graphics/IPopupMenu.h"
#include "plugin/ModLinks.h"

namespace zarvine {

class Editor;

// What the table of links lists, and what can be added to it.

enum LinkMatrixGroup : int { kMacroGroup, kLfoGroup, kPerformanceGroup, kLinkGroups };

struct LinkMatrixRow {
  int source, param;  // ModSourceId and parameter
  double depth;
  std::string sourceName, targetName;
};
using LinkMatrixRows = std::array<std::vector<LinkMatrixRow>, kLinkGroups>;
LinkMatrixRows CollectLinkRows(const Zarvine& plugin);  // each group sorted by its names

std::string LinkTargetName(const Zarvine& plugin, int param);

// Sources of the group, and below each the parameters that it can move. Items are tagged with
// TagOfLink.
void FillAddLinkMenu(const Editor& editor, LinkMatrixGroup group,
                     iplug::igraphics::IPopupMenu& menu);
constexpr int TagOfLink(int source, int param) { return param * kModSourceIds + source; }
constexpr int SourceOfTag(int tag) { return tag % kModSourceIds; }
constexpr int ParamOfTag(int tag) { return tag / kModSourceIds; }

}  // namespace zarvine
