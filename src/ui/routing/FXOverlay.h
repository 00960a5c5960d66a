#pragma once

#include <cstdint>
#include <vector>

#include "engine/fx/FxNodes.h"
#include "ui/kit/BoardMotion.h"
#include "ui/kit/Overlay.h"
#include "ui/kit/PedalColumns.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

class FXClippedLabel;
class FXPedalBody;
class FXRoutingMatrixSlot;
class FXScrollbarsDrawer;
class ModMultiplierKnob;
class ModulatableKnob;

// The pedal board: a column for each stage, the pedals of a stage below one another. Pedals that
// are in no stage wait in a drawer at the bottom, one chip for each type. The board places all
// controls of its cards; while it is hidden they cost nothing.
class FXOverlay : public Overlay, public IdleListener {
 public:
  // What belongs to one pedal.
  struct Card {
    FxNodeId node = 0;
    FXPedalBody* body = nullptr;
    FXClippedLabel* label = nullptr;
    std::vector<ModulatableKnob*> knobs;
    std::vector<ModMultiplierKnob*> companions;  // one for each knob
    std::vector<FXRoutingMatrixSlot*> cells;     // one for each oscillator

    enum Place { kParked, kOnBoard, kInDrawer } place = kParked;
    IRECT at, target;  // where it is and where it glides to, as if nothing were scrolled
  };

  explicit FXOverlay(const IRECT& r);
  void AddPedal(Card card) { mCards.push_back(std::move(card)); }
  void SetDrawer(FXScrollbarsDrawer* drawer) { mDrawer = drawer; }

  void LayoutPedals();  // after a change of the arrangement; cards glide to their new places

  IRECT Area(const OverlayAreas& areas) const override { return areas.panels; }
  void CloseOthers() override;  // they would lie over it
  bool CoversBlocks() const override { return false; }
  bool AllowsLinks() const override { return true; }
  void OnSoundLoaded() override;  // scrolled back, nothing dragged

  // ---- For the cards: FXOverlayDrag.cpp
  void UpdatePedalDrag(const FXPedalBody& body, float x, float y);
  void DropPedal(const FXPedalBody& body, float x, float y);
  void CancelDrag();
  void RemovePedalFromChain(FxNodeId node);
  bool IsDragged(const FXPedalBody& body) const { return mDragged == &body; }
  bool IsPlaced(FxNodeId node) const;
  IRECT CardArea() const;  // where cards are seen: above the drawer

  // ---- For the layer above the cards: FXOverlayChrome.cpp
  FXPedalBody* ChipAt(float x, float y) const;  // null: none
  bool IsOverChrome(float x, float y) const;    // scroll bars and the close button
  void DrawChrome(IGraphics& g) const;

  void OnAttached() override;
  void OnIdleTick() override;
  void OnResize() override;
  void Hide(bool hide) override;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override { OnMouseDown(x, y, mod); }
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;

 private:
  enum class Part { kNone, kBoard, kDrawer, kVerticalThumb, kHorizontalThumb, kClose };

  void LayOutDrawer();

  // ---- Cards
  Card* FindCard(FxNodeId node);
  void PlacePedalControls(Card& card, bool force = false);  // with all that belongs to it
  void PlaceKnobs(const Card& card, bool shown);
  bool AnimateStep();  // one frame; false: all is still
  void Animate();
  void Redraw();

  // ---- Drag
  void FindDrop();

  // ---- Pointer
  IRECT VerticalThumb() const;    // absent when there is nothing to scroll, like the next two
  IRECT HorizontalThumb() const;  // only while the board moves
  IRECT DrawerThumb() const;
  IRECT CloseButton() const;
  Part PartAt(float x, float y) const;
  bool IsOverDrawer(float x, float y) const;
  void ScrollBy(Part part, float dX, float dY);

  std::vector<Card> mCards;  // in the order of the drawer
  FXScrollbarsDrawer* mDrawer = nullptr;
  PedalColumns mColumns;
  bool mSnaps = true;  // the next layout moves nothing slowly

  BoardScroll mScroll;
  GlidingOffset mDrawerX;

  const FXPedalBody* mDragged = nullptr;
  float mDragX = 0, mDragY = 0;
  PedalPlace mDrop;
  IRECT mSlot;  // that the cards make room for

  Part mPress = Part::kNone, mHovered = Part::kNone, mWheelPart = Part::kNone;
  float mGrab = 0;  // from the start of the thumb
  int64_t mLastWheel = 0;
};

}  // namespace zarvine
