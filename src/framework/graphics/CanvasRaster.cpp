#include "framework/graphics/CanvasRaster.h"

#include <cairo/cairo.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "framework/graphics/Blend.h"
#include "framework/graphics/Fonts.h"
#include "framework/graphics/Hash.h"
#include "framework/graphics/PictureReader.h"

namespace iplug::igraphics {

namespace {

constexpr int kMostThreads = 4;
constexpr int64_t kPixelsWorthThreads = 500'000;
constexpr int64_t kMaskPixelsWorthThreads = 100'000;
constexpr size_t kMaskBytesPerGeneration = size_t(20) << 20;  // two are kept, one is spare memory
constexpr int kRadialSteps = 256;
constexpr int kGlyphSteps = 4;  // places within a pixel at which glyphs are drawn

// Buffers are powers of two in size; these are counted.
size_t SizeClass(size_t bytes) { return size_t(std::bit_width(bytes - 1)); }

// Fills and exact outlines are left to the 2D library.
void CoverWithCairo(Mask& mask, const Command& command, const CommandList& list) {
  cairo_surface_t* surface = cairo_image_surface_create_for_data(
      mask.coverage.data(), CAIRO_FORMAT_A8, mask.width, mask.height, mask.stride);
  cairo_t* cairo = cairo_create(surface);
  for (uint32_t i = 0; i < command.count; ++i) {
    const Contour& contour = list.contours[command.first + i];
    for (uint32_t p = 0; p < contour.count; ++p) {
      const PixelPoint& point = list.points[contour.first + p];
      if (p == 0)
        cairo_move_to(cairo, point.x, point.y);
      else
        cairo_line_to(cairo, point.x, point.y);
    }
    if (contour.closed) cairo_close_path(cairo);
  }
  const auto has = [&](uint8_t flag) { return (command.style & flag) != 0; };
  if (command.shape == Command::Shape::Area) {
    cairo_set_fill_rule(
        cairo, has(Command::kEvenOdd) ? CAIRO_FILL_RULE_EVEN_ODD : CAIRO_FILL_RULE_WINDING);
    cairo_fill(cairo);
  } else {
    cairo_set_line_width(cairo, command.geometry[0]);
    cairo_set_line_cap(cairo,
                       has(Command::kRoundCaps) ? CAIRO_LINE_CAP_ROUND : CAIRO_LINE_CAP_BUTT);
    cairo_set_miter_limit(cairo, kMiterLimit);
    cairo_stroke(cairo);
  }
  cairo_destroy(cairo);
  cairo_surface_destroy(surface);
}

void DrawMask(Mask& mask, const Command& command, const CommandList& list) {
  const float* g = command.geometry;
  mask.Resize(command.maskWidth, command.maskHeight);
  if (command.maskWidth < command.box.Width()) mask.middleColumn = mask.width / 2;
  if (command.maskHeight < command.box.Height()) mask.middleRow = mask.height / 2;
  switch (command.shape) {
    case Command::Shape::RoundRect:
      CoverRoundRect(mask, {g[0], g[1], g[2], g[3], g[4], g[5], g[6]});
      break;
    case Command::Shape::Arc:
      CoverArc(mask, {g[0], g[1], g[2], g[3], g[4], g[5]});
      break;
    case Command::Shape::Stroke:
      CoverStroke(mask, std::span(list.contours).subspan(command.first, command.count),
                  list.points.data(), g[0], (command.style & Command::kRoundCaps) != 0);
      break;
    default:
      CoverWithCairo(mask, command, list);
  }
}

// A part of one row: `mask` holds its coverage, or is null when `coverage` holds for all of it.
struct Span {
  int x, y, count;
  const uint8_t* mask;
  uint32_t coverage;
};

template <typename Paint>
void RectangleSpans(const Command& command, const PixelRect& area, Paint&& paint) {
  const float* g = command.geometry;
  const float left = g[0], top = g[1], right = g[2], bottom = g[3];
  const auto overlap = [](int pixel, float low, float high) {
    return std::min(high, float(pixel + 1)) - std::max(low, float(pixel));
  };
  const int corner = command.box.left;
  const int firstWhole = corner + int(std::ceil(left)), lastWhole = corner + int(std::floor(right));
  for (int y = area.top; y < area.bottom; ++y) {
    const float height = overlap(y - command.box.top, top, bottom);
    const auto part = [&](int from, int to) {
      from = std::max(from, area.left);
      to = std::min(to, area.right);
      if (from >= to) return;
      const float width = overlap(from - corner, left, right);
      paint(Span{from, y, to - from, nullptr, uint32_t(width * height * 255 + 0.5f)});
    };
    if (firstWhole > lastWhole) {  // all within one pixel
      part(lastWhole, firstWhole);
      continue;
    }
    part(firstWhole - 1, firstWhole);
    part(firstWhole, lastWhole);
    part(lastWhole, lastWhole + 1);
  }
}

template <typename Paint>
void MaskSpans(const Mask& mask, const PixelRect& box, const PixelRect& area, Paint&& paint) {
  // A stretched row or column stands for all between the two ends.
  const int endColumns = mask.width - mask.middleColumn - 1;
  for (int y = area.top; y < area.bottom; ++y) {
    int row = y - box.top;
    if (mask.middleRow > 0 && row > mask.middleRow)
      row = std::max(mask.middleRow, mask.height - (box.bottom - y));
    const uint8_t* coverage = mask.Row(row);
    const auto part = [&](int from, int to, int column) {
      const int first = std::max(from, area.left), last = std::min(to, area.right);
      if (first < last) paint(Span{first, y, last - first, coverage + column + first - from, 255});
    };
    if (mask.middleColumn == 0) {
      part(box.left, box.right, 0);
      continue;
    }
    const int middle = box.left + mask.middleColumn, end = box.right - endColumns;
    part(box.left, middle, 0);
    const int first = std::max(middle, area.left), last = std::min(end, area.right);
    if (first < last) paint(Span{first, y, last - first, nullptr, coverage[mask.middleColumn]});
    part(end, box.right, mask.middleColumn + 1);
  }
}

}  // namespace

PixelRect PaintItem::Opaque() const {
  if (command->fill != Command::Fill::Picture || command->shape != Command::Shape::Rectangle ||
      command->argb >> 24 < 255)
    return command->opaque;
  const PixelImage* image = list->pictures[command->fillIndex].Image();
  if (!image || image->clear > 0) return command->opaque;
  const float* g = command->geometry;
  const PixelRect whole{CeilPixel(g[0]), CeilPixel(g[1]), FloorPixel(g[2]), FloorPixel(g[3])};
  return whole.Move(command->box.left, command->box.top).Intersect(command->visible);
}

int CanvasRaster::DefaultThreads() {
  return std::clamp(int(std::thread::hardware_concurrency()), 1, kMostThreads);
}

CanvasRaster::CanvasRaster(int threads) : mThreads(threads) {}

void CanvasRaster::ForgetMasks() {
  mRecent.clear();
  mOlder.clear();
  for (auto& buffers : mSpare) buffers.clear();
  mRecentBytes = mOlderBytes = 0;
}

void CanvasRaster::Paint(std::span<PaintItem> items, std::span<const PaintPart> parts,
                         const PixelView& target, int left, int top, uint32_t ground) {
  mGlyphs.clear();
  mRadialColours.clear();
  int64_t pixels = 0;
  for (const PaintPart& part : parts) {
    pixels += part.area.Area();
    for (const uint32_t i : part.items)
      if (!items[i].ready) Prepare(items[i]);
  }
  MakeMasks();

  // A job is a whole row of parts: two cores that write side by side slow each other down.
  mRows.clear();
  for (size_t i = 0; i < parts.size(); ++i)
    if (i == 0 || parts[i].row != parts[i - 1].row) mRows.push_back(i);
  mRows.push_back(parts.size());
  const auto paintRow = [&](int row) {
    for (size_t i = mRows[size_t(row)]; i < mRows[size_t(row) + 1]; ++i)
      PaintOnePart(items, parts[i], target, left, top, ground);
  };
  const int count = int(mRows.size()) - 1;
  if (pixels >= kPixelsWorthThreads)
    mThreads.Run(count, paintRow);
  else
    for (int i = 0; i < count; ++i) paintRow(i);
  DropOldMasks();
}

void CanvasRaster::Prepare(PaintItem& item) {
  item.ready = true;
  const Command& command = *item.command;
  if (command.fill == Command::Fill::Picture) PreparePicture(item);
  if (command.fill == Command::Fill::Radial) PrepareRadial(item);
  if (command.shape == Command::Shape::Rectangle) return;
  if (command.shape == Command::Shape::Text) {
    PrepareText(item);
    return;
  }
  bool isNew = false;
  Mask& mask = KeptMask(command.maskKey, isNew);
  item.mask = &mask;
  if (!isNew) return;
  mask.coverage = SpareMemory(Mask::Bytes(command.maskWidth, command.maskHeight));
  mMissing.push_back({&mask, &item});
}

void CanvasRaster::PrepareText(PaintItem& item) {
  const Command& command = *item.command;
  const float em = command.geometry[0], degrees = command.geometry[1];
  const float cosine = degrees == 0 ? 1 : std::cos(degrees * 0.01745329f);
  const float sine = degrees == 0 ? 0 : std::sin(degrees * 0.01745329f);
  const uint64_t key = HashIn(uint64_t(Command::Shape::Text) + 1, em, degrees);
  item.first = uint32_t(mGlyphs.size());
  for (uint32_t i = 0; i < command.count; ++i) {
    const PlacedGlyph& placed = item.list->glyphs[command.first + i];
    const auto stepsX = int(std::lround((command.geometry[2] + placed.x * cosine) * kGlyphSteps));
    const auto stepsY = int(std::lround((command.geometry[3] + placed.x * sine) * kGlyphSteps));
    const int shiftX = stepsX & (kGlyphSteps - 1), shiftY = stepsY & (kGlyphSteps - 1);
    bool isNew = false;
    Mask& mask = KeptMask(HashIn(HashIn(key, placed.glyph), shiftX, shiftY), isNew);
    if (isNew) {
      mask = RenderGlyph(placed.glyph, em, float(shiftX) / kGlyphSteps, float(shiftY) / kGlyphSteps,
                         degrees);
      mRecentBytes += mask.coverage.size();
    }
    if (mask.width > 0)
      mGlyphs.push_back({&mask, command.box.left + (stepsX - shiftX) / kGlyphSteps + mask.left,
                         command.box.top + (stepsY - shiftY) / kGlyphSteps + mask.top});
  }
  item.count = uint32_t(mGlyphs.size()) - item.first;
}

void CanvasRaster::PreparePicture(PaintItem& item) {
  const PictureFill& fill = item.list->pictures[item.command->fillIndex];
  const PixelImage* original = fill.pixels.get();
  if (!original) {
    const StoredImage* stored = FindImage(fill.image);
    if (!stored) return;
    original = &stored->pixels;
    item.repeatX = stored->repeatX;
  }
  item.picture = original;
  item.solid = original->clear == 0 && item.command->argb >> 24 == 255;
  // Smoothing reaches one pixel far: below half the size, smaller copies keep what lies between.
  for (float step = std::max(std::fabs(fill.toPicture.scaleX), std::fabs(fill.toPicture.scaleY));
       step >= 2 && item.picture->width > 1 && item.picture->height > 1; step /= 2)
    item.picture = &HalfSize(*item.picture);
  item.shrinkX = float(item.picture->width) / float(original->width);
  item.shrinkY = float(item.picture->height) / float(original->height);
}

void CanvasRaster::PrepareRadial(PaintItem& item) {
  const std::vector<ColourStop>& stops = item.list->radials[item.command->fillIndex].stops;
  item.first = uint32_t(mRadialColours.size());
  size_t next = 0;
  for (int i = 0; i < kRadialSteps; ++i) {
    const float offset = float(i) / (kRadialSteps - 1);
    while (next < stops.size() && stops[next].offset <= offset) ++next;
    const ColourStop& before = stops[next == 0 ? 0 : next - 1];
    const ColourStop& after = stops[next == stops.size() ? next - 1 : next];
    const float span = after.offset - before.offset;
    const float share = span > 0 ? std::clamp((offset - before.offset) / span, 0.0f, 1.0f) : 0;
    const auto channel = [&](int shift) {
      const auto value = [&](uint32_t argb) { return float(argb >> shift & 255); };
      return value(before.argb) + (value(after.argb) - value(before.argb)) * share;
    };
    const float alpha = channel(24);
    const auto premultiplied = [&](int shift) {
      return uint32_t(channel(shift) * alpha / 255 + 0.5f) << shift;
    };
    mRadialColours.push_back(uint32_t(alpha + 0.5f) << 24 | premultiplied(16) | premultiplied(8) |
                             premultiplied(0));
  }
}

Mask& CanvasRaster::KeptMask(uint64_t key, bool& isNew) {
  if (const auto known = mRecent.find(key); known != mRecent.end()) return known->second;
  if (auto older = mOlder.extract(key)) {
    const size_t bytes = older.mapped().coverage.size();
    mOlderBytes -= bytes;
    mRecentBytes += bytes;
    return mRecent.insert(std::move(older)).position->second;
  }
  isNew = true;
  return mRecent[key];
}

void CanvasRaster::MakeMasks() {
  int64_t pixels = 0;
  for (const Making& making : mMissing)
    pixels += int64_t(making.item->command->maskWidth) * making.item->command->maskHeight;
  const auto make = [this](int i) {
    const Making& making = mMissing[size_t(i)];
    DrawMask(*making.mask, *making.item->command, *making.item->list);
  };
  const int count = int(mMissing.size());
  if (pixels >= kMaskPixelsWorthThreads && count > 1)
    mThreads.Run(count, make);
  else
    for (int i = 0; i < count; ++i) make(i);
  for (const Making& making : mMissing) mRecentBytes += making.mask->coverage.size();
  mMissing.clear();
}

// Masks that weren't used since the last swap go; a command that needs one again names its key.
// Their memory serves the next ones: curves that move need new masks in every frame.
void CanvasRaster::DropOldMasks() {
  if (mRecentBytes < kMaskBytesPerGeneration) return;
  for (auto& buffers : mSpare) buffers.clear();
  for (auto& [key, mask] : mOlder) {
    const size_t bytes = mask.coverage.capacity();
    if (std::has_single_bit(bytes)) mSpare[SizeClass(bytes)].push_back(std::move(mask.coverage));
  }
  mOlder = std::move(mRecent);
  mRecent.clear();
  mOlderBytes = mRecentBytes;
  mRecentBytes = 0;
}

std::vector<uint8_t> CanvasRaster::SpareMemory(size_t bytes) {
  auto& buffers = mSpare[SizeClass(bytes)];
  std::vector<uint8_t> memory;
  if (buffers.empty()) {
    memory.reserve(std::bit_ceil(bytes));
  } else {
    memory = std::move(buffers.back());
    buffers.pop_back();
  }
  return memory;
}

void CanvasRaster::PaintOnePart(std::span<const PaintItem> items, const PaintPart& part,
                                const PixelView& target, int left, int top, uint32_t ground) const {
  const auto pixel = [&](int x, int y) {
    return target.pixels + ptrdiff_t(y - top) * target.stride + (x - left);
  };
  const bool hidden = !part.items.empty() && items[part.items[0]].Opaque().Contains(part.area);
  for (int y = part.area.top; y < part.area.bottom && !hidden; ++y)
    std::fill_n(pixel(part.area.left, y), part.area.Width(), ground);

  for (const uint32_t i : part.items) {
    const PaintItem& item = items[i];
    const Command& command = *item.command;
    const PixelRect area = command.visible.Intersect(part.area);
    if (area.IsEmpty()) continue;
    const uint32_t alpha = command.argb >> 24, colour = command.argb | 0xFF000000;
    const auto colourSpan = [&](const Span& span) {
      uint32_t* to = pixel(span.x, span.y);
      if (span.mask)
        BlendMask(to, span.mask, span.count, colour, alpha);
      else
        BlendEven(to, span.count, colour, Scale255(span.coverage, alpha));
    };
    const auto filledSpan = [&](Span span) {
      uint32_t colours[kPixelsAtOnce];
      for (; span.count > 0; span.x += kPixelsAtOnce, span.count -= kPixelsAtOnce) {
        const int count = std::min(span.count, kPixelsAtOnce);
        if (item.solid && !span.mask && span.coverage == 255) {
          ReadFill(item, span.x, span.y, count, pixel(span.x, span.y));
          continue;
        }
        ReadFill(item, span.x, span.y, count, colours);
        BlendPixels(pixel(span.x, span.y), colours, span.mask, count,
                    Scale255(span.coverage, alpha));
        if (span.mask) span.mask += kPixelsAtOnce;
      }
    };
    const auto spans = [&](const auto& paint) {
      if (command.shape == Command::Shape::Rectangle)
        RectangleSpans(command, area, paint);
      else
        MaskSpans(*item.mask, command.box, area, paint);
    };
    if (command.shape == Command::Shape::Text) {
      for (uint32_t g = item.first; g < item.first + item.count; ++g) {
        const PlacedMask& glyph = mGlyphs[g];
        const PixelRect box{glyph.x, glyph.y, glyph.x + glyph.mask->width,
                            glyph.y + glyph.mask->height};
        const PixelRect visible = area.Intersect(box);
        if (!visible.IsEmpty()) MaskSpans(*glyph.mask, box, visible, colourSpan);
      }
    } else if (command.fill == Command::Fill::Colour) {
      spans(colourSpan);
    } else if (command.fill == Command::Fill::Radial || item.picture) {
      spans(filledSpan);
    }
  }
}

// The colours of a picture or gradient for a part of a row.
void CanvasRaster::ReadFill(const PaintItem& item, int x, int y, int count,
                            uint32_t* colours) const {
  if (item.picture) {
    ReadPicture({item.picture, item.list->pictures[item.command->fillIndex].toPicture, item.repeatX,
                 item.shrinkX, item.shrinkY},
                x, y, count, colours);
    return;
  }
  const Placement& toCircle = item.list->radials[item.command->fillIndex].toCircle;
  const uint32_t* steps = mRadialColours.data() + item.first;
  for (int i = 0; i < count; ++i) {
    const auto [u, v] = toCircle.Map(float(x + i) + 0.5f, float(y) + 0.5f);
    const float distance = std::min(std::sqrt(u * u + v * v), 1.0f);
    colours[i] = steps[int(distance * (kRadialSteps - 1) + 0.5f)];
  }
}

}  // namespace iplug::igraphics
