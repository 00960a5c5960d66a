#pragma once

#include "ui/kit/HintSource.h"
#include "ui/kit/Overlay.h"
#include "ui/modulation/LinkMatrixRows.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// The table of all links over the blocks: a fader for each depth, a cross that removes the link,
// and buttons that add some. It reads the links anew for every frame, and draws no more than its
// card, so that the blocks behind the shade needn't draw with it.
class LinkMatrixOverlay : public Overlay, public HintSource, public MotionListener {
 public:
  LinkMatrixOverlay(const IRECT& r, IControl& shade);

  IRECT Area(const OverlayAreas& areas) const override { return areas.panels; }
  void CloseOthers() override;
  bool AllowsLinks() const override { return true; }
  bool TakeKey(const IKeyPress& key) override;

  void OnAttached() override;
  void OnSourcesMoved(const SourceMotion& motion) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnPopupMenuSelection(IPopupMenu* menu) override;
  void OnResize() override;
  void Hide(bool hide) override;
  void Draw(IGraphics& g) override;
  std::string HintTextAt(float x, float y) const override;

 private:
  enum class Press { kNone, kFader, kThumb, kList };
  struct VisibleRow {
    LinkMatrixRow row;
    IRECT line, fader, cross;
  };

  void Measure();  // from mTargetRECT and the height of the content
  IRECT Thumb() const;
  const VisibleRow* RowAt(float x, float y) const;
  void ScrollTo(float offset);
  void Close();
  void EndPress();
  void OpenAddLinkMenu(LinkMatrixGroup group);

  float DrawGroup(IGraphics& g, LinkMatrixGroup group, const std::vector<LinkMatrixRow>& rows,
                  float top);
  void DrawRow(IGraphics& g, const VisibleRow& row) const;
  void DrawDepth(IGraphics& g, const VisibleRow& row) const;
  VisibleRow PlaceRow(const LinkMatrixRow& row, const IRECT& line) const;

  IControl& mShade;  // over all that the card leaves free
  IRECT mCard, mTitle, mDone, mList, mStatus, mTrack;
  IRECT mAddButtons[kLinkGroups];
  float mHeaderBottom = 0, mContentHeight = 0;
  float mScroll = 0, mMostScroll = 0;
  std::vector<VisibleRow> mRows;  // of the last frame

  Press mPress = Press::kNone;
  LinkMatrixRow mDragged;  // its depth is where the hand is
  float mFaderWidth = 0;
  float mThumbGrip = 0;  // from the top of the thumb to the pointer
  IPopupMenu mAddMenu;
};

}  // namespace zarvine
