#include "plugin/HeldKeys.h"

#include <gtest/gtest.h>

#include <string>

namespace zarvine {
namespace {

using iplug::IMidiMsg;

// Writes down what each oscillator is told: "+60" a note starts, "-60" it ends, "<" and ">" around
// an exchange; "/3" behind a note is a channel other than the first.
class FakeEngines : public NoteTarget {
 public:
  std::array<std::string, kOscillators> heard;
  std::string recorded;
  int legato = 0;  // bits
  std::array<KeySet, kOscillators> held;
  KeySet lanes;      // that notes have taken
  int velocity = 0;  // of the last note

  bool IsLegato(int o) const override { return legato >> o & 1; }
  bool IsHeld(int o, int note) const override { return held[size_t(o)][size_t(note)]; }
  void Send(int o, const IMidiMsg& message, const NoteRoute& route) override {
    if (message.IsNoteOn() && route.sourceKey >= 0) lanes.set(size_t(route.sourceKey));
    if (message.Kind() == IMidiMsg::kController) {
      heard[size_t(o)] += "pedal" + std::to_string(message.data2) + " ";
      return;
    }
    held[size_t(o)][message.data1] = message.IsNoteOn();
    if (message.IsNoteOn()) velocity = message.data2;
    heard[size_t(o)] += Text(message);
  }
  void BeginExchange(int o, const KeySet&, const KeySet&) override { heard[size_t(o)] += "< "; }
  void EndExchange() override {
    for (std::string& text : heard) text += "> ";
  }
  void Record(const IMidiMsg& message, bool legato) override {
    if (!legato) recorded += Text(message);
  }

 private:
  static std::string Text(const IMidiMsg& message) {
    return (message.IsNoteOn() ? "+" : "-") + std::to_string(message.data1) +
           (message.Channel() ? "/" + std::to_string(message.Channel() + 1) : "") + " ";
  }
};

class HeldKeysTest : public testing::Test {
 protected:
  void TearDown() override { EXPECT_TRUE(keys.IsBalanced()); }

  FakeEngines engines;
  HeldKeys keys{engines};

