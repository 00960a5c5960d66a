#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "framework/graphics/Images.h"
#include "framework/graphics/PixelRect.h"

namespace iplug::igraphics {

// A run of points that belong together: one piece of a path.
struct Contour {
  uint32_t first = 0, count = 0;
  bool closed = false;
};

// One glyph of a text, placed from the text's start along its baseline.
struct PlacedGlyph {
  uint32_t glyph = 0;  // see Fonts
  float x = 0;         // pixels
};

// What fills a shape when it is not one colour.
struct PictureFill {
  std::shared_ptr<const PixelImage> pixels;  // layers and bitmaps
  int image = -1;                            // or an image handle, looked up when it is painted
  Placement toPicture;                       // pixel of the window -> pixel of the picture

  const PixelImage* Image() const;  // as it is now; null = there is none
  uint64_t Version() const { return Image() ? Image()->version : 0; }
};
struct ColourStop {
  float offset = 0;  // 0 = centre, 1 = rim
  uint32_t argb = 0;
};
struct RadialFill {
  Placement toCircle;  // pixel of the window -> circle of radius 1 around 0
  std::vector<ColourStop> stops;
};

constexpr float kMiterLimit = 10;

// One recorded drawing call: what it covers and with which colour, in pixels.
struct Command {
  enum class Shape : uint8_t {
    Rectangle,  // left, top, right, bottom
    RoundRect,  // RoundRectShape, see ShapeMasks.h
    Arc,        // ArcShape
    Stroke,     // contours with round joins; thickness
    Outline,    // contours with pointed joins; thickness
    Area,       // filled contours
    Text        // glyphs; pixels an em, degrees, start of the baseline x, y
  };
  static constexpr uint8_t kEvenOdd = 1, kRoundCaps = 2;
  enum class Fill : uint8_t { Colour, Picture, Radial };

  uint64_t hash = 0;       // of everything that decides its pixels
  uint64_t maskKey = 0;    // of the shape alone: equal shapes share their mask
  PixelRect box = {};      // around the whole shape
  PixelRect visible = {};  // what clip and window leave of the box
  PixelRect opaque = {};   // part in which nothing beneath shines through
  uint32_t argb = 0;       // straight, not premultiplied
  Shape shape = Shape::Rectangle;
  Fill fill = Fill::Colour;
  uint8_t style = 0;                  // kEvenOdd, kRoundCaps
  float geometry[7] = {};             // lengths from the box's corner; meaning by shape, see below
  int maskWidth = 0, maskHeight = 0;  // smaller than the box when the middle is stretched
  uint32_t first = 0, count = 0;      // contours or glyphs
  uint32_t fillIndex = 0;             // in pictures or radials
};

// What one control drew last. Commands and all they need are copied in, so a list can be painted
// again at any time. The memory stays when the list is emptied for the next drawing.
class CommandList {
 public:
  bool IsEmpty() const { return commands.empty(); }

  // Pixels that the commands may touch.
  const PixelRect& Bounds() const { return mBounds; }

  // The largest rectangle in which nothing beneath shines through; empty when there is none.
  const PixelRect& Opaque() const { return mOpaque; }

  // Two lists with the same hash paint the same pixels. Follows later changes of images.
  uint64_t Hash() const;

  void Clear();
  void Add(const Command& command);
  void Append(const CommandList& other);

  std::vector<Command> commands;
  std::vector<Contour> contours;
  std::vector<PixelPoint> points;
  std::vector<PlacedGlyph> glyphs;
  std::vector<PictureFill> pictures;
  std::vector<RadialFill> radials;

 private:
  PixelRect mBounds, mOpaque;
  uint64_t mHash = 0;
};

}  // namespace iplug::igraphics
