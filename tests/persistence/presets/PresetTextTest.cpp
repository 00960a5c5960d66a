/*
 * Checks the form in which a preset is written as text. Text is read into a fresh StartState and
 * written out again, mostly to come back letter for letter; what can't be read must fail with the
 * right line and reason. Other tests tie the text to the binary states of a real synth, by
 * decoding a saved one or encoding one made from text.
 */
#include "persistence/presets/PresetText.h"

#include <gtest/gtest.h>

#include <cstring>

#include "framework/os/ScriptFields.h"
#include "plugin/Zarvine.h"
#include "support/ScratchFolder.h"
#include "support/TestHost.h"
#include "support/UsedInstrument.h"
#include "support/UserFolder.h"

namespace zarvine {

namespace {

std::string ReadAndWrite(const std::string& text) {
  // Each text gets a state of its own, so whatever it leaves out keeps its start value, and the
  // writer is silent about those.
  const auto state = StartState();
  ReadPresetText(text, *state);
  return WritePresetText(*state);
}

// "" when the text can be read.
std::string Fault(const std::string& text) {
  // Only a ScriptError becomes text; another exception still fails the test. Writing is tried too,
  // not just reading.
  try {
    ReadAndWrite(text);
  } catch (const iplug::ScriptError& error) {
    return std::to_string(error.line) + ": " + error.text;
  }
  return "";
}

}  // namespace

TEST(PresetText, AFreshInstrumentHasNothingToTell) {
  const UserFolder user;
  TestHost host;
  iplug::ByteChunk saved;
  host.Make<Zarvine>().SerializeState(saved);
  EXPECT_EQ(WritePresetText(DecodeState(saved)->state), "");
  EXPECT_EQ(WritePresetText(*StartState()), "");
}

TEST(PresetText, MakesStatesAsWholeAsSavedOnes) {
  const UserFolder user;
  TestHost host;
  iplug::ByteChunk saved, made;
  host.Make<Zarvine>().SerializeState(saved);
  const auto state = StartState();
  ReadPresetText("", *state);
  EncodeState(*state, made);
  // The sizes have to match first, or memcmp could read past the shorter one.
  ASSERT_EQ(made.Size(), saved.Size());
  EXPECT_EQ(std::memcmp(made.Data(), saved.Data(), size_t(saved.Size())), 0);
}

TEST(PresetText, ComesBackTheSame) {
  // This has to be the writer's own wording and order, since one moved line breaks the comparison.
  // The reader needs some of that order too: Waveform 2 = Sample precedes its sample, and notes
  // stand below their item.
  const std::string text =
      "Waveform 1 = Saw Up\n"
      "Cutoff 1 = 1800 Hz\n"
      "Rate LFO 1 1 = 1/8\n"
      "Sync LFO 1 1 = on\n"
      "steps Pitch 1 = 0 12 -7\n"
      "C# 1 = 12.0 cents\n"
      "shape OSC 1 = 0 -1, 0.5 1 0.3 S, 1 -1\n"
      "mirror OSC 1\n"
      "random LFO 2 (OSC 1)\n"
      "Waveform 2 = Sample\n"
      "Osc On 2 = on\n"
      "sample 2 Factory Samples/Kick Deep.wav\n"
      "arp 2 > 1\n"
      "page 2 vocoder\n"
      "Chorus Mix = 40 %\n"
      "FX Bit Depth 2 = 8 bits\n"
      "macro 1 Brighter\n"
      "link Macro 1 > Cutoff 1 = 0.4\n"
      "link LFO 1 (OSC 1) > Cutoff 1 = -0.25\n"
      "link LFO 1 (OSC 1) > Chorus Rate = 0.5\n"
      "pedals Chorus > Delay Reverb 2 > Volume 1\n"
      "send 1 2 > Chorus = 0.5\n"
      "sum Chorus = off\n"
      "scale 2 Dorian\n"
      "chord 0 3 7\n"
      "chord playback\n"
      "tempo 96\n"
      "meter 3/4\n"
      "length 64\n"
      "loop 0 32\n"
      "region 0 16 Intro\n"
      "item 1 0 16 link 1\n"
      "notes 0 1 60 100, 1 0.5 64 90\n"
      "item 1 16 16 link 1\n"
      "curve 1 Cutoff 1 = 0 0.2, 16 0.9 -0.5 linear\n"
      "mute 0\n"
      "clip 1 0 8 from 2 Factory Samples/Speech 120.wav\n"
      "audio 2 0.5 Voices\n"
      "curve audio 2 Volume = 0 0.5\n";
  EXPECT_EQ(ReadAndWrite(text), text);
}

TEST(PresetText, KnowsTheSmallestNumbers) {
  for (const std::string text : {"Attack LFO 1 1 = 1e-05 ms\n", "Chorus Mix = 4e-05 %\n"}) {
    EXPECT_EQ(ReadAndWrite(text), text);
  }
}

TEST(PresetText, ReadsTheUnitsOfOlderTexts) {
  // The unit s is accepted here, but the number isn't converted: 3.2 s comes back as 3.2 x.
  EXPECT_EQ(ReadAndWrite("Reverb Size = 3.2 s\nsend 1 > Chorus = 1\nsend 2 > Delay = 0.25\n"),
            "Reverb Size = 3.2 x\nsend 1 > Chorus = 1\nsend 2 > Delay = 0.25\n");
}

TEST(PresetText, AnInstrumentThatWasUsedComesBack) {
  const UserFolder user;
  TestHost host;
  auto& synth = host.Make<Zarvine>();
  const ScratchFolder scratch;
  UseEverything(synth, scratch.Path());
  iplug::ByteChunk saved;
  synth.SerializeState(saved);
  const auto decoded = DecodeState(saved);
  const std::string text = WritePresetText(decoded->state);
  // Asked first, so that a failure shows the line and reason instead of an exception from the next
  // call.
  ASSERT_EQ(Fault(text), "");
  EXPECT_EQ(ReadAndWrite(text), text);
}

TEST(PresetText, RefusesWhatCanBeMisread) {
  const struct {
    const char *text, *fault;
  } cases[] = {
      {"\n# well\nCutof 1 = 3", "3: no parameter is called Cutof 1"},
      {"Cutoff 1 1800 Hz", "1: = is missing"},
      {"Cutoff 1 = 1800 ms", "1: Cutoff 1 has no value 1800 ms"},
      {"Cutoff 1 = 1800 cents", "1: Cutoff 1 doesn't count in cents"},
      {"Master Vol = 50", "1: Master Vol lies within 0.00 and 2.00: 50"},
      {"Cutoff 1 = 30 kHz", "1: Cutoff 1 lies within 1 Hz and 20000 Hz: 30 kHz"},
      {"send 1 > Delay = 50 %", "1: FX9_OSC1 lies within 0.00 % and 1.00 %: 50 %"},
      {"Cutoff 1 = 3 Hz\nCutoff 1 = 4 Hz", "2: Cutoff 1 is set twice"},
      {"Legato 1 = maybe", "1: Legato 1 has no value maybe; it has off, on"},
      {"link LFO 1 (OSC 1) > Cutoff 2 = 1", "1: LFO 1 (OSC 1) can't move Cutoff 2"},
      {"link Macro 1 > Cutoff 1 = 40 %", "1: the depth lies within -1 and 1"},
      {"pedals Chorus > Flange", "1: no pedal is called Flange"},
      {"pedals Chorus > Chorus", "1: Chorus stands there twice"},
      {"sample 1 a.wav", "1: Waveform 1 isn't Sample"},
      {"notes 0 1 60 100", "1: notes stand below an item"},
      {"colour blue", "1: unknown: colour"},
  };
  for (const auto& [text, fault] : cases) EXPECT_EQ(Fault(text), fault) << text;
}

}  // namespace zarvine
