#pragma once

#include "framework/graphics/VectorControls.h"
#include "ui/kit/Toolkit.h"
#include "ui/modulation/LinkTarget.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// How strongly a modulation acts: a fader on a card that slides in below the modulation's switch
// (or the blend button) while the pointer is on either, while the fader or a link is dragged, or
// after a tap. Its cross switches the modulation off.
class ModulatorGainFader : public IKnobControlBase, public LinkTarget, public IdleListener {
 public:
  enum Kind { kDfm, kAfm, kAm, kBlend };
  ModulatorGainFader(int param, int switchParam, Kind kind);

  IControl* anchor = nullptr;  // the switch below which it opens

  void HoverAnchor(bool over) { SetReason(kOverAnchor, over); }
  void HoverCompanion(bool over) { SetReason(kOverCompanion, over); }
  void Pin(bool on) { SetReason(kPinned, on); }
  void TogglePinned() { Pin(!(mReasons & kPinned)); }
  void FollowLinkDrag(float x, float y);  // opens for the source that is dragged near it
  void EndLinkDrag() { SetReason(kUnderLink, false); }
  void ClosePopup();  // until the pointer has left it

  bool IsOpen() const { return mAlpha > 0.05f || Goal() > 0; }
  float Alpha() const { return mAlpha; }  // of the card, 0..1
  IRECT Card() const;                     // where it is, on its way in or out
  float Scale() const;
  int LinkedParam() const override { return GetParamIdx(); }
  IRECT LinkArea() const override { return Card(); }

  void OnAttached() override;
  void OnIdleTick() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  // Why it is open, a bit each.
  enum Reason : unsigned {
    kOverAnchor = 1,
    kOverCompanion = 2,
    kOverCard = 4,
    kUnderLink = 8,
    kPointer = 15,
    kPinned = 16,
    kDragged = 32
  };
  void SetReason(Reason reason, bool on);
  float Goal() const { return mReasons != 0 && !mClosed ? 1 : 0; }

  void PlaceBelowAnchor();
  IRECT GripRECT() const override;  // where a press takes the fader
  IRECT Bar() const;
  IRECT Cross() const;
  float HeightOf(double value) const;
  double Modulation() const;  // by links, on top of the value
  void Change(double value, const IMouseMod& mod);

  const int mSwitchParam;
  const Kind mKind;
  unsigned mReasons = 0;
  bool mClosed = false;  // although the pointer is there
  bool mCrossHovered = false;
  float mAlpha = 0;
  double mShownModulation = 0;
};

}  // namespace zarvine
