#include "engine/VoiceAllocator.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "FakeVoice.h"

namespace zarvine {
namespace {

class VoiceAllocatorTest : public testing::Test {
 protected:
  VoiceAllocatorTest() {
    for (FakeVoice& voice : voices) allocator.AddVoice(&voice);
    allocator.SetActiveVoiceCount(8);
    allocator.SetSampleRate(48000);
  }

  void Event(VoiceAction action, int key, float value, uint8_t channel = 0) {
    allocator.Play({{0, channel, uint8_t(key)}, action, 0, value}, time);
  }
  void Advance(int frames = 64) {
    allocator.Advance(frames);
    time += frames;
  }
  void On(int key, float velocity = 1, uint8_t channel = 0) {
    Event(VoiceAction::NoteOn, key, velocity, channel);
    Advance();
  }
  void Off(int key, uint8_t channel = 0) {
    Event(VoiceAction::NoteOff, key, 0, channel);
    Advance();
  }
  void Pedal(bool down) {
    allocator.Play({{VoiceAddress::kAny}, VoiceAction::Sustain, 64, float(down)}, time);
    Advance();
  }
  std::array<int, 8> Keys() const {
    std::array<int, 8> keys;
    for (size_t i = 0; i < 8; ++i) keys[i] = voices[i].key;
    return keys;
  }

