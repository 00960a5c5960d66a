#pragma once

#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "framework/graphics/CommandList.h"
#include "framework/graphics/Images.h"
#include "framework/graphics/PixelRect.h"
#include "framework/graphics/ShapeMasks.h"
#include "framework/graphics/Types.h"

namespace iplug::igraphics {

class CanvasRaster;

enum class FillRule { NonZero, EvenOdd };
enum class LineCap { Butt, Round };
enum class LineJoin { Miter, Round };  // miter limit 10

struct StrokeStyle {
  LineCap cap = LineCap::Butt;
  LineJoin join = LineJoin::Miter;
};

struct GradientStop {
  float offset = 0;  // 0 = centre, 1 = rim
  IColor colour;
};

struct TextSize {
  float width = 0, height = 0;  // layout units
};

// Drawing that was kept as pixels, made by BeginLayer and EndLayer. Free it whenever you like.
class Layer {
 public:
  const IRECT& Bounds() const { return mBounds; }  // layout units
  int PixelWidth() const { return mPixels->width; }
  int PixelHeight() const { return mPixels->height; }

 private:
  friend class Canvas;
  IRECT mBounds;
  PixelRect mBox;  // where the pixels lie in the window
  PixelRect mOpaque;
  float mDrawScale = 1, mScreenScale = 1;
  std::shared_ptr<const PixelImage> mPixels;
};

// Drawing that was kept as it was told, made by BeginDrawing and EndDrawing.
class Drawing {
  friend class Canvas;
  CommandList mList;
  PixelRect mWindow;
  float mScale = 1;
};

// Records what controls draw. A call copies a small command into the current list and touches no
// pixel; FramePainter turns lists into pixels later. Calls take layout units. The last argument
// `weight` multiplies the colour's alpha. Edges are smooth, outlines lie centred on the edge, and
// shapes without area draw nothing. UI thread only.
class Canvas {
 public:
  Canvas();
  explicit Canvas(int threads);  // that share large paintings
  ~Canvas();
  Canvas(const Canvas&) = delete;
  Canvas& operator=(const Canvas&) = delete;

  // Rectangles
  void FillRect(const IColor& colour, const IRECT& r, float weight = 1);
  void DrawRect(const IColor& colour, const IRECT& r, float thickness = 1, float weight = 1);
  void FillRoundRect(const IColor& colour, const IRECT& r, float radius, float weight = 1);
  void DrawRoundRect(const IColor& colour, const IRECT& r, float radius, float thickness = 1,
                     float weight = 1);
  // Black soft shadow of `inner`, moved right and down by `offset`, painted inside `outer` only.
  void DrawDropShadow(const IRECT& inner, const IRECT& outer, float offset, float radius,
                      float blur, float weight = 1);

  // Circles, triangles, lines. Angles in degrees, 0 = up, clockwise.
  void FillCircle(const IColor& colour, float x, float y, float radius, float weight = 1);
  void DrawCircle(const IColor& colour, float x, float y, float radius, float thickness = 1,
                  float weight = 1);
  void DrawArc(const IColor& colour, float x, float y, float radius, float from, float to,
               float thickness = 1, float weight = 1);
  void FillTriangle(const IColor& colour, float x1, float y1, float x2, float y2, float x3,
                    float y3, float weight = 1);
  void DrawTriangle(const IColor& colour, float x1, float y1, float x2, float y2, float x3,
                    float y3, float thickness = 1, float weight = 1);
  void DrawLine(const IColor& colour, float x1, float y1, float x2, float y2, float thickness = 1,
                float weight = 1);
  void DrawDottedLine(const IColor& colour, float x1, float y1, float x2, float y2,
                      float thickness = 1, float dash = 2, float weight = 1);

  // Free paths. Filling or stroking empties the path.
  void PathClear();
  void PathMoveTo(float x, float y);
  void PathLineTo(float x, float y);
  void PathCubicTo(float x1, float y1, float x2, float y2, float x, float y);
  void PathRect(const IRECT& r);
  void PathCircle(float x, float y, float radius);
  void PathClose();
  void PathFill(const IColor& colour, FillRule rule = FillRule::NonZero, float weight = 1);
  void PathStroke(const IColor& colour, float width, StrokeStyle style = {}, float weight = 1);
  void PathFillRadial(float x, float y, float radius, std::initializer_list<GradientStop> stops,
                      float weight = 1);

  // Clip: replaces the last one; an empty rectangle hides everything. Without argument: no clip.
  void PathClipRegion(const IRECT& r);
  void PathClipRegion();

  // Transforms hold for what is drawn after them, also for clips and text.
  void SaveTransform();
  void Translate(float dx, float dy);
  void Scale(float x, float y);
  void RestoreTransform();

