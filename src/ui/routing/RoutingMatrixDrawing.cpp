/*
 * Paints the routing matrix overlay from the layout and gesture state the overlay already holds,
 * and changes neither. Draw paints the fixed frame in screen units, then clips to the view and
 * paints two scrolled, zoomed sections in content units: the oscillator chains and the pedal rows.
 * Each section moves its own origin and tests its items against the visible area shifted to match.
 * The held part, the hovered part and the pending drop decide colours and faces along the way, and
 * a drag adds its ghost last, above the rest.
 */
#include <algorithm>

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/FxPedalStyle.h"
#include "ui/routing/MatrixPainter.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

using Look = MatrixPainter::Look;

constexpr IColor kCyan{255, 0, 240, 255};
// Connector colours: pink below an oscillator that has no targets, amber below one that is itself
// a modulator. DrawConnectors and DrawOscillatorCard choose by the same rule, so the two pieces of
// a branching line match.
constexpr IColor kPink{255, 230, 80, 120}, kAmber{255, 215, 120, 35};

// Cards by what the oscillator does: a carrier, a modulator, alone. Then those under the pointer.
struct CardLook {
  Look body;
  IColor header;
  // A line width, unlike body.outline, which is the colour of that line.
  float outline;
};
// The first index is 1 for a focused card. The second is the role worked out in
// DrawOscillatorCard: 0 has sources, 1 has targets, 2 has neither, so kCards[1][1] is a focused
// modulator. A new role needs an entry in both rows.
constexpr CardLook kCards[2][3] = {
    {{{{255, 36, 28, 44}, {255, 230, 80, 120}, {255, 255, 215, 230}}, {255, 64, 32, 52}, 2.5f},
     {{{255, 20, 24, 34}, {255, 200, 130, 45}, {255, 255, 215, 170}}, {255, 30, 34, 46}, 2},
     {{{255, 24, 28, 42}, {255, 65, 75, 100}, kWhite}, {255, 34, 40, 60}, 2}},
    {{{{255, 48, 34, 56}, {255, 255, 120, 165}, kWhite}, {255, 84, 40, 68}, 3},
     {{{255, 28, 32, 44}, {255, 255, 185, 65}, kWhite}, {255, 46, 42, 54}, 3},
     {{{255, 30, 36, 52}, {255, 140, 180, 240}, kWhite}, {255, 42, 50, 72}, 3}}};

// Letters on a closed card, in drawing order. DrawClosedBody reads a slot of 0 or more as a
// parameter in the oscillator's block and lights the letter from 0.5 up; the negative slot has no
// such parameter and lights when a blend name exists.
constexpr struct {
  const char* letter;
  int slot;  // a switch; -1 the blend
  IColor colour;
} kBadges[] = {{"D", kSlotDfm, {255, 0, 220, 255}},
               {"A", kSlotAfm, {255, 255, 180, 50}},
               {"M", kSlotAm, {255, 230, 80, 180}},
               {"B", -1, {255, 78, 190, 118}}};

// A strip over the full width of r, with both offsets measured down from its top, so Band(r, 4,
// 22) is 18 high however tall r is.
IRECT Band(const IRECT& r, float top, float bottom) { return {r.L, r.T + top, r.R, r.T + bottom}; }

}  // namespace

// The transform puts content at the view's corner less the scroll, then scales it: at zoom 2 with
// a scroll of 50, content x = 100 lands 150 right of the view's left edge. The ghosts come last to
// lie on top, yet inside the transform, because they place themselves in content units.
void RoutingMatrixOverlay::Draw(IGraphics& g) {
  DrawFrame(g);
  const MatrixPainter painter(g, PluginOf(*this), mZoom);
  // Confines the scrolled content to the view, so that it cannot paint over the frame drawn before
  // it.
  g.PathClipRegion(mView);
  g.SaveTransform();
  g.Translate(mView.L - mScrollX, mView.T - mScrollY);
  g.Scale(mZoom, mZoom);
  DrawSectionTitle(painter, "OSC ROUTING & MODULATION CHAINS", 8);
  DrawChains(painter);
  DrawSectionTitle(painter, "FX PEDAL ROUTING MATRIX & CHAIN", mRowsAt.y - 34);
  DrawPedals(painter);
  if (IsDraggingCard()) DrawCardGhost(painter);
  if (IsDraggingPedals()) DrawPedalGhost(painter);
  g.RestoreTransform();
  g.PathClipRegion();
}

