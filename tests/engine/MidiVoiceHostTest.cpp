#include "engine/MidiVoiceHost.h"

#include <gtest/gtest.h>

#include <array>

#include "FakeVoice.h"

namespace zarvine {
namespace {

using iplug::IMidiMsg;

class MidiVoiceHostTest : public testing::Test {
 protected:
  MidiVoiceHostTest() {
    for (FakeVoice& voice : voices) host.allocator.AddVoice(&voice);
    host.allocator.SetActiveVoiceCount(4);
    host.SetSampleRateAndBlockSize(48000, 256);
    host.SetMpeZones(0, 16);
  }

  void Send(uint8_t kind, int channel, int data1, int data2, int offset = 0) {
    host.QueueMidiMessage(IMidiMsg::Make(kind, channel, data1, data2, offset));
  }
  bool Render(int frames = 256) { return host.ProcessBlock(nullptr, nullptr, frames); }
  double Bend(size_t voice) const { return voices[voice].inputs[iplug::kVoicePitchBend].endValue; }

  std::array<FakeVoice, 4> voices;
  MidiVoiceHost host;
};

TEST_F(MidiVoiceHostTest, CutsTheBlockWhereMessagesAreDue) {
  Send(IMidiMsg::kNoteOn, 0, 60, 100, 100);
  Send(IMidiMsg::kNoteOn, 0, 62, 100, 10);
  Send(IMidiMsg::kNoteOn, 0, 64, 100, 256);  // starts the next block
  Render();
  using Span = FakeVoice::Span;
  EXPECT_EQ(voices[0].spans, (std::vector<Span>{{10, 90}, {100, 156}}));
  EXPECT_EQ(voices[0].key, 62);
  EXPECT_EQ(voices[1].spans, (std::vector<Span>{{100, 156}}));
  EXPECT_EQ(voices[2].triggers, 0);
  Render();
  EXPECT_EQ(voices[2].spans, (std::vector<Span>{{0, 256}}));
}

TEST_F(MidiVoiceHostTest, MessagesOfOneFrameKeepTheirOrder) {
  Send(IMidiMsg::kNoteOn, 0, 60, 100, 5);
  Send(IMidiMsg::kNoteOn, 0, 61, 100, 5);
  Send(IMidiMsg::kNoteOn, 0, 60, 0, 5);  // velocity 0 ends the note
  Send(IMidiMsg::kNoteOn, 0, 59, 100, -3);
  Render();
  EXPECT_EQ(voices[0].key, 59);
  EXPECT_EQ(voices[1].lastKey, 60);
  EXPECT_EQ(voices[1].key, -1);
  EXPECT_EQ(voices[2].key, 61);
}

TEST_F(MidiVoiceHostTest, AnIdleHostDoesNothing) {
  EXPECT_TRUE(Render());
  Send(IMidiMsg::kNoteOn, 0, 60, 100);
  EXPECT_FALSE(Render());
  EXPECT_TRUE(host.AreVoicesActive());
  voices[0].busy = false;
  EXPECT_FALSE(Render());
  EXPECT_TRUE(Render());
}

TEST_F(MidiVoiceHostTest, MembersOfAZoneBendTheirOwnNotesAndTheFirstChannelNone) {
  Send(IMidiMsg::kNoteOn, 3, 60, 100);
  Send(IMidiMsg::kPitchBend, 0, 127, 127);  // the master's bends the whole oscillator
  Send(IMidiMsg::kPitchBend, 3, 0, 96);     // half of 48 semitones
  Render(1000);
  EXPECT_EQ(Bend(0), 2);
  host.SetMpeZones(0, 0);
  Send(IMidiMsg::kNoteOn, 0, 64, 100);
  Send(IMidiMsg::kPitchBend, 0, 127, 127);
  Render(1000);
  EXPECT_EQ(Bend(1), 0);
  Send(IMidiMsg::kProgram, 5, 1, 0);  // of no meaning there
  EXPECT_FALSE(Render());
}

TEST_F(MidiVoiceHostTest, AftertouchOfAMasterReachesTheNotesOnItsChannel) {
  Send(IMidiMsg::kNoteOn, 0, 60, 100);
  Send(IMidiMsg::kNoteOn, 3, 64, 100);
  Send(IMidiMsg::kChannelPressure, 0, 127, 0, 1);
  Render(1000);
  EXPECT_EQ(voices[0].inputs[iplug::kVoicePressure].endValue, 1);
  EXPECT_EQ(voices[1].inputs[iplug::kVoicePressure].endValue, 0);
}

TEST_F(MidiVoiceHostTest, NotesOfAMemberBeginWithWhatItSaidBefore) {
  Send(IMidiMsg::kPitchBend, 3, 0, 96);  // half way up
  Send(IMidiMsg::kController, 3, 74, 127);
  Send(IMidiMsg::kNoteOn, 3, 60, 100, 1);
  Send(IMidiMsg::kNoteOn, 4, 64, 100, 1);
  Render(2);
  EXPECT_EQ(Bend(0), 2);
  EXPECT_EQ(voices[0].inputs[iplug::kVoiceTimbre].endValue, 1);
  EXPECT_EQ(Bend(1), 0);
}

TEST_F(MidiVoiceHostTest, APressedKeyOfAMasterReachesItsNote) {
  Send(IMidiMsg::kNoteOn, 0, 60, 100);
  Send(IMidiMsg::kNoteOn, 0, 64, 100);
  Send(IMidiMsg::kPolyPressure, 0, 64, 127, 1);
  Render(1000);
  EXPECT_EQ(voices[0].inputs[iplug::kVoicePressure].endValue, 0);
  EXPECT_EQ(voices[1].inputs[iplug::kVoicePressure].endValue, 1);
}

TEST_F(MidiVoiceHostTest, RegisteredParametersSetBendRangesAndZones) {
  const auto select = [&](int channel, int parameter) {
    Send(IMidiMsg::kController, channel, 101, 0);
    Send(IMidiMsg::kController, channel, 100, parameter);
  };
  select(0, 6);
  Send(IMidiMsg::kController, 0, 6, 0);  // no lower zone: plain MIDI
  Render();
  EXPECT_FALSE(host.mpeEnabled);
  EXPECT_EQ(host.channels[2].pitchBendRange, 12);
  select(2, 0);
  Send(IMidiMsg::kController, 2, 6, 2);
  Render();
  EXPECT_EQ(host.channels[2].pitchBendRange, 2);
  Send(IMidiMsg::kController, 2, 38, 5);
  Send(IMidiMsg::kController, 2, 6, 1);
  Render();
  EXPECT_EQ(host.channels[2].pitchBendRange, 96);  // 133 is too much

  select(15, 6);
  Send(IMidiMsg::kController, 15, 6, 3);  // an upper zone of 3 members
  Render();
  const auto range = [&](size_t channel) { return int(host.channels[channel].pitchBendRange); };
  EXPECT_EQ(range(15), 2);
  EXPECT_EQ(range(14), 48);
  EXPECT_EQ(range(12), 48);
  EXPECT_EQ(range(11), 12);
}

TEST_F(MidiVoiceHostTest, AFloodOfMessagesKeepsItsOrder) {
  for (int i = 0; i < 3000; ++i) Send(IMidiMsg::kController, 0, 1, i % 128, (i * 7) % 256);
  int last = 0;
  for (; !host.queue.IsEmpty(); host.queue.RemoveFront()) {
    EXPECT_GE(host.queue.Front().offset, last);
    last = host.queue.Front().offset;
  }
}

}  // namespace
}  // namespace zarvine
