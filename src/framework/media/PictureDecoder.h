#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "framework/os/Memory.h"

namespace iplug {

// Straight RGBA bytes, top row first.
struct Picture {
  int width = 0, height = 0;
  std::vector<uint8_t> rgba;
};

// What shows through a picture.
enum class Ground {
  kNothing,  // it stays transparent
  kPaper,    // white, or black where what is drawn is light
};

// PNG, JPEG or HEIF, told apart by their content; larger ones are averaged down until the longer
// side fits. None when the bytes are something else or broken, or the picture is absurdly large.
// Throws std::bad_alloc when it needs more than `memory`, in bytes. Soon after `stop` is true it
// ends, without a picture.
std::optional<Picture> DecodePicture(std::span<const uint8_t> file, int longestSide,
                                     Ground ground = Ground::kNothing,
                                     size_t memory = FreeMemoryAndSwap(),
                                     const std::atomic<bool>* stop = nullptr);

// At 96 dpi, smaller where the longer side wouldn't fit. Nothing that the drawing names outside
// itself is loaded. None when there is nothing to draw, or over 32 MiB.
std::optional<Picture> DecodeSvg(std::span<const uint8_t> file, int longestSide,
                                 Ground ground = Ground::kNothing);

void LayOnPaper(Picture& picture);  // see Ground

}  // namespace iplug
