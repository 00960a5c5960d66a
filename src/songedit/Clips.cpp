// Audio files become clips.
#include <algorithm>
#include <array>
#include <filesystem>

#include "framework/core/BackgroundWork.h"
#include "framework/os/Files.h"
#include "framework/os/Text.h"
#include "media/ClipSamples.h"
#include "media/MediaPaths.h"
#include "media/SampleFolders.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ClipSample.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

// A copy of the file in the folder, under a name that nothing else has. "" when it can't be made.
std::string CopyInto(const fs::path& folder, const fs::path& file) {
  std::error_code error;
  fs::create_directories(folder, error);
  const std::string copy = UnusedPath(folder, file.stem(), file.extension());
  return iplug::CopyReplacing(file, copy) ? copy : "";
}

}  // namespace

bool IsClipFileName(const std::string& path) {
  static constexpr std::array kExtensions = {".wav",  ".aif", ".aiff", ".mp3",
                                             ".flac", ".m4a", ".ogg",  ".caf"};
  const std::string extension = iplug::ToLowerAscii(fs::path(path).extension().string());
  return std::find(kExtensions.begin(), kExtensions.end(), extension) != kExtensions.end();
}

void ArrangementEditor::PlaceAudioClip(int track, float beat, const std::string& path) {
  if (!IsAudioTrack(track) || path.empty()) return;
  const auto isRead = std::make_shared<std::atomic<bool>>(false);
  const auto read = [&plugin = plugin, path, isRead,
                     work = std::make_shared<iplug::BackgroundWork>()]() mutable {
    plugin.clipSamples.ReadAgain(path);  // which keeps it
    *isRead = true;
    work.reset();
  };
  mNewClips.push_back({track, beat, path, isRead, std::async(std::launch::async, read)});
}

// In the order in which they were chosen.
void ArrangementEditor::PlaceReadClips() {
  while (!mNewClips.empty() && *mNewClips.front().isRead) {
    const NewClip next = std::move(mNewClips.front());
    mNewClips.erase(mNewClips.begin());
    if (next.track < 0 || !BeforeEdit() || !IsAudioTrack(next.track)) continue;
    SeqItem clip;
    clip.filePath = next.path;
    clip.length = BarLengthBeats();
    const auto sample = plugin.GetClipSample(next.path);
    if (sample && sample->sampleRate > 0 && sample->Frames() > 0) {
      // It sounds as its file does, also where a host plays at another tempo than the project's.
      clip.length = float(HeardTempo() / 60 * sample->Frames() / sample->sampleRate);
      clip.rate = float(plugin.settings.masterTempo / HeardTempo());
    }
    clip.start = GridBeatAt(next.beat);
    clip.length = std::max(clip.length, GridStep());
    AddClip(next.track, std::move(clip));
  }
}

void ArrangementEditor::AddClip(int track, SeqItem clip) {
  std::vector<SeqItem>& clips = tracks[size_t(track)].items;
  clips.push_back(std::move(clip));
  activeTrack = track;
  activeItem = int(clips.size()) - 1;
  selectedItems = {{activeTrack, activeItem}};
  Edited();
}

void ArrangementEditor::ImportSampleFile(int track, float beat, const std::string& path) {
  if (!IsAudioTrack(track) || !IsClipFileName(path)) return;
  const fs::path file(path), folder(plugin.sampleFolders.userSamples);
  std::error_code error;
  const bool isThere = fs::equivalent(file.parent_path(), folder, error);
  const std::string copy = isThere ? path : CopyInto(folder, file);
  PlaceAudioClip(track, beat, copy.empty() ? path : copy);
}

void ArrangementEditor::CollectMicRecordings() {
  if (!plugin.HasMicTakes()) return;
  std::string message;
  std::vector<SeqItem> takes = plugin.CollectMicTakes(message);
  if (!message.empty()) mWindow->ShowMessage(message, "Mic SC Recording");
  if (takes.empty()) return;
  std::vector<SeqItem>& clips = tracks[kMicTrack].items;
  std::move(takes.begin(), takes.end(), std::back_inserter(clips));
  CommitRecorded(!recorder.HasUnsentNotes());
  recorder.KeepSoFar();
  // What was sung comes in when the next round has begun: no part of what that records.
  if (!recording || plugin.InputLatency() > 0) EndRecordedStep();
  TellWindow();
}

}  // namespace zarvine
