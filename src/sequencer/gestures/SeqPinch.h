#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class MidiSeqOverlay;

// Two fingers zoom in time when they lie beside each other, the rows when one is above the other,
// and both in between.
class SeqPinch {
 public:
  explicit SeqPinch(MidiSeqOverlay& view) : mView(view) {}

  bool Take(const IGestureInfo& info);
  bool IsActive() const { return mIsActive; }

 private:
  void Begin(const IGestureInfo& info);
  void Zoom(const IGestureInfo& info);

  MidiSeqOverlay& mView;
  bool mIsActive = false;
  float mZoomX = 1, mLaneZoom = 1, mBeat = 0;  // at the start, with the beat between the fingers
};

}  // namespace zarvine
