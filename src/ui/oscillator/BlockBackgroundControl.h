#pragma once

#include <string>

#include "ui/oscillator/ForwardingPanelControl.h"
#include "ui/oscillator/ForwardingTextControl.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

class Zarvine;

// Whether a block stands back: its oscillator is off, or others are in focus.
bool IsBlockDark(const Zarvine& plugin, int oscillator);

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

// What is written there.
class BlockHeaderText : public ForwardingTextControl {
 public:
  BlockHeaderText(const IRECT& r, int oscillator, const std::string& text, float size);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
