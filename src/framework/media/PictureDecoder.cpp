#include "framework/media/PictureDecoder.h"

#include <gdk-pixbuf/gdk-pixbuf.h>
#include <libheif/heif.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <memory>
#include <mutex>
#include <new>
#include <shared_mutex>
#include <string_view>

namespace iplug {

namespace {

constexpr int kLongestSide = 32'768;
constexpr int64_t kMostPixels = 200'000'000;
constexpr size_t kBytesPerPixel = 7;    // as it is decoded, and in the form that is handed out
constexpr size_t kPieceSize = 1 << 16;  // bytes of a file, between two looks at who waits

bool IsOver(const std::atomic<bool>* stop) { return stop && *stop; }

bool IsSaneSize(int width, int height) {
  return width > 0 && height > 0 && std::max(width, height) <= kLongestSide &&
         int64_t(width) * height <= kMostPixels;
}

bool Fits(int width, int height, size_t memory) {
  return size_t(width) * size_t(height) * kBytesPerPixel <= memory;
}

template <auto kRelease>
struct Release {
  void operator()(auto* object) const { kRelease(object); }
};
template <typename Object>
using GOwned = std::unique_ptr<Object, Release<g_object_unref>>;

// The library makes the missing rest of a PNG grey, so its chunks have to lead to the last one.
bool IsWholePng(std::span<const uint8_t> file) {
  size_t at = 8;  // behind the signature: length, name, content and checksum of each chunk
  while (at + 12 <= file.size()) {
    const uint8_t* chunk = file.data() + at;
    if (std::memcmp(chunk + 4, "IEND", 4) == 0) return true;
    at += 12 + (size_t(chunk[0]) << 24 | size_t(chunk[1]) << 16 | size_t(chunk[2]) << 8 | chunk[3]);
  }
  return false;
}

// `format` is "png" or "jpeg".
std::optional<Picture> DecodePngOrJpeg(std::span<const uint8_t> file, const char* format,
                                       size_t memory, const std::atomic<bool>* stop) {
  GOwned<GdkPixbufLoader> loader(gdk_pixbuf_loader_new_with_type(format, nullptr));
  if (!loader) return {};
  struct Limit {
    size_t memory;
    bool isExceeded = false;
  } limit{memory};
  const auto checkSize = +[](GdkPixbufLoader* asking, int width, int height, Limit* limit) {
    limit->isExceeded = IsSaneSize(width, height) && !Fits(width, height, limit->memory);
    if (limit->isExceeded || !IsSaneSize(width, height)) {
      gdk_pixbuf_loader_set_size(asking, 0, 0);  // ends it
    }
  };
  g_signal_connect(loader.get(), "size-prepared", G_CALLBACK(checkSize), &limit);
  GError* error = nullptr;
  bool isRead = true;
  while (isRead && !file.empty() && !IsOver(stop)) {
    const size_t size = std::min(kPieceSize, file.size());
    isRead = gdk_pixbuf_loader_write(loader.get(), file.data(), size, &error);
    file = file.subspan(size);
  }
  limit.isExceeded |=
      g_error_matches(error, GDK_PIXBUF_ERROR, GDK_PIXBUF_ERROR_INSUFFICIENT_MEMORY);
  g_clear_error(&error);
  const bool isWhole = gdk_pixbuf_loader_close(loader.get(), nullptr) && isRead;
  if (limit.isExceeded) throw std::bad_alloc();
  GdkPixbuf* read = isWhole ? gdk_pixbuf_loader_get_pixbuf(loader.get()) : nullptr;
  if (!read || IsOver(stop)) return {};
  // Upright, as the camera noted it; a reference of our own.
  const GOwned<GdkPixbuf> decoded(gdk_pixbuf_apply_embedded_orientation(read));
  if (!decoded) throw std::bad_alloc();
  loader.reset();
  const int channels = gdk_pixbuf_get_n_channels(decoded.get());  // 3 or 4
  const ptrdiff_t rowBytes = gdk_pixbuf_get_rowstride(decoded.get());
  Picture picture{gdk_pixbuf_get_width(decoded.get()), gdk_pixbuf_get_height(decoded.get()), {}};
  picture.rgba.resize(size_t(picture.width) * size_t(picture.height) * 4, 255);
  uint8_t* to = picture.rgba.data();
  for (int y = 0; y < picture.height; ++y) {
    const uint8_t* from = gdk_pixbuf_read_pixels(decoded.get()) + y * rowBytes;
    for (int x = 0; x < picture.width; ++x, from += channels, to += 4) {
      std::copy_n(from, channels, to);
    }
  }
  return picture;
}

// A picture of tiles tells its size twice, and is decoded at the one that wasn't checked. The
// square of the limit has to hold the tiles as well, and all of it once more for a transparent
// picture.
int LargestHeifSide(int width, int height) {
  constexpr int kLargestTile = 4096;
  const int side = int(std::sqrt(2.0 * width * height));
  return std::min(std::max({width, height, side}) + kLargestTile, kLongestSide);
}

// The library loses its decoders when the process ends. That waits for the tiles that are being
// decoded, and none begins any more.
struct HeifUse {
  std::shared_mutex mutex;  // shared by all pictures
  std::atomic<bool> isOver{false};

