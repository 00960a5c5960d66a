// Records the input beside the arrangement.
#include "plugin/arrangement/MicTakes.h"

#include "engine/ZarvineDSP.h"
#include "plugin/AudioBlock.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ArrangementPlayer.h"

namespace zarvine {

void Zarvine::SetMicTrackArmed(bool armed) {
  std::lock_guard lock(engineMutex);
  if (transport.micTrackArmed == armed) return;
  transport.micTrackArmed = armed;
  micTakes.EndTake();
}

void Zarvine::SetSequencerRecording(bool on) {
  std::lock_guard lock(engineMutex);
  if (recordedMidi.recording == on) return;
  recordedMidi.recording = on;
  requests.Ask(kRedrawTransport);
  micTakes.EndTake();
}

void Zarvine::RecordMicInputBlock(const double* left, const double* right) {
  const double rate = engines[0].sampleRate;
  const bool records = transport.micTrackArmed && recordedMidi.recording && player.IsPlaying() &&
                       !transport.countingIn && rate > 0;
  if (!records) return;
  MicTakeFrame frame;
  frame.beatsPerSample = BeatsPerFrame(block.tempo, rate);
  frame.sampleRate = rate;
  frame.takeNumber = micTakes.takeNumber;
  frame.loadCount = micTakes.loadCount;
  for (int i = 0; i < block.frames; ++i) {
    frame.beat = player.Beats()[size_t(i)];
    if (frame.beat < 0) continue;
    frame.left = float(left[i]);
    frame.right = float(right[i]);
    if (micTakes.Write(frame)) continue;
    micTakes.overflowed = true;
    SetMicTrackArmed(false);
    return;
  }
}

}  // namespace zarvine
