#pragma once

#include "dsp/DrawnShape.h"
#include "ui/kit/WaveEditorView.h"

namespace zarvine {

// A drawn wave in its editor, with its points and with handles that bend it between them.
struct DrawnWavePicture {
  const WaveEditorView& view;
  const DrawnShape& shape;
  bool bends = true;    // the handles are there
  bool snaps = false;   // to a grid, which is shown
  char bendName = 'A';  // before the value of a bend

  struct Grip {
    enum Kind { kNone, kPoint, kCurve } kind = kNone;
    int index = -1;  // of the point, or of the one where the curve starts
    bool operator==(const Grip&) const = default;
  };
  Grip GripAt(float x, float y) const;

  void Draw(IGraphics& g, const Grip& hovered, const Grip& held) const;
  void DrawLine(IGraphics& g, const ShapePoint& from, const ShapePoint& to) const;  // on its way

 private:
  bool HasCurveHandle(int segment) const;
  float CurveHandleX(int segment) const;
  float CurveHandleY(int segment) const;
  void DrawGrid(IGraphics& g) const;
  void DrawWave(IGraphics& g) const;
  void DrawCurveHandles(IGraphics& g, const Grip& hovered, const Grip& held) const;
  void DrawPoints(IGraphics& g, const Grip& hovered, const Grip& held) const;
};

// The buttons around it. One that is on has a colour of its own.
struct WaveEditorButton {
  const char* label;
  float size;
  bool hovered;
  IColor fill, outline;

  void Draw(IGraphics& g, const IRECT& r) const;
};
WaveEditorButton PlainWaveButton(const char* label, float size, bool hovered);
WaveEditorButton WaveToolButton(const char* label, bool on, bool hovered);
WaveEditorButton WaveNoiseButton(bool on, bool hovered);
void DrawNoiseAmount(IGraphics& g, const IRECT& r, double amount, bool on, bool hovered);

}  // namespace zarvine
