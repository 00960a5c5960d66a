/*
 * Draws a list of link dials that fans out from a single one, and finds the link under the
 * pointer. The value `open` drives it all: GlideOpen moves it tick by tick, and the dials'
 * spacing, size and opacity follow from it, as do the columns in SourceAt. DragLinkDepth is
 * separate from that and turns hand movement into a depth.
 */
#include "ui/kit/LinkDials.h"

#include <algorithm>
#include <cmath>

#include "dsp/OwnedLink.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/KnobDrag.h"
#include "ui/kit/LinkRings.h"
#include "ui/kit/SourceColours.h"

namespace zarvine {

int LinkDials::SourceAt(float x, float y, bool* onCross) const {
  constexpr float kLeastOpen = 0.1f;  // before that only the first can be told apart
  if (onCross) *onCross = false;
  if (links.empty() || !card.Contains(x, y)) return kNoSource;
  if (open < kLeastOpen) return links[0].source;
  // The crosses' zone reaches from 5 units above their line down to the card's edge.
  if (onCross) *onCross = y > crossY - 5 * scale;
  // Columns are `width * open` apart, and the clamp gives the card's margins to the outer dials.
  // With left 10, width 30 and fully open, x = 75 is column 2, which is dial 0 of three when they
  // run right to left.
  const int column = std::clamp(int((x - left) / (width * open)), 0, int(links.size()) - 1);
  return links[size_t(Column(column))].source;
}

void LinkDials::DrawCard(IGraphics& g) const {
  g.FillRoundRect({int(255 * open), 18, 25, 45}, card, 6 * scale);
  g.DrawRoundRect({int(80 * open), 255, 255, 255}, card, 6 * scale, scale);
}

void LinkDials::Draw(IGraphics& g, int litSource) const {
  constexpr float kClosed = 0.01f;
  const int shown = open > kClosed ? int(links.size()) : std::min(int(links.size()), 1);
  for (int dial = 0; dial < shown; ++dial) {
    DrawDial(g, dial, links[size_t(dial)].source == litSource);
  }
}

void LinkDials::DrawDial(IGraphics& g, int dial, bool crossLit) const {
  constexpr float kSweep = 135;  // degrees to either side for a whole depth
  const float s = scale, ring = std::round((radius + 5 * open) * s);
  const auto [source, depth] = links[size_t(dial)];
  const IColor colour = ModSourceColour(source);
  // The first dial stays opaque while the others fade in, as all share its place when closed.
  const float fade = dial == 0 ? 1 : open, y = ringY;
  const float x = left + width * (open * float(Column(dial)) + 0.5f);
  const auto shade = [&](int alpha) { return colour.WithAlpha(int(float(alpha) * fade)); };
  g.DrawArc({int(100 * fade), 140, 140, 170}, x, y, ring, -kSweep, kSweep, thickness * s);
  if (open > 0.5f) {
    const IText code = Bold(codeSize * s * open, {int(200 * fade), 200, 200, 200});
    g.DrawText(code, ModSourceCode(source), {x - width / 2, codeTop, x + width / 2, codeBottom});
  }
  if (open > 0.7f) DrawRemoveCross(g, x, crossY, s, open, crossLit);
  if (!IsLink(depth)) {
    g.FillCircle(shade(178), x, y, 3.2f * s);
    g.DrawCircle(shade(127), x, y, ring - s, 1.2f * s);
    return;
  }
  const float reach = kSweep * float(depth);
  // The arc runs between the centre and the depth, whichever is lower first, and spans at least
  // one degree so that a tiny depth still shows. A depth of -0.5 gives -67.5 to 0.
  const float from = std::min(reach, 0.0f), to = std::max({reach, 0.0f, from + 1});
  g.DrawArc(shade(255), x, y, ring - s, from, to, 2.5f * s);
  g.FillCircle(shade(255), x, y, 2.5f * s);
}

bool GlideOpen(float& open, bool wantsOpen) {
  constexpr float kRate = 0.35f, kNear = 0.005f;  // per tick
  const float goal = wantsOpen ? 1 : 0, way = goal - open;
  if (way == 0) return false;
  // Each tick covers 35% of the remaining way: 0, 0.35, 0.58 and so on. Without the final snap the
  // goal might not be met exactly, and the list would go on reporting changes.
  open = std::fabs(way) > kNear ? open + kRate * way : goal;
  return true;
}

double DragLinkDepth(double& hand, float way, bool isFine) {
  constexpr float kUnitsForFullDepth = 480;
  constexpr double kLeastDepth = 2e-6;
  const float range = kUnitsForFullDepth * (isFine ? kFineGearing : 1);
  // `hand` keeps the true position between calls, even 0; only the returned depth is kept off
  // zero. 48 units move it by 0.1, or by 0.02 when fine. Movement past an end is dropped, so
  // turning back acts at once.
  hand = std::clamp(hand + double(way) / double(range), -1.0, 1.0);
  return std::fabs(hand) < kLeastDepth ? std::copysign(kLeastDepth, hand) : hand;
}

}  // namespace zarvine
