#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <span>
#include <string>

#include "media/VideoMedia.h"

namespace zarvine {

// A new film of pictures that another one has, with its own sound.
struct FilmPlan {
  int64_t pictures = 0;
  std::function<double(int64_t picture)> placeOf;  // in the other film, 0..1: see MapClipTime
  std::span<const float> sound;                    // interleaved
  int channels = 2;
};

// What people are told when it fails and no library gave a reason.
struct FilmTexts {
  const char *cancelled, *read, *picture, *sound, *pictureEnd, *soundEnd, *end, *stuck;
};

struct FilmWatch {
  std::atomic<float>& progress;  // 0..1
  std::function<bool()> cancel;  // asked often, on the thread that works
};

// False with an error: the file is the caller's to delete. It takes its time.
bool CopyFilm(ZarvineVideoMedia::Reader& reader, ZarvineVideoMedia::Writer& writer,
              const FilmPlan& plan, const FilmTexts& texts, const FilmWatch& watch,
              std::string& error);

// Pictures a second for a film made of one with this rate.
int FilmRate(double videoRate);

}  // namespace zarvine
