#pragma once

#include "ui/kit/HintSource.h"
#include "ui/modulation/DockedPanel.h"

namespace zarvine {

// The eight macros in a band below the top bar, for windows whose top bar has no room for them.
class MacroOverlay : public DockedPanel, public HintSource {
 public:
  explicit MacroOverlay(const IRECT& r);

  void OnResize() override;
  void Hide(bool hide) override;
  std::string HintTextAt(float x, float y) const override;

 private:
  void PlaceMacro(int macro, const IRECT& cell, bool oneRow);
};

}  // namespace zarvine
