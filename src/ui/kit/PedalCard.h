#pragma once

#include <span>
#include <string>
#include <vector>

#include "ui/kit/Toolkit.h"

namespace zarvine {

struct PedalKnob {
  int param;  // in chain 1
  const char* label;
  bool bipolar = false;
};
const std::vector<PedalKnob>& GetPedalKnobs(int pedalType);  // on its card, in their order
IVStyle PedalKnobStyle();

// Which place a knob has, two in each row; -1 none. A reverb shows one of two pages, simple or
// advanced.
int FindKnobCell(int pedalType, int knob, bool advanced);

// A pedal's card: how it looks and what lies where on it.
struct PedalCard {
  static constexpr float kWidth = 225, kHeight = 500, kHead = 25;

  IRECT r;
  float firstRow = 43.75f, row = 125;  // of knobs: where they begin, and their height

  IRECT Head() const { return {r.L, r.T, r.R, r.T + kHead}; }
  IRECT RemoveButton() const { return {r.L + 4, r.T + 4, r.L + 22, r.T + 22}; }
  IRECT PageSwitch() const { return {r.R - 58, r.T + 2, r.R - 2, r.T + 23}; }
  IRECT Knob(int cell) const;
  IRECT Companion(int cell) const;  // of that knob: where its list of links begins

  // `weight` 0..1 is less while it is dragged.
  void Draw(IGraphics& g, const std::string& name, const IColor& colour, const IColor& ground,
            float weight) const;
  void DrawRemoveButton(IGraphics& g, bool hovered) const;
  void DrawPageSwitch(IGraphics& g, bool advanced, bool hovered) const;

  static IColor Ground(const IColor& colour);  // for a card of that colour
};

}  // namespace zarvine
