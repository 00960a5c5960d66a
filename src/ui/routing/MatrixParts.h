#pragma once

#include <string>
#include <vector>

#include "ui/routing/OscChains.h"
#include "ui/routing/PedalRows.h"

namespace zarvine {

// What can be pressed on the cards and rows of the routing matrix, in the units of their lists.
struct MatrixPart {
  using IRECT = iplug::igraphics::IRECT;
  enum Kind {
    kNone,
    kBar,  // sets a parameter by a drag
    // On an oscillator's card:
    kCard,
    kSwap,  // with what it modulates
    kPower,
    kOpenCard,
    kWave,
    kBlend,
    kSwitch,
    // On a pedal's row:
    kGrip,
    kChip,  // its name: opens it, or drags it
    kSend,
    kAll,
    kClear,
    kSum,
    kRemove,
    // In the list:
    kGroup,
    kAddPedal
  };

  Kind kind = kNone;
  IRECT r = {};
  int param = -1;
  iplug::igraphics::IColor colour = {};
  std::string label = {};
  float labelWidth = 0;   // of a label that stands before it
  std::string unit = {};  // a short one in place of the parameter's own
  // What it belongs to.
  int oscillator = -1, parent = -1, node = -1, stage = -1;

  bool IsSame(const MatrixPart& other) const {
    return kind == other.kind && param == other.param && oscillator == other.oscillator &&
           parent == other.parent && node == other.node && stage == other.stage;
  }
};

std::vector<MatrixPart> PartsOfCard(const OscChains::Card& card, bool isOpen);
std::vector<MatrixPart> PartsOfRow(const PedalRows::Row& row);

}  // namespace zarvine
