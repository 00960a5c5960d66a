/*
 * Remembers what a sample was made from in a text file beside it, one value a line, with the path
 * first. Writing and reading images go through the same VisitSettings, which fixes the order of
 * the lines. Resolving takes a file that is itself a video or picture first, then the link, and at
 * last searches some folders for names derived from the sample's. Values are clamped as they are
 * read, and short files leave the later ones at their defaults.
 */
#include "media/LinkFiles.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <limits>
#include <optional>
#include <string_view>
#include <vector>

#include "framework/os/Files.h"
#include "framework/os/Text.h"
#include "media/MediaPaths.h"
#include "media/MediaSearch.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

constexpr char kVideoLink[] = ".vlink", kImageLink[] = ".ilink";
constexpr char kLineEnd[] = "\r\n";  // older versions read nothing else

// ---- Lines

// Empty when there is no link.
std::vector<std::string> ReadLines(const std::string& path) {
  std::vector<std::string> lines;
  std::string content;
  if (!iplug::ReadWholeFile(path, content)) return lines;
  for (std::string_view rest = content; !rest.empty();) {
    // A last line without a line end reaches to the end of the text. "a\r\nb" and "a\r\nb\r\n"
    // both give two lines.
    const size_t end = std::min(rest.find('\n'), rest.size());
    std::string_view line = rest.substr(0, end);
    if (line.ends_with('\r')) line.remove_suffix(1);
    lines.emplace_back(line);
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return lines;
}

std::string Format(float value) { return iplug::FormatG(value); }
std::string Format(int value) { return std::to_string(value); }
std::string Format(uint16_t value) { return std::to_string(value); }
std::string Format(bool value) { return value ? "1" : "0"; }

// A line without a number leaves the value as it is.
void Parse(std::string_view line, double& value, double min, double max) {
  if (const auto number = iplug::ParseDouble(line)) value = std::clamp(*number, min, max);
}
void Parse(std::string_view line, float& value, float min, float max) {
  const auto number = iplug::ParseDouble(line);
  // Checked as a double, since converting one beyond the range of float is undefined. NaN fails
  // the comparison too.
  if (number && std::abs(*number) <= std::numeric_limits<float>::max()) {
    value = std::clamp(float(*number), min, max);
  }
}
void Parse(std::string_view line, int& value, int min, int max) {
  if (const auto number = iplug::ParseInt(line)) value = std::clamp(*number, min, max);
}
void Parse(std::string_view line, uint16_t& value, uint16_t /*min*/, uint16_t allBits) {
  // Keeps the known bits instead of clamping: 5000 becomes 904 with a mask of 4095.
  if (const auto number = iplug::ParseInt(line)) value = uint16_t(*number & allBits);
}
void Parse(std::string_view line, bool& value, bool /*min*/, bool /*max*/) {
  if (const auto number = iplug::ParseInt(line)) value = *number != 0;
}

// Calls `line`(value, least, most) for each value, in the order of the file.
template <typename Settings, typename Line>
void VisitSettings(Settings& s, Line&& line) {
  constexpr float kWidestZoom = 10'000;  // the overlay narrows zoom and crop to the spectrum
  line(s.exposureEv, -4.0f, 4.0f);
  line(s.contrast, 0.125f, 6.0f);
  line(s.hueShift, -180.0f, 180.0f);
  line(s.depth, 0.125f, 16.0f);
  line(s.durationSeconds, 0.25f, 16.0f);
  line(s.lowNote, 16, 135);
  line(s.highNote, 16, 135);
  line(s.columns, 96, 2048);
  line(s.rows, 48, 1024);
  line(s.sampleRate, 8000, 192'000);
  line(s.mode, 0, 1);
  line(s.negativeGamma, false, true);
  line(s.customKey, false, true);
  line(s.imprint, false, true);
  line(s.pitchClassMask, uint16_t(0), uint16_t(4095));
  line(s.lowCutHz, 20.0f, 20'000.0f);
  line(s.highCutHz, 20.0f, 20'000.0f);
  line(s.cropOffset, -kWidestZoom, kWidestZoom);
  line(s.imageZoom, 1 / kWidestZoom, 8.0f);
}

// ---- Sources without a link

// A sample "video_Street_3" was made from "Street": without the prefix, and without the number that
// tells it from others.
std::vector<std::string> SourceNames(const std::string& samplePath, std::string_view prefix) {
  // From the most exact name to the loosest: "video_Street_3", "Street_3", "video_Street",
  // "Street".
  std::vector<std::string> names;
  const auto add = [&](const std::string& name) {
    if (name.empty()) return;
    names.push_back(name);
    if (name.starts_with(prefix) && name.size() > prefix.size()) {
      names.push_back(name.substr(prefix.size()));
    }
  };
  const std::string stem = fs::path(samplePath).stem();
  add(stem);
  // A failed rfind gives npos, which wraps to 0 when 1 is added. A name that ends in "_" has no
  // number either, as `number` is then its size.
  const size_t number = stem.rfind('_') + 1;  // 0: there is none
  if (number > 0 && number < stem.size() &&
      stem.find_first_not_of("0123456789", number) == std::string::npos) {
    add(stem.substr(0, number - 1));
  }
  return names;
}

std::string FindByName(const std::string& samplePath, const SampleFolders& folders,
                       std::string_view prefix, const std::vector<std::string>& subfolders,
                       const std::vector<std::string>& extensions) {
  std::vector<std::string> places = {fs::path(samplePath).parent_path()};
  if (!folders.importedSamples.empty()) {
    for (const std::string& name : subfolders) places.push_back(folders.importedSamples + name);
    places.push_back(folders.importedSamples);
  }
  places.push_back(folders.userSamples);
  const auto names = SourceNames(samplePath, prefix);
  // The place counts more than the name, and the name more than the extension: a loose match
  // beside the sample wins over an exact one in another folder.
  for (const std::string& place : places) {
    if (place.empty()) continue;
    for (const std::string& name : names) {
      for (const std::string& extension : extensions) {
        // Cameras write theirs in capitals.
        for (const std::string& written : {extension, iplug::ToUpperAscii(extension)}) {
          const std::string path = place + "/" + name + written;
          if (iplug::IsFile(path)) return path;
        }
      }
    }
  }
  return "";
}

}  // namespace

VideoSource ResolveVideoSource(const std::string& samplePath, const SampleFolders& folders) {
  const std::string path = NormalizeDroppedPath(samplePath);
  if (path.empty()) return {};
  // Returned without looking whether it exists, unlike a picture below.
  if (IsVideoFileName(path)) return {path};
  VideoSource video;
  const auto lines = ReadLines(path + kVideoLink);
  if (!lines.empty() && !lines[0].empty()) {
    // Missing lines leave the whole video, 0 to 1.
    if (lines.size() > 1) Parse(lines[1], video.start, 0, 1);
    if (lines.size() > 2) Parse(lines[2], video.end, 0, 1);
    video.path = FindMediaFile(lines[0], folders);
    if (IsVideoFileName(video.path) && iplug::IsFile(video.path)) return video;
  }
  // Replaces only the path. The start and end that a link gave still hold for a video that is
  // found by name.
  video.path =
      FindByName(path, folders, "video_", {"/Videos", "/Video"}, {".mp4", ".mov", ".m4v", ".webm"});
  return video;
}

ImageSource ResolveImageSource(const std::string& samplePath, const SampleFolders& folders) {
  const std::string path = NormalizeDroppedPath(samplePath);
  if (path.empty()) return {};
  if (iplug::IsFile(path) && IsImageFile(path)) return {path, {}};
  const auto lines = ReadLines(path + kImageLink);
  if (!lines.empty()) {
    ImageSource image{FindMediaFile(lines[0], folders), {}};
    size_t next = 1;
    // Takes one line for each value while there are any. A line that isn't a number is used up all
    // the same, so the following ones keep their places.
    const auto read = [&](auto& value, auto min, auto max) {
      if (next < lines.size()) Parse(lines[next++], value, min, max);
    };
    VisitSettings(image.settings, read);
    read(image.settings.orientation, 0, 7);
    // Samples of older versions sound as they did when their picture is opened again.
    if (lines.size() > 1) image.settings.averages = false;
    read(image.settings.averages, false, true);
    // Otherwise the settings read so far are dropped, and a picture found by name gets the
    // defaults.
    if (iplug::IsFile(image.path) && IsImageFile(image.path)) return image;
  }
  return {FindByName(path, folders, "image_", {"/Images", "/Image"},
                     {".png", ".jpg", ".jpeg", ".heif", ".heic", ".svg", ".bmp"}),
          {}};
}

bool WriteVideoLink(const std::string& samplePath, const VideoSource& video) {
  return iplug::WriteWholeFile(samplePath + kVideoLink, video.path + kLineEnd +
                                                            iplug::FormatG(video.start) + kLineEnd +
                                                            iplug::FormatG(video.end) + kLineEnd);
}

bool WriteImageLink(const std::string& samplePath, const std::string& imagePath,
                    const ImageSampleSettings* settings) {
  std::string text = imagePath + kLineEnd;
  if (settings) {
    // The limits are ignored here: values are written as they are and clamped when read.
    VisitSettings(*settings, [&](auto value, auto...) { text += Format(value) + kLineEnd; });
    // Older versions stop reading before these.
    if (settings->orientation != 0 || settings->averages) {
      // Written even when it is 0 if `averages` follows, which would otherwise be read as the
      // orientation.
      text += Format(settings->orientation) + kLineEnd;
    }
    if (settings->averages) text += Format(settings->averages) + kLineEnd;
  }
  return iplug::WriteWholeFile(samplePath + kImageLink, text);
}

}  // namespace zarvine
