#pragma once

#include <vector>

#include "fxedition/ui/Toolkit.h"
#include "ui/kit/BoardMotion.h"
#include "ui/kit/PedalColumns.h"

namespace fxedition {

class FXPedalBody;
class FXScrollbarsDrawer;
class ModMultiplierKnob;
class ModulatableKnob;

// The pedal board: a column for each stage, the pedals of a stage below one another. Pedals that
// are in no stage wait in the tray at the bottom. The board places all controls of its cards.
class FXOverlay : public IControl {
 public:
  // What belongs to one pedal, see zarvine::PedalType.
  struct Card {
    int pedal = 0;
    FXPedalBody* body = nullptr;
    std::vector<ModulatableKnob*> knobs;
    std::vector<ModMultiplierKnob*> companions;  // one for each knob

    bool inTray = false;
    IRECT at, target;  // where it is and where it glides to, as if nothing were scrolled
  };

  static constexpr float kBar = 14;  // for a scroll bar

  FXOverlay();
  void AddPedal(Card card) { mCards.push_back(std::move(card)); }
  void SetDrawer(FXScrollbarsDrawer* drawer) { mDrawer = drawer; }

  void ShowOrder();     // as the plug-in has it now; cards lie there at once
  void LayoutPedals();  // cards glide to their new places
  void Animate();       // until all is still
  // Where cards are seen: between the scroll bars and above the tray, and in that.
  const IRECT& CardArea() const { return mCardArea; }
  const IRECT& TrayArea() const { return mTrayArea; }

  // ---- For the hand that holds a pedal; `x` and `y` in the window
  void PressPedal(int pedal, float x, float y);
  void UpdateDrag(float x, float y);
  void DropPedal(float x, float y);
  void CancelDrag();
  void RemovePedal(int pedal);  // to the tray
  bool IsDragged(int pedal) const { return mDragging && mPressed == pedal; }

  // ---- For the layer above the cards
  const std::vector<Card>& Cards() const { return mCards; }
  void DrawMarker(IGraphics& g) const;  // where the dragged pedal would come to lie
  bool DropsIntoTray() const;           // it would leave the chain
  BoardScroll scroll;
  GlidingOffset tray;

  void OnResize() override;
  void Hide(bool hide) override;
  void Draw(IGraphics& g) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;

 private:
  Card* FindCard(int pedal);
  void FindAreas();
  void LayOutTray();
  void PlacePedalControls(const Card& card);  // with all that belongs to it
  bool AnimateStep();                         // one frame; false: all is still
  void Redraw();
  void Arrange(FxChainStages stages);
  void FindDrop();

  std::vector<Card> mCards;
  FXScrollbarsDrawer* mDrawer = nullptr;
  PedalColumns mColumns;
  IRECT mCardArea, mTrayArea;
  bool mSnaps = true;  // the next layout moves nothing slowly

  int mPressed = -1;  // pedal
  float mPressX = 0, mPressY = 0;
  bool mDragging = false;
  float mPointerX = 0, mPointerY = 0;  // of the drag
  PedalPlace mDrop;
  IRECT mRoom;  // that the cards make for it
};

}  // namespace fxedition
