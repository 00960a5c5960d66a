#pragma once

#include "ui/kit/DrawnWavePicture.h"
#include "ui/kit/HintSource.h"
#include "ui/kit/Overlay.h"
#include "ui/kit/ShapeEdits.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// Where users draw the wave of an oscillator or the shape of an LFO. It sounds while it is drawn.
// Each press that changes it is one step of undo.
class CustomWaveEditor : public Overlay, public HintSource {
 public:
  explicit CustomWaveEditor(const IRECT& r);

  void SetTarget(int oscillator, int lfo);  // lfo -1: the oscillator's wave
  void FollowWave(int param);  // closes when that was changed, and plays no drawn wave any more

  IRECT Area(const OverlayAreas& areas) const override { return areas.aboveKeyboard; }
  void CloseOthers() override;
  void OnSoundLoaded() override { Hide(true); }

  void Hide(bool hide) override;
  void OnResize() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  bool GetWantsGestures() const override { return true; }
  bool OnGesture(const IGestureInfo& info) override;
  std::optional<int> HintIdAt(float x, float y) const override;
  void Draw(IGraphics& g) override;  // CustomWaveEditorDrawing.cpp

 private:
  // In the order of their hints.
  enum Part {
    kPencil,
    kLine,
    kBezier,
    kSnap,
    kNoise,
    kAmount,
    kDone,
    kReset,
    kPoint,
    kCurve,
    kPlot,
    kZoomIn,
    kZoomOut,
    kResetView,
    kParts,
    kBarX = kParts,
    kBarY,
    kNothing
  };
  struct Hit {
    int part = kNothing;
    DrawnWavePicture::Grip grip{};
    bool operator==(const Hit&) const = default;
  };
  enum class Drag { kNone, kPan, kBarX, kBarY, kAmount, kPoint, kCurve, kLine, kPencil, kClick };

  Hit HitTest(float x, float y) const;
  IRECT PartRect(int part) const;
  const ShapePoints& Points() const;
  DrawnWavePicture Picture() const;

  void Press(const Hit& hit, float x, float y, const IMouseMod& mod);
  void PressButton(int part, const IMouseMod& mod);
  void PressPlot(const Hit& hit, float x, float y, const IMouseMod& mod);
  bool Snaps(const IMouseMod& mod) const { return mSnap != mod.C; }
  ShapePoint At(float x, float y, bool snaps) const;
  double WithNoise(double value);
  void DrawFreely(float x, float y, const IMouseMod& mod);
  void Apply(ShapePoints points);  // it sounds from now on
  void Commit();                   // what was changed becomes a step of undo
  void Hover(float x, float y);

  void DrawToolbar(IGraphics& g) const;
  void DrawScrollBars(IGraphics& g) const;

  int mOscillator = 0, mLfo = -1;
  ShapePoints mBefore;    // this press
  bool mChanged = false;  // since it was made

  int mTool = kBezier;
  bool mSnap = true, mNoise = false;
  double mAmount = 0.1;  // of noise
  uint32_t mRandom = 0x9E3779B9;
  WaveEditorView mView;

  Hit mHovered;
  Drag mDrag = Drag::kNone;
  int mIndex = -1;                // of the point or curve that is dragged
  double mHandX = 0, mHandY = 0;  // where it would be without snapping
  float mPressX = 0, mPressY = 0;
  IMouseMod mPressMod;
  ShapePoint mLineStart, mLineEnd;
  ShapePoint mLastDrawn;  // by the pencil
  bool mHasDrawn = false;

  struct Pinch {
    bool active = false;
    double zoomX = 1, zoomY = 1;     // at its start
    double position = 0, value = 0;  // that stay under the fingers
    float x = 0, y = 0;
  } mPinch;
};

}  // namespace zarvine
