#pragma once

#include <vector>

#include "engine/ModSources.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// The list of links beside a control: a dial for the depth of each, side by side. Closed, all lie
// on the first; open, each has a code above and a cross below that removes it.
struct LinkDials {
  std::vector<ModLinkEntry> links;
  float left = 0, width = 0;  // `width` of one
  float scale = 1, open = 0;  // 0 closed .. 1 open
  IRECT card;                 // around all of them
  float ringY = 0, crossY = 0;
  float codeTop = 0, codeBottom = 0, codeSize = 11;
  float radius = 10, thickness = 3;  // of a closed dial, unscaled
  bool rightToLeft = false;

  float WholeWidth() const { return width * (1 + float(int(links.size()) - 1) * open); }
  int SourceAt(float x, float y, bool* onCross = nullptr) const;  // -1 none

  void DrawCard(IGraphics& g) const;
  void Draw(IGraphics& g, int litSource) const;  // closed: only the first

 private:
  int Column(int dial) const { return rightToLeft ? int(links.size()) - 1 - dial : dial; }
  void DrawDial(IGraphics& g, int dial, bool crossLit) const;
};

// One tick of a list that opens or closes, 0..1. True: it looks different.
bool GlideOpen(float& open, bool wantsOpen);

// A hand that sets a depth has moved by that many units. Returns the new one, which is never 0: a
// link that is dragged through it isn't lost.
double DragLinkDepth(double& hand, float way, bool isFine);

}  // namespace zarvine