// The painter here has zoom 1, since the frame keeps its size while the content scales. Text gives
// way as the overlay narrows: the subtitle needs a width above 640, the title drops from 19 to 16
// below 420, and the footer takes a shorter wording below 600.
void RoutingMatrixOverlay::DrawFrame(IGraphics& g) const {
  const MatrixPainter painter(g, PluginOf(*this), 1);
  const IRECT& r = mRECT;
  const float width = r.Width(), header = r.T + 44, footer = r.B - 39;
  painter.Box({{255, 12, 16, 26}, {255, 60, 70, 95}}, r, 1.5f);
  const IRECT title{r.L + 18, r.T + 6, r.R - 210, r.T + 38};
  painter.Text("ROUTING MATRIX", title, width < 420 ? 16 : 19, kWhite, Align::Left);
  if (width > 640) {
    painter.Text("OSC BLEND / DFM / AFM / AM & FX ROUTING",
                 {title.L + 160, title.T + 4, CollapseButton().L - 16, title.B - 4}, 11,
                 IColor::Opaque(140, 160, 190), Align::Left);
  }
  constexpr Look kCollapse{{255, 32, 38, 56}, {255, 80, 95, 125}, {255, 210, 220, 240}};
  constexpr Look kHovered{{255, 48, 56, 80}, {255, 140, 160, 205}, kWhite};
  painter.Label("COLLAPSE ALL", CollapseButton(), 11.5f, mHoversCollapse ? kHovered : kCollapse);
  painter.Label("DONE", DoneButton(), 14, {{255, 233, 69, 96}, {255, 255, 140, 160}, kWhite});
  painter.Line(IColor::Opaque(60, 70, 95), r.L, header, r.R, header, 1.5f);

  for (const auto& [track, thumb] : {std::pair(VerticalTrack(), VerticalThumb()),
                                     std::pair(HorizontalTrack(), HorizontalThumb())}) {
    // Without a track there is no thumb to draw either. OnMouseDown and OnMouseDrag make the same
    // test before they use one.
    if (track.IsAbsent()) continue;
    g.FillRect(IColor::Opaque(22, 26, 34), track);
    painter.Box({{255, 95, 100, 115}, {255, 140, 145, 160}}, thumb);
  }
  g.FillRect(IColor::Opaque(14, 18, 28), {r.L, footer, r.R, r.B});
  painter.Line(IColor::Opaque(55, 65, 85), r.L, footer, r.R, footer, 1.5f);
  painter.Text(width < 600 ? "DRAG OSC/PEDAL (STACK / PARALLEL GROUP)  |  SWAP  |  EXPAND"
                           : "DRAG OSC TO ROUTE  |  DRAG PEDAL/GROUP (SERIAL / PARALLEL GROUP)  |  "
                             "CLICK BADGE TO EXPAND",
               {r.L + 24, footer, r.R - 24, r.B - 2},
               width < 750   ? 11.5f
               : width < 950 ? 13
                             : 14,
               IColor::Opaque(140, 155, 180));
}

// The top is in content units, so the title scrolls up and down with its section. Left and right
// come from the visible area instead, which keeps the band in view during sideways scrolling.
void RoutingMatrixOverlay::DrawSectionTitle(const MatrixPainter& painter, const char* title,
                                            float top) const {
  const IRECT visible = VisibleContent(), band{visible.L + 4, top, visible.R - 4, top + 26};
  painter.Box({{255, 32, 38, 62}, {255, 55, 65, 90}}, band);
  painter.Text(title, {band.L + 12, band.T, band.R, band.B}, 13, IColor::Opaque(200, 215, 240),
               Align::Left);
}

// ---- Oscillators ----

