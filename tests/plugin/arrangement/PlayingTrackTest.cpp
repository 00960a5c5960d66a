/*
 * Renders audio clips through a PlayingTrack and measures the sound: pitch, peaks, steps between
 * samples, or equality with another rendering. A PlayingTrack keeps state from block to block, so
 * blocks are rendered in order, and after an edit a new one takes over through Continue. Play()
 * does this for a whole track, while tests that need jumps, or an edit at a certain frame, run
 * their own loop. Most of them compare with a simpler case, such as a whole clip for a split one
 * or a fresh track for one that jumped.
 */
#include "plugin/arrangement/PlayingTrack.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <utility>

#include "support/Sound.h"

namespace zarvine {
namespace {

constexpr double kRate = 48000, kBeat = 24000;  // at 120 BPM

using Samples = std::shared_ptr<const ClipSample>;

// Only the left channel is filled, and the track plays it on both sides. The amplitude is 0.5, so
// the tests take a peak above 0.4 as the full tone.
Samples Tone(double hz, double seconds, double sampleRate = kRate) {
  auto sample = std::make_shared<ClipSample>();
  sample->sampleRate = sampleRate;
  for (int i = 0; i < int(seconds * sampleRate); ++i) {
    sample->left.push_back(float(0.5 * std::sin(2 * std::numbers::pi * hz * i / sampleRate)));
  }
  return sample;
}

SeqItem Clip(float start, float length) {
  SeqItem clip;
  clip.start = start;
  clip.length = length;
  clip.filePath = "tone.wav";
  return clip;
}

// What a track plays from beat 0 on. `edited`: something else in the project changes all the time,
// twice before each block.
Sound Play(
    const AudioTrackSlot& track, const Samples& sample, double beats, int blockSize = 480,
    const std::function<double(double beat)>& tempoAt = [](double) { return 120.0; },
    bool edited = false) {
  // Answers with the same sample for whatever path it is asked.
  const auto find = [&](const std::string&) { return sample; };
  PlayingTrack playing(track, find);
  Sound sound;
  sound.channels.resize(2);
  StereoBuffer buffer;
  buffer.Grow(blockSize);
  SpliceFade splices;  // the pieces alone are looked at here
  splices.FitBuffers(blockSize);
  std::vector<double> beatOfFrame(static_cast<size_t>(blockSize));
  const ProjectSnapshot project;  // 16 beats at 120 BPM
  // The small margin keeps rounding in the sum of steps from adding one more block at the end.
  for (double beat = 0; beat < beats - 1e-9;) {
    // The tempo is asked for once a block and holds for its frames, as a host would hand it over.
    const double tempo = tempoAt(beat), step = tempo / 60 / kRate;
    for (int i = 0; i < blockSize; ++i) beatOfFrame[size_t(i)] = beat + i * step;
    beat += blockSize * step;
    const BeatBlock block(beatOfFrame, blockSize, tempo, kRate, project);
    // The second handover comes before the first has rendered anything, so Continue must pass on
    // state that it has only just received itself.
    for (int edits = 0; edited && edits < 2; ++edits) {
      PlayingTrack next(track, find);
      next.Continue(playing, track, track);
      playing = std::move(next);
    }
    // When Render returns false the block counts as silent, and the buffer is cleared so that the
    // sound of the block before is not heard again.
    if (!playing.Render(track, block, buffer, splices)) buffer.Clear(blockSize);
    sound.channels[0].insert(sound.channels[0].end(), buffer.left.begin(), buffer.left.end());
    sound.channels[1].insert(sound.channels[1].end(), buffer.right.begin(), buffer.right.end());
  }
  return sound;
}

TEST(PlayingTrack, ClipsPlayAtTheirBeatPitchAndLength) {
  const struct {
    const char* what;
    double fileRate;
    std::function<void(SeqItem&)> change;
    double hz;
  } cases[] = {
      {"as it is", 48000, [](SeqItem&) {}, 440},
      {"of another rate", 44100, [](SeqItem&) {}, 440},
      {"resampled", 48000, [](SeqItem& clip) { clip.rate = 2; }, 880},
      {"backwards", 48000, [](SeqItem& clip) { clip.reverse = true; }, 440},
      {"resampled backwards", 48000, [](SeqItem& clip) { clip.rate = 2, clip.reverse = true; },
       880},
      {"stretched", 48000, [](SeqItem& clip) { clip.rate = 2, clip.resample = false; }, 440},
      {"stretched backwards", 44100,
       [](SeqItem& clip) { clip.rate = 0.5f, clip.resample = false, clip.reverse = true; }, 440},
  };
  for (const auto& c : cases) {
    AudioTrackSlot track;
    // The clip runs from beat 1 to 3, frames 24000 to 72000. It must sound up to both edges and be
    // exactly silent outside them. Rate 2 doubles the pitch only when the clip is resampled.
    track.clips = {Clip(1, 2)};
    track.clips[0].offset = 0.5f;
    c.change(track.clips[0]);
    const Sound sound = Play(track, Tone(440, 3, c.fileRate), 4);
    EXPECT_NEAR(sound.Frequency(0, 30000, 70000), c.hz, 1) << c.what;
    EXPECT_EQ(sound.Peak(0, 0, 24000), 0) << c.what;
    EXPECT_GT(sound.Peak(0, 24000, 24200), 0.4) << c.what;
    EXPECT_GT(sound.Peak(0, 71800, 72000), 0.4) << c.what;
    EXPECT_EQ(sound.Peak(0, 72000), 0) << c.what;
  }
}

// A host's tempo may be another one than the project's, and change.
TEST(PlayingTrack, ClipsKeepTheirPlaceInTheMusicAtEveryTempo) {
  auto steps = std::make_shared<ClipSample>();  // its value tells the beat at 120 BPM
  steps->sampleRate = kRate;
  // The ramp rises from 0 to 1 over 8 beats, so a sample's value tells which part of the file is
  // playing.
  for (int i = 0; i < 8 * int(kBeat); ++i) steps->left.push_back(float(i / kBeat) / 8);
  AudioTrackSlot track;
  track.clips = {Clip(1, 3)};
  track.clips[0].offset = 2;
  const Sound slow = Play(track, steps, 4, 480, [](double) { return 60.0; });
  for (const double beat : {1.25, 2.0, 3.5}) {
    // At 60 BPM a beat takes 48000 frames. The offset puts beat 1 of the project on beat 2 of the
    // file, so project beat 2, at frame 96000, reads 3 / 8.
    const size_t frame = size_t(beat * 2 * kBeat);
    EXPECT_NEAR(slow.channels[0][frame], (beat + 1) / 8, 1e-3) << beat;
  }

  track.clips[0].resample = false;
  const Sound ramp = Play(track, Tone(220, 6), 4, 480, [](double beat) { return 100 + 10 * beat; });
  EXPECT_NEAR(ramp.Frequency(0, 60000, 80000), 220, 2);
  // A 220 Hz sine of amplitude 0.5 changes by at most 0.0144 a frame. Twice that leaves room for
  // stretching but not for a click.
  EXPECT_LT(ramp.SteepestStep(0, 40000, 90000), 0.03);
}

// As a song does that loops in a host, after the host has become slower.
TEST(PlayingTrack, AStretchedClipBeginsAnewAfterAJump) {
  constexpr int kBlock = 480;
  const Samples tone = Tone(97, 6);
  const auto find = [&](const std::string&) { return tone; };
  const ProjectSnapshot project;
  AudioTrackSlot track;
  track.clips = {Clip(0, 6)};
  track.clips[0].resample = false;
  track.clips[0].rate = 1.2f;
  StereoBuffer buffer;
  buffer.Grow(kBlock);
  SpliceFade splices;
  splices.FitBuffers(kBlock);
  std::vector<double> beats(kBlock);
  const auto play = [&](const AudioTrackSlot& track, PlayingTrack& playing, double from, double to,
                        double tempo) {
    std::vector<double> sound;
    const double step = tempo / 60 / kRate;
    for (double beat = from; beat < to; beat += kBlock * step) {
      for (int i = 0; i < kBlock; ++i) beats[size_t(i)] = beat + i * step;
      playing.Render(track, BeatBlock(beats, kBlock, tempo, kRate, project), buffer, splices);
      sound.insert(sound.end(), buffer.left.begin(), buffer.left.begin() + kBlock);
    }
    return sound;
  };
  PlayingTrack looped(track, find), fresh(track, find);
  play(track, looped, 0, 2, 180);
  // The slower tempo changes how fast the file is consumed, and leaves the stretcher in a state
  // that a jump back to 0.5 must not carry over.
  play(track, looped, 2, 4, 60);
  const std::vector<double> expected = play(track, fresh, 0.5, 2, 60);
  // The sound must be there within the first block after the jump, not delayed until the stretcher
  // has filled up.
  EXPECT_GT(*std::max_element(expected.begin(), expected.begin() + kBlock), 0.1);
  // Equal to the last bit: nothing of what was played before may remain.
  EXPECT_EQ(play(track, looped, 0.5, 2, 60), expected);

  AudioTrackSlot parts;
  parts.clips = {track.clips[0], track.clips[0]};
  parts.clips[0].length = parts.clips[1].start = 0.25f;
  parts.clips[1].length -= 0.25f;
  // The second part begins 0.25 beats later, and at rate 1.2 this is 0.3 further into the file.
  // Starting at 0.5, in the middle of that part, must sound like the whole clip.
  parts.clips[1].offset = 0.25f * track.clips[0].rate;
  PlayingTrack split(parts, find);
  const std::vector<double> sound = play(parts, split, 0.5, 2, 60);
  for (size_t i = 0; i < sound.size(); ++i) ASSERT_NEAR(sound[i], expected[i], 1e-3) << i;
}

TEST(PlayingTrack, ClipsPlayOnWhileOthersAreEdited) {
  AudioTrackSlot track;
  track.clips = {Clip(1, 3)};
  track.clips[0].rate = 1.1f;
  for (const bool resample : {true, false}) {
    track.clips[0].resample = resample;
    const auto play = [&](bool edited) {
      return Play(
                 track, Tone(200, 3), 4, 480, [](double) { return 120.0; }, edited)
          .channels;
    };
    // Exact equality: a handover may not restart, shift or fade a clip that did not change.
    EXPECT_EQ(play(true), play(false)) << resample;
  }
}

// As SPLIT does it, twice.
TEST(PlayingTrack, SplitClipsSoundAsIfTheyWereWhole) {
  const Samples tone = Tone(97, 6);
  for (const bool reverse : {false, true}) {
    for (const float rate : {0.8f, 1.3f}) {
      AudioTrackSlot whole;
      whole.clips = {Clip(0.5f, 3)};
      whole.clips[0].resample = false;
      whole.clips[0].reverse = reverse;
      whole.clips[0].rate = rate;
      whole.clips[0].offset = 1;
      AudioTrackSlot parts;
      // The middle part lasts 1/128 beat, 187.5 frames, which is less than a block of 480, so up
      // to three parts meet in one block. These fractions are exact in binary, so the parts touch
      // without a rounding gap.
      for (const auto& [from, to] :
           {std::pair{0.0f, 0.7109375f}, {0.7109375f, 0.71875f}, {0.71875f, 3.0f}}) {
        SeqItem& clip = parts.clips.emplace_back(whole.clips[0]);
        clip.start += from;
        clip.length = to - from;
        // A reversed clip plays the end of its stretch of the file first, so the part that is
        // heard first needs the largest offset. For 0 to 0.7109375 at rate 0.8 it is 1 + 2.2890625
        // * 0.8 = 2.83125.
        clip.offset += (reverse ? 3 - to : from) * rate;
      }
      for (const int blockSize : {480, 64, 4000}) {
        const Sound expected = Play(whole, tone, 4, blockSize);
        const Sound split = Play(parts, tone, 4, blockSize);
        for (size_t i = 0; i < 96000; ++i) {
          ASSERT_NEAR(split.channels[0][i], expected.channels[0][i], 1e-3)
              << i << " " << rate << " " << reverse << " " << blockSize;
        }
      }
      // A part that was moved or cut begins by itself.
      parts.clips = {parts.clips[0], parts.clips[2]};
      for (const bool moves : {false, true}) {
        // Without the middle part there is first a gap in time. Once moved, the parts touch in
        // time but not in the file. In neither case may the second go on from the first.
        if (moves) parts.clips[1].start = parts.clips[0].start + parts.clips[0].length;
        const Sound both = Play(parts, tone, 4);
        AudioTrackSlot last;
        last.clips = {parts.clips[1]};
        const Sound alone = Play(last, tone, 4);
        // By frame 30000 the first part is over, since it ends at 29062.5, and the second has
        // begun, at 29250 at the latest.
        for (size_t i = 30000; i < 96000; ++i) {
          ASSERT_EQ(both.channels[0][i], alone.channels[0][i]) << i << " " << moves;
        }
      }
    }
  }
}

TEST(PlayingTrack, AClipThatIsSplitWhileItPlaysGoesOn) {
  constexpr int kBlock = 480;
  const Samples tone = Tone(97, 6);
  const auto find = [&](const std::string&) { return tone; };
  const ProjectSnapshot project;  // 16 beats at 120 BPM
  AudioTrackSlot whole;
  whole.clips = {Clip(0.5f, 3)};
  whole.clips[0].resample = false;
  whole.clips[0].rate = 0.7f;
  for (const bool reverse : {false, true}) {
    whole.clips[0].reverse = reverse;
    const Sound expected = Play(whole, tone, 3, kBlock);
    for (const int behind : {0, 960}) {  // frames: the window follows in ticks
      const int splitAt = 100 * kBlock;
      AudioTrackSlot parts;
      parts.clips = {whole.clips[0], whole.clips[0]};
      SeqItem &left = parts.clips[0], &right = parts.clips[1];
      // With 960 frames behind, the split lies at beat 1.96 while playback is at 2. The part that
      // takes over has then already begun.
      right.start = float((splitAt - behind) / kBeat);
      left.length = right.start - left.start;
      right.length -= left.length;
      (reverse ? left.offset : right.offset) += (reverse ? right : left).length * left.rate;

      PlayingTrack playing(whole, find);
      StereoBuffer buffer;
      buffer.Grow(kBlock);
      SpliceFade splices;
      splices.FitBuffers(kBlock);
      std::vector<double> beats(kBlock);
      for (int start = 0; start < 140 * kBlock; start += kBlock) {
        const bool isSplit = start >= splitAt;
        if (start == splitAt) {
          PlayingTrack next(parts, find);
          // Gets both the old and the new track, because the state belongs to one whole clip and
          // has to find its place among two parts. This comes before the block is rendered, so no
          // block is missed.
          next.Continue(playing, whole, parts);
          playing = std::move(next);
        }
        for (int i = 0; i < kBlock; ++i) beats[size_t(i)] = (start + i) / kBeat;
        const BeatBlock block(beats, kBlock, 120, kRate, project);
        if (!playing.Render(isSplit ? parts : whole, block, buffer, splices)) continue;
        for (size_t i = 0; i < kBlock; ++i) {
          ASSERT_NEAR(buffer.left[i], expected.channels[0][size_t(start) + i], 1e-3)
              << start + int(i) << " " << reverse << " " << behind;
        }
      }
    }
  }
}

TEST(PlayingTrack, ReversedClipsPlayTheirPartBackwards) {
  auto ramp = std::make_shared<ClipSample>();
  ramp->sampleRate = kRate;
  for (int i = 0; i < 96000; ++i) ramp->left.push_back(float(i) / 96000);
  AudioTrackSlot track;
  track.clips = {Clip(0, 1)};
  track.clips[0].offset = 2;
  const Sound forwards = Play(track, ramp, 1);
  track.clips[0].reverse = true;
  const Sound backwards = Play(track, ramp, 1);
  EXPECT_NEAR(forwards.channels[0][0], 0.5, 1e-4);
  // An offset of 2 beats is sample 48000, halfway up the ramp. Backwards, the first frame must be
  // the last of the clip's own beat, not the end of the file.
  for (size_t i = 0; i < 24000; i += 100) {
    ASSERT_NEAR(backwards.channels[0][i], forwards.channels[0][23999 - i], 1e-6) << i;
  }
}

TEST(PlayingTrack, FilesEndInSilence) {
  AudioTrackSlot track;
  track.clips = {Clip(0, 4)};
  // A negative offset puts the start of the file one beat behind that of the clip. The half second
  // of tone then fills frames 24000 to 48000, and the clip is silent for its remaining two beats.
  track.clips[0].offset = -1;
  const Sound sound = Play(track, Tone(440, 0.5), 4);
  EXPECT_EQ(sound.Peak(0, 0, 24000), 0);
  EXPECT_GT(sound.Peak(0, 24000, 48000), 0.4);
  EXPECT_EQ(sound.Peak(0, 48000), 0);
}

TEST(PlayingTrack, MixesByGainLanesAndOverlaps) {
  const Samples tone = Tone(440, 3);
  AudioTrackSlot track;
  track.clips = {Clip(0, 2)};
  const double one = Play(track, tone, 2).Rms(0);
  track.clips.push_back(track.clips[0]);
  // Two identical clips get a gain of 0.5 each and add up to one.
  EXPECT_NEAR(Play(track, tone, 2).Rms(0), one, 1e-6) << "two in one place: half each";
  track.clips.resize(1);

  track.gain = 0.5f;
  EXPECT_NEAR(Play(track, tone, 2).Rms(0), one / 2, 1e-6);
  track.lanes.resize(2);
  track.lanes[0].target = kVolumeTarget;
  track.lanes[0].points = {{0, 0.5f}};
  track.lanes[1].target = kPanTarget;
  track.lanes[1].points = {{0, 0.25f}};
  const Sound panned = Play(track, tone, 2);
  // A lane value of 0.5 is full volume here, not half. The pan value 0.25 leaves the left side
  // alone and halves the right.
  EXPECT_NEAR(panned.Rms(0), one, 1e-6) << "the lane takes the place of the gain";
  EXPECT_NEAR(panned.Rms(1), one / 2, 1e-6);
  track.lanes[0].bypass = track.lanes[1].bypass = true;
  // With both lanes bypassed the track's own gain of 0.5 applies again.
  EXPECT_NEAR(Play(track, tone, 2).Rms(1), one / 2, 1e-6);
}

}  // namespace
}  // namespace zarvine
