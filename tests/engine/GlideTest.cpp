// Which note glides from where when a chord follows another.
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "engine/ChordGlide.h"
#include "engine/LinkedKeys.h"

namespace zarvine {
namespace {

constexpr double kSampleRate = 48000, kTuning = 440;

KeyList Keys(std::initializer_list<int> keys) {
  KeyList list;
  for (int key : keys) list.Add(key);
  return list;
}

// The key from whose pitch each of `keys` starts, -1 none.
std::vector<int> Sources(ChordGlide& glide, std::initializer_list<int> keys) {
  NoteTables notes;
  std::vector<int> sources;
  glide.FindStarts(notes, kTuning);
  for (int key : keys) {
    const double hz = notes.glideFrom[size_t(key)];
    sources.push_back(hz > 0 ? int(std::lround(69 + 12 * std::log2(hz / kTuning))) : -1);
  }
  return sources;
}

TEST(ChordGlide, NotesWithinFiftyMillisecondsAreOneChord) {
  ChordGlide glide;
  glide.NoteOn(60, 0, kSampleRate, true);
  glide.NoteOn(64, 1440, kSampleRate, true);
  EXPECT_EQ(Sources(glide, {60, 64}), (std::vector{-1, -1}));  // there is nothing to come from
  glide.NoteOff(60);
  glide.NoteOff(64);
  glide.NoteOn(62, 5280, kSampleRate, true);
  glide.NoteOn(67, 5300, kSampleRate, true);
  EXPECT_EQ(Sources(glide, {62, 67}), (std::vector{60, 64}));
  EXPECT_EQ(Sources(glide, {62, 67}), (std::vector{-1, -1}));  // only once
}

TEST(ChordGlide, KeptNotesStayAndOthersTakeWhatIsLeft) {
  struct Case {
    std::initializer_list<int> before, after;
    std::vector<int> sources;
  };
  const Case cases[] = {
      {{60, 64, 67}, {60, 65, 69}, {60, 64, 67}},  // in order
      {{60, 64, 67}, {72}, {67}},                  // the nearest
      {{60}, {55, 62}, {60, 60}},                  // both from the only one
      {{60, 64}, {60, 64, 70}, {60, 64, 64}},      // all kept: the new one splits off
      {{60, 64}, {50, 66, 71}, {60, 64, 64}},
  };
  for (const Case& one : cases) {
    ChordGlide glide;
    for (int key : one.before) glide.NoteOn(key, 0, kSampleRate, true);
    for (int key : one.before) glide.NoteOff(key);
    for (int key : one.after) glide.NoteOn(key, 9600, kSampleRate, true);
    EXPECT_EQ(Sources(glide, one.after), one.sources) << *one.after.begin();
  }
}

TEST(LinkedKeys, PairNewKeysWithHeldOnes) {
  struct Case {
    std::initializer_list<int> held, chord;
    int focus;
    bool smart;
    std::vector<int> targets;
  };
  const Case cases[] = {
      {{60, 64, 67}, {62, 65, 67}, -1, true, {60, 64, 67}},
      {{60, 64}, {60, 64, 70}, -1, true, {60, 64, 64}},
      {{60, 64, 67}, {66}, -1, true, {67}},
      {{60, 64}, {62, 72}, 72, false, {64, 64}},  // the focus is not held
      {{60, 64}, {62, 72}, 60, false, {60, 60}},
      {{}, {62}, 60, true, {-1}},
  };
  NoteTables notes;
  for (const Case& one : cases) {
    const int before = notes.activeKeyMap;
    UpdateLinkedKeyMap(notes, Keys(one.held), Keys(one.chord), one.focus, one.smart);
    EXPECT_NE(notes.activeKeyMap, before);
    std::vector<int> targets;
    for (int key : one.chord) {
      targets.push_back(notes.linkedKeyMaps[size_t(notes.activeKeyMap)].targetKey[size_t(key)]);
    }
    EXPECT_EQ(targets, one.targets) << *one.chord.begin();
  }
}

}  // namespace
}  // namespace zarvine