void RoutingMatrixOverlay::DrawChains(const MatrixPainter& painter) const {
  IGraphics& g = painter.g;
  g.SaveTransform();
  // Origin of the chains within the content. PartAt subtracts the same 8 and 40 before looking for
  // a card, and PressPart adds them back to place its menus, so the numbers have to change
  // together.
  g.Translate(8, 40);
  const IRECT visible = VisibleContent().Move(-8, -40);
  for (const OscChains::Card& card : mChains.cards) {
    // Two tests, because a card can be scrolled out of sight while its connectors still cross the
    // view.
    if (!card.Extent().Intersects(visible)) continue;
    if (card.modulators > 0) DrawConnectors(painter, card);
    if (card.r.Intersects(visible)) DrawOscillatorCard(painter, card);
  }
  // Above the lines that come from other cards.
  for (const OscChains::Card& card : mChains.cards) {
    const IRECT swap = card.Swap();
    if (!card.isSolePath || !swap.Intersects(visible)) continue;
    // The same oscillator may sit under more than one parent, so the parent is compared too;
    // otherwise the handles of its other cards would light up as well.
    const bool hovered = mHovered.kind == MatrixPart::kSwap &&
                         mHovered.oscillator == card.oscillator && mHovered.parent == card.parent;
    painter.Box({{255, 24, 28, 40}, hovered ? kCyan : IColor{255, 150, 160, 185}}, swap,
                hovered ? 2 : 1.5f);
    // One loop draws both arrows. For side -1 the tail lies 3.5 below the centre and the tip 3.5
    // above, so the left arrow points up; side 1 swaps the two and the right arrow points down.
    for (const float side : {-1.0f, 1.0f}) {
      const float x = swap.CentreX() + side * 5, y = swap.CentreY();
      const float tail = y - side * 3.5f, tip = y + side * 3.5f;
      const IColor colour = hovered ? kCyan : kWhite;
      painter.Line(colour, x, tail, x, tip, 1.5f);
      painter.Line(colour, x, tip, x - 2.5f, tip - side * 2.5f, 1.5f);
      painter.Line(colour, x, tip, x + 2.5f, tip - side * 2.5f, 1.5f);
    }
  }
  g.RestoreTransform();
}

// Draws the parent's share of the lines. A single modulator gets one line from the card's bottom
// edge to card.first, kLevel further down. With more, a stem drops to the bus and a level line
// runs from card.first to card.last; the pieces from the bus down are drawn with the modulators'
// own cards.
void RoutingMatrixOverlay::DrawConnectors(const MatrixPainter& painter,
                                          const OscChains::Card& card) const {
  const IColor colour = mGraph.Targets(card.oscillator).empty() ? kPink : kAmber;
  const float x = card.r.CentreX(), top = card.r.B, bottom = top + OscChains::kLevel;
  const float bus = top + OscChains::kBus;
  if (card.modulators == 1) return painter.Line(colour, x, top, card.first, bottom, 2);
  painter.Line(colour, x, top, x, bus, 2);
  painter.Line(colour, card.first, bus, card.last, bus, 2);
}

