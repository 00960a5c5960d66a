#pragma once

#include <memory>
#include <vector>

#include "dsp/StereoBuffer.h"
#include "dsp/StretchCache.h"
#include "plugin/arrangement/ClipCrossfades.h"
#include "plugin/arrangement/ClipSample.h"
#include "plugin/arrangement/SpliceFade.h"

namespace zarvine {

// Where the arrangement is in a block.
struct BeatBlock {
  BeatBlock(const std::vector<double>& beats, int frames, double tempo, double sampleRate,
            const ProjectSnapshot& project);

  const std::vector<double>& beats;  // of each frame; -1 where nothing plays
  int frames;
  double tempo;  // BPM, that plays; clips are placed at the project's own
  double projectTempo;
  double sampleRate;     // Hz
  double projectLength;  // beats
  double first, last;    // of all beats in the block; last is below 0 where nothing plays
};

// The clips of an audio track as they play. It goes with the track of the project that it was made
// for.
class PlayingTrack {
 public:
  PlayingTrack() = default;  // without clips
  // `find` gives the sample of a file, or null. It may take its time: not for the audio thread.
  template <typename Find>
  PlayingTrack(const AudioTrackSlot& track, Find&& find) : mClips(track.clips.size()) {
    auto fades = BuildClipCrossfades(track);
    for (size_t c = 0; c < mClips.size(); ++c) {
      mClips[c].fades = std::move(fades[c]);
      mClips[c].sample = find(track.clips[c].filePath);
      mClips[c].copies = CopiesFor(track.clips[c], mClips[c].sample.get());
      mClips[c].wholeStart = track.clips[c].start;
      for (size_t first = 0; first < c; ++first) {
        if (!track.clips[c].IsNextPartOf(track.clips[first])) continue;
        mClips[c].wholeStart = mClips[first].wholeStart;
      }
    }
  }

  // Clips that stay as they were play on without a break.
  void Continue(const PlayingTrack& before, const AudioTrackSlot& trackBefore,
                const AudioTrackSlot& track);
  void Restart();  // after a jump

  // Overwrites `sound`. False: the track is silent, and `sound` stays as it is. `splices` are told
  // where clips begin, end and go on at another place.
  bool Render(const AudioTrackSlot& track, const BeatBlock& block, StereoBuffer& sound,
              SpliceFade& splices);

 private:
  // Stretched sound is read by a clock that runs on when the tempo changes: since this beat, from
  // this time (frames of the file) on.
  struct Stretch {
    StretchCache grains;
    double clockBeat = 0, clockTime = 0;
    double nextBeat = -1;  // at which it runs on
    int sounding = -1;     // grains; -1 at its own speed
  };
  struct Clip {
    std::shared_ptr<const ClipSample> sample;
    const ClipSample::Copies* copies = nullptr;  // null: it never plays so fast
    std::vector<FadeWindow> fades;
    double wholeStart = 0;  // beat of the first part, if it was split
    Stretch stretch;
    double nextBeat = -1;   // that it plays if it just goes on; -1 while it is silent
    int64_t nextFrame = 0;  // of the track, after the last one that it played
    int softness = 0;       // see SoundCopies
  };
  static const ClipSample::Copies* CopiesFor(const SeqItem& item, const ClipSample* sample);
  void RenderClip(const AudioTrackSlot& track, size_t index, const BeatBlock& block,
                  StereoBuffer& sound, SpliceFade& splices);
  const Stretch* FindFirstPart(const AudioTrackSlot& track, size_t index, int64_t frame) const;

  std::vector<Clip> mClips;
  int64_t mFrame = 0;  // at the start of the block
};

}  // namespace zarvine
