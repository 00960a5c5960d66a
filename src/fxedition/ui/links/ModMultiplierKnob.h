#pragma once

#include <vector>

#include "fxedition/ui/Toolkit.h"
#include "fxedition/ui/links/ModLinks.h"
#include "ui/kit/HintSource.h"
#include "ui/kit/LinkDials.h"

namespace fxedition {

class Links;
class ModulatableKnob;

// The companion of a knob. A dial for its first link stands beside it; under the pointer it opens
// into a list with a dial for every link, which sets its depth, and a cross that removes it. It
// draws nothing by itself: lists lie above everything, see ModIntensityOverlay.
class ModMultiplierKnob : public IControl, public HintSource {
 public:
  // Attach it after the knob of the same parameter, and place it with that: its list begins at the
  // left of `r`. It is seen only while the knob is.
  ModMultiplierKnob(const IRECT& r, int param, bool opensLeft = false);

  bool opensLeft;
  ModulatableKnob* Knob() const { return mKnob; }

  bool IsShown() const;
  bool IsOpen() const { return mOpen > 0.01f; }
  bool Step();                // of the opening, with every tick; true: it looks different
  IRECT VisiblePart() const;  // of the window
  void DrawCard(IGraphics& g) const;
  void DrawLinks(IGraphics& g) const;  // closed: only the first

  void OnAttached() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics&) override {}
  std::optional<int> HintIdAt(float x, float y) const override;

 private:
  Links& AllLinks() const;
  bool IsPending() const;  // a source is on its way here
  // A source that comes is among them.
  std::vector<ModLinkEntry> CollectLinks() const;
  LinkDials Measure() const;

  const int mParam;
  ModulatableKnob* mKnob = nullptr;
  float mOpen = 0;  // 0 closed .. 1 open
  int mDraggedSource = kNoSource;
  double mDepth = 0;  // that it is dragged to
};

}  // namespace fxedition
