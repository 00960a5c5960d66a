#pragma once

#include "spectrometer/SpectrometerSettings.h"
#include "ui/kit/ScrollColumn.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// What the spectrometer can be set to, on a card over its picture. Changes hold at once; who owns
// it keeps them.
class SpectrometerPane {
 public:
  explicit SpectrometerPane(SpectrometerSettings& settings) : mSettings(settings) {}

  void Place(const IRECT& body);  // that it lies over; before anything else
  void ScrollToTop() { mScroll.ScrollTo(0); }
  void Draw(IGraphics& g) const;

  bool IsOnDone(float x, float y) const;
  bool Press(float x, float y);  // true: an option was chosen
  bool HoldsSlider() const { return mHeld >= 0; }
  bool Drag(float y, float dX, bool fine);  // false: nothing is held
  bool Release();                           // true: something was held
  void Wheel(float notches);
  const char* HintAt(float x, float y) const;  // null beside the card

 private:
  IRECT DoneRect() const;
  IRECT View() const;  // of the rows
  IRECT RowRect(int row) const;
  IRECT OptionRect(int row, int option) const;
  IRECT TrackRect(int row) const;
  void DrawOptions(IGraphics& g, int row) const;
  void DrawSlider(IGraphics& g, int row) const;

  SpectrometerSettings& mSettings;
  IRECT mCard;
  ScrollColumn mScroll{ScrollColumn::Track::kJumps, 18};
  bool mScrolls = false;  // is being dragged
  int mHeld = -1;         // the row of the slider
  float mWay = 0;         // of its knob, 0 to 1 and beyond
  bool mFine = false;
};

}  // namespace zarvine
