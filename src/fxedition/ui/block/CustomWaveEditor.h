#pragma once

#include <mutex>

#include "fxedition/engine/CustomShape.h"
#include "fxedition/ui/Toolkit.h"
#include "ui/kit/DrawnWavePicture.h"
#include "ui/kit/HintSource.h"
#include "ui/kit/ShapeEdits.h"

namespace fxedition {

// Where users draw the wave of a block or the shape of an LFO. It sounds while it is drawn.
class CustomWaveEditor : public IControl, public HintSource {
 public:
  CustomWaveEditor();

  void PlaceIn(const IRECT& area);
  void SetTarget(int block, int lfo);  // lfo -1: the block's wave

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  std::optional<int> HintIdAt(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  using Grip = DrawnWavePicture::Grip;
  // In the order of their hints.
  enum Part {
    kPencil,
    kLine,
    kBezier,
    kNoise,
    kAmount,
    kDone,
    kReset,
    kPoint,
    kCurve,
    kPlot,
    kNothing
  };
  IRECT PartRect(int part) const;
  int PartAt(float x, float y) const;
  CustomShape& Shape() const;
  ShapePoints Points() const;
  struct LockedPicture : DrawnWavePicture {
    std::unique_lock<std::recursive_mutex> lock;  // a host may load a state meanwhile
  };
  LockedPicture Picture() const;

  void PressPlot(const Grip& grip, float x, float y, const IMouseMod& mod);
  ShapePoint At(float x, float y) const;
  double ApplyNoise(double value);
  void DrawFreely(const ShapePoint& to);
  void Apply(ShapePoints points);  // they sound from now on
  void EndDrag();

  int mBlock = 0, mLfo = -1;
  WaveEditorView mView;
  int mTool = kBezier;
  bool mNoise = false;
  double mAmount = 0.1;  // of noise
  uint32_t mRandom = 0x9E3779B9;

  int mHoveredPart = kNothing;
  Grip mHovered, mHeld;
  int mDrag = kNothing;           // kAmount, kPoint, kCurve, kLine or kPencil
  double mHandX = 0, mHandY = 0;  // where the held point or bend would be without limits
  ShapePoint mFrom, mTo;          // of a line, or of what the pencil drew last
  bool mChanged = false;          // by this press
};

}  // namespace fxedition
