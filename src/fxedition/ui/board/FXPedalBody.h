#pragma once

#include <string>

#include "fxedition/ui/Toolkit.h"
#include "ui/kit/HintSource.h"
#include "ui/kit/PedalCard.h"

namespace fxedition {

class FXOverlay;

// The card of a pedal that is in a stage. It can be dragged to another place; its knobs are
// controls of their own, see FXOverlay::Card.
class FXPedalBody : public IControl, public HintSource {
 public:
  FXPedalBody(FXOverlay& board, int pedal, const std::string& name);  // zarvine::PedalType

  int KnobCell(int knob) const { return FindKnobCell(mPedal, knob, IsAdvanced()); }
  void DrawBody(IGraphics& g, const IRECT& r) const;  // without its buttons

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void SetValueFromDelegate(double value) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;
  std::optional<int> HintIdAt(float x, float y) const override;

 private:
  enum class Part { kCard, kRemove, kPage };
  Part PartAt(float x, float y) const;
  bool IsReverb() const { return GetParamIdx() >= 0; }
  bool IsAdvanced() const { return IsReverb() && GetValue() > 0.5; }  // its page

  FXOverlay& mBoard;
  const int mPedal;
  const std::string mName;
  Part mHovered = Part::kCard;
};

}  // namespace fxedition
