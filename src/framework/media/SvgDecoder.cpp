#include <cairo.h>
#include <librsvg/rsvg.h>

#include <algorithm>
#include <cmath>

#include "framework/media/PictureDecoder.h"

namespace iplug {

namespace {

constexpr size_t kLargestFile = 32 << 20;  // bytes
constexpr double kDotsPerInch = 96;

// The drawing's own size in pixels, that of its view box, or what its shapes cover.
RsvgRectangle FindExtent(RsvgHandle* drawing) {
  RsvgRectangle extent{};
  if (rsvg_handle_get_intrinsic_size_in_pixels(drawing, &extent.width, &extent.height)) {
    return extent;
  }
  gboolean hasWidth, hasHeight, hasViewBox;
  RsvgLength width, height;
  rsvg_handle_get_intrinsic_dimensions(drawing, &hasWidth, &width, &hasHeight, &height, &hasViewBox,
                                       &extent);
  if (hasViewBox) return {0, 0, extent.width, extent.height};
  rsvg_handle_get_geometry_for_element(drawing, nullptr, &extent, nullptr, nullptr);
  return extent;
}

// From ARGB words whose colours are multiplied by their opacity.
void TakeStraight(const uint32_t* pixels, int count, uint8_t* rgba) {
  for (int i = 0; i < count; ++i, rgba += 4) {
    const uint32_t alpha = pixels[i] >> 24;
    for (int c = 0; c < 3; ++c) {
      const uint32_t colour = pixels[i] >> (16 - 8 * c) & 255;
      rgba[c] = uint8_t(alpha ? std::min((colour * 255 + alpha / 2) / alpha, 255u) : 0);
    }
    rgba[3] = uint8_t(alpha);
  }
}

std::optional<Picture> Draw(RsvgHandle* drawing, int longestSide) {
  const RsvgRectangle extent = FindExtent(drawing);
  const double longer = std::max(extent.width, extent.height);
  if (!(extent.width > 0 && extent.height > 0 && std::isfinite(longer))) return {};
  const double scale = std::min(longestSide / longer, 1.0);
  const auto pixels = [&](double side) {
    return std::clamp(int(std::ceil(side * scale - 1e-6)), 1, longestSide);
  };
  Picture picture{pixels(extent.width), pixels(extent.height), {}};

  cairo_surface_t* surface =
      cairo_image_surface_create(CAIRO_FORMAT_ARGB32, picture.width, picture.height);
  cairo_t* canvas = cairo_create(surface);
  cairo_scale(canvas, scale, scale);
  cairo_translate(canvas, -extent.x, -extent.y);
  const RsvgRectangle page{0, 0, extent.width, extent.height};
  const bool drawn = rsvg_handle_render_document(drawing, canvas, &page, nullptr);
  cairo_destroy(canvas);
  cairo_surface_flush(surface);
  const uint8_t* rows = cairo_image_surface_get_data(surface);
  if (drawn && rows) {
    const ptrdiff_t rowBytes = cairo_image_surface_get_stride(surface);
    picture.rgba.resize(size_t(picture.width) * size_t(picture.height) * 4);
    for (int y = 0; y < picture.height; ++y) {
      TakeStraight(reinterpret_cast<const uint32_t*>(rows + y * rowBytes), picture.width,
                   picture.rgba.data() + ptrdiff_t(y) * picture.width * 4);
    }
  }
  cairo_surface_destroy(surface);
  return picture.rgba.empty() ? std::nullopt : std::optional(std::move(picture));
}

}  // namespace

std::optional<Picture> DecodeSvg(std::span<const uint8_t> file, int longestSide, Ground ground) {
  if (file.empty() || file.size() > kLargestFile) return {};
  // Without the address of the file, names in it lead nowhere.
  RsvgHandle* drawing = rsvg_handle_new_from_data(file.data(), file.size(), nullptr);
  if (!drawing) return {};
  rsvg_handle_set_dpi(drawing, kDotsPerInch);
  auto picture = Draw(drawing, longestSide);
  g_object_unref(drawing);
  if (picture && ground == Ground::kPaper) LayOnPaper(*picture);
  return picture;
}

}  // namespace iplug
