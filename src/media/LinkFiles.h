#pragma once

#include <string>

#include "media/ImageSampleSettings.h"
#include "media/SampleFolders.h"

namespace zarvine {

// What a sample was made from. It is remembered in a small text file beside the sample, and found
// by its name without one. Any thread but the audio thread.
struct VideoSource {
  std::string path;           // "" for none
  double start = 0, end = 1;  // the part of the video, 0..1
};
struct ImageSource {
  std::string path;  // "" for none
  ImageSampleSettings settings;
};

// The source of a sample file; a video or picture is its own.
VideoSource ResolveVideoSource(const std::string& path, const SampleFolders& folders);
ImageSource ResolveImageSource(const std::string& path, const SampleFolders& folders);

// False: the sample's folder can't be written to.
bool WriteVideoLink(const std::string& samplePath, const VideoSource& video);
// Null: the picture alone is remembered.
bool WriteImageLink(const std::string& samplePath, const std::string& imagePath,
                    const ImageSampleSettings* settings);

}  // namespace zarvine