void RoutingMatrixOverlay::DrawOscillatorCard(const MatrixPainter& painter,
                                              const OscChains::Card& card) const {
  const int o = card.oscillator;
  const bool open = mOpenCards[size_t(o)], dragged = IsDraggingCard() && mPart.oscillator == o;
  // A held part decides the focus before the hovered one does, so the highlight does not wander
  // over cards the pointer passes. A hovered part with a node belongs to a pedal, and then no card
  // is focused even if that part names an oscillator.
  const bool focused =
      (mPart.kind != MatrixPart::kNone ? mPart.oscillator : mHovered.oscillator) == o &&
      mHovered.node < 0;
  const bool targets = !mGraph.Targets(o).empty(), sources = !mGraph.Sources(o).empty();
  // Targets outrank sources, so an oscillator in the middle of a chain, which has both, looks like
  // a modulator.
  CardLook look = kCards[focused][targets ? 1 : sources ? 0 : 2];
  // The dragged oscillator turns translucent, less so while the pointer is over its own place.
  // This comes before the drop highlight.
  if (dragged) {
    look = mDrop.atHome ? CardLook{{{180, 32, 42, 62}, {255, 120, 240, 255}}, {255, 46, 56, 80}, 2}
                        : CardLook{{{140, 26, 32, 48}, kCyan}, {255, 34, 40, 60}, 2};
  } else if (mDrop.oscillator == o) {
    look.body.outline = IColor::Opaque(0, 255, 255);
    look.outline = 2.5f;
  }
  const IRECT& r = card.r;
  // From the bus above, when this is one of several.
  if (card.parent >= 0) {
    const bool atTop = mGraph.Targets(card.parent).empty();
    // The bus height seen from the modulator's side: up one level to the parent's bottom edge,
    // then down by kBus. It has to meet the height DrawConnectors reaches from the parent's side,
    // or the line breaks.
    const float bus = r.T - OscChains::kLevel + OscChains::kBus;
    painter.Line(atTop ? kPink : kAmber, r.CentreX(), bus, r.CentreX(), r.T, 2);
  }
  painter.Box(look.body, r, look.outline);
  painter.g.FillRect(look.header, Band(r, 1, 26));
  painter.Line(IColor::Opaque(55, 65, 85), r.L, r.T + 26, r.R, r.T + 26, 1.5f);
  painter.Text("OSC " + std::to_string(o + 1), {r.L + 21, r.T, r.R - 91, r.T + 26}, 11.5f,
               look.body.text, Align::Left);
  DrawRole(painter, card, focused);

  // During a card drag the other cards give their body to the drop choices. Their parts are then
  // listed as for a closed card, while mOpenCards keeps its value for when the drag ends.
  const bool showsFace = IsDraggingCard() && !dragged;
  for (const MatrixPart& part : PartsOfCard(card, open && !showsFace)) {
    painter.Part(part, open, mHovered.IsSame(part) || mPart.IsSame(part));
  }
  if (showsFace) return DrawDropFace(painter, card);
  if (!open) DrawClosedBody(painter, card);
  const PanelState& panels = PluginOf(*this).panels;
  // The shift binds before the mask, so this tests bit o. The dark layer goes on last to cover the
  // card's controls too; cards showing a drop face have returned before it and stay bright.
  if (panels.focusedOscillator >= 0 && !(panels.focusMask >> o & 1)) {
    painter.g.FillRect({150, 0, 0, 0}, r);
  }
}

// The number of targets picks the text: one gives MODULATOR, three give MULT (3), and none gives
// CARRIER provided there are sources. An oscillator with neither gets no label. Labels differ in
// width but share a right edge, 25 inside the card.
void RoutingMatrixOverlay::DrawRole(const MatrixPainter& painter, const OscChains::Card& card,
                                    bool focused) const {
  const size_t targets = mGraph.Targets(card.oscillator).size();
  if (targets == 0 && mGraph.Sources(card.oscillator).empty()) return;
  std::string text = "CARRIER";
  float width = 54;
  Look look{{255, 230, 80, 120}, {255, 255, 170, 195}};
  if (focused) look = {{255, 245, 95, 135}, {255, 255, 220, 235}};
  if (targets == 1) {
    text = "MODULATOR";
    width = 64;
    look = focused ? Look{{255, 230, 130, 35}, {255, 255, 220, 100}}
                   : Look{{255, 185, 110, 30}, {255, 240, 160, 60}};
  } else if (targets > 1) {
    text = "MULT (" + std::to_string(targets) + ")";
    width = 58;
    look = focused ? Look{{255, 255, 150, 35}, kWhite}
                   : Look{{255, 220, 120, 25}, {255, 255, 190, 70}};
  }
  const float right = card.r.R - 25;
  painter.Label(text, {right - width, card.r.T + 4, right, card.r.T + 22}, 9, look);
}

void RoutingMatrixOverlay::DrawClosedBody(const MatrixPainter& painter,
                                          const OscChains::Card& card) const {
  const IRECT& r = card.r;
  const float top = r.T + 32, bottom = top + 18;
  painter.Text(painter.WaveName(card.oscillator), {r.L + 8, top, r.L + 56, bottom}, 10,
               IColor::Opaque(160, 180, 210), Align::Left);
  // Badges are 16 wide on a step of 18, so the four of them run from 76 to 146 inside the card.
  float x = r.L + 76;
  for (const auto& badge : kBadges) {
    const bool on = badge.slot < 0
                        ? !painter.BlendName(card.oscillator).empty()
                        : painter.Value(ParamIndex::Block(card.oscillator, badge.slot)) >= 0.5;
    const Look off{{255, 28, 32, 44}, {255, 50, 56, 72}, {255, 90, 100, 115}};
    painter.Label(badge.letter, {x, top + 1, x + 16, top + 17}, 9,
                  on ? Look{badge.colour, badge.colour, kWhite} : off);
    x += 18;
  }
}

