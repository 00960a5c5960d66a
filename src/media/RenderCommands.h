#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>

#include "plugin/arrangement/PlaybackSchedule.h"

namespace zarvine {

class Zarvine;

enum class RenderKind { kToTrack, kToFile, kVideoToFile };

// ---- Where a render begins and goes
// The loop, or all where there is none.
BeatRange ChooseRenderRange(const BeatRange& loop, double projectLength);
std::string ProposeRenderName(RenderKind kind);  // after the present time
// A new file in the folder of the preset's renders. "" with an error when there can't be one.
std::string NewTrackRenderPath(const std::string& userData, const std::string& presetPath,
                               std::string& error);

// A render that the arrangement's editor has asked for, as the editor shows it. UI thread.
class RenderCommands {
 public:
  explicit RenderCommands(Zarvine& plugin) : mPlugin(plugin) {}

  // The arrangement must have been submitted. False: a render is under way.
  bool Start(RenderKind kind, const std::string& path, const BeatRange& range);
  void Cancel();
  bool IsRunning() const { return mRun != nullptr; }

  struct Finished {
    RenderKind kind;
    bool succeeded;
    std::string path;
    BeatRange range;
    std::string caption, failure;  // of the message that a person must see; "": none
    float gain = 1;                // with which the WAV is as loud as the song
  };
  std::optional<Finished> Poll();  // once a tick; tells the end of each render once

 private:
  struct Run {
    RenderKind kind;
    std::string path;
    BeatRange range;
    bool isCancelled = false;
    std::atomic<bool> isDone{false};
    bool succeeded = false;  // when it is done
  };

  Zarvine& mPlugin;
  std::shared_ptr<Run> mRun;  // with the render's thread
};

}  // namespace zarvine
