#pragma once

#include <vector>

#include "dsp/DrawnShape.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// The course of an LFO from a moment on, for drawing.
struct LfoPicture {
  int shape = 0;  // see LfoShape; others are flat
  bool mirror = false;
  const DrawnShape* drawn = nullptr;  // for kLfoCustom
  double phase = 0;                   // where it begins, in cycles
  double cycles = 1;                  // how many it shows
  int randomCounter = 0;              // that the first cycle has

  // Three quarters of a second, but neither less than most of a cycle nor a blur.
  static double CyclesFor(double rate);

  struct Point {
    double x, y;  // 0..1 over the picture; -1..1
  };
  // Joined by straight lines they are the course, with upright edges where it jumps. `columns`: how
  // finely curves are followed.
  std::vector<Point> Trace(int columns) const;
  void Draw(IGraphics& g, const IRECT& r) const;

 private:
  double ValueAt(int cycle, double x) const;
  std::vector<double> Corners() const;  // within a cycle, from 0 to 1
};

}  // namespace zarvine