  static HeifUse& Get() {
    static HeifUse& use = *new HeifUse;  // threads may outlive all that is static
    static const struct End {
      ~End() {
        use.isOver = true;
        const std::lock_guard lock(use.mutex);
      }
    } end;
    return use;
  }
};

// The library reads each tile when its turn comes.
struct HeifSource {
  std::span<const uint8_t> file;
  const std::atomic<bool>* stop;
  size_t place = 0;

  static heif_reader MakeReader() {
    heif_reader reader{};
    reader.reader_api_version = 1;
    reader.get_position = [](void* source) { return int64_t(Get(source).place); };
    reader.seek = [](int64_t place, void* source) {
      if (place < 0 || size_t(place) > Get(source).file.size()) return 1;
      Get(source).place = size_t(place);
      return 0;
    };
    reader.read = [](void* bytes, size_t count, void* source) {
      const std::span<const uint8_t> rest = Get(source).file.subspan(Get(source).place);
      if (count > rest.size()) return 1;
      std::copy_n(rest.data(), count, static_cast<uint8_t*>(bytes));
      Get(source).place += count;
      return 0;
    };
    // It asks for this before it reads, which has to succeed then.
    reader.wait_for_file_size = [](int64_t size, void* source) {
      const bool isThere = size <= int64_t(Get(source).file.size()) && !HeifUse::Get().isOver &&
                           !IsOver(Get(source).stop);
      return isThere ? heif_reader_grow_status_size_reached
                     : heif_reader_grow_status_size_beyond_eof;
    };
    return reader;
  }
  static HeifSource& Get(void* source) { return *static_cast<HeifSource*>(source); }
};

std::optional<Picture> DecodeHeif(std::span<const uint8_t> file, size_t memory,
                                  const std::atomic<bool>* stop) {
  const std::shared_lock lock(HeifUse::Get().mutex);
  if (HeifUse::Get().isOver) return {};
  HeifSource source{file, stop};
  const heif_reader reader = HeifSource::MakeReader();
  const std::unique_ptr<heif_context, Release<heif_context_free>> context(heif_context_alloc());
  heif_image_handle* found = nullptr;
  if (heif_context_read_from_reader(context.get(), &reader, &source, nullptr).code ||
      heif_context_get_primary_image_handle(context.get(), &found).code) {
    return {};
  }
  const std::unique_ptr<heif_image_handle, Release<heif_image_handle_release>> handle(found);
  // Before it is cropped.
  const int width = heif_image_handle_get_ispe_width(found),
            height = heif_image_handle_get_ispe_height(found);
  if (!IsSaneSize(width, height)) return {};
  if (!Fits(width, height, memory)) throw std::bad_alloc();
  const int largest = LargestHeifSide(width, height);
  heif_context_set_maximum_image_size_limit(context.get(), largest);
  heif_image* decoded = nullptr;
  heif_decode_image(found, &decoded, heif_colorspace_RGB, heif_chroma_interleaved_RGBA, nullptr);
  const std::unique_ptr<heif_image, Release<heif_image_release>> image(decoded);
  int rowBytes = 0;
  const uint8_t* pixels =
      image ? heif_image_get_plane_readonly(decoded, heif_channel_interleaved, &rowBytes) : nullptr;
  if (!pixels) return {};
  Picture picture{heif_image_get_width(decoded, heif_channel_interleaved),
                  heif_image_get_height(decoded, heif_channel_interleaved),
                  {}};
  if (std::max(picture.width, picture.height) > largest) return {};  // old libraries mind no limit
  const size_t row = size_t(picture.width) * 4;
  picture.rgba.resize(row * size_t(picture.height));
  for (int y = 0; y < picture.height; ++y) {
    std::copy_n(pixels + ptrdiff_t(y) * rowBytes, row, picture.rgba.data() + size_t(y) * row);
  }
  return picture;
}

// The pixels of a long row or column that a new, larger one covers, the outer ones in part.
template <typename Take>
void Cover(int index, int newLength, int oldLength, Take&& take) {
  const double ratio = double(oldLength) / newLength;
  const double from = index * ratio, to = std::min(from + ratio, double(oldLength));
  for (int i = int(from); i < to; ++i) {
    take(i, float((std::min(to, i + 1.0) - std::max(from, double(i))) / ratio));
  }
}

Picture AveragedDown(const Picture& large, int width, int height) {
  Picture small{width, height, std::vector<uint8_t>(size_t(width) * size_t(height) * 4)};
  const size_t largeRow = size_t(large.width) * 4, smallRow = size_t(width) * 4;
  std::vector<float> row(largeRow);
  for (int y = 0; y < height; ++y) {
    std::fill(row.begin(), row.end(), 0.0f);
    Cover(y, height, large.height, [&](int from, float share) {
      const uint8_t* pixels = large.rgba.data() + size_t(from) * largeRow;
      for (size_t i = 0; i < largeRow; ++i) row[i] += share * pixels[i];
    });
    uint8_t* to = small.rgba.data() + size_t(y) * smallRow;
    for (int x = 0; x < width; ++x, to += 4) {
      float sum[4] = {0.5f, 0.5f, 0.5f, 0.5f};  // rounds
      Cover(x, width, large.width, [&](int from, float share) {
        for (size_t c = 0; c < 4; ++c) sum[c] += share * row[size_t(from) * 4 + c];
      });
      for (size_t c = 0; c < 4; ++c) to[c] = uint8_t(std::min(sum[c], 255.0f));
    }
  }
  return small;
}

}  // namespace

void LayOnPaper(Picture& picture) {
  uint64_t light = 0, seen = 0;
  bool isOpaque = true;
  const size_t size = picture.rgba.size();
  for (size_t i = 0; i < size; i += 4) {
    const uint8_t* pixel = picture.rgba.data() + i;
    light += uint64_t(pixel[3]) * (2u * pixel[0] + 5u * pixel[1] + pixel[2]);  // as eyes see it
    seen += pixel[3];
    isOpaque &= pixel[3] == 255;
  }
  if (isOpaque) return;
  constexpr uint64_t kMiddle = 8 * 128;
  const int paper = light > seen * kMiddle ? 0 : 255;
  for (size_t i = 0; i < size; i += 4) {
    uint8_t* pixel = picture.rgba.data() + i;
    const int alpha = pixel[3];
    for (int c = 0; c < 3; ++c) {
      pixel[c] = uint8_t((pixel[c] * alpha + paper * (255 - alpha) + 127) / 255);
    }
    pixel[3] = 255;
  }
}

std::optional<Picture> DecodePicture(std::span<const uint8_t> file, int longestSide, Ground ground,
                                     size_t memory, const std::atomic<bool>* stop) {
  const std::string_view start(reinterpret_cast<const char*>(file.data()),
                               std::min<size_t>(file.size(), 4));
  if (start == "\x89PNG" && !IsWholePng(file)) return {};
  auto picture = start == "\x89PNG"                  ? DecodePngOrJpeg(file, "png", memory, stop)
                 : start.starts_with("\xFF\xD8\xFF") ? DecodePngOrJpeg(file, "jpeg", memory, stop)
                                                     : DecodeHeif(file, memory, stop);
  if (!picture || IsOver(stop)) return {};
  if (ground == Ground::kPaper) LayOnPaper(*picture);  // before colours mix that nobody sees
  const int longer = std::max(picture->width, picture->height);
  if (longer <= longestSide) return picture;
  const auto shrunk = [&](int side) {
    return std::max(int(int64_t(side) * longestSide / longer), 1);
  };
  return AveragedDown(*picture, shrunk(picture->width), shrunk(picture->height));
}

}  // namespace iplug
