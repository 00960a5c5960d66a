#pragma once

#include "fxedition/ui/Section.h"

namespace fxedition {

class FXOverlay;

// The pedals, which fill the window below the top bar.
class PedalBoard : public Section {
 public:
  using Section::Section;

  void Build() override;
  void Layout() override;
  void OnParamChange(int param, int source) override;
  void OnStateLoaded() override;
  void OnWheel(float x, float y, const IMouseMod& mod, float notches);

 private:
  FXOverlay* mBoard = nullptr;
};

}  // namespace fxedition