// What a drop would do takes the place of a card's body.
void RoutingMatrixOverlay::DrawDropFace(const MatrixPainter& painter,
                                        const OscChains::Card& card) const {
  const int o = card.oscillator, dragged = mPart.oscillator;
  const bool open = mOpenCards[size_t(o)];
  const IRECT body = IRECT{card.r.L, card.r.T + 26, card.r.R, card.r.B}.Grow(-3);
  struct Face {
    const char *sign, *name, *what, *brief;
  };
  // A closed card shows the brief line alone. An open one stacks sign, name and explanation at
  // fixed offsets from the top of r, the last ending at 132, so a lower body would let the text
  // run out of it.
  const auto draw = [&](const IRECT& r, const Face& face, const Look& look, float outline) {
    painter.Box(look, r, outline);
    if (!open) return painter.Text(face.brief, r, 11, look.text);
    painter.Text(face.sign, Band(r, 24, 84), 32, look.text);
    painter.Text(face.name, Band(r, 87, 112), 14, look.text);
    painter.Text(face.what, Band(r, 114, 132), 10, look.text);
  };
  // FindCardTarget asks the graph the same question when it marks a card as blocked, so the cards
  // crossed out here are those that refuse the drop.
  if (mGraph.IsReachable(o, dragged)) {
    constexpr Face kLoop{"X", "LOOP UNAVAILABLE", "Carrier in Chain", "LOOP UNAVAILABLE"};
    return draw(body, kLoop, {{220, 36, 20, 24}, {255, 180, 50, 60}, {255, 240, 100, 110}}, 1.5f);
  }
  constexpr Look kDim{{255, 22, 34, 48}, {255, 50, 105, 130}, {255, 150, 195, 215}};
  constexpr Look kLit{{255, 20, 78, 100}, {255, 0, 255, 255}, kWhite};
  const auto half = [&](const IRECT& r, const Face& face, bool lit) {
    draw(r, face, lit ? kLit : kDim, lit ? 2.5f : 1.5f);
  };
  const bool isTarget = mDrop.oscillator == o;
  // An oscillator without targets has no route to keep or move, so one face fills the whole body.
  if (mGraph.Targets(dragged).empty()) {
    return half(body, {"->", "STACK WITH OSC", "Route as Modulator", "-> STACK"}, isTarget);
  }
  // The split is the card's centre, as in FindCardTarget, where the left side adds a route. For a
  // card from 0 to 200 the faces end at 98 and start at 102, but a pointer at 99 still counts as
  // left.
  const float middle = body.CentreX();
  half({body.L, body.T, middle - 2, body.B}, {"+", "MULT", "Add Route", "+ MULT"},
       isTarget && mDrop.adds);
  half({middle + 2, body.T, body.R, body.B}, {"->", "STACK", "Move Route", "-> STACK"},
       isTarget && !mDrop.adds);
}

// The tests follow the order in which DropCard decides: a blocked card or the own place first,
// then a target, and detaching when there is neither.
std::string RoutingMatrixOverlay::CardGhostText() const {
  const auto osc = [](int oscillator) { return "OSC " + std::to_string(oscillator + 1); };
  const bool routes = !mGraph.Targets(mPart.oscillator).empty();
  if (mDrop.blocked >= 0) return "Cannot Loop: Carrier of " + osc(mPart.oscillator);
  if (mDrop.atHome) return "Back on Slot - Keep in Place";
  if (mDrop.oscillator >= 0) {
    return (routes && mDrop.adds ? "+ MULT to " : "-> STACK with ") + osc(mDrop.oscillator);
  }
  if (mPart.parent >= 0) return "Release to Detach from " + osc(mPart.parent);
  return routes ? "Release to Detach" : "Drop onto OSC to Merge";
}

