#pragma once

#include <cstdlib>
#include <stdexcept>
#include <string>

#include "framework/os/Files.h"

// Makes an audio or video file with the program ffmpeg; `arguments` stand between `ffmpeg` and the
// path, such as "-f lavfi -i sine=frequency=440:duration=1 -c:a flac".
inline void MakeMediaFile(const std::string& path, const std::string& arguments) {
  const std::string command =
      "ffmpeg -nostdin -loglevel error -y " + arguments + " -bitexact '" + path + "'";
  if (std::system(command.c_str()) != 0) throw std::runtime_error("ffmpeg failed: " + command);
}

// A sine of half the full level, in any format that the extension names.
inline void MakeTone(const std::string& path, double hz, int rate, double seconds,
                     const std::string& format = "") {
  MakeMediaFile(path, "-f lavfi -i 'aevalsrc=0.5*sin(2*PI*" + std::to_string(hz) + "*t):s=" +
                          std::to_string(rate) + ":d=" + std::to_string(seconds) + "' " + format);
}

// A drawing with which librsvg is never done; newer versions leave out what would take so long.
inline void MakeEndlessDrawing(const std::string& path) {
  iplug::WriteWholeFile(
      path,
      "<svg xmlns='http://www.w3.org/2000/svg' width='200' height='200'>"
      "<filter id='f'><feTurbulence baseFrequency='0.05' numOctaves='2000000000'/>"
      "</filter><rect width='200' height='200' filter='url(#f)'/></svg>");
}
