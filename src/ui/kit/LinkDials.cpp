#include "ui/kit/LinkDials.h"

#include <algorithm>
#include <cmath>

#include "dsp/OwnedLink.h"
#include "engine/ModSources.h"
#include "ui/kit/LinkRings.h"
#include "ui/kit/SourceColours.h"

namespace zarvine {

int LinkDials::DialAt(float x) const {
  const float way = (x - left) / (width * std::max(open, 0.1f));
  const int column = std::clamp(int(way), 0, count - 1);
  return rightToLeft ? count - 1 - column : column;
}

void LinkDials::DrawCard(IGraphics& g) const {
  g.FillRoundRect({int(255 * open), 18, 25, 45}, card, 6 * scale);
  g.DrawRoundRect({int(80 * open), 255, 255, 255}, card, 6 * scale, scale);
}

void LinkDials::Draw(IGraphics& g, int dial, int source, double depth, bool crossLit) const {
  constexpr float kSweep = 135;  // degrees to either side for a whole depth
  const float s = scale, ring = std::round((radius + 5 * open) * s);
  const IColor colour = ModSourceColour(source);
  const float fade = dial == 0 ? 1 : open, x = X(dial), y = ringY;
  const auto shade = [&](int alpha) { return colour.WithAlpha(int(float(alpha) * fade)); };
  g.DrawArc({int(100 * fade), 140, 140, 170}, x, y, ring, -kSweep, kSweep, thickness * s);
  if (open > 0.5f) {
    const IText code{.size = codeSize * s * open,
                     .colour = {int(200 * fade), 200, 200, 200},
                     .font = "Roboto-Bold"};
    g.DrawText(code, ModSourceCode(source), {x - width / 2, codeTop, x + width / 2, codeBottom});
  }
  if (open > 0.7f) DrawRemoveCross(g, x, crossY, s, open, crossLit);
  if (!IsLink(depth)) {
    g.FillCircle(shade(178), x, y, 3.2f * s);
    g.DrawCircle(shade(127), x, y, ring - s, 1.2f * s);
    return;
  }
  const float reach = kSweep * float(depth);
  const float from = std::min(reach, 0.0f), to = std::max({reach, 0.0f, from + 1});
  g.DrawArc(shade(255), x, y, ring - s, from, to, 2.5f * s);
  g.FillCircle(shade(255), x, y, 2.5f * s);
}

}  // namespace zarvine
