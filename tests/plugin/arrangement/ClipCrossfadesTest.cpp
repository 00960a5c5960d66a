/*
 * Lays two clips over each other in various ways and checks the gain of each at one beat.
 * BuildClipCrossfades returns a list of fades for each clip, in the order of the clips, and the
 * product of a list is the clip's gain.
 */
#include "plugin/arrangement/ClipCrossfades.h"

#include <gtest/gtest.h>

namespace zarvine {
namespace {

AudioTrackSlot Track(const std::vector<std::pair<float, float>>& spans) {
  AudioTrackSlot track;
  for (const auto& [start, end] : spans) {
    SeqItem clip;
    clip.start = start;
    clip.length = end - start;
    // Without a path a clip counts as empty and would get no fades.
    clip.filePath = "clip.wav";
    track.clips.push_back(clip);
  }
  return track;
}

TEST(ClipCrossfades, OverlappingClipsShareTheTime) {
  const struct {
    std::pair<float, float> a, b;
    double beat;
    float gainA, gainB;
  } cases[] = {
      {{0, 4}, {2, 6}, 2, 1, 0},        // one fades into the other
      {{0, 4}, {2, 6}, 3, 0.5f, 0.5f},  //
      {{0, 4}, {2, 6}, 1.9, 1, 1},      //
      {{2, 6}, {0, 4}, 4, 1, 0},        // whatever their order
      {{0, 4}, {0, 6}, 4, 0, 1},        // the one that goes on stays
      {{0, 4}, {1, 2}, 1.5, 0, 1},      // one makes room for the other
      {{0, 4}, {1, 2}, 2, 1, 0},        //
      {{1, 2}, {0, 4}, 1.5, 1, 0},      //
      {{0, 4}, {0, 4}, 4, 0.5f, 0.5f},  // both in one place
      {{0, 4}, {4, 8}, 4, 1, 1},        // they only touch
  };
  for (const auto& c : cases) {
    const auto fades = BuildClipCrossfades(Track({c.a, c.b}));
    const auto gain = [&](size_t clip) {
      // Starts at 1, so a clip without fades plays in full. A clip around a shorter one fades out
      // to the middle, 1.5 for a clip from 1 to 2, and back in by 2.
      float product = 1;
      for (const FadeWindow& fade : fades[clip]) product *= fade.GainAt(c.beat);
      return product;
    };
    EXPECT_NEAR(gain(0), c.gainA, 1e-6) << c.a.first << " " << c.b.first << " at " << c.beat;
    EXPECT_NEAR(gain(1), c.gainB, 1e-6) << c.a.first << " " << c.b.first << " at " << c.beat;
  }
}

TEST(ClipCrossfades, EmptyClipsTakeNoPart) {
  AudioTrackSlot track = Track({{0, 4}, {2, 6}});
  track.clips[0].filePath.clear();
  const auto fades = BuildClipCrossfades(track);
  EXPECT_TRUE(fades[0].empty() && fades[1].empty());
}

}  // namespace
}  // namespace zarvine
