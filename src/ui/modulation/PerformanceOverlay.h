#pragma once

#include "ui/modulation/DockedPanel.h"

namespace zarvine {

// The handles of the player's sources for which the row above the keyboard has no room, in a band
// over it.
class PerformanceOverlay : public DockedPanel {
 public:
  explicit PerformanceOverlay(const IRECT& r);

  void OnResize() override;
  void Hide(bool hide) override;
};

}  // namespace zarvine
