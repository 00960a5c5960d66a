#pragma once

#include <vector>

#include "fxedition/ui/Section.h"

namespace fxedition {

class ModMultiplierKnob;

// The knobs of the top bar: three that reach all blocks, and the macros, each with its name above
// and the handle below from which it is linked.
class TopKnobs : public Section {
 public:
  using Section::Section;

  void Build() override;
  void Layout() override;

 private:
  void AddKnob(float left, int param, const IColor& colour, int tag = -1);

  struct Companion {
    ModMultiplierKnob* control;
    float knob;  // its left edge
  };
  std::vector<Companion> mCompanions;
};

}  // namespace fxedition
