#pragma once

#include <memory>
#include <string>

#include "media/SliceWorker.h"
#include "ui/kit/HintSource.h"
#include "ui/kit/Overlay.h"
#include "ui/kit/WaveEditorView.h"
#include "ui/overlays/OverlayFrame.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// Cuts a piece out of any sound or video and gives it to an oscillator. Reading, pictures and
// writing are the worker's, so that the window stays alive.
class SampleSlicerOverlay : public Overlay, public HintSource, public IdleListener {
 public:
  explicit SampleSlicerOverlay(const IRECT& r) : Overlay(r) { mDblAsSingleClick = true; }
  ~SampleSlicerOverlay() override;

  // Before it is shown. An oscillator that plays a part of a video begins with that.
  void OpenForOscillator(int oscillator, const std::string& path);
  // Before something else than the user closes it: what is being cut goes on, and comes into the
  // oscillator when it is done, or among the user's samples.
  void LeaveSlice();

  IRECT Area(const OverlayAreas& areas) const override { return SampleOverlayArea(areas); }
  void CloseOthers() override;
  void OnSoundLoaded() override;
  void OnAttached() override;
  void OnIdleTick() override;
  void Hide(bool hide) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float, float, const IMouseMod&) override { EndDrag(); }
  void OnTouchCancelled(float, float, const IMouseMod&) override { EndDrag(); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool GetWantsGestures() const override { return true; }
  bool OnGesture(const IGestureInfo& info) override;
  std::string HintTextAt(float x, float y) const override;
  void Draw(IGraphics& g) override;  // SampleSlicerDrawing.cpp

 private:
  enum Part {
    kNothing,
    kResetView,
    kZoomIn,
    kZoomOut,
    kStart,
    kEnd,
    kSelection,
    kScrollBar,
    kPlay,
    kCancel,
    kImport
  };
  struct Layout {
    OverlayFrame frame;
    IRECT video, wave, import, cancel, play, status;
    float start = 0, end = 0, endDrop = 0;  // of the markers
    static constexpr float kMarker = 24;
  };

  Layout Place();  // also the view's plot
  Part PartAt(float x, float y);
  void TakeSource();
  void TakeSlice();
  void Press(Part part);
  void SliceAndImport();
  void TogglePlay();
  bool IsPlaying() const;
  double PlayedPlace() const;  // in the file, 0..1; below 0 while nothing plays
  void ShowSelected(double place);
  void DragTo(double way);
  void EndDrag();
  void Close();

  void DrawVideo(IGraphics& g, const Layout& at);
  void DrawPicture(IGraphics& g, const IRECT& r, const SlicePreview& preview);
  void DrawTimeline(IGraphics& g, const IRECT& r, double position) const;
  void DrawWave(IGraphics& g, const Layout& at) const;
  void DrawMarker(IGraphics& g, const Layout& at, Part part, float x, float drop, const char* label,
                  const IColor& colour) const;
  void DrawButton(IGraphics& g, const IRECT& r, Part part, const char* label, const IColor& fill,
                  const IColor& outline) const;
  bool IsLit(Part part) const {
    return mDragged == part || (mDragged == kNothing && mHovered == part);
  }

  int mOscillator = -1;
  std::string mPath;
  bool mIsVideo = false, mIsLoading = false;
  std::unique_ptr<SliceSource> mSource;  // null until it is read
  std::string mStatus;
  double mStart = 0, mEnd = 1;  // of what is selected
  WaveEditorView mView;

  Part mHovered = kNothing, mDragged = kNothing;
  double mDragPlace = 0;                // under the pointer, where the drag began
  double mDragStart = 0, mDragEnd = 1;  // the selection then
  bool mIsFine = false;
  WavePinch mPinch;

  int mPreviewVersion = 0;  // of the picture that was drawn
  int mImage = -1;
  bool mWasPlaying = false;
  std::shared_ptr<SliceWorker> mWorker;  // while the overlay is open
};

}  // namespace zarvine
