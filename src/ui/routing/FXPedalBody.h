#pragma once

#include <string>

#include "engine/fx/FxNodes.h"
#include "ui/kit/HintSource.h"
#include "ui/kit/PedalCard.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class FXOverlay;

// A pedal's card on the board, or its chip in the drawer. Its head drags it to another place;
// knobs and cells are controls of their own, see FXOverlay::Card.
class FXPedalBody : public IControl, public HintSource {
 public:
  static constexpr float kWidth = PedalCard::kWidth, kHeight = PedalCard::kHeight;
  static constexpr float kHead = PedalCard::kHead;
  static constexpr float kChipHeight = 60;  // that looks out of the drawer

  FXPedalBody(const IRECT& r, FxNodeId node, const std::string& name, const IColor& colour);

  FxNodeId Node() const { return mNode; }
  // Which place a knob has, two in each row; -1 none. A reverb shows one of two pages.
  int KnobCell(int knob) const;
  static IRECT RoutingArea(const IRECT& card, bool isVolume);
  IRECT ChipStrip() const;  // of a chip: where it takes the pointer
  void DrawCard(IGraphics& g) const;

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override { OnMouseDown(x, y, mod); }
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
  enum class Part { kNone, kHead, kRemove, kPage, kAll, kSum };

  FXOverlay& Board() const;
  bool IsReverb() const { return GetFxNodePedalType(mNode) == kPedalReverb; }
  bool IsChip() const { return IsHidden(); }  // drawn by the board
  int Page() const;                           // of a reverb: 0 or 1
  IRECT PartArea(Part part) const;
  Part PartAt(float x, float y) const;
  void DrawParts(IGraphics& g) const;

  const FxNodeId mNode;
  const std::string mName;
  const IColor mColour;
  Part mHovered = Part::kNone;
  bool mArmed = false, mDragging = false;
  float mPressX = 0, mPressY = 0;
};

}  // namespace zarvine
