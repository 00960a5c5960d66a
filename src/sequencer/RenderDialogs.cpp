// Renders that the arrangement's window starts: where they go, and what comes of them.
#include <algorithm>

#include "persistence/DataFolders.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/OfflineRender.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectLimits.h"
#include "sequencer/MidiSeqOverlay.h"

namespace zarvine {

void MidiSeqOverlay::ChooseRender(RenderKind kind) {
  if (mFileDialogOpen || renders.IsRunning()) return;
  if (kind == RenderKind::kToTrack) {
    std::string error;
    const std::string& preset = edit.plugin.presetLibrary.CurrentPresetPath();
    const std::string path = NewTrackRenderPath(GetUserDataFolder(), preset, error);
    return path.empty() ? ShowMessage(error, "Render") : StartRender(kind, path);
  }
  mFileDialogOpen = true;
  const bool isVideo = kind == RenderKind::kVideoToFile;
  GetUI()->PromptForFile(ProposeRenderName(kind), "", FilePrompt::Save, isVideo ? "mp4" : "wav",
                         [=, this](const std::string& path) {
                           mFileDialogOpen = false;
                           if (!path.empty()) StartRender(kind, path);
                         });
}

// What is heard is what the window shows.
void MidiSeqOverlay::StartRender(RenderKind kind, const std::string& path) {
  if (edit.playing || edit.recording) edit.transport.StopPlayback();
  edit.CollectMicRecordings();
  edit.CommitProject();
  renders.Start(kind, path, ChooseRenderRange({edit.loopStart, edit.loopEnd}, edit.lengthBeats));
  FollowRender();
}

void MidiSeqOverlay::CancelRender() {
  renders.Cancel();
  feedback.renderCancelled = true;
  SetDirty(false);
}

void MidiSeqOverlay::FollowRender() {
  if (const auto finished = renders.Poll()) {
    if (!finished->failure.empty()) ShowMessage(finished->failure, finished->caption);
    if (finished->succeeded && finished->kind == RenderKind::kToTrack) AddRender(*finished);
  }
  constexpr float kVisibleStep = 0.01f;
  const bool isRunning = renders.IsRunning();
  const float progress = isRunning ? float(edit.plugin.offlineRender.progress) : 0;
  if (isRunning == feedback.rendering &&
      std::fabs(progress - feedback.renderProgress) <= kVisibleStep) {
    return;
  }
  feedback.rendering = isRunning;
  feedback.renderCancelled &= isRunning;
  feedback.renderProgress = progress;
  SetDirty(false);
}

void MidiSeqOverlay::AddRender(const RenderCommands::Finished& render) {
  const ArrangementEditor::Group group(edit);
  const int track = edit.AddAudioTrack();
  if (track < 0) return;
  edit.tracks[size_t(track)].gain = std::min(render.gain, ProjectLimits::kLoudestGain);
  SeqItem clip;
  clip.start = float(render.range.start);
  clip.length = float(render.range.Length());
  clip.filePath = render.path;
  clip.rate = float(edit.plugin.settings.masterTempo / edit.plugin.offlineRender.tempo);
  edit.AddClip(track, std::move(clip));
  Layout().ScrollToTrack(track);
}

}  // namespace zarvine
