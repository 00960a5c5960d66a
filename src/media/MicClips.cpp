// Saves what the microphone's track recorded and makes clips of it.
#include <chrono>
#include <thread>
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

namespace {
constexpr std::chrono::milliseconds kPause{1};
constexpr int kMorePauses = 100;  // than the sound should take, until the device is given up
}  // namespace

bool Zarvine::HasMicTakes() const {
  return micTakes.HasFrames() || unsavedTakes.heard.IsStillSung() ||
         !unsavedTakes.current.IsEmpty() || !unsavedTakes.ended.empty();
}

std::vector<SeqItem> Zarvine::CollectMicTakes(std::string& message) {
  std::vector<SeqItem> clips;
  if (offlineRender.active) return clips;
  const auto records = [this] {
    return transport.micTrackArmed && recordedMidi.recording && transport.playing;
  };
  // Asked before the frames are read: all frames of a take that has ended by now are waiting.
  const bool hasEnded = !records();
  const uint64_t takeNumber = micTakes.takeNumber;
  if (micTakes.overflowed) {
    micTakes.overflowed = false;
    message =
        "Mic recording stopped because input arrived faster than it could be saved. The captured "
        "portion was kept.";
  }
  UnsavedTakes& takes = unsavedTakes;
  takes.Read(micTakes);
  // The end of a take has been sung, but is still on its way.
  int pauses = int(InputLatency() * 1000) + kMorePauses;
  for (; pauses > 0 && takes.heard.IsStillSung() && !records(); --pauses) {
    std::this_thread::sleep_for(kPause);
    takes.Read(micTakes);
  }
  const bool isOver = hasEnded && !records();
  MicTake& take = takes.current;
  if (isOver || (take.Last().takeNumber < takeNumber && !takes.heard.IsStillSung())) takes.End();
  if (isOver) takes.heard.Clear();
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
      "permissions. Without another try the take is lost. Try again?",
      "Mic SC Recording", iplug::igraphics::kYesNo, [this](int answer) {
        unsavedTakes.isAsking = false;  // the next tick tries again
        if (answer != iplug::igraphics::kResultYes) unsavedTakes.ended.pop_front();
        if (const auto quit = std::exchange(unsavedTakes.quit, {})) OnQuitRequested(quit);
      });
}

}  // namespace zarvine