  void On(int key, int channel = 0) {
    keys.NoteOn(IMidiMsg::Make(IMidiMsg::kNoteOn, channel, key, 100));
  }
  void Off(int key, int channel = 0) {
    keys.NoteOff(IMidiMsg::Make(IMidiMsg::kNoteOff, channel, key, 0));
  }
  void ForgetNotes(int o) { engines.held[size_t(o)].reset(); }
  void PlayOther(HeldKeys::Other holder, int key, bool on, int o = 0) {
    const uint8_t kind = on ? IMidiMsg::kNoteOn : IMidiMsg::kNoteOff;
    keys.PlayFor(holder, o, IMidiMsg::Make(kind, 0, key, 100), {});
  }
  void Chord(std::vector<int> intervals) { keys.SetChord(intervals, true); }
  // What the oscillator was told since the last question.
  std::string Heard(int o = 0) { return std::exchange(engines.heard[size_t(o)], ""); }
  std::string Recorded() { return std::exchange(engines.recorded, ""); }
};

TEST_F(HeldKeysTest, AKeyPlaysItsChordInTheScale) {
  const struct {
    int key, scaleRoot, scale;
    std::vector<int> chord;
    std::string notes;
  } cases[] = {
      {60, 0, 0, {}, "+60 "},
      {61, 0, 1, {}, "+60 "},
      {66, 0, 1, {}, "+65 "},
      {65, 0, 10, {}, "+64 "},
      {60, 0, 0, {0, 4, 7}, "+60 +64 +67 "},
      {125, 0, 0, {0, 4, 7}, "+125 "},
      {62, 0, 1, {0, 4, 7}, "+62 +65 +69 "},
      {61, 0, 1, {0, 1}, "+60 "},  // both snap to one note
      {62, 12, 1, {0, 4, 7}, "+62 +65 +69 "},
      {3, 0, 0, {-7, 0, 2}, "+3 +5 "},
  };
  for (const auto& c : cases) {
    keys.SetScale(c.scaleRoot, c.scale);
    Chord(c.chord);
    Heard();
    On(c.key);
    EXPECT_EQ(Heard(), c.notes) << c.key;
  }
}

TEST_F(HeldKeysTest, ASharedNoteEndsWithTheLastOfItsKeys) {
  Chord({0, 4});
  Heard();
  On(60, 2);
  On(64, 1);
  EXPECT_EQ(Heard(), "+60/3 +64/3 +68/2 ");
  EXPECT_TRUE(keys.litKeys[68]);
  EXPECT_FALSE(keys.chordRoots[68]);
  EXPECT_TRUE(keys.chordRoots[64]);
  Off(60, 2);
  EXPECT_EQ(Heard(), "-60/3 ");
  Off(64, 1);
  EXPECT_EQ(Heard(), "-64/3 -68/2 ");
  EXPECT_FALSE(keys.litKeys[68]);
}

TEST_F(HeldKeysTest, ALegatoOscillatorPlaysOnlyTheRootOnce) {
  engines.legato = 2;
  Chord({0, 7});
  keys.SetScale(0, 1);
  Heard(1);
  On(60);
  On(61);  // the same root
  EXPECT_EQ(Heard(1), "+60 ");
  Off(60);
  EXPECT_EQ(Heard(1), "");
  Off(61);
  EXPECT_EQ(Heard(1), "-60 ");
}

TEST_F(HeldKeysTest, AKeyPressedTwiceSoundsAgain) {
  On(60);
  On(60, 4);
  EXPECT_EQ(Heard(), "+60 -60 +60/5 ");
}

// Their own notes would modulate the player's.
TEST_F(HeldKeysTest, LeavesTheLanesOfASongsNotesFree) {
  for (int i = 0; i < 200; ++i) {
    On(60);
    Off(60);
  }
  EXPECT_EQ(engines.lanes.count(), 40u);
  for (size_t key = 21; key < 109; ++key) EXPECT_FALSE(engines.lanes[key]) << key;
}

TEST_F(HeldKeysTest, HeldKeysSoundUntilTheyArePressedAgain) {
  On(59);
  keys.SetHold(true);
  On(60);
  On(64);
  for (int key : {59, 60, 64}) Off(key);
  EXPECT_EQ(Heard(), "+59 +60 +64 ");
  On(60);
  Off(60);
  EXPECT_EQ(Heard(), "-60 ");
  keys.SetHold(false);
  EXPECT_EQ(Heard(), "-59 -64 pedal0 ");
  EXPECT_FALSE(keys.Any());
}

TEST_F(HeldKeysTest, OneKeyFlipExchangesAllThatSounds) {
  Chord({0, 4});
  On(60);
  On(72);
  Heard();
  keys.SetOneKeyFlip(true);
  EXPECT_EQ(Heard(), "-60 -64 ");
  On(76);  // the old chord's upper note stays
  EXPECT_EQ(Heard(), "< -72 +80 > ");
  Off(72);
  EXPECT_EQ(Heard(), "");
  Off(76);
  EXPECT_EQ(Heard(), "-76 -80 ");
}

TEST_F(HeldKeysTest, ARecordedChordBeginsWithWhatSounds) {
  engines.legato = 2;
  keys.SetRecordTracks(3);
  On(60, 3);
  keys.SetRecordTracks(-1);
  On(60, 3);
  Heard();
  keys.StartChordRecording();
  Off(60, 3);
  On(64);
  On(70);
  On(67);
  On(70);
  Off(67);
  EXPECT_EQ(Heard(), "+64 +70 +67 -70 ");
  keys.StopChordRecording();
  EXPECT_EQ(Heard(), "-60/4 -64 -67 ");
  EXPECT_EQ(keys.Chord(), (std::vector{0, 4, 7}));
  EXPECT_TRUE(keys.chordPlayback);
  On(62);
  EXPECT_EQ(Heard(), "+62 +66 +69 ");

  keys.StartChordRecording();
  for (int key : {62, 66, 69}) On(key);
  keys.StopChordRecording();
  EXPECT_FALSE(keys.chordPlayback);
  EXPECT_TRUE(keys.Chord().empty());
}

// ---- Recording into the arrangement

TEST_F(HeldKeysTest, RecordedKeysPlayTheTracksOscillators) {
  On(60, 1);
  keys.SetFocus(0b111);
  keys.SetRecordTracks(0b1101);
  On(60, 1);
  On(64, 2);
  EXPECT_EQ(Heard(0), "+60/2 -60/2 +60 +64 ");
  EXPECT_EQ(Heard(1), "+60/2 -60/2 ");
  EXPECT_EQ(Heard(2), "+60/2 -60/2 +60 +64 ");
  EXPECT_EQ(Heard(3), "+60/2 -60/2 ");
  keys.SetRecordTracks(0b1);  // one fewer
  EXPECT_EQ(Heard(0), "");
  EXPECT_EQ(Heard(2), "-60 -64 ");
  Off(64, 2);
  EXPECT_EQ(Heard(0), "-64 ");
  EXPECT_EQ(Recorded(), "+60/2 +64/3 -64/3 ");
  keys.SetRecordTracks(-1);
  EXPECT_EQ(Heard(0), "-60 ");
  Off(60, 1);
  EXPECT_EQ(Heard(0), "");
  EXPECT_EQ(Recorded(), "");

  Heard(4);
  keys.SetRecordTracks(0b10000);  // out of focus: silent, but recorded
  On(60);
  Off(60);
  EXPECT_EQ(Heard(4), "");
  EXPECT_EQ(Recorded(), "+60 -60 ");
}

TEST_F(HeldKeysTest, AKeyThatWasHeldBeforeATakeSoundsOnAfterIt) {
  On(60);
  keys.SetRecordTracks(1);
  keys.RecordAgain();
  On(64);
  keys.SetRecordTracks(-1);
  EXPECT_EQ(Recorded(), "+60 +64 ");
  EXPECT_EQ(Heard(), "+60 +64 -64 ");
  Off(60);
  EXPECT_EQ(Heard(), "-60 ");
}

TEST_F(HeldKeysTest, ANoteEndsWithTheLastOfItsHolders) {
  for (const auto other : {HeldKeys::kArrangement, HeldKeys::kPreview}) {
    PlayOther(other, 60, true);
    On(60);
    Off(60);
    PlayOther(other, 60, false);
    EXPECT_EQ(Heard(), "+60 +60 -60 ");
    On(60);
    PlayOther(other, 60, true);
    PlayOther(other, 60, false);
    Off(60);
    EXPECT_EQ(Heard(), "+60 -60 ");
    On(60, 5);  // another channel is another note
    PlayOther(other, 60, true);
    Off(60, 5);
    PlayOther(other, 60, false);
    EXPECT_EQ(Heard(), "+60/6 +60 -60/6 -60 ");
  }
}

TEST_F(HeldKeysTest, ARecordedNoteReplacesTheArrangements) {
  keys.SetRecordTracks(1);
  PlayOther(HeldKeys::kArrangement, 60, true);
  On(60);
  EXPECT_EQ(Heard(), "+60 ");
  Off(60);
  EXPECT_EQ(Heard(), "-60 ");
  EXPECT_FALSE(keys.HeldFor(HeldKeys::kArrangement, 0)[60]);

  PlayOther(HeldKeys::kArrangement, 60, true);
  On(60);
  keys.SetRecordTracks(-1);
  EXPECT_EQ(Heard(), "+60 ");
  PlayOther(HeldKeys::kArrangement, 60, false);
  EXPECT_EQ(Heard(), "-60 ");
}

// ---- Around the keys

TEST_F(HeldKeysTest, AnEngineThatLostItsNotesGetsThemAgainInTheirOrder) {
  Chord({0, 7});
  On(64);
  On(60);
  PlayOther(HeldKeys::kArrangement, 30, true, 3);
  engines.legato = 8;
  Heard(3);
  ForgetNotes(3);
  keys.PlayAgain(3);
  EXPECT_EQ(Heard(3), "+30 +64 +60 ");
  ForgetNotes(3);
  engines.legato = 0;
  keys.PlayAgain(3);
  EXPECT_EQ(Heard(3), "+30 +64 +71 +60 +67 ");
}

TEST_F(HeldKeysTest, ThePedalComesUpEverywhere) {
  keys.SetPedal(true);
  keys.SetFocus(1);
  keys.SetRecordTracks(255);
  keys.SetPedal(false);
  keys.SetPedal(true);  // not while keys are recorded
  EXPECT_EQ(Heard(0), "pedal127 pedal0 ");
  EXPECT_EQ(Heard(7), "pedal127 pedal0 ");
}

TEST_F(HeldKeysTest, AKeyHeldOnTwoChannelsWhileATakeBeginsEndsOnBoth) {
  keys.SetRecordTracks(0b01);
  On(60, 0);
  keys.SetRecordTracks(0b10);
  On(60, 1);
  keys.RecordAgain();
  Off(60, 1);
  Off(60, 0);
  EXPECT_FALSE(keys.Any());
  EXPECT_FALSE(engines.held[1][60]);
}

TEST_F(HeldKeysTest, NotesOfTheSongPlayAgainAsLoudAsTheyWere) {
  keys.PlayFor(HeldKeys::kArrangement, 0, IMidiMsg::Make(IMidiMsg::kNoteOn, 0, 60, 30), {});
  ForgetNotes(0);
  keys.PlayAgain(0);
  EXPECT_EQ(engines.velocity, 30);
}

}  // namespace
}  // namespace zarvine
