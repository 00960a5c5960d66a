/*
 * Sorts dropped files by their extension after normalising the path, without opening them here.
 * FindUsableFile runs each text through RecognizeFile and stops at the first with a known kind.
 */
#include "media/DroppedFile.h"

#include <algorithm>
#include <filesystem>
#include <string_view>

#include "framework/os/Text.h"
#include "media/MediaPaths.h"

namespace zarvine {

namespace {

using Kind = DroppedFile::Kind;

// In lower case and with the dot, as KindOf compares them: "Take.WAV" becomes ".wav" first.
constexpr std::pair<std::string_view, Kind> kExtensions[] = {
    {".mid", Kind::kMidi},   {".midi", Kind::kMidi}, {".fxp", Kind::kPreset},
    {".zip", Kind::kPreset}, {".wav", Kind::kSound}, {".aif", Kind::kSound},
    {".aiff", Kind::kSound}, {".mp3", Kind::kSound}, {".mp4", Kind::kSound},
    {".mov", Kind::kSound},  {".m4v", Kind::kSound}, {".webm", Kind::kSound}};

Kind KindOf(const std::string& path) {
  if (IsImageFile(path)) return Kind::kPicture;
  const std::string extension =
      iplug::ToLowerAscii(std::filesystem::path(path).extension().string());
  const auto known =
      std::find_if(std::begin(kExtensions), std::end(kExtensions),
                   [&](const auto& candidate) { return extension == candidate.first; });
  return known == std::end(kExtensions) ? Kind::kNothing : known->second;
}

}  // namespace

DroppedFile RecognizeFile(const std::string& dropped) {
  std::string path = NormalizeDroppedPath(dropped);
  // Has to come before the path is moved into the result.
  const Kind kind = KindOf(path);
  return {kind, std::move(path)};
}

DroppedFile FindUsableFile(const std::vector<std::string>& dropped) {
  for (const std::string& text : dropped) {
    DroppedFile file = RecognizeFile(text);
    if (file.kind != Kind::kNothing) return file;
  }
  // Nothing usable, or an empty list: kNothing with an empty path.
  return {};
}

}  // namespace zarvine
