#include "engine/ZarvineDSP.h"
#include "plugin/AudioBlock.h"
#include "plugin/Capture.h"
#include "plugin/Metronome.h"
#include "plugin/OfflineRender.h"
#include "plugin/PreviewSound.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {
constexpr double kFadeSeconds = 0.002;
}  // namespace

// Ends every sound, whatever has happened. The patch, the chord and the scale stay.
void Zarvine::Panic() {
  std::lock_guard lock(engineMutex);
  if (offlineRender.IsActiveElsewhere()) return;  // what sounds belongs into its file
  SetSequencerPlaying(false, transport.position);
  SettleAutomation();
  StopCountIn();
  metronome.EndClick();
  preview.Stop();
  ResetRate();
  block.ForEachCut([&](CutFade& cut) {
    // What was heard has no place in a render, nor its end in what is heard.
    offlineRender.active ? cut.Clear() : cut.Begin(int(kFadeSeconds * engines[0].sampleRate));
  });
  ForgetHeldKeys();
  for (auto& level : capture.levels) level = 0.0f;
}

}  // namespace zarvine
