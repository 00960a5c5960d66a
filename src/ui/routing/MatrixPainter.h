#pragma once

#include <string>

#include "ui/kit/Toolkit.h"
#include "ui/routing/MatrixParts.h"

namespace zarvine {

class Zarvine;

// Draws the pieces of the routing matrix, zoomed; lines stay as thin and texts as legible as they
// are without.
class MatrixPainter {
 public:
  MatrixPainter(IGraphics& graphics, const Zarvine& plugin, float zoom)
      : g(graphics), mPlugin(plugin), mZoom(zoom) {}

  IGraphics& g;

  struct Look {
    IColor fill, outline, text = {255, 255, 255, 255};
  };
  void Box(const Look& look, const IRECT& r, float outline = 1) const;
  void Text(const std::string& text, const IRECT& r, float size, const IColor& colour,
            Align align = Align::Centre) const;
  void Label(const std::string& text, const IRECT& r, float size, const Look& look,
             float outline = 1) const;  // a box with its text
  void Line(const IColor& colour, float x1, float y1, float x2, float y2, float width) const;

  // With the state that its parameter has now.
  void Part(const MatrixPart& part, bool isOpen, bool isHovered) const;

  double Value(int param) const;
  std::string WaveName(int oscillator) const;
  std::string BlendName(int oscillator) const;  // "" while it is off

 private:
  void Bar(const MatrixPart& part, bool isHovered) const;
  void Grip(const IRECT& r) const;

  const Zarvine& mPlugin;
  const float mZoom;
};

}  // namespace zarvine
