#pragma once

#include "ui/oscillator/ForwardingPanelControl.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// The ground of an oscillator's block, in another colour while the oscillator moves others.
class BlockBackgroundControl : public ForwardingPanelControl, public IdleListener {
 public:
  BlockBackgroundControl(const IRECT& r, int oscillator, const IColor& colour,
                         const IColor& routedColour);

  void OnAttached() override;
  void OnIdleTick() override;
  void Draw(IGraphics& g) override;

 protected:
  bool mFramed = true;  // while it moves others

 private:
  const int mOscillator;
  const IColor mRoutedColour;
  bool mShownRouted = false;
};

// The same behind its switches.
class BlockHeaderControl : public BlockBackgroundControl {
 public:
  BlockHeaderControl(const IRECT& r, int oscillator, const IColor& colour,
                     const IColor& routedColour)
      : BlockBackgroundControl(r, oscillator, colour, routedColour) {
    mIgnoreMouse = mFramed = false;
  }
};

}  // namespace zarvine
