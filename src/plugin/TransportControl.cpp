// Starts, stops and moves the arrangement.
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "plugin/OfflineRender.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/SongPlayer.h"

namespace zarvine {

namespace {

double FiniteBeat(double beat) { return std::isfinite(beat) ? beat : 0; }

// Empty where the numbers make no range.
BeatRange Range(double start, double end) {
  const BeatRange range{start, end};
  const bool isValid = start >= 0 && !range.IsEmpty() && std::isfinite(end);
  return isValid ? range : BeatRange{};
}

}  // namespace

void Zarvine::SetSequencerPlaying(bool playing, double beat) {
  std::lock_guard lock(engineMutex);
  if (offlineRender.IsActiveElsewhere()) return;  // the transport is the render's
  if (playing) {
    SettleAutomation();
    song.Start(FiniteBeat(beat), 0);
  } else {
    micTakes.EndTake();
    player.Stop(FiniteBeat(beat));
    ReturnAutomation();
  }
  for (PlayingTrack& track : playingTracks) track.Restart();
  song.Publish();
  requests.Ask(kRedrawTransport);
}

void Zarvine::QueueSequencerJump(double target, double quantum, double loopStart, double loopEnd) {
  std::lock_guard lock(engineMutex);
  if (offlineRender.IsActiveElsewhere()) return;  // the transport is the render's
  const BeatRange loop = Range(loopStart, loopEnd);
  target = FiniteBeat(target);
  if (loop.IsEmpty()) target = WrapBeatIntoLoop(player.Schedule(), std::round(target));
  player.QueueJump(target, quantum, loop);
  song.Publish();
}

void Zarvine::CancelSequencerJump() {
  std::lock_guard lock(engineMutex);
  player.CancelJump();
  song.Publish();
}

void Zarvine::SetLoopFromPlayhead(bool arm, double firstEnd, double nextStart, double nextEnd) {
  std::lock_guard lock(engineMutex);
  if (offlineRender.IsActiveElsewhere()) return;  // the transport is the render's
  player.PlayIntoLoop(FiniteBeat(firstEnd), arm ? Range(nextStart, nextEnd) : BeatRange{});
  song.Publish();
}

void Zarvine::SetLoopRange(double start, double end) {
  std::lock_guard lock(engineMutex);
  player.SetLoop(Range(start, end), Meter::Of(project).BarLength());
  song.Publish();
}

// ---- Counting in

void Zarvine::StartCountIn(double beat) {
  std::lock_guard lock(engineMutex);
  if (offlineRender.IsActiveElsewhere()) return;  // the transport is the render's
  SettleAutomation();
  metronome.StartCountIn();
  transport.countInBeat = WrapBeatIntoLoop(player.Schedule(), FiniteBeat(beat));
  transport.countingIn = true;
}

void Zarvine::StopCountIn() {
  std::lock_guard lock(engineMutex);
  metronome.StopCountIn();
  transport.countingIn = false;
}

// ---- Recording

void Zarvine::SetMicTrackArmed(bool armed) {
  std::lock_guard lock(engineMutex);
  song.SetMicArmed(armed);
}

void Zarvine::SetSequencerRecording(bool on) {
  std::lock_guard lock(engineMutex);
  song.SetRecording(on);
}

}  // namespace zarvine
