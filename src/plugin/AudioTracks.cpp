// Plays the arrangement's audio clips.
#include <algorithm>

#include "dsp/FrameMath.h"
#include "engine/ZarvineDSP.h"
#include "plugin/AudioBlock.h"
#include "plugin/Capture.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/OfflineRender.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ArrangementPlayer.h"
#include "plugin/arrangement/PlayingTrack.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// The first track, "MIC SC", joins the input; the others are heard.
void Zarvine::RenderArrangementAudio(double* left, double* right, bool inputSide) {
  const BeatBlock beats(player.Beats(), player.IsPlaying() ? block.frames : 0, block.tempo,
                        engines[0].sampleRate, project);
  const bool anySolo = IsAnythingSoloed();
  const int count = int(project.audioTracks.size());
  const int first = inputSide ? 0 : 1, last = inputSide ? 1 : std::max(count, kWaveformTracks);
  for (int t = first; t < last; ++t) {
    const double *soundLeft = nullptr, *soundRight = nullptr;
    double peak = 0;
    if (left && beats.last >= 0 && t < count) {
      const AudioTrackSlot& track = project.audioTracks[size_t(t)];
      const bool isHeard = !track.muted && (track.soloed || !anySolo);
      if (isHeard && playingTracks[size_t(t)].Render(track, beats, block.track)) {
        soundLeft = block.track.left.data();
        soundRight = block.track.right.data();
        Add(left, soundLeft, block.frames);
        Add(right ? right : left, soundRight, block.frames);
        peak = PeakOf(soundLeft, block.frames, PeakOf(soundRight, block.frames, 0));
      }
    }
    ShowTrack(t, soundLeft, soundRight, float(peak));
  }
}

bool Zarvine::IsAnythingSoloed() const {
  const auto isSoloed = [](const auto& track) { return track.soloed; };
  for (int o = 0; o < kOscillators; ++o) {
    if (GetParam(ParamIndex::Block(o, kSlotSolo))->Bool()) return true;
  }
  return std::any_of(project.tracks.begin(), project.tracks.end(), isSoloed) ||
         std::any_of(project.audioTracks.begin(), project.audioTracks.end(), isSoloed);
}

// Null is silence.
void Zarvine::ShowTrack(int track, const double* left, const double* right, float peak) {
  const size_t t = size_t(track);
  if (track + kTrackMeter < kLevelMeters) {
    iplug::Relaxed<float>& level = capture.levels[t + kTrackMeter];
    level = track == 0 ? std::max(float(level), peak) : peak;  // the first shows the input too
  }
  if (track >= kWaveformTracks) return;
  const float gain = waveforms.trackGain[t];
  if (waveforms.wantedTracks.load() >> track & 1) {
    waveforms.tracks[t].WriteDoubles(left, right, block.frames, gain, -1, -1);
  }
  if (WaveformTapSet* taps = offlineRender.waveforms) {
    taps->tracks[t].WriteDoubles(left, right, block.frames, gain, -1, -1);
    taps->writtenTracks |= 1u << track;
  }
}

}  // namespace zarvine