  // Text is neither wrapped nor cut; what is wider than `r` runs over.
  void DrawText(const IText& style, std::string_view text, const IRECT& r, float weight = 1);
  // Set by whoever wants to read along, such as tests: a text and the pixels that it covers.
  std::function<void(std::string_view text, const PixelRect& box)> onText;
  TextSize MeasureText(const IText& style, std::string_view text) const;

  // Paints `r` with an image (Images.h) that spans (originX, originY, extentWidth, extentHeight).
  void FillWithImage(const IRECT& r, int id, float originX, float originY, float extentWidth,
                     float extentHeight, float weight = 1);

  // Layers: what is drawn between the two calls becomes a picture with a transparent ground. They
  // may be nested. A layer stays valid until the scale changes.
  void BeginLayer(const IRECT& r);
  std::unique_ptr<Layer> EndLayer();
  bool LayerValid(const Layer* layer) const;
  void DrawLayer(const Layer& layer, const IRECT& r, float weight = 1);

  // Drawings: what is drawn between the two calls can be shown again and again, which is faster
  // than to draw it. Unlike a layer it takes no time to make, and what it shows unchanged in the
  // next frame isn't painted. It stays valid until the window's size or scale changes.
  void BeginDrawing();
  std::unique_ptr<Drawing> EndDrawing();
  bool DrawingValid(const Drawing* drawing) const;
  void ShowDrawing(const Drawing& drawing);

  // --- For the frame ---

  // Pixels = layout units x draw scale x screen scale. What lies outside the window isn't recorded.
  void SetSurface(int pixelWidth, int pixelHeight, float drawScale, float screenScale);
  float DrawScale() const { return mDrawScale; }
  float ScreenScale() const { return mScreenScale; }
  float TotalScale() const { return mDrawScale * mScreenScale; }
  PixelRect ToPixels(const IRECT& r) const;  // every pixel that `r` touches

  // Empties the list and records into it: clip off, no transform, empty path.
  void BeginList(CommandList& list);
  void EndList();

  CanvasRaster& Raster() { return *mRaster; }

 private:
  struct Path {  // pixels
    std::vector<PixelPoint> points;
    std::vector<Contour> contours;

    void Clear();
    void MoveTo(PixelPoint point);
    void LineTo(PixelPoint point);
    void Close();
  };
  // Where calls go at the moment.
  struct Target {
    CommandList* list = nullptr;
    PixelRect limits;  // the window, or the layer that is being recorded
    PixelRect clip;
    Placement transform;  // layout units -> pixels
    std::vector<Placement> saved;
    Path path;
  };
  struct OpenLayer {  // or drawing
    CommandList list;
    IRECT bounds;
    PixelRect box;
    Target outer;  // goes on when the layer ends
  };

  void StartTarget(CommandList* list, const PixelRect& limits);
  void Open(const IRECT& bounds, const PixelRect& box);
  std::unique_ptr<OpenLayer> Close();

  // A command for what lies inside (left, top, right, bottom), in pixels; false when nothing of it
  // would be seen. Then its geometry is set, and Record puts it into the list.
  bool Begin(Command& command, const IColor& colour, float weight, float left, float top,
             float right, float bottom) const;
  static void CutMask(Command& command);  // to what is seen, when that is a small part
  void Record(Command& command);

  void AddRoundRect(const IColor& colour, const IRECT& r, float radius, float thickness,
                    float weight);
  void AddSoftRect(const IColor& colour, const RoundRectShape& shape, const PixelRect& within,
                   float weight);
  // These two take what else fills the shape in the command.
  void AddRectangle(Command command, const IColor& colour, const IRECT& r, float weight);
  void AddPath(Command command, const Path& path, const IColor& colour, float thickness,
               float weight);
  void AddPicture(PictureFill fill, PixelSize size, const IRECT& extent, const IRECT& r,
                  const PixelRect& opaque, float weight);

  static uint32_t Pack(const IColor& colour, float weight = 1);

  // Pieces of paths, from layout units.
  Path Triangle(float x1, float y1, float x2, float y2, float x3, float y3) const;
  void ArcTo(Path& path, float x, float y, float radius, float from, float to) const;
  void RoundRectTo(Path& path, const IRECT& r, float radius) const;

  std::unique_ptr<CanvasRaster> mRaster;
  float mDrawScale = 1, mScreenScale = 1;
  PixelRect mWindow;
  Target mTarget;
  std::vector<std::unique_ptr<OpenLayer>> mLayers;  // under way, innermost last
};

}  // namespace iplug::igraphics
