#pragma once

#include <vector>

#include "ui/kit/HintSource.h"
#include "ui/kit/Overlay.h"
#include "ui/overlays/SampleEditorLayout.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

struct SampleBuffer;

// The sample of one oscillator as wide as the window: where it starts, loops and fades. Everything
// it changes is a parameter, and is heard at once.
class SampleEditorOverlay : public Overlay, public HintSource, public IdleListener {
 public:
  explicit SampleEditorOverlay(const IRECT& r) : Overlay(r) { mDblAsSingleClick = true; }

  void SetOscillator(int oscillator);  // before it is shown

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
  std::optional<int> HintIdAt(float x, float y) const override;
  void Draw(IGraphics& g) override;  // SampleEditorDrawing.cpp

 private:
  // In the order of their hints.
  enum Part {
    kZoomIn,
    kZoomOut,
    kResetView,
    kLoop,
    kPingPong,
    kReverse,
    kFadeInCurve,
    kFadeOutCurve,
    kLoopStart,
    kLoopEnd,
    kStart,
    kFadeIn,
    kFadeOut,
    kStartRandom,
    kDone,
    kSnap,
    kExport,
    kHints,
    kLoopBody = kHints,
    kShift,
    kResample,
    kScrollBar,
    kNothing
  };
  struct Hit {
    int part = kNothing;
    int curve = -1;
    bool operator==(const Hit&) const = default;
  };

  SampleMarks Marks() const;
  SampleEditorLayout Layout();  // and places the view's plot
  Hit HitTest(float x, float y);
  int Param(int slot) const;
  double Value(int slot) const;
  void Send(int slot, double plain);
  std::shared_ptr<const SampleBuffer> Sample() const;

  void Press(const Hit& hit, float x);
  void ToggleLoop();
  void ZoomAroundStart(double factor);
  void BeginDrag(int part, float x, float y, const IMouseMod& mod);
  void TakeUpShift();
  int ShiftedSlot() const;
  // The drag goes on from what is there now.
  void RebaseDrag(float x, float y, const IMouseMod& mod);
  void DragTo(float x, float y);
  void MoveLoop(double start);
  double Snapped(double place) const;  // to a zero crossing, while that is switched on
  void EndDrag();

  void DrawHeader(IGraphics& g, const SampleEditorLayout& at) const;
  void DrawWave(IGraphics& g, const SampleEditorLayout& at, const SampleBuffer& sample) const;
  void DrawRegions(IGraphics& g, const SampleEditorLayout& at) const;
  void DrawFades(IGraphics& g, const SampleEditorLayout& at) const;
  void DrawMarker(IGraphics& g, const SampleEditorLayout& at, int part, float x, float drop,
                  const char* label, const IColor& colour) const;
  void DrawFader(IGraphics& g, const SampleEditorLayout& at, int part, float x, double share,
                 const IColor& colour) const;
  void DrawCurveRow(IGraphics& g, const SampleEditorLayout& at) const;
  bool IsLit(int part) const {
    return mDragged == part || (mDragged == kNothing && mHovered.part == part);
  }

  int mOscillator = 0;
  WaveEditorView mView;
  Hit mHovered;

  int mDragged = kNothing;
  double mDragValue = 0;  // at its start, or where it was rebased
  double mDragPlace = 0;  // under the pointer then
  float mDragY = 0;
  bool mIsFine = false;
  double mLoopLength = 0;
  std::vector<int> mGestures;  // parameters that the host knows to be held

  WavePinch mPinch;

  // What the last frame showed, to draw when the sound moves it.
  struct Heard {
    double loopStart = 0, loopEnd = 0;
    float playhead = -1;
    bool operator==(const Heard&) const = default;
  };
  Heard FindHeard() const;
  Heard mShown;
};

}  // namespace zarvine
