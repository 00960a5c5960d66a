// Moves the arrangement on, block by block, and plays its notes.
#include "engine/ZarvineDSP.h"
#include "plugin/AudioBlock.h"
#include "plugin/HeldKeys.h"
#include "plugin/Metronome.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ArrangementPlayer.h"
#include "plugin/arrangement/PlayingTrack.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

using iplug::IMidiMsg;

void Zarvine::AdvanceTransport(int frames, double tempo) {
  const double rate = engines[0].sampleRate;
  if (!block.rendering) EndCountIn(frames, BeatsPerFrame(tempo, rate));
  const SongTurn turn = player.Advance(frames, rate, tempo);
  for (ZarvineDSP& engine : engines) engine.SetSongTurn(turn);
  PublishTransport();
}

// The recording starts at the very frame at which the bar is over.
void Zarvine::EndCountIn(int frames, double beatsPerFrame) {
  const int start = metronome.AdvanceCountIn(frames, beatsPerFrame, Meter::Of(project));
  if (start < 0) return;
  transport.countingIn = false;
  SetSequencerRecording(true);
  if (player.IsPlaying()) return;
  StartArrangement(transport.countInBeat, start);
  for (PlayingTrack& track : playingTracks) track.Restart();
  requests.Ask(kRedrawTransport);
}

void Zarvine::PublishTransport() {
  transport.numerator = project.timeSigNumerator;
  transport.denominator = project.timeSigDenominator;
  transport.playing = player.IsPlaying();
  transport.position = player.Position();
  transport.beatClock = player.BeatClock();
  transport.queuedJump = player.QueuedJump();
}

// The engines fall silent with a reset; what should sound starts again after it.
void Zarvine::ResyncArrangement() {
  player.ReleaseAll();
  player.Prepare(GetBlockSize());
}

void Zarvine::PlayLaneNote(const LaneNote& note, int offset) {
  if (note.lane >= kOscillators) return;
  const int root = player.Schedule().laneTrack[size_t(note.lane)];
  const bool joinsRoot = note.continues && root != note.lane && root < kOscillators &&
                         !engines[size_t(root)].arpeggiator.IsIdle();
  const auto message = IMidiMsg::Make(note.noteOn ? IMidiMsg::kNoteOn : IMidiMsg::kNoteOff, 0,
                                      note.pitch, note.velocity, offset);
  heldKeys.PlayFor(HeldKeys::kArrangement, note.lane, message,
                   {.sourceKey = note.sourcePitch, .sequenced = true, .keepPattern = joinsRoot});
}

}  // namespace zarvine
