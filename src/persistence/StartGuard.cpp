#include "persistence/StartGuard.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "framework/core/ByteChunk.h"
#include "framework/core/Clock.h"
#include "framework/core/PresetFile.h"
#include "framework/os/Files.h"
#include "media/MediaPaths.h"
#include "persistence/DataFolders.h"

namespace zarvine {

namespace {

// A letter for each start, then the path of a sound that was left aside: should the next one end at
// once, too, its user hasn't heard of it yet.
std::string StartsFilePath() { return GetUserDataFolder() + "/autosave.starts"; }
constexpr char kStart = '|';

// Keeps the sound as a preset, for the program may have ended for another reason. "" when it stays.
std::string LeaveAside(const std::string& path) {
  std::string bytes;
  if (!iplug::ReadWholeFile(path, bytes) || bytes.empty()) return "";
  iplug::ByteChunk state;
  state.Append(bytes.data(), bytes.size());
  const std::string preset =
      UnusedPath(GetUserDataFolder(), std::filesystem::path(path).stem(), ".fxp");
  std::error_code error;
  const bool isKept = iplug::WriteFxpFile(preset, "Last Sound", state);
  return isKept && std::filesystem::remove(path, error) ? preset : "";
}

}  // namespace

void StartGuard::Begin(const std::string& lastSound) {
  constexpr size_t kMostShortStarts = 2;
  if (mFirstTick > 0 || std::exchange(mIsStarting, true)) return;
  std::string starts;
  iplug::ReadWholeFile(StartsFilePath(), starts);
  size_t count = std::min(starts.find_first_not_of(kStart), starts.size());
  mLeftAside = starts.substr(count);
  if (count >= kMostShortStarts) {
    const std::string preset = LeaveAside(lastSound);
    if (!preset.empty()) {
      mLeftAside = preset;
      count = 0;
    }
  }
  iplug::WriteWholeFile(StartsFilePath(), std::string(count + 1, kStart) + mLeftAside);
}

void StartGuard::Tick() {
  constexpr int64_t kLongEnough = 10'000'000'000;  // ns
  if (mFirstTick == 0) mFirstTick = iplug::Now();
  if (iplug::Now() - mFirstTick >= kLongEnough) End();
}

void StartGuard::End() {
  std::error_code ignored;
  if (std::exchange(mIsStarting, false)) std::filesystem::remove(StartsFilePath(), ignored);
}

std::string StartGuard::TakeNotice() {
  constexpr char kText[] =
      "The program ended twice as soon as it had opened your last sound. It starts without it now, "
      "and keeps it as a preset:\n\n";
  const std::string preset = std::exchange(mLeftAside, {});
  return preset.empty() ? "" : kText + preset;
}

}  // namespace zarvine
