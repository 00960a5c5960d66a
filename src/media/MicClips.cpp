// Saves what the microphone's track recorded and makes clips of it.
#include <utility>

#include "framework/graphics/IGraphics.h"
#include "media/MicTake.h"
#include "media/SampleFolders.h"
#include "plugin/OfflineRender.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/MicTakes.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

bool Zarvine::HasMicTakes() const {
  return micTakes.HasFrames() || !unsavedTakes.current.IsEmpty() || !unsavedTakes.ended.empty();
}

std::vector<SeqItem> Zarvine::CollectMicTakes(std::string& message) {
  std::vector<SeqItem> clips;
  if (offlineRender.active) return clips;
  // Asked before the frames are read: all frames of a take that has ended by now are waiting.
  const bool records = transport.micTrackArmed && recordedMidi.recording && transport.playing;
  const uint64_t takeNumber = micTakes.takeNumber;
  if (micTakes.overflowed) {
    micTakes.overflowed = false;
    message =
        "Mic recording stopped because input arrived faster than it could be saved. The captured "
        "portion was kept.";
  }
  MicTake& take = unsavedTakes.current;
  const auto end = [&] {
    if (!take.IsEmpty()) unsavedTakes.ended.push_back(std::exchange(take, {}));
  };
  // What is sung to a frame of the song comes in later.
  std::deque<MicTakeFrame>& heard = unsavedTakes.heard;
  for (MicTakeFrame sung; micTakes.Read(sung);) {
    if (heard.empty() || heard.back().takeNumber != sung.takeNumber) {
      heard.assign(size_t(InputLatency() * sung.sampleRate), {.beat = -1});
    }
    heard.push_back(sung);
    MicTakeFrame frame = heard.front();
    heard.pop_front();
    if (frame.beat < 0) continue;  // nothing was heard yet
    frame.left = sung.left;
    frame.right = sung.right;
    if (!take.IsEmpty() && !take.IsContinuedBy(frame)) end();
    take.Add(frame);
  }
  if (!records || take.Last().takeNumber < takeNumber) end();
  if (!take.IsEmpty()) take.Grow(sampleFolders.userSamples);
  SaveMicTakes(clips);
  return clips;
}

// Takes that can't be written wait for the user.
void Zarvine::SaveMicTakes(std::vector<SeqItem>& clips) {
  std::deque<MicTake>& takes = unsavedTakes.ended;
  while (!takes.empty() && !unsavedTakes.isAsking) {
    MicTake& take = takes.front();
    if (!take.Save(sampleFolders.userSamples)) return AskForMicTake();
    SeqItem clip = take.Clip(settings.masterTempo);
    GetClipSample(clip.filePath);  // decoded before it is to be played
    // The take of another project is only kept.
    if (take.First().loadCount == micTakes.loadCount) clips.push_back(std::move(clip));
    takes.pop_front();
  }
}

void Zarvine::AskForMicTake() {
  SetMicTrackArmed(false);
  if (!GetUI()) return;
  unsavedTakes.isAsking = true;
  GetUI()->ShowMessageBox(
      "Could not save the microphone take to User Samples. Check available disk space and folder "
      "permissions. Try again?",
      "Mic SC Recording", iplug::igraphics::kYesNo, [this](int answer) {
        unsavedTakes.isAsking = false;  // the next tick tries again
        if (answer != iplug::igraphics::kResultYes) unsavedTakes.ended.pop_front();
        if (const auto quit = std::exchange(unsavedTakes.quit, {})) OnQuitRequested(quit);
      });
}

}  // namespace zarvine
