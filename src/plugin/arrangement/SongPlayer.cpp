#include "plugin/arrangement/SongPlayer.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "dsp/FrameMath.h"
#include "engine/ZarvineDSP.h"
#include "plugin/EditorRequests.h"
#include "plugin/LiveWaveformRing.h"

namespace zarvine {

namespace {
constexpr double kLatencyStep = 0.005;  // seconds; nobody hears less, and takes should meet
}

SongPlayer::SongPlayer(std::array<ZarvineDSP, kOscillators>& engines, EditorRequests& requests,
                       PlayNote playNote, Show show, FindSample find)
    : findSample(std::move(find)),
      player(std::move(playNote)),
      mEngines(engines),
      mRequests(requests),
      mShow(std::move(show)) {}

void SongPlayer::Start(double beat, int delay) {
  for (ZarvineDSP& engine : mEngines) engine.arpeggiator.ResyncToTransport();
  player.Start(beat, delay);
}

void SongPlayer::Publish() {
  transport.numerator = project.timeSigNumerator;
  transport.denominator = project.timeSigDenominator;
  transport.playing = player.IsPlaying();
  transport.position = player.Position();
  transport.beatClock = player.BeatClock();
  transport.queuedJump = player.QueuedJump();
  transport.leadsIntoLoop = player.LeadsIntoLoop();
}

void SongPlayer::Resync(int blockSize) {
  player.ReleaseAll();
  player.Prepare(blockSize);
}

void SongPlayer::FitBuffers(int frames) {
  mTrack.Grow(frames);
  mClips.Grow(frames);
  for (SpliceFade& splices : mSplices) splices.FitBuffers(frames);
}

void SongPlayer::Silence() {
  for (SpliceFade& splices : mSplices) splices.Clear();
}

void SongPlayer::SetMicArmed(bool armed) {
  if (transport.micTrackArmed == armed) return;
  transport.micTrackArmed = armed;
  micTakes.EndTake();
}

void SongPlayer::SetRecording(bool on) {
  if (recordedMidi.recording == on) return;
  recordedMidi.recording = on;
  mRequests.Ask(kRedrawTransport);
  micTakes.EndTake();
}

// ---- Once a block

void SongPlayer::Advance(const SongBlock& block) {
  mBlock = block;
  if (!mBlock.rendering) EndCountIn();
  const SongTurn turn = player.Advance(mBlock.frames, mBlock.sampleRate, mBlock.tempo);
  for (ZarvineDSP& engine : mEngines) engine.SetSongTurn(mBlock.leads ? turn : SongTurn{});
  Publish();
}

// The recording starts at the very frame at which the bar is over.
void SongPlayer::EndCountIn() {
  const int start = metronome.AdvanceCountIn(
      mBlock.frames, BeatsPerFrame(mBlock.tempo, mBlock.sampleRate), Meter::Of(project));
  if (start < 0) return;
  transport.countingIn = false;
  SetRecording(true);
  if (player.IsPlaying()) return;
  Start(transport.countInBeat, start);
  for (PlayingTrack& track : tracks) track.Restart();
  mRequests.Ask(kRedrawTransport);
}

void SongPlayer::RecordInput(const double* left, const double* right) {
  const bool records = transport.micTrackArmed && recordedMidi.recording && player.IsPlaying() &&
                       !transport.countingIn && !mBlock.rendering && mBlock.sampleRate > 0;
  if (!records && mStillSung == 0) return;
  const int late = int(std::lround(mBlock.inputLatency * mBlock.sampleRate));
  const bool isOther = std::abs(late - micTakes.late) > kLatencyStep * mBlock.sampleRate;
  if (mStillSung == 0 || (records && isOther)) micTakes.late = late;
  MicTakeFrame frame;
  frame.beatsPerSample = BeatsPerFrame(mBlock.tempo, mBlock.sampleRate);
  frame.sampleRate = mBlock.sampleRate;
  frame.takeNumber = micTakes.takeNumber;
  frame.loadCount = micTakes.loadCount;
  for (int i = 0; i < mBlock.frames; ++i) {
    frame.beat = records ? player.Beats()[size_t(i)] : -1;
    if (frame.beat < 0 && mStillSung == 0) continue;
    mStillSung = frame.beat < 0 ? mStillSung - 1 : int(micTakes.late);
    frame.left = float(left[i]);
    frame.right = float(right[i]);
    if (micTakes.Write(frame)) continue;
    micTakes.overflowed = true;
    mStillSung = 0;
    SetMicArmed(false);
    return;
  }
}

// The first track, "MIC SC", joins the input: it modulates whatever is soloed. The others are
// heard.
void SongPlayer::RenderAudio(double* left, double* right, bool inputSide) {
  const BeatBlock beats(player.Beats(), player.IsPlaying() ? mBlock.frames : 0, mBlock.tempo,
                        mBlock.sampleRate, Played());
  SpliceFade& splices = mSplices[inputSide];
  const bool plays = beats.last >= 0, mayBeHeard = plays || splices.IsHeard();
  const bool anySolo =
      !inputSide && mayBeHeard && (mBlock.oscillatorsSoloed || IsAnyTrackSoloed(Played()));
  const int count = int(Played().audioTracks.size());
  const int first = inputSide ? 0 : 1, last = inputSide ? 1 : std::max(count, kWaveformTracks);
  if (mayBeHeard) mClips.Clear(mBlock.frames);
  bool sounds = false;
  for (int t = first; t < last; ++t) {
    if (!plays || t >= count || !RenderTrack(t, beats, anySolo, splices)) {
      mShow(t, nullptr, nullptr, 0);
      continue;
    }
    sounds = true;
    const double *const trackLeft = mTrack.left.data(), *const trackRight = mTrack.right.data();
    Add(mClips.left.data(), trackLeft, mBlock.frames);
    Add(mClips.right.data(), trackRight, mBlock.frames);
    const double peak = PeakOf(trackLeft, mBlock.frames, PeakOf(trackRight, mBlock.frames, 0));
    mShow(t, trackLeft, trackRight, float(peak));
  }

  if (!sounds && !splices.IsHeard()) return;
  const bool soloMoves = !inputSide && std::exchange(mAnySolo, anySolo) != anySolo;
  if (!sounds || soloMoves) splices.Cut(0);
  splices.Process(mClips, mBlock.frames, mBlock.sampleRate);
  if (!right) right = left;
  if (left) Add(left, mClips.left.data(), mBlock.frames);
  if (right) Add(right, mClips.right.data(), mBlock.frames);
}

// Renders a track into mTrack; false when nothing of it is heard.
bool SongPlayer::RenderTrack(int t, const BeatBlock& beats, bool anySolo, SpliceFade& splices) {
  const AudioTrackSlot& track = Played().audioTracks[size_t(t)];
  if (track.muted || (anySolo && !track.soloed)) return false;
  return tracks[size_t(t)].Render(track, beats, mTrack, splices);
}

void SongPlayer::RenderClicks(double* left, double* right, int key) {
  if (mBlock.rendering) return;
  const bool records =
      recordedMidi.recording || transport.micTrackArmed || recordedMidi.armedTracks;
  const bool ticks = metronome.enabled && records && player.IsPlaying();
  metronome.Render(left, right, mBlock.frames, ticks ? player.Beats().data() : nullptr,
                   BeatsPerFrame(mBlock.tempo, mBlock.sampleRate), Meter::Of(project),
                   (key % 12 + 12) % 12, mBlock.sampleRate);
}

}  // namespace zarvine
