#pragma once

#include "imagesample/ImageSampleWork.h"
#include "ui/kit/HintSource.h"
#include "ui/kit/Overlay.h"
#include "ui/overlays/ImageSampleLayout.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// Where a picture becomes a sample of one oscillator: what of it sounds, how long and on which
// notes. The work itself is done by ImageSampleWork, a piece each frame.
class ImageSampleOverlay : public Overlay, public HintSource, public IdleListener {
 public:
  explicit ImageSampleOverlay(const IRECT& r) : Overlay(r) { mDblAsSingleClick = true; }
  ~ImageSampleOverlay() override;

  // Before it is shown.
  void OpenForOscillator(int oscillator, const std::string& picture,
                         const ImageSampleSettings* stored);

  // Small windows are wholly its own.
  IRECT Area(const OverlayAreas& areas) const override {
    return areas.belowTop.Height() < ImageSampleLayout::kShort ? areas.window : areas.belowTop;
  }
  void CloseOthers() override;
  void OnSoundLoaded() override;
  void OnAttached() override;
  void OnIdleTick() override;
  void Hide(bool hide) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool GetWantsGestures() const override { return true; }
  bool OnGesture(const IGestureInfo& info) override;
  void OnPopupMenuSelection(IPopupMenu* menu) override;
  std::optional<int> HintIdAt(float x, float y) const override;
  std::string HintTextAt(float x, float y) const override;  // ImageSampleHints.cpp
  void Draw(IGraphics& g) override;                         // ImageSampleDrawing.cpp

 private:
  // In the order of their hints.
  enum Part {
    kResolution,
    kDuration,
    kZoomOut,
    kZoomIn,
    kZoomBox,
    kHighHandle,
    kLowHandle,
    kRangeBar,
    kSlide,
    kSpectrum,
    kFilled,
    kImprint,
    kNegative,
    kCustomKey,
    kKeys,
    kWaveform,
    kExposure,
    kContrast,
    kHue,
    kDepth,
    kTurnLeft,
    kTurnRight,
    kMirror,
    kFlip,
    kPlay,
    kImport,
    kCancel,
    kBackground
  };

  static constexpr Part kSlider = kExposure;  // the first of four
  static constexpr Part kTurn = kTurnLeft;    // the first of four, in the engine's order

  ImageSampleLayout Layout() const { return {mRECT, mWork}; }
  Part PartAt(float x, float y) const;
  int HitKey(float x, float y) const;  // pitch class, -1 none
  std::string LowLabel() const;
  std::string HighLabel() const;

  void Work();  // from now on, a piece each frame, until all is done
  void Press(Part part);
  void ShowMenu(Part part);
  float GetSliderValue(int slider) const;  // 0..1
  void SetSliderValue(int slider, float value);
  void DragCutoffHandle(float position);
  void SlideImage(float y);
  void ZoomImageAt(float zoom, float y);
  void ClampZoomAndCrop();
  void FollowRange();  // the sound is another one, and the picture keeps to it

  void DrawHeader(IGraphics& g, const ImageSampleLayout& at) const;
  void DrawInfoBox(IGraphics& g, const IRECT& r, const std::string& text, Part part) const;
  void DrawSpectrumImage(IGraphics& g, const ImageSampleLayout& at);
  void DrawBusyBar(IGraphics& g, const IRECT& r) const;
  void DrawRangeAxis(IGraphics& g, const ImageSampleLayout& at) const;
  void DrawCutoffHandle(IGraphics& g, const ImageSampleLayout& at, Part part, float y,
                        const std::string& label) const;
  void DrawZoomBox(IGraphics& g, const ImageSampleLayout& at) const;
  void DrawSwitch(IGraphics& g, const IRECT& r, Part part, const char* label, bool on) const;
  void DrawCustomKey(IGraphics& g, const ImageSampleLayout& at) const;
  void DrawWaveform(IGraphics& g, const IRECT& r) const;
  void DrawSlider(IGraphics& g, const IRECT& r, int slider) const;
  void DrawButtons(IGraphics& g, const ImageSampleLayout& at) const;

  ImageSampleWork mWork;
  IPopupMenu mMenu;
  Part mMenuPart = kResolution;  // whose menu was opened last
  float mBusyPhase = 0;
  int mImage = -1, mImageVersion = -1;  // of the energy that is drawn

  Part mHovered = kBackground;
  int mHoveredKey = -1;

  // What is dragged, from where, and where its value was.
  Part mDragged = kBackground;
  float mStartX = 0, mStartY = 0, mStartValue = 0;
  bool mIsFine = false, mHasMoved = false;

  bool mIsPinching = false;
  float mPinchZoom = 1, mPinchY = 0;
};

}  // namespace zarvine
