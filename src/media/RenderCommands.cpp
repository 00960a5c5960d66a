#include "media/RenderCommands.h"

#include <cstdio>
#include <cstring>
#include <filesystem>

#include "framework/core/Clock.h"
#include "plugin/OfflineRender.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

constexpr double kEmptyLength = 16;  // beats
constexpr char kUnusual[] = "<>:\"/\\|?*";

// A name for the preset's folder that every file system takes.
std::string FolderName(const std::string& presetPath) {
  std::string name = fs::path(presetPath).stem().string();
  for (char& c : name) {
    if (static_cast<unsigned char>(c) < 0x20 || std::strchr(kUnusual, c)) c = '_';
  }
  name.erase(name.find_last_not_of(". ") + 1);
  return name.empty() ? "Default" : name;
}

}  // namespace

BeatRange ChooseRenderRange(const BeatRange& loop, double projectLength) {
  if (!loop.IsEmpty()) return loop;
  return {0, projectLength > 0 ? projectLength : kEmptyLength};
}

std::string ProposeRenderName(RenderKind kind) {
  return iplug::LocalTime(kind == RenderKind::kVideoToFile ? "AV_Render_%Y%m%d_%H%M%S.mp4"
                                                           : "Render_%Y%m%d_%H%M%S.wav");
}

std::string NewTrackRenderPath(const std::string& userData, const std::string& presetPath,
                               std::string& error) {
  const fs::path folder = fs::path(userData) / "Render" / FolderName(presetPath);
  std::error_code failure;
  fs::create_directories(folder, failure);
  if (failure) {
    error = "Could not create the render destination.";
    return "";
  }
  const fs::path name = ProposeRenderName(RenderKind::kToTrack);
  fs::path path = folder / name;
  for (int copy = 2; fs::exists(path, failure); ++copy) {
    path = folder / (name.stem().string() + "_" + std::to_string(copy) + ".wav");
  }
  if (!failure) return path.string();
  error = "Could not access the render destination.";
  return "";
}

bool RenderCommands::Start(RenderKind kind, const std::string& path, const BeatRange& range) {
  if (mRun || path.empty()) return false;
  auto run = std::make_shared<Run>();
  run->kind = kind;
  run->path = path;
  run->range = range;
  OfflineRenderJob job;
  job.startBeat = float(range.start);
  job.endBeat = float(range.end);
  job.path = path;
  job.withVideo = kind == RenderKind::kVideoToFile;
  job.forTrack = kind == RenderKind::kToTrack;
  job.completion = [run](bool succeeded) {
    run->succeeded = succeeded;
    run->isDone = true;
  };
  const bool isStarted = mPlugin.StartOfflineRender(std::move(job));
  if (isStarted || run->isDone) mRun = std::move(run);
  return isStarted;
}

void RenderCommands::Cancel() {
  if (!mRun) return;
  mRun->isCancelled = true;
  mPlugin.offlineRender.cancel = true;
}

std::optional<RenderCommands::Finished> RenderCommands::Poll() {
  if (!mRun || !mRun->isDone) return std::nullopt;
  const std::shared_ptr<Run> run = std::move(mRun);
  Finished finished{run->kind, run->succeeded && !run->isCancelled, run->path, run->range, "", ""};
  finished.gain = mPlugin.offlineRender.peak;
  const bool isEnded = run->isCancelled || mPlugin.offlineRender.cancel;  // for another sound
  if (run->succeeded || isEnded) return finished;
  finished.caption = run->kind == RenderKind::kToTrack       ? "Render to Track"
                     : run->kind == RenderKind::kVideoToFile ? "AV Render to File"
                                                             : "Render to File";
  finished.failure = mPlugin.offlineRender.error;
  if (finished.failure.empty()) {
    finished.failure = "Could not render the file. Check the destination and available disk space.";
  }
  std::printf("[Zarvine] Error: %s dialog shown: %s\n", finished.caption.c_str(),
              finished.failure.c_str());
  std::fflush(stdout);
  return finished;
}

}  // namespace zarvine
