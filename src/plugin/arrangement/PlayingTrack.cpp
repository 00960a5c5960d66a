#include "plugin/arrangement/PlayingTrack.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "dsp/SampleReader.h"

namespace zarvine {

namespace {

struct StereoGain {
  float left, right;
};

StereoGain GainAt(const AudioTrackSlot& track, double beat, double projectLength) {
  float gain = track.gain, pan = 0.5f;
  for (const AutomationLane& lane : track.lanes) {
    if (lane.bypass || lane.points.empty()) continue;
    const float value = std::clamp(lane.ValueAt(float(beat), float(projectLength)), 0.0f, 1.0f);
    if (lane.target == kVolumeTarget) gain = 2 * value;
    if (lane.target == kPanTarget) pan = value;
  }
  return {std::min(2 * (1 - pan), 1.0f) * gain, std::min(2 * pan, 1.0f) * gain};
}

// Two grains sound at a time, and break off at the end of the file: how many have not reached it.
// -1 where the sound is read as it is.
int SoundingGrains(const StretchCache& grains, double time) {
  if (!grains.valid) return -1;
  const double within = time - double(grains.grainIndex) * grains.grainLength;
  return int(grains.view.Covers(grains.oldStart + grains.grainLength + within)) +
         int(grains.view.Covers(grains.newStart + within));
}

}  // namespace

BeatBlock::BeatBlock(const std::vector<double>& beats, int frames, double tempo, double sampleRate,
                     const ProjectSnapshot& project)
    : beats(beats),
      frames(frames),
      tempo(std::clamp(tempo, kSlowestTempo, kFastestTempo)),
      projectTempo(std::clamp(project.tempo, kSlowestTempo, kFastestTempo)),
      sampleRate(sampleRate > 0 ? sampleRate : 44100),
      projectLength(project.length),
      first(std::numeric_limits<double>::infinity()),
      last(-1) {
  for (size_t i = 0; i < size_t(frames); ++i) {
    if (beats[i] >= 0) first = std::min(first, beats[i]);
    last = std::max(last, beats[i]);
  }
}

// The device may have any usual rate, and the song may be played faster than it was made.
const ClipSample::Copies* PlayingTrack::CopiesFor(const SeqItem& item, const ClipSample* sample) {
  constexpr double kLowestRate = 44100;
  if (!sample) return nullptr;
  const double step = sample->sampleRate / kLowestRate * (item.resample ? item.Speed() : 1);
  return SoundCopies::SoftnessFor(step) > 0 ? &sample->FastCopies() : nullptr;
}

void PlayingTrack::Continue(const PlayingTrack& before, const AudioTrackSlot& trackBefore,
                            const AudioTrackSlot& track) {
  for (size_t b = 0; b < before.mClips.size(); ++b) {
    const Clip& playing = before.mClips[b];
    // Several edits may come between two blocks.
    const bool plays = playing.stretch.grains.valid && playing.nextFrame == before.mFrame;
    if (!plays) continue;
    for (size_t c = 0; c < mClips.size(); ++c) {
      Clip& clip = mClips[c];
      // Where parts of one clip overlap, each goes on as itself.
      const bool isOwn = track.clips[c].start == trackBefore.clips[b].start;
      if (clip.sample != playing.sample || (clip.stretch.grains.valid && !isOwn) ||
          !track.clips[c].PlaysOn(trackBefore.clips[b], playing.stretch.nextBeat)) {
        continue;
      }
      clip.stretch = playing.stretch;
      clip.softness = playing.softness;
      clip.nextFrame = playing.nextFrame;
    }
  }
  mFrame = before.mFrame;
}

void PlayingTrack::Restart() {
  for (Clip& clip : mClips) {
    clip.stretch = {};
    clip.nextBeat = -1;
  }
}

bool PlayingTrack::Render(const AudioTrackSlot& track, const BeatBlock& block, StereoBuffer& sound,
                          SpliceFade& splices) {
  bool sounds = false;
  for (size_t c = 0; c < mClips.size(); ++c) {
    const SeqItem& item = track.clips[c];
    Clip& clip = mClips[c];
    const bool plays = clip.sample && item.start <= block.last && item.End() > block.first;
    if (!plays) {
      if (clip.nextBeat >= 0) splices.Cut(0);
      clip.nextBeat = -1;
      continue;
    }
    if (!sounds) sound.Clear(block.frames);
    sounds = true;
    RenderClip(track, c, block, sound, splices);
  }
  mFrame += block.frames;
  return sounds;
}

// A clip that was split goes on in its second part as if it were whole: this is how the first one
// plays, if it ended just before `frame`. Null: none did.
const PlayingTrack::Stretch* PlayingTrack::FindFirstPart(const AudioTrackSlot& track, size_t index,
                                                         int64_t frame) const {
  const SeqItem& item = track.clips[index];
  for (size_t c = 0; c < index; ++c) {
    const Clip& first = mClips[c];
    if (first.stretch.grains.valid && first.sample == mClips[index].sample &&
        item.IsNextPartOf(track.clips[c]) && std::abs(frame - first.nextFrame) < 2) {
      return &first.stretch;
    }
  }
  return nullptr;
}

void PlayingTrack::RenderClip(const AudioTrackSlot& track, size_t index, const BeatBlock& block,
                              StereoBuffer& sound, SpliceFade& splices) {
  const SeqItem& item = track.clips[index];
  Clip& clip = mClips[index];
  const ClipSample& sample = *clip.sample;
  SampleReader view{sample.left.data(), sample.right.empty() ? nullptr : sample.right.data(),
                    sample.Frames(), sample.sampleRate, item.reverse};
  const double start = item.start, length = item.length;
  const double rate = item.Speed();
  // The clip lies in the music: its place in the file follows the beats, whatever the tempo.
  const double framesPerBeat = 60 / block.projectTempo * sample.sampleRate;
  // Backwards a clip begins where it would end. Positions then count from the end of the file.
  const double firstFrame = item.reverse
                                ? view.frames - (length * rate + item.offset) * framesPerBeat
                                : item.offset * framesPerBeat;
  const auto frameAt = [&](double beat) {
    return (beat - start) * framesPerBeat * rate + firstFrame;
  };
  const double clockRate = 60 / block.tempo * sample.sampleRate;  // frames a beat, at own pitch
  const double speed = rate * block.tempo / block.projectTempo;
  auto& [grains, clockBeat, clockTime, nextBeat, sounding] = clip.stretch;
  const auto offsetNow = [&] { return frameAt(clockBeat) - clockTime * speed; };
  if (item.resample) grains.Invalidate();

  const double step = block.tempo / 60 / block.sampleRate;  // beats
  if (clip.copies) {
    view.leftCopies = &clip.copies->left;
    view.rightCopies = &clip.copies->right;
    view.softness = SoundCopies::SoftnessFor(item.resample ? step * framesPerBeat * rate
                                                           : sample.sampleRate / block.sampleRate);
    if (std::exchange(clip.softness, view.softness) != view.softness) splices.Cut(0);
  }
  for (size_t i = 0; i < size_t(block.frames); ++i) {
    const double beat = block.beats[i], frame = frameAt(beat);
    // No beat where nothing plays. A clip may be longer than its file, often by a frame.
    const bool plays = beat >= start && beat < item.End() && frame >= 0 && frame <= view.frames - 1;
    const bool goesOn = plays ? std::abs(beat - clip.nextBeat) < step / 2 : clip.nextBeat < 0;
    if (!goesOn) splices.Cut(int(i));
    clip.nextBeat = plays ? beat + step : -1;
    if (!plays) continue;
    clip.nextFrame = mFrame + int64_t(i) + 1;
    float left = 0, right = 0;
    if (item.resample) {
      left = view.Read(view.left, frame);
      right = view.right ? view.Read(view.right, frame) : left;
    } else {
      if (std::abs(beat - nextBeat) >= step / 2) {  // after a jump the clock begins anew
        const Stretch* first =
            beat - start < step ? FindFirstPart(track, index, mFrame + int64_t(i)) : nullptr;
        clip.stretch = first ? *first : Stretch();
      }
      if (!grains.valid) {
        clockBeat = clip.wholeStart;
        clockTime = 0;
      } else if (grains.speed != speed || grains.offset != offsetNow()) {
        // The tempo changed, or the clip was split: grains go on from where they are.
        clockBeat = beat;
        clockTime = grains.expectedTime;
        grains.speed = speed;
        grains.offset = frame - clockTime * speed;
      }
      nextBeat = beat + step;
      const double time = (beat - clockBeat) * clockRate + clockTime;
      SampleReader::ReadStretched(grains, view, time, sample.sampleRate / block.sampleRate,
                                  offsetNow(), speed, left, right);
      const int before = std::exchange(sounding, SoundingGrains(grains, time));
      if (sounding != before) splices.Cut(int(i));
    }
    StereoGain gain = GainAt(track, beat, block.projectLength);
    for (const FadeWindow& fade : clip.fades) {
      const float amount = fade.GainAt(beat);
      gain.left *= amount;
      gain.right *= amount;
    }
    const StereoValue now{gain.left * left, gain.right * right};
    if (!goesOn && frame < step * framesPerBeat * rate) splices.BeginFile(int(i), now);
    sound.left[i] += now.left;
    sound.right[i] += now.right;
  }
}

}  // namespace zarvine
