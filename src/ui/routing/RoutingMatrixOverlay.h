#pragma once

#include <array>

#include "ui/kit/Overlay.h"
#include "ui/main/EdgeScroll.h"
#include "ui/routing/MatrixParts.h"
#include "ui/routing/OscRouteGraph.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

class MatrixPainter;

// All routing on one page: which oscillators modulate which, as trees of cards that are dragged
// onto one another, and below them the stages of pedals. Both show what the instrument has; nothing
// is stored here but how the page looks.
class RoutingMatrixOverlay : public Overlay, public IdleListener, public PreviewingMenu {
 public:
  explicit RoutingMatrixOverlay(const IRECT& r);

  void ShowOscillator(int oscillator);  // opens its card; -1 none

  IRECT Area(const OverlayAreas& areas) const override { return areas.panels; }
  void CloseOthers() override;
  bool AllowsLinks() const override { return true; }
  void OnSoundLoaded() override;

  void OnAttached() override;
  void OnIdleTick() override;
  void OnResize() override;
  void Hide(bool hide) override;
  void Draw(IGraphics& g) override;

  // ---- Pointer: RoutingMatrixGestures.cpp
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool GetWantsGestures() const override { return !IsHidden(); }
  bool OnGesture(const IGestureInfo& info) override;

  // ---- Menus: RoutingMatrixMenus.cpp
  void OnPopupMenuSelection(IPopupMenu* menu) override;
  bool WantsPopupHoverPreview() const override { return true; }
  void OnPopupMenuHover(IPopupMenu* menu) override;
  void OnPopupMenuHoverEnd() override;
  void OnStateLoaded() override { RememberChoice(); }

 private:
  enum class Press { kNone, kPan, kVerticalThumb, kHorizontalThumb, kBar, kCard, kPedal, kStage };

  // A point, or where a list begins; in the window or in the units of an unzoomed view.
  struct Point {
    float x = 0, y = 0;
  };

  // ---- Content
  void ReloadFromPlugin();  // after a change of routes or stages
  void PlantChains();
  void Layout();
  Point ToContent(float x, float y) const;
  IRECT VisibleContent() const;
  void MoveTo(float x, float y);  // scrolls, as far as there is content
  void ZoomTo(float zoom, Point anchor, Point content);
  IRECT VerticalTrack() const;  // absent when everything fits
  IRECT HorizontalTrack() const;
  IRECT VerticalThumb() const;
  IRECT HorizontalThumb() const;
  IRECT DoneButton() const;
  IRECT CollapseButton() const;

  // ---- Drawing: RoutingMatrixDrawing.cpp
  void DrawFrame(IGraphics& g) const;
  void DrawSectionTitle(const MatrixPainter& painter, const char* title, float top) const;
  void DrawChains(const MatrixPainter& painter) const;
  void DrawConnectors(const MatrixPainter& painter, const OscChains::Card& card) const;
  void DrawOscillatorCard(const MatrixPainter& painter, const OscChains::Card& card) const;
  void DrawRole(const MatrixPainter& painter, const OscChains::Card& card, bool focused) const;
  void DrawClosedBody(const MatrixPainter& painter, const OscChains::Card& card) const;
  void DrawDropFace(const MatrixPainter& painter, const OscChains::Card& card) const;
  void DrawCardGhost(const MatrixPainter& painter) const;
  std::string CardGhostText() const;
  void DrawPedals(const MatrixPainter& painter) const;
  void DrawStageFrame(const MatrixPainter& painter, const PedalRows::Stage& stage) const;
  void DrawPedalDrop(const MatrixPainter& painter) const;
  void DrawPedalGhost(const MatrixPainter& painter) const;

  // ---- Gestures
  MatrixPart PartAt(float x, float y, float reach = 0) const;
  MatrixPart ChainPartAt(Point at, float reach) const;
  MatrixPart PedalPartAt(Point at, float reach) const;
  void PressPart(const MatrixPart& part, const IMouseMod& mod);
  void BeginBar(const MatrixPart& bar, const IMouseMod& mod);
  void DragValueBar(float dX, float dY, const IMouseMod& mod);
  void UpdateDropTarget();
  void FindCardTarget(Point at);
  void FindPedalTarget(Point at);
  FxChainStages StagesWithDrop() const;
  void DropCard();
  void DropPedals();
  void EndPress();
  bool IsDraggingCard() const { return mPress == Press::kCard && mDragging; }
  bool IsDraggingPedals() const {
    return mDragging && (mPress == Press::kPedal || mPress == Press::kStage);
  }

  // ---- Menus and what is done with a click
  void ShowWaveMenu(int oscillator, const IRECT& r);
  void ShowBlendMenu(int oscillator, const IRECT& r);
  void ShowPedalMenu();
  void Choose(int tag);
  void RememberChoice();  // what is there before the menu opens
  void RestoreChoice();
  void Arrange(FxChainStages stages);

  OscRouteGraph mGraph;
  FxChainStages mStages;
  std::array<bool, kOscillators> mOpenCards{};
  std::array<bool, kFxNodes> mOpenRows{};
  OscChains mChains;
  PedalRows mRows;
  Point mRowsAt;  // in the content
  IRECT mAddPedal;

  float mZoom = 1.2f;
  IRECT mView;
  float mScrollX = 0, mScrollY = 0, mMostX = 0, mMostY = 0;
  MatrixPart mHovered;
  bool mHoversCollapse = false;

  Press mPress = Press::kNone;
  MatrixPart mPart;  // that is pressed
  bool mDragging = false;
  Point mPressedAt, mPointer;  // in the window
  float mGrab = 0;             // from the start of the thumb
  double mBarValue = 0;
  bool mHidesCursor = false;
  EdgeScroll mEdges;

  // Where a drag would end.
  struct {
    int oscillator = -1;
    bool adds = false;  // a route beside the others
    int blocked = -1;   // an oscillator that would close a loop
    bool atHome = false;
    int stage = -1;
    bool inGap = false;
  } mDrop;

  struct {
    bool active = false;
    float zoom = 1;
    Point content;
  } mPinch;

  // The open menu.
  enum class Menu { kNone, kWave, kBlend, kPedal };
  Menu mMenuKind = Menu::kNone;
  IPopupMenu mMenu;
  int mMenuOscillator = -1;
  struct {
    double wave = 0, blend = 0, spectral = 0;
    bool modified = false;
  } mSaved;
};

}  // namespace zarvine
