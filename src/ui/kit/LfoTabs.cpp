/*
 * Lays out, draws and hit-tests a row of LFO tabs. No rectangle is stored: each is worked out anew
 * from the row's bounds and the selected tab, and PlaceAt and DrawTab use the same ones, so what
 * is drawn and what reacts stay together. Draw takes the hovered place in the form that PlaceAt
 * returns, and the copied part, which decides the face and letter of the copy buttons.
 */
#include "ui/kit/LfoTabs.h"

#include <algorithm>

#include "engine/ModSources.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"

namespace zarvine {

namespace {

// One selected and three other tabs fill the row: 0.34 + 3 * 0.22 = 1.
constexpr float kHeight = 30, kSelectedShare = 0.34f, kShare = 0.22f;
constexpr float kHandle = 18, kHandleRoom = 45, kCopyButton = 14;

// Starts from an empty rectangle at the centre, so growing it by half a side to each side gives
// the square.
IRECT SquareAt(float x, float y, float side) { return IRECT{x, y, x, y}.Grow(side / 2); }

}  // namespace

int LfoTabs::Source(int lfo) const { return kSourceLfo + oscillator * kLfos + lfo; }

// ---- Places ----

float LfoTabs::Scale() const { return std::max(1.0f, r.Height() / kHeight); }

IRECT LfoTabs::Tab(int lfo) const {
  const float width = r.Width();
  // Tabs after the selected one are pushed right by its extra share. In a row 400 wide with tab 1
  // selected, they begin at 0, 88, 224 and 312.
  const float left =
      r.L + width * (kShare * float(lfo) + (lfo > selected ? kSelectedShare - kShare : 0));
  const float share = lfo == selected ? kSelectedShare : kShare;
  return {left, r.T + 2, left + width * share, r.B - 2};
}

bool LfoTabs::HasHandle(int lfo) const { return Tab(lfo).Width() > kHandleRoom * Scale(); }

// Gives a place even where HasHandle is false, so drawing and hit-testing must ask that first.
IRECT LfoTabs::Handle(int lfo) const {
  const IRECT tab = Tab(lfo);
  return SquareAt(tab.R - 18 * Scale(), tab.CentreY(), kHandle * Scale());
}

IRECT LfoTabs::CopyButton(int lfo) const {
  const IRECT tab = Tab(lfo);
  // Leaves room for the label, which is set larger on the selected tab: at scale 1 the button
  // there begins 63 units from the tab's left edge.
  const float s = Scale(), left = tab.L + 4 + s + (lfo == selected ? 58 : 40) * s;
  return SquareAt(left + kCopyButton / 2 * s, tab.CentreY(), kCopyButton * s);
}

LfoTabs::Place LfoTabs::PlaceAt(float x, float y) const {
  const float s = Scale();
  for (int lfo = 0; lfo < kLfos; ++lfo) {
    if (!Tab(lfo).Contains(x, y)) continue;
    // The copy button is tested before the handle and wins where their enlarged areas overlap.
    // Neither area reaches beyond the tab, which was tested first.
    if (CopyButton(lfo).Grow(2 * s).Contains(x, y)) return {lfo, Part::kCopy};
    const bool onHandle = HasHandle(lfo) && Handle(lfo).Grow(3 * s).Contains(x, y);
    return {lfo, onHandle ? Part::kHandle : Part::kTab};
  }
  return {};
}

// ---- Drawing ----

void LfoTabs::Draw(IGraphics& g, const OscillatorPart& copied, const Place& hovered) const {
  for (int lfo = 0; lfo < kLfos; ++lfo) DrawTab(g, lfo, copied, hovered);
}

void LfoTabs::DrawTab(IGraphics& g, int lfo, const OscillatorPart& copied,
                      const Place& hovered) const {
  const float s = Scale();
  const bool isSelected = lfo == selected;
  const IRECT tab = Tab(lfo);
  const IColor colour = ModSourceColour(Source(lfo)), lit = IColor::Opaque(80, 80, 80);
  const auto dimmed = [](int part) { return int(float(part) / 1.4f); };
  const IColor fill =
      isSelected ? colour : IColor::Opaque(dimmed(colour.R), dimmed(colour.G), dimmed(colour.B));
  g.FillRect(fill, tab);
  g.DrawRect(IColor::Opaque(80, 60, 20), tab);
  g.DrawText(Bold((isSelected ? 15 : 12) * s, InkOn(fill), Align::Left),
             "LFO" + std::to_string(oscillator + 1) + "-" + std::to_string(lfo + 1),
             {tab.L + 4 * s, tab.T, tab.R, tab.B});

  const auto button = [&](const IRECT& at, float radius, const IColor& face,
                          const IColor& outline) {
    g.FillRoundRect({100, 0, 0, 0}, at.Move(2 * s, 2 * s), radius * s);
    g.FillRoundRect(face, at, radius * s);
    g.DrawRoundRect(outline, at, radius * s, s);
  };
  const auto letter = [&](const IRECT& at, const char* text, float size, const IColor& face) {
    g.DrawText(Bold(size * s, InkOn(face)), text, at);
  };

  if (HasHandle(lfo)) {
    const IColor face = hovered == Place{lfo, Part::kHandle} ? lit : colour;
    button(Handle(lfo), 3, face, kWhite);
    letter(Handle(lfo), "L", 11, face);
  }
  // The white face of the copied LFO takes precedence over the hover colour.
  const bool isCopied = copied == Copied(lfo), over = hovered == Place{lfo, Part::kCopy};
  const IColor face = isCopied ? kWhite : over ? lit : colour;
  button(CopyButton(lfo), 2, face, isCopied ? kWhite : IColor{200, 200, 200, 200});
  // P for paste if this LFO takes what is copied, else C for copy.
  letter(CopyButton(lfo), Copied(lfo).Takes(copied) ? "P" : "C", 11, face);
}

}  // namespace zarvine
