#pragma once

#include "ui/kit/CompactButton.h"
#include "ui/main/PresetMenu.h"

namespace zarvine {

// The name of the preset and the menu of all others, where there is no room for the preset field.
class CompactPresetMenuButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float, float, const IMouseMod&) override { mMenu.Open(); }
  void OnPopupMenuSelection(IPopupMenu* chosen) override {
    mMenu.Take(chosen ? chosen->ChosenItem() : nullptr);
  }

 private:
  PresetMenu mMenu{*this};
};

}  // namespace zarvine
