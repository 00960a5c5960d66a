// Text, pictures and layers of the canvas.
#include <algorithm>
#include <cmath>

#include "framework/graphics/Canvas.h"
#include "framework/graphics/CanvasRaster.h"
#include "framework/graphics/Fonts.h"
#include "framework/graphics/Hash.h"

namespace iplug::igraphics {

TextSize Canvas::MeasureText(const IText& style, std::string_view text) const {
  const GlyphRun& run = FindRun(style.font, text);
  return {run.width * run.emPerSize * style.size, style.size};
}

void Canvas::DrawText(const IText& style, std::string_view text, const IRECT& r, float weight) {
  if (!mTarget.list || !(style.size > 0) || text.empty()) return;
  const GlyphRun& run = FindRun(style.font, text);
  const Placement& t = mTarget.transform;
  const float em = Snap(run.emPerSize * style.size * t.Size());
  constexpr float kLargestEm = 4000;
  if (run.glyphs.empty() || !(em > 0 && em < kLargestEm)) return;

  const float width = run.width * run.emPerSize * style.size;
  const float room = r.Width() - width, above = r.Height() - style.size;
  const float x = r.L + (style.align == Align::Left     ? 0
                         : style.align == Align::Centre ? room / 2
                                                        : room);
  const float y = r.T + run.baselinePerSize * style.size +
                  (style.valign == VAlign::Top      ? 0
                   : style.valign == VAlign::Middle ? above / 2
                                                    : above);
  const float angle = style.angle * 0.01745329f, c = std::cos(angle), s = std::sin(angle);
  const float dx = x - r.CentreX(), dy = y - r.CentreY();
  PixelPoint start = t.Map(r.CentreX() + c * dx - s * dy, r.CentreY() + s * dx + c * dy);
  if (style.angle == 0) start.y = std::round(start.y);  // level lines are crisp on whole pixels

  // The ink's box, turned with the text. Smoothing may touch a pixel more on each side.
  const float tc = c * em, ts = s * em;
  const auto [left, right] =
      std::minmax({run.left * tc - run.top * ts, run.right * tc - run.top * ts,
                   run.left * tc - run.bottom * ts, run.right * tc - run.bottom * ts});
  const auto [top, bottom] =
      std::minmax({run.left * ts + run.top * tc, run.right * ts + run.top * tc,
                   run.left * ts + run.bottom * tc, run.right * ts + run.bottom * tc});
  Command command;
  command.shape = Command::Shape::Text;
  if (!Begin(command, style.colour, weight, start.x + left - 1, start.y + top - 1,
             start.x + right + 1, start.y + bottom + 1))
    return;
  if (onText) onText(text, command.visible);
  command.geometry[0] = em;
  command.geometry[1] = style.angle;
  command.geometry[2] = Snap(start.x - float(command.box.left));
  command.geometry[3] = Snap(start.y - float(command.box.top));
  std::vector<PlacedGlyph>& glyphs = mTarget.list->glyphs;
  command.first = uint32_t(glyphs.size());
  command.count = uint32_t(run.glyphs.size());
  for (const PlacedGlyph& glyph : run.glyphs) glyphs.push_back({glyph.glyph, glyph.x * em});
  Record(command);
}

void Canvas::FillWithImage(const IRECT& r, int id, float originX, float originY, float extentWidth,
                           float extentHeight, float weight) {
  const PixelSize size = ImageSize(id);
  if (size.width == 0) return;
  PictureFill fill;
  fill.image = id;
  AddPicture(std::move(fill), size,
             {originX, originY, originX + extentWidth, originY + extentHeight}, r, {}, weight);
}

// Paints `r` with a picture that spans `extent`. `opaque` is the part of the picture that hides
// what lies beneath, in its own pixels.
void Canvas::AddPicture(PictureFill fill, PixelSize size, const IRECT& extent, const IRECT& r,
                        const PixelRect& opaque, float weight) {
  if (!mTarget.list || extent.IsEmpty() || r.IsEmpty()) return;
  const float pixelsX = float(size.width) / extent.Width();
  const float pixelsY = float(size.height) / extent.Height();
  Placement& to = fill.toPicture;
  to = Placement{pixelsX, pixelsY, -extent.L * pixelsX, -extent.T * pixelsY}.After(
      mTarget.transform.Inverse());
  constexpr float kFurthest = 1e7f;  // the reader counts in whole numbers
  for (const float m : {to.scaleX, to.scaleY, to.x, to.y}) {
    if (!(std::fabs(m) < kFurthest)) return;
  }
  // A picture at its own size is copied, not smoothed.
  const auto round = [](float& m, float near) {
    if (std::fabs(m - std::round(m)) < near) m = std::round(m);
  };
  round(to.scaleX, 1e-5f), round(to.scaleY, 1e-5f);
  round(to.x, 0.01f), round(to.y, 0.01f);
  Command command;
  const bool copied =
      to.scaleX == 1 && to.scaleY == 1 && to.x == std::round(to.x) && to.y == std::round(to.y);
  if (copied) command.opaque = opaque.Move(-int(to.x), -int(to.y));
  command.fill = Command::Fill::Picture;
  command.fillIndex = uint32_t(mTarget.list->pictures.size());
  mTarget.list->pictures.push_back(std::move(fill));
  AddRectangle(command, IColor{}, r, weight);
}

// --- Layers and drawings

void Canvas::Open(const IRECT& bounds, const PixelRect& box) {
  auto layer = std::make_unique<OpenLayer>();
  layer->bounds = bounds;
  layer->box = box;
  layer->outer = std::move(mTarget);
  layer->list.Clear();
  StartTarget(&layer->list, box);
  mLayers.push_back(std::move(layer));
}

std::unique_ptr<Canvas::OpenLayer> Canvas::Close() {
  if (mLayers.empty()) return nullptr;
  std::unique_ptr<OpenLayer> open = std::move(mLayers.back());
  mLayers.pop_back();
  mTarget = std::move(open->outer);
  return open;
}

void Canvas::BeginDrawing() { Open({}, mWindow); }

std::unique_ptr<Drawing> Canvas::EndDrawing() {
  const std::unique_ptr<OpenLayer> open = Close();
  if (!open) return nullptr;
  auto drawing = std::make_unique<Drawing>();
  drawing->mList = std::move(open->list);
  drawing->mWindow = mWindow;
  drawing->mScale = TotalScale();
  return drawing;
}

bool Canvas::DrawingValid(const Drawing* drawing) const {
  return drawing && drawing->mWindow == mWindow && drawing->mScale == TotalScale();
}

void Canvas::ShowDrawing(const Drawing& drawing) {
  if (mTarget.list) mTarget.list->Append(drawing.mList);
}

void Canvas::BeginLayer(const IRECT& r) {
  constexpr int kLongestSide = 16384;
  PixelRect box = ToPixels(r);
  box.right = std::clamp(box.right, box.left + 1, box.left + kLongestSide);
  box.bottom = std::clamp(box.bottom, box.top + 1, box.top + kLongestSide);
  Open(r, box);
}

std::unique_ptr<Layer> Canvas::EndLayer() {
  const std::unique_ptr<OpenLayer> open = Close();
  if (!open) return nullptr;
  const PixelRect& box = open->box;
  auto pixels = std::make_shared<PixelImage>(box.Width(), box.Height());
  std::vector<PaintItem> items;
  items.reserve(open->list.commands.size());
  for (const Command& command : open->list.commands) items.push_back({&command, &open->list});
  constexpr int kRows = 64;
  const int rows = (box.Height() + kRows - 1) / kRows;
  std::vector<std::vector<uint32_t>> itemsOfRow(static_cast<size_t>(rows));
  std::vector<PaintPart> parts;
  for (int row = 0; row < rows; ++row) {
    const int top = box.top + row * kRows;
    const PixelRect area{box.left, top, box.right, std::min(top + kRows, box.bottom)};
    std::vector<uint32_t>& touching = itemsOfRow[size_t(row)];
    for (uint32_t i = 0; i < items.size(); ++i)
      if (items[i].command->visible.Intersects(area)) touching.push_back(i);
    parts.push_back({area, row, touching});
  }
  mRaster->Paint(items, parts, {pixels->pixels.data(), box.Width(), box.Height(), box.Width()},
                 box.left, box.top, 0);

  auto layer = std::make_unique<Layer>();
  layer->mBounds = open->bounds;
  layer->mBox = box;
  layer->mOpaque = open->list.Opaque().Move(-box.left, -box.top);
  layer->mDrawScale = mDrawScale;
  layer->mScreenScale = mScreenScale;
  layer->mPixels = std::move(pixels);
  return layer;
}

bool Canvas::LayerValid(const Layer* layer) const {
  return layer && layer->mDrawScale == mDrawScale && layer->mScreenScale == mScreenScale;
}

void Canvas::DrawLayer(const Layer& layer, const IRECT& r, float weight) {
  if (layer.mBounds.IsEmpty() || r.IsEmpty()) return;
  // The layer's pixels reach a little beyond its bounds, to whole pixels: so do they in `r`.
  const float scale = layer.mDrawScale * layer.mScreenScale;
  const float stretchX = r.Width() / layer.mBounds.Width();
  const float stretchY = r.Height() / layer.mBounds.Height();
  const auto x = [&](int pixel) {
    return r.L + (float(pixel) / scale - layer.mBounds.L) * stretchX;
  };
  const auto y = [&](int pixel) {
    return r.T + (float(pixel) / scale - layer.mBounds.T) * stretchY;
  };
  const PixelRect& box = layer.mBox;
  const IRECT extent{x(box.left), y(box.top), x(box.right), y(box.bottom)};
  PictureFill fill;
  fill.pixels = layer.mPixels;
  AddPicture(std::move(fill), {box.Width(), box.Height()}, extent, extent, layer.mOpaque, weight);
}

}  // namespace iplug::igraphics
