/*
 * Finds the media files that a preset in memory refers to, and writes other paths in their place.
 * Both ways decode the state inside the preset and walk the same two sources: the oscillators,
 * then the clips of the audio tracks. Collecting leaves out repeated and empty paths. Relocating
 * encodes only the sections that hold paths and copies all other bytes as they were. A state that
 * isn't loadable yields no media and an unchanged preset.
 */
#include "persistence/presets/PresetMedia.h"

#include <algorithm>
#include <filesystem>

#include "framework/core/PresetFile.h"
#include "framework/os/Text.h"
#include "persistence/StateChunk.h"

namespace zarvine {

namespace {

iplug::ByteChunk ChunkOf(std::string_view preset) {
  const std::string_view bytes = iplug::StateOfPreset(preset);
  iplug::ByteChunk chunk;
  chunk.Append(bytes.data(), bytes.size());
  return chunk;
}

template <typename Use>
void ForEachClipPath(ProjectSnapshot& project, Use&& use) {
  for (AudioTrackSlot& track : project.audioTracks) {
    for (SeqItem& clip : track.clips) use(clip.filePath);
  }
}

// All samples first, then all videos, then all pictures.
template <typename Use>
void ForEachOscillatorPath(SavedState& state, Use&& use) {
  // The kind of medium is the outer loop and the oscillator the inner one, which gives the fixed
  // order that callers get.
  for (auto path :
       {&OscillatorMedia::samplePath, &OscillatorMedia::videoPath, &OscillatorMedia::imagePath}) {
    for (int o = 0; o < kOscillators; ++o) {
      use(state.oscillators[size_t(o)].media.*path, state.PlaysSample(o));
    }
  }
}

}  // namespace

std::vector<std::string> CollectPresetMedia(std::string_view preset) {
  std::vector<std::string> paths;
  // A path used twice is listed once, at its first place. The search is linear to keep that order.
  const auto add = [&](const std::string& path) {
    const bool known = std::find(paths.begin(), paths.end(), path) != paths.end();
    if (!path.empty() && !known) paths.push_back(path);
  };
  const auto decoded = DecodeState(ChunkOf(preset));
  if (!decoded->IsLoadable()) return {};
  ForEachOscillatorPath(decoded->state, [&](const std::string& path, bool plays) {
    if (plays) add(path);
  });
  ForEachClipPath(decoded->state.project, add);
  return paths;
}

std::string RelocateFxpMedia(std::string_view preset,
                             const std::function<std::string(const std::string&)>& rewrite) {
  const iplug::ByteChunk chunk = ChunkOf(preset);
  const auto decoded = DecodeState(chunk);
  if (!decoded->IsLoadable()) return std::string(preset);
  ForEachOscillatorPath(decoded->state, [&](std::string& path, bool plays) {
    // Paths that no oscillator plays are emptied without asking `rewrite`, so they don't travel on
    // with the preset.
    path = plays && !path.empty() ? rewrite(path) : "";
  });
  // The project section is encoded again only if a clip's path really changed; otherwise its bytes
  // stay exactly as they were.
  bool clipsMoved = false;
  ForEachClipPath(decoded->state.project, [&](std::string& path) {
    const std::string moved = path.empty() ? "" : rewrite(path);
    clipsMoved = clipsMoved || moved != path;
    path = moved;
  });

  std::string state;
  const char* bytes = reinterpret_cast<const char*>(chunk.Data());
  // How far the old state has been taken over. For a section from 100 to 140, the bytes 0 to 99
  // are copied, the new section follows, and copying goes on at 140. New sections may be longer or
  // shorter than the old.
  int copied = 0;
  // These must be named in the order in which they lie in the chunk: a section that began before
  // `copied` would make the length below negative.
  for (StateSection section :
       {kSectionSamplePaths, kSectionVideos, kSectionImages, kSectionProject}) {
    const SectionSpan span = decoded->sections[section];
    if (!span.Exists() || (section == kSectionProject && !clipsMoved)) continue;
    iplug::ByteChunk moved;
    EncodeSection(section, decoded->state, moved);
    state.append(bytes + copied, size_t(span.begin - copied));
    state.append(reinterpret_cast<const char*>(moved.Data()), size_t(moved.Size()));
    copied = span.end;
  }
  // The rest behind the last replaced section, or the whole state if none was replaced.
  state.append(bytes + copied, size_t(chunk.Size() - copied));
  return iplug::ReplaceStateOfPreset(preset, state);
}

bool IsMediaFileName(const std::string& path) {
  static constexpr std::string_view kExtensions[] = {
      ".wav",  ".aif",  ".aiff", ".mp3", ".m4a", ".flac",  ".ogg",  ".webm",
      ".mp4",  ".mov",  ".m4v",  ".avi", ".3gp", ".3g2",   ".png",  ".jpg",
      ".jpeg", ".heif", ".heic", ".svg", ".bmp", ".ilink", ".vlink"};
  // Case doesn't matter: "Kick.WAV" counts. A file called just ".wav" doesn't, as it has no
  // extension.
  const std::string extension =
      iplug::ToLowerAscii(std::filesystem::path(path).extension().string());
  return std::find(std::begin(kExtensions), std::end(kExtensions), extension) !=
         std::end(kExtensions);
}

}  // namespace zarvine
