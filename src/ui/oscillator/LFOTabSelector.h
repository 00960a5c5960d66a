#pragma once

#include "ui/modulation/LinkGesture.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// A tab for each LFO of an oscillator. It shows the LFO's page, and carries the handle from which
// the LFO is linked and a button that copies and pastes it.
class LFOTabSelector : public BlockWidget<IControl> {
 public:
  LFOTabSelector(const IRECT& r, int oscillator);

  // Where guide lines to the LFO end, also when its tab has no room for a handle.
  IRECT GetHandle(int lfo) const;

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void Draw(IGraphics& g) override;

 private:
  enum class Part { kNone, kTab, kHandle, kCopy };
  struct Place {
    int lfo = -1;
    Part part = Part::kNone;
    bool operator==(const Place&) const = default;
  };

  float Scale() const;  // the panel's zoom
  int Selected() const;
  IRECT GetTab(int lfo) const;
  bool HasHandle(int lfo) const;
  IRECT GetCopyButton(int lfo) const;
  Place PlaceAt(float x, float y) const;
  int SourceOf(int lfo) const { return kSourceLfo + mOscillator * kLfos + lfo; }
  void DrawTab(IGraphics& g, int lfo) const;

  const int mOscillator;
  Place mHovered;
  LinkGesture mGesture;
};

}  // namespace zarvine
