#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// "Always glide": a triangle that looks out from behind the knob of the glide's time.
struct GlideTriangle {
  float x, y, scale;  // of the knob's middle

  static constexpr float kKnobCentre = 48.75f;      // below the top of the knob's cell
  static IRECT PlaceAround(const IRECT& knobCell);  // of a control that shows it, at scale 1
  static GlideTriangle In(const IRECT& place);      // and back

  bool Contains(float px, float py) const;  // beside the knob
  void Draw(IGraphics& g, bool on, bool hovered) const;

 private:
  struct Corner {
    float x, y, radius;
  };
  Corner CornerAt(int index) const;  // in the window
  void TracePath(IGraphics& g, float offset) const;
};

}  // namespace zarvine
