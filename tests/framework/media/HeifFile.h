/*
 * Builds a HEIF file in memory for the tests: it fills an RGB image, encodes it as HEVC and has
 * libheif write the result into a string. The libheif objects are released before the string is
 * looked at.
 */
#pragma once

#include <libheif/heif.h>

#include <cstdint>
#include <cstring>
#include <stdexcept>
#include <string>

// A picture as phones keep it, of one colour.
inline std::string MakeHeif(int width, int height, uint8_t red, uint8_t green, uint8_t blue) {
  heif_image* image = nullptr;
  heif_image_create(width, height, heif_colorspace_RGB, heif_chroma_interleaved_RGB, &image);
  heif_image_add_plane(image, heif_channel_interleaved, width, height, 8);
  int rowBytes = 0;
  uint8_t* pixels = heif_image_get_plane(image, heif_channel_interleaved, &rowBytes);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const uint8_t colour[] = {red, green, blue};
      // Rows may be padded, so each starts at a multiple of rowBytes, which can be more than 3 *
      // width.
      std::memcpy(pixels + y * rowBytes + 3 * x, colour, 3);
    }
  }
  heif_context* context = heif_context_alloc();
  heif_encoder* encoder = nullptr;
  heif_context_get_encoder_for_format(context, heif_compression_HEVC, &encoder);
  heif_context_encode_image(context, image, encoder, nullptr, nullptr);
  std::string file;
  heif_writer writer{1, [](heif_context*, const void* bytes, size_t size, void* to) {
                       static_cast<std::string*>(to)->assign(static_cast<const char*>(bytes), size);
                       return heif_error{heif_error_Ok, heif_suberror_Unspecified, ""};
                     }};
  heif_context_write(context, &writer, &file);
  heif_encoder_release(encoder);
  heif_image_release(image);
  heif_context_free(context);
  // The string is filled only by the writer's callback, so it is still empty if nothing was
  // encoded.
  if (file.empty()) throw std::runtime_error("no HEIF encoder");
  return file;
}
