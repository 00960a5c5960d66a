#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <string>
#include <vector>

#include "support/Sound.h"

// How far a sound leaves its own smooth course, frame by frame; a step shows with half its height.
class EdgeFinder {
 public:
  std::vector<double> Find(const Sound& next) {  // goes on from the last one
    std::vector<double> edges(size_t(next.Frames()), 0.0);
    for (size_t c = 0; c < 2; ++c) {
      std::vector<double>& x = mSound[c];
      x.insert(x.end(), next.channels[c].begin(), next.channels[c].end());
      for (size_t i = 0; i < edges.size(); ++i) {
        const double expected = (4 * (x[i + 1] + x[i + 3]) - x[i] - x[i + 4]) / 6;
        edges[i] = std::max(edges[i], std::abs(x[i + 2] - expected));
      }
      x.erase(x.begin(), x.end() - 4);
    }
    return edges;
  }

 private:
  std::array<std::vector<double>, 2> mSound{std::vector<double>(4), std::vector<double>(4)};
};

inline double Highest(const std::vector<double>& edges, int from, int to) {
  return *std::max_element(edges.begin() + from, edges.begin() + to);
}

// Makes random sounds, changes them under held notes and fails where that clicks.
// ZARVINE_STEPS sets how many sounds are tried, --gtest_random_seed gives others: each sound has
// the seed after the last one's, so that a single one can be heard again.
//
// Played(seed) makes a sound and holds notes; Edges(frames) plays on; Switch() changes something
// and says what.
template <typename Played>
void SearchForClicks() {
  const char* const wanted = std::getenv("ZARVINE_STEPS");
  const int sounds = wanted ? std::atoi(wanted) : 20;
  struct Tally {
    int tries = 0, clicks = 0;
    double worst = 0;
  };
  std::map<std::string, Tally> tallies;
  constexpr int kFade = 480;  // frames; a switch clicks in them or not at all
  for (int sound = 0; sound < sounds; ++sound) {
    const int seed = GTEST_FLAG_GET(random_seed) + sound;
    Played played(seed);
    std::vector<double> before = played.Edges(24000);
    for (int turn = 0; turn < 10; ++turn) {
      const std::string what = played.Switch();
      const std::vector<double> after = played.Edges(9600);
      // Waves that beat are rough only now and then, so the whole pauses count. While the one sound
      // fades into the other, both are heard.
      const double usual =
          Highest(before, kFade, int(before.size())) + Highest(after, kFade, int(after.size()));
      const double click = 2 * (Highest(after, 0, kFade) - usual);
      Tally& tally = tallies[what];
      ++tally.tries;
      tally.worst = std::max(tally.worst, click);
      if (click > 0.05) {
        ++tally.clicks;
        ADD_FAILURE() << what << " clicks by " << click << ": seed " << seed << ", turn " << turn;
      }
      before = after;
    }
  }
  for (const auto& [what, tally] : tallies)
    if (wanted)
      std::printf("%-20s %4d %4d %.3f\n", what.c_str(), tally.tries, tally.clicks, tally.worst);
}