  std::array<FakeVoice, 10> voices;
  VoiceAllocator allocator;
  int64_t time = 0;
};

TEST_F(VoiceAllocatorTest, TheNinthKeyTakesTheOldest) {
  for (int i = 0; i < 8; ++i) On(60 + i);
  EXPECT_EQ(Keys(), (std::array{60, 61, 62, 63, 64, 65, 66, 67}));
  On(70);
  EXPECT_EQ(Keys(), (std::array{70, 61, 62, 63, 64, 65, 66, 67}));
  On(61);  // another voice than its own oldest one, which it would cut
  EXPECT_EQ(Keys(), (std::array{70, 61, 61, 63, 64, 65, 66, 67}));
}

TEST_F(VoiceAllocatorTest, FreeAndReleasedVoicesComeFirst) {
  On(60);
  Off(60);
  On(62);  // the next one, so that 60 may ring on
  EXPECT_EQ(voices[1].key, 62);
  for (int i = 0; i < 6; ++i) On(70 + i);
  On(80);
  EXPECT_EQ(voices[0].key, 80);
  EXPECT_EQ(voices[1].key, 62);
}

TEST_F(VoiceAllocatorTest, OneKeyTwiceAtOneFrameIsOneVoice) {
  Event(VoiceAction::NoteOn, 60, 1);
  Event(VoiceAction::NoteOn, 60, 0.5f);
  Advance();
  EXPECT_EQ(voices[0].triggers, 2);
  EXPECT_EQ(voices[1].triggers, 0);
}

TEST_F(VoiceAllocatorTest, ThePedalHoldsReleasedKeysButNotThoseStruckAgain) {
  On(60);
  On(64);
  Pedal(true);
  Off(60);
  Off(64);
  EXPECT_EQ(voices[0].releases + voices[1].releases, 0);
  On(64);
  Pedal(false);
  EXPECT_EQ(voices[0].key, -1);
  EXPECT_EQ(voices[2].key, 64);
}

TEST_F(VoiceAllocatorTest, KeysUnderFingersOutlastThoseOfThePedal) {
  On(36);
  Pedal(true);
  for (int key : {60, 62, 64, 65, 67, 69, 71, 72, 74, 60, 60, 60, 60, 60, 60, 60}) {
    Off(key);
    On(key);
    if (key != 60) Off(key);
  }
  EXPECT_EQ(Keys(), (std::array{36, 60, 60, 60, 60, 60, 60, 60}));
  // A finger holds the last of these alone, though all ring on with it.
  Pedal(false);
  for (int key : {62, 64, 65, 67, 69, 71}) On(key);
  EXPECT_EQ(std::ranges::count(Keys(), 60), 1);
  EXPECT_EQ(voices[0].key, 36);
  On(72);  // all are held
  EXPECT_EQ(voices[0].key, 72);
}

TEST_F(VoiceAllocatorTest, ThePedalTellsTheChannelsOfAKeyApart) {
  On(60, 1, 1);
  Pedal(true);
  Off(60, 1);
  On(60, 1, 2);
  Pedal(false);
  EXPECT_EQ(voices[0].key, -1);
  EXPECT_EQ(voices[1].key, 60);
  Off(60, 2);
  EXPECT_EQ(voices[1].key, -1);
}

TEST_F(VoiceAllocatorTest, AMonophonicOscillatorReturnsToTheKeyStillHeld) {
  allocator.SetActiveVoiceCount(1);
  On(60, 0.8f, 1);
  On(64, 0.5f, 2);
  Off(64, 2);
  EXPECT_EQ(voices[0].key, 60);
  EXPECT_FLOAT_EQ(float(voices[0].lastLevel), 0.5f);
  // The pedal holds the newer key back, not for ever.
  Pedal(true);
  On(67, 1, 2);
  Off(67, 2);
  EXPECT_EQ(voices[0].key, 67);
  Pedal(false);
  EXPECT_EQ(voices[0].key, 60);
  // Each key came on its own channel, as MPE controllers send them: the release must still match.
  Off(60, 1);
  EXPECT_EQ(voices[0].key, -1);
  EXPECT_EQ(voices[0].releases, 1);
}

TEST_F(VoiceAllocatorTest, LegatoMovesOneVoiceBetweenTheHeldKeys) {
  allocator.polyMode = PolyMode::Legato;
  On(60, 1, 1);
  On(64, 1, 2);
  EXPECT_EQ(Keys(), (std::array{64, -1, -1, -1, -1, -1, -1, -1}));
  EXPECT_DOUBLE_EQ(voices[0].inputs[iplug::kVoicePitch].endValue, double(float(-5 / 12.0)));
  Off(64, 2);
  EXPECT_EQ(voices[0].key, 60);
  Off(60, 1);
  EXPECT_EQ(voices[0].key, -1);
}

TEST_F(VoiceAllocatorTest, LegatoKeepsOneVoiceWhenThePedalGoesUp) {
  allocator.polyMode = PolyMode::Legato;
  Pedal(true);
  On(60);
  Off(60);
  On(64);
  On(60);  // sounds already
  Pedal(false);
  EXPECT_EQ(Keys(), (std::array{-1, 60, -1, -1, -1, -1, -1, -1}));
}

TEST_F(VoiceAllocatorTest, LegatoEndsAKeyOnTheChannelThatHoldsIt) {
  allocator.polyMode = PolyMode::Legato;
  On(60, 1, 1);
  On(60, 1, 2);
  On(64, 1, 1);
  Off(60, 1);
  Off(64, 1);
  EXPECT_EQ(voices[0].key, 60);
  EXPECT_EQ(voices[0].channel, 2);
  Off(60, 2);
  EXPECT_EQ(Keys(), (std::array{-1, -1, -1, -1, -1, -1, -1, -1}));
}

TEST_F(VoiceAllocatorTest, BendsGlideForTenMillisecondsAndNotesStartWithoutThem) {
  On(60);
  allocator.Play({{0, 0}, VoiceAction::PitchBend, 0, 1.0f}, time);
  const iplug::VoiceControlRamp& bend = voices[0].inputs[iplug::kVoicePitchBend];
  Advance(240);
  EXPECT_NEAR(bend.endValue, 0.5, 1e-9);
  Advance(400);
  EXPECT_EQ(bend.endValue, 1);
  EXPECT_EQ(bend.rampEnd, 240);
  Advance(100);
  EXPECT_EQ(bend.startValue, 1);
  On(60);
  On(60);
  EXPECT_EQ(voices[1].inputs[iplug::kVoicePitchBend].endValue, 0);
}

TEST_F(VoiceAllocatorTest, FewerVoicesReleaseTheSurplusAtOnce) {
  for (int i = 0; i < 8; ++i) On(60 + i);
  allocator.SetActiveVoiceCount(2);
  EXPECT_EQ(Keys(), (std::array{60, 61, -1, -1, -1, -1, -1, -1}));
  EXPECT_EQ(voices[7].releases, 1);
}

TEST_F(VoiceAllocatorTest, TakesNoMoreThan254Voices) {
  std::vector<FakeVoice> many(245);
  for (int i = 0; i < 244; ++i) allocator.AddVoice(&many[size_t(i)]);
  EXPECT_THROW(allocator.AddVoice(&many[244]), std::runtime_error);
}

}  // namespace
}  // namespace zarvine