void RoutingMatrixOverlay::DrawCardGhost(const MatrixPainter& painter) const {
  // The pointer is kept in screen units, while this runs inside Draw's transform. Converting it
  // keeps the ghost centred on the pointer at any zoom.
  const Point at = ToContent(mPointer.x, mPointer.y);
  const IRECT r{at.x - 84, at.y - 26, at.x + 84, at.y + 26};
  painter.g.FillRect({160, 0, 0, 0}, r.Move(3, 3));
  painter.Box({{245, 28, 38, 58}, kCyan}, r, 2.5f);
  const std::string name = "OSC " + std::to_string(mPart.oscillator + 1);
  const bool routes = !mGraph.Targets(mPart.oscillator).empty();
  const bool carries = !mGraph.Sources(mPart.oscillator).empty();
  painter.Text(routes    ? name + " (Modulator)"
               : carries ? "GROUP (" + name + " Carrier)"
                         : name,
               Band(r, 4, 22), 12, kWhite);
  painter.Text(CardGhostText(), Band(r, 26, 48), 10,
               mDrop.blocked >= 0 ? IColor{255, 255, 80, 80}
               : mDrop.atHome     ? IColor{255, 140, 220, 255}
                                  : kCyan);
}

// ---- Pedals ----

void RoutingMatrixOverlay::DrawPedals(const MatrixPainter& painter) const {
  IGraphics& g = painter.g;
  g.SaveTransform();
  g.Translate(mRowsAt.x, mRowsAt.y);
  const IRECT visible = VisibleContent().Move(-mRowsAt.x, -mRowsAt.y);
  if (mRows.stages.empty()) {
    painter.Label("NO PEDALS IN ACTIVE CHAIN - CLICK '+ ADD PEDAL' BELOW TO INSERT", mRows.Gap(0),
                  10, {{255, 20, 26, 38}, {255, 55, 65, 90}, {255, 140, 160, 190}});
  }
  // Frames get a pass of their own before the rows, so that the grouped rows lie on top. A stage
  // with one pedal has no frame.
  for (const PedalRows::Stage& stage : mRows.stages) {
    if (stage.pedals > 1 && stage.r.Intersects(visible)) DrawStageFrame(painter, stage);
  }
  for (const PedalRows::Row& row : mRows.rows) {
    const bool open = !row.params.IsAbsent();
    // An open row is tested together with its parameters, which may still be in view after the row
    // itself has scrolled out.
    if (!row.r.Union(row.params).Intersects(visible)) continue;
    if (open) {
      painter.Box({{255, 18, 22, 32}, {255, 48, 58, 80}}, row.params);
      g.FillRect(GetFxPedalStyle(row.node).colour,
                 {row.params.L, row.params.T, row.params.L + 4.5f, row.params.B});
    }
    for (const MatrixPart& part : PartsOfRow(row)) {
      painter.Part(part, open, mHovered.IsSame(part) || mPart.IsSame(part));
    }
  }
  // Once there are kFxNodes rows, nothing is left to add. The 10 in the label is written out and
  // has to match that constant.
  const bool all = mRows.rows.size() == kFxNodes, hovered = mHovered.kind == MatrixPart::kAddPedal;
  const Look look = all       ? Look{{255, 24, 28, 38}, {255, 50, 58, 75}, {255, 110, 120, 135}}
                    : hovered ? Look{{255, 45, 60, 92}, {255, 75, 95, 135}, kWhite}
                              : Look{{255, 30, 38, 58}, {255, 75, 95, 135}, {255, 200, 220, 245}};
  painter.Label(all ? "ALL 10 PEDALS IN CHAIN" : "+ ADD PEDAL", mAddPedal, 10, look,
                hovered ? 2 : 1.5f);
  if (IsDraggingPedals() && mDrop.stage >= 0) DrawPedalDrop(painter);
  g.RestoreTransform();
}

