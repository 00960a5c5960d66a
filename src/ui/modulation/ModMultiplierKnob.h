#pragma once

#include <vector>

#include "plugin/ModLinks.h"
#include "ui/kit/HintSource.h"
#include "ui/kit/LinkDials.h"
#include "ui/kit/Toolkit.h"
#include "ui/modulation/LinkTarget.h"

namespace zarvine {

class ModulatorGainFader;

// The companion of a control that takes links. The ring of the first link stands beside it; under
// the pointer it opens into a list with a ring for every link, which sets its depth, and a cross
// that removes it. It draws nothing by itself: lists lie above everything, see ModIntensityOverlay.
class ModMultiplierKnob : public IControl, public LinkTarget, public HintSource {
 public:
  ModMultiplierKnob(const IRECT& r, int param, bool opensLeft = false);

  // A marker, a fader, a blend button or a step grid; knobs have their companions in a fixed place.
  IControl* target = nullptr;
  bool isLinked = false;  // see Editor::UpdateLinks
  void PlaceNearTarget();

  void Close();                   // its list of links
  void PinOpen();                 // until the pointer leaves it
  void Toggle(float x, float y);  // beside a marker, which shows no ring
  bool Step();                    // of the opening, with every tick; true: it looks different

  int LinkedParam() const override { return mParam; }
  // What it lists, from the first row to the last. A source on its way to the target is among it.
  std::vector<ModLinkEntry> CollectLinks() const;
  bool IsShown() const;
  bool IsInBlock() const;  // of an oscillator
  bool IsOpen() const { return mOpenLevel > 0.01f; }
  IRECT VisiblePart() const;  // of the window, where it may be seen and pressed

  void DrawCard(IGraphics& g) const;
  void DrawLinks(IGraphics& g) const;  // closed: only the first

  void OnAttached() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override { OnMouseDown(x, y, mod); }
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics&) override {}
  std::optional<int> HintIdAt(float x, float y) const override;

 private:
  LinkDials Measure() const;

  bool IsMarker() const { return target && target->IsMarkerControl(); }
  bool IsPending() const;  // a source is on its way here
  bool WantsOpen() const;
  void Highlight(int source);
  void Changed() const;

  const int mParam;
  bool mOpensLeft;
  bool mOnBlendButton = false;           // there it is smaller and above
  ModulatorGainFader* mFader = nullptr;  // when that is the target
  float mOpenLevel = 0;                  // 0 closed .. 1 open

  // Kept open by a finger or a click, until the pointer has moved from there and left the list.
  bool mPinned = false;
  float mPinX = 0, mPinY = 0;

  int mDraggedSource = kNoSource;
  double mDragDepth = 0;
};

}  // namespace zarvine
