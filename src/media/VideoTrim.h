#pragma once

#include <string>
#include <vector>

#include "media/FilmCopy.h"

namespace zarvine {

// A part of a video with the sound that belongs to it.
struct VideoTrim {
  double start = 0, end = 1;  // of the video, 0..1
  std::vector<float> sound;   // interleaved; the new film is as long
  int channels = 2;
  double sampleRate = 44100;
};

// Cuts it out into a new MP4. True when the file is whole; else there is none, and `error` tells
// why. It takes its time.
bool TrimVideoRange(const std::string& source, const std::string& output, const VideoTrim& trim,
                    const FilmWatch& watch, std::string& error);

// The same with an open video and an empty film of this frame rate.
bool CopyVideoRange(ZarvineVideoMedia::Reader& reader, ZarvineVideoMedia::Writer& writer,
                    int frameRate, const VideoTrim& trim, const FilmWatch& watch,
                    std::string& error);

}  // namespace zarvine