void RoutingMatrixOverlay::DrawStageFrame(const MatrixPainter& painter,
                                          const PedalRows::Stage& stage) const {
  const IRECT& r = stage.r;
  const IRECT header = stage.Header();
  painter.Box({{255, 20, 26, 38}, {255, 55, 70, 100}}, r, 1.5f);
  painter.g.FillRect(IColor::Opaque(0, 200, 240), {r.L, r.T, r.L + 4, r.B});
  painter.g.FillRect(IColor::Opaque(32, 42, 65), header);
  painter.Line(IColor::Opaque(65, 80, 115), header.L, header.B, header.R, header.B, 1);
  // The grip is just a picture here: PedalPartAt answers kGroup for the whole header, so a press
  // anywhere on it takes hold of the stage.
  painter.Part({.kind = MatrixPart::kGrip, .r = {r.L + 8, r.T + 2, r.L + 23, r.T + 18}}, false,
               false);
  painter.Text("[PARALLEL GROUP] STAGE " + std::to_string(stage.index + 1) + " (" +
                   std::to_string(stage.pedals) + " STACKED PEDALS)",
               {r.L + 32, header.T, header.R - 135, header.B}, 10, IColor::Opaque(210, 230, 255),
               Align::Left);
  painter.Text("SUMMED PARALLEL ROUTE", {header.L, header.T, header.R - 8, header.B}, 8.5f,
               IColor::Opaque(0, 215, 255), Align::Right);
}

// The drop's stage number has two meanings. With inGap it counts gaps, so 3 is valid for three
// stages and lies after the last one; otherwise it indexes mRows.stages, where 3 would be out of
// range. DrawPedals has already ruled out a negative number.
void RoutingMatrixOverlay::DrawPedalDrop(const MatrixPainter& painter) const {
  const bool isStage = mPress == Press::kStage;
  if (mDrop.inGap) {
    const IRECT gap = mRows.Gap(mDrop.stage);
    const float x = gap.CentreX(), y = gap.CentreY();
    painter.Line(kCyan, gap.L, y, gap.R, y, 3.5f);
    return painter.Label("+ INSERT NEW STAGE", {x - 73, y - 9, x + 73, y + 9}, 9,
                         {{255, 12, 60, 76}, kCyan, kWhite});
  }
  constexpr IColor kYellow{255, 255, 210, 60};
  const IRECT& r = mRows.stages[size_t(mDrop.stage)].r;
  // Dividing by the zoom holds the width steady on screen: at zoom 2 it is 1.25 content units,
  // which the scale brings back to 2.5.
  painter.g.DrawRect(kYellow, r, 2.5f / mZoom);
  painter.Label(isStage ? "[PARALLEL] MERGE INTO GROUP" : "[PARALLEL] STACK IN GROUP",
                {r.CentreX() - 87, r.T + 4, r.CentreX() + 87, r.T + 20}, 9,
                {{255, 60, 48, 12}, kYellow, {255, 255, 220, 80}});
}

// Which field of mPart counts depends on the press: the stage for a group, the node for a single
// pedal.
void RoutingMatrixOverlay::DrawPedalGhost(const MatrixPainter& painter) const {
  const Point at = ToContent(mPointer.x, mPointer.y);
  const bool isStage = mPress == Press::kStage;
  const float half = isStage ? 92 : 84;
  const IRECT r{at.x - half, at.y - 17, at.x + half, at.y + 17};
  painter.g.FillRect({160, 0, 0, 0}, r.Move(3, 3));
  const IColor frame = isStage ? IColor{255, 0, 220, 255} : GetFxPedalStyle(mPart.node).colour;
  painter.Box({{245, 28, 38, 58}, frame}, r, 2.5f);
  std::string title = isStage ? "PARALLEL GROUP (" : "PEDAL: " + FxNodeName(mPart.node);
  if (isStage) title += std::to_string(mStages[size_t(mPart.stage)].size()) + " PEDALS)";
  painter.Text(title, Band(r, 3, 16), 10.5f, kWhite);
  const char* hint = isStage ? "Drag to Move or Merge Group" : "Drag to Stage or Group";
  // The gap is tested first, because stage is 0 or more for a gap as well as for a group.
  if (mDrop.inGap) {
    hint = isStage ? "Drop to Move Group as Serial Stage" : "Drop to Insert as Serial Stage";
  } else if (mDrop.stage >= 0) {
    hint = isStage ? "Drop to Merge into Target Group" : "Drop to STACK in Parallel Group";
  }
  painter.Text(hint, Band(r, 16, 31), 8.5f, IColor::Opaque(180, 210, 245));
}

}  // namespace zarvine
