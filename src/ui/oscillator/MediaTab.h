#pragma once

#include <string>

#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

struct OscillatorMedia;

// Base of the tabs beside a display that open what its sample was made from. Such a tab is there
// while the oscillator plays a sample of that kind.
class MediaTab : public BlockWidget<IControl> {
 public:
  MediaTab(const IRECT& r, int oscillator, const std::string& word, const IColor& colour);

  void Draw(IGraphics& g) override;
  bool IsHit(float x, float y) const override { return IsShown() && BlockWidget::IsHit(x, y); }

 protected:
  virtual bool Belongs(const OscillatorMedia& media) const = 0;

  const int mOscillator;

 private:
  bool IsShown() const;

  const std::string mWord;
  const IColor mColour;
};

}  // namespace zarvine
