/*
 * Feeds MIDI files to ParseMidiFile and LoadMidiFile and checks the tempo, metre, tracks and notes
 * that come out. Most inputs are bytes laid out by hand: File wraps track bytes in chunks and
 * Parse returns whatever the reader made of them, so broken input can take the same path. Other
 * inputs come from BuildMidiFile, for round trips and for damage, and from a Python script that
 * uses mido. Times go in as ticks and come out as beats, so the expected values depend on the
 * division given to each file.
 */
#include "songedit/midifile/MidiFile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <random>

#include "support/ScratchFolder.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

using Bytes = std::vector<uint8_t>;

// Track count and track length are written into their lowest byte alone, so a track may hold at
// most 255 bytes here. The division is ticks per quarter note.
Bytes File(int format, int division, const std::vector<Bytes>& tracks) {
  Bytes file = {'M',
                'T',
                'h',
                'd',
                0,
                0,
                0,
                6,
                0,
                uint8_t(format),
                0,
                uint8_t(tracks.size()),
                uint8_t(division >> 8),
                uint8_t(division)};
  for (const Bytes& track : tracks) {
    file.insert(file.end(), {'M', 'T', 'r', 'k', 0, 0, 0, uint8_t(track.size())});
    file.insert(file.end(), track.begin(), track.end());
  }
  return file;
}

MidiFileData Parse(const Bytes& file) {
  MidiFileData data;
  ParseMidiFile(file.data(), file.size(), data);
  return data;
}

TEST(MidiFile, ReadsRunningStatusAcrossMetaAndExclusiveMessages) {
  // The name is padded with blanks, a line end and a zero byte, which have to go. Key 62 has no
  // status byte of its own: 0x90 must still hold after the text event, and again after the
  // exclusive message. The delta 0x83 0x56 is 3 * 128 + 86 = 470, so key 60 ends at tick 480, one
  // beat long. Key 62 runs from tick 10 to 960, and 950 / 480 = 1.9792.
  const MidiFileData data = Parse(
      File(1, 480, {{0, 0xFF, 0x03, 9,   ' ',  ' ',  'B',  'a', 's', 's',  '\r', '\n', 0,  // a name
                     0, 0xFF, 0x51, 3,   0x0A, 0x2C, 0x2B,                                 // 90 BPM
                     0, 0x90, 60,   100, 10,   0xFF, 0x01, 1,   'x', 0,    62,   90,  // a chord
                     0, 0xF0, 2,    1,   2,    0x83, 0x56, 60,  0,   0x83, 0x60, 62,   0}}));
  ASSERT_EQ(data.tracks.size(), 1u);
  EXPECT_EQ(data.tracks[0].name, "Bass");
  EXPECT_EQ(data.tracks[0].channel, 0);
  EXPECT_NEAR(data.tempo, 90, 0.001);
  const std::vector<SeqNote>& notes = data.tracks[0].notes;
  ASSERT_EQ(notes.size(), 2u);
  EXPECT_EQ(notes[0].length, 1);
  EXPECT_EQ(notes[1].velocity, 90);
  EXPECT_NEAR(notes[1].length, 1.9792f, 1e-3);
}

TEST(MidiFile, NamesKeepTheirUmlauts) {
  // The encoding isn't marked in the file, so it has to be told from the bytes: 0x94 is a closing
  // quote in the Windows case and an ö in the DOS one. Some literals are split because a hex
  // escape would swallow a following e, b or F as another digit.
  const struct {
    std::string bytes, name;
  } cases[] = {
      {"Gr\xC3\xB6\xC3\x9F"
       "e",
       "Größe"},  // UTF-8
      {"Gr\xF6\xDF"
       "e",
       "Größe"},
      {"Don\x92t \x93"
       "Fly\x94",
       "Don’t “Fly”"},  // Windows
      {"Gr\x94\xE1"
       "e",
       "Größe"},
      {"B\x84sse", "Bässe"},
      {"\x9A"
       "bung",
       "Übung"},  // DOS
      {"Fl\x81gel", "Flügel"},
  };
  for (const auto& c : cases) {
    // The length is a single byte, which holds for names under 128 bytes.
    Bytes track = {0, 0xFF, 0x03, uint8_t(c.bytes.size())};
    track.insert(track.end(), c.bytes.begin(), c.bytes.end());
    track.insert(track.end(), {0, 0x90, 60, 100, 96, 0x80, 60, 0});
    EXPECT_EQ(Parse(File(1, 96, {track})).tracks.at(0).name, c.name);
  }
}

TEST(MidiFile, PlaysAtTheTempoThatHoldsWhereItsFirstNoteBegins) {
  // Deltas add up, so the changes lie at ticks 0, 48, 48 and 144.
  const Bytes tempos = {0,  0xFF, 0x51, 3, 0x16, 0xE3, 0x60,   // 40 BPM
                        48, 0xFF, 0x51, 3, 0x0F, 0x42, 0x40,   // 60 BPM
                        0,  0xFF, 0x51, 3, 0x07, 0xA1, 0x20,   // 120 BPM, at the same place
                        96, 0xFF, 0x51, 3, 0x10, 0xA5, 0xB8};  // 55 BPM
  const auto noteAt = [](uint8_t tick) { return Bytes{tick, 0x90, 60, 100, 96, 0x80, 60, 0}; };
  // The earliest note counts, not the first track: it begins at tick 48, where the later of two
  // changes wins.
  EXPECT_NEAR(Parse(File(1, 96, {tempos, noteAt(96), noteAt(48)})).tempo, 120, 0.001);
  EXPECT_NEAR(Parse(File(1, 96, {noteAt(47), tempos})).tempo, 40, 0.001);
  const Bytes late = {96, 0xFF, 0x51, 3, 0x10, 0xA5, 0xB8};
  // Before the first change the default of 120 BPM holds.
  EXPECT_NEAR(Parse(File(1, 96, {late, noteAt(0)})).tempo, 120, 0.001);
  EXPECT_EQ(Parse(File(1, 96, {late, noteAt(96)})).tracks.at(0).firstBeat, 1);
}

TEST(MidiFile, ComesInInTheMetreAfterItsUpbeat) {
  // With two ticks to a quarter note, as the files below have, one tick is an eighth, so these
  // numbers serve directly as delta times.
  struct Change {
    int eighths;  // after the one before it
    int numerator, denominator;
  };
  struct Song {
    std::vector<Change> changes;
    int firstNote;  // in eighths
    int numerator, denominator;
  };
  // In these rows a single short bar at the first note gives way to the metre after it if it fills
  // no more than half of the next bar: 2/4 before 4/4 does, 3/4 before 4/4 doesn't. Four bars of
  // 1/4 are no upbeat either.
  const std::vector<Song> songs = {
      {{{0, 1, 4}, {2, 4, 4}}, 0, 4, 4},
      {{{0, 1, 4}, {2, 3, 4}, {60, 2, 4}}, 0, 3, 4},
      {{{0, 1, 8}, {1, 6, 8}}, 0, 6, 8},
      {{{0, 3, 8}, {3, 4, 4}}, 1, 4, 4},              // with a rest before the first note
      {{{0, 2, 4}, {4, 4, 4}, {64, 2, 4}}, 0, 4, 4},  // and the rest of the upbeat's bar at the end
      {{{0, 4, 4}, {16, 1, 4}, {2, 3, 4}}, 16, 3, 4},  // after empty bars
      {{{0, 2, 4}, {4, 3, 4}}, 4, 3, 4},               // an empty bar
      // No upbeats:
      {{{0, 1, 4}}, 0, 1, 4},
      {{{0, 1, 4}, {8, 4, 4}}, 0, 1, 4},
      {{{0, 4, 4}, {8, 3, 4}}, 0, 4, 4},
      {{{0, 4, 4}, {8, 5, 4}}, 0, 4, 4},
      {{{0, 3, 4}, {6, 4, 4}, {8, 3, 4}, {6, 4, 4}}, 0, 3, 4},
      {{{8, 5, 4}}, 0, 4, 4},
      {{{0, 3, 4}, {0, 6, 8}}, 0, 6, 8},  // two at the same place
  };
  for (const Song& song : songs) {
    Bytes conductor;
    for (const Change& change : song.changes) {
      // The file stores the denominator as a power of two: 2 for quarters, 3 for eighths.
      const auto exponent = uint8_t(change.denominator == 4 ? 2 : 3);
      const Bytes event = {uint8_t(change.eighths),   0xFF,     0x58, 4,
                           uint8_t(change.numerator), exponent, 24,   8};
      conductor.insert(conductor.end(), event.begin(), event.end());
    }
    const Bytes first = {uint8_t(song.firstNote), 0x90, 60, 100, 1, 0x80, 60, 0};
    const Bytes later = {uint8_t(song.firstNote + 9), 0x90, 60, 100, 99, 0x80, 60, 0};
    // The track with the later note comes first, so taking the first note in file order would give
    // a wrong start.
    const MidiFileData data = Parse(File(1, 2, {conductor, later, first}));
    const ptrdiff_t row = &song - songs.data();
    EXPECT_EQ(data.numerator, song.numerator) << row;
    EXPECT_EQ(data.denominator, song.denominator) << row;
  }
}

TEST(MidiFile, OverlapsShortAndOpenNotesGetALength) {
  // Striking key 60 again at tick 480 ends its first note there. Key 61 lasts 10 / 480 = 0.02
  // beats and is raised to 0.0625. Key 62 is still open when the track ends 60 ticks later, and
  // gets 0.25 beats, not the 0.125 that are left.
  const Bytes track = {0,    0x90, 60,   100, 0x83, 0x60, 60, 100,  // the same key again
                       0x83, 0x60, 0x80, 60,  0,                    //
                       0,    0x90, 61,   100, 10,   61,   0,        // too short
                       0,    62,   100,  60,  0xFF, 0x2F, 0};       // never ends
  const std::vector<SeqNote> notes = Parse(File(0, 480, {track})).tracks.at(0).notes;
  ASSERT_EQ(notes.size(), 4u);
  EXPECT_EQ(notes[0].length, 1);
  EXPECT_EQ(notes[1].length, 1);
  EXPECT_EQ(notes[2].length, 0.0625f);
  EXPECT_EQ(notes[3].length, 0.25f);
}

TEST(MidiFile, OnlyASingleTrackIsDividedByItsChannels) {
  // Status 0x99 is channel index 9, which the track name shows as 10.
  const Bytes mixed = {0, 0x90, 60, 100, 0, 0x99, 36, 100, 96, 0x80, 60, 0, 0, 0x89, 36, 0};
  const MidiFileData single = Parse(File(0, 96, {mixed}));
  ASSERT_EQ(single.tracks.size(), 2u);
  EXPECT_EQ(single.tracks[0].name, "Track 1 (Ch 1)");
  EXPECT_EQ(single.tracks[1].name, "Track 1 (Ch 10)");
  EXPECT_EQ(single.tracks[1].channel, 9);
  // The track without notes is dropped before numbering, so the third one in the file is "Track
  // 2". Its mixed channels stay together, marked by -1.
  const MidiFileData two = Parse(File(1, 96, {{0, 0xFF, 0x2F, 0}, mixed, mixed}));
  ASSERT_EQ(two.tracks.size(), 2u);
  EXPECT_EQ(two.tracks[1].name, "Track 2");
  EXPECT_EQ(two.tracks[1].channel, -1);
}

TEST(MidiFile, WhatIsWrittenIsReadAgain) {
  std::mt19937 dice(5);
  std::vector<MidiExportTrack> tracks;
  for (int t = 0; t < 17; ++t) {
    // Names grow to 320 characters, so their lengths need more than one byte; tracks 0 and 3 have
    // none.
    MidiExportTrack track{t == 3 ? "" : std::string(size_t(t * 20), 'n'), {}};
    for (int i = 0; i < 50; ++i) {
      SeqNote note;
      // A note ends at most 0.75 beats after i, before the next can begin, so none cuts another
      // short and their order is kept. Quarter beats are exact both in floats and in ticks, which
      // allows comparing without a tolerance.
      note.start = float(i) + 0.25f * float(dice() % 3);
      note.length = 0.25f;
      note.pitch = int(dice() % 128);
      note.velocity = 1 + int(dice() % 127);
      track.notes.push_back(note);
    }
    tracks.push_back(track);
  }
  const Bytes file = BuildMidiFile(tracks, 133, 6, 8);
  // One more than the 17 tracks given. There are 16 channels, so the last track is back on channel
  // 0.
  EXPECT_EQ(file[11], 18);
  const MidiFileData data = Parse(file);
  EXPECT_NEAR(data.tempo, 133, 0.001);
  EXPECT_EQ(data.numerator, 6);
  EXPECT_EQ(data.denominator, 8);
  ASSERT_EQ(data.tracks.size(), 17u);
  EXPECT_EQ(data.tracks[16].channel, 0);
  EXPECT_EQ(data.tracks[16].name.size(), 320u);
  for (size_t t = 0; t < tracks.size(); ++t) {
    for (size_t i = 0; i < 50; ++i) {
      const SeqNote &in = tracks[t].notes[i], &out = data.tracks[t].notes[i];
      ASSERT_EQ(in.start, out.start);
      ASSERT_EQ(in.length, out.length);
      ASSERT_EQ(in.pitch, out.pitch);
      ASSERT_EQ(in.velocity, out.velocity);
    }
  }
}

TEST(MidiFile, ANoteAtBeat8AndAHalfIsTick4080) {
  const Bytes file = BuildMidiFile({{"", {{8.5f, 0, 60}}}}, 0, 0, 3);
  // 0x9F 0x70 is 31 * 128 + 112 = 4080, which is 8.5 * 480. A length of 0 is written as one tick,
  // so that the end still follows the start.
  const Bytes on = {0x9F, 0x70, 0x90, 60, 100, 1, 0x80, 60, 0};  // and ends a tick later
  EXPECT_NE(std::search(file.begin(), file.end(), on.begin(), on.end()), file.end());
  EXPECT_NEAR(Parse(file).tempo, 120, 1e-6);
}

// Files as another program writes them.
TEST(MidiFile, ReadsWhatAnotherProgramWrites) {
  const ScratchFolder folder;
  // Each round of the loop takes 240 + 720 = 960 ticks, one beat, so note 39 starts at 39.25 and
  // lasts 0.75. In type 1 the notes have their own track, and the first, without notes, must not
  // show up.
  const std::string script = R"(
import mido, sys
for kind in (0, 1):
  song = mido.MidiFile(type=kind, ticks_per_beat=960)
  track = mido.MidiTrack(); song.tracks.append(track)
  track.append(mido.MetaMessage('track_name', name='Lead'))
  track.append(mido.MetaMessage('set_tempo', tempo=mido.bpm2tempo(140)))
  track.append(mido.MetaMessage('time_signature', numerator=7, denominator=8))
  track.append(mido.Message('sysex', data=range(100)))
  if kind == 1:
    track = mido.MidiTrack(); song.tracks.append(track)
  for i in range(40):
    track.append(mido.Message('note_on', channel=3, note=30 + i, velocity=50 + i, time=240))
    track.append(mido.Message('control_change', channel=3, control=7, value=i))
    track.append(mido.Message('note_on', channel=3, note=30 + i, velocity=0, time=720))
  song.save(sys.argv[1] + '/%d.mid' % kind)
)";
  WriteFile(folder / "write.py", script);
  const std::string command =
      "/usr/bin/python3 '" + folder / "write.py" + "' '" + folder.Path() + "'";
  ASSERT_EQ(std::system(command.c_str()), 0) << "needs the package python3-mido";
  for (const char* name : {"0.mid", "1.mid"}) {
    MidiFileData data;
    ASSERT_TRUE(LoadMidiFile(folder / name, data));
    EXPECT_NEAR(data.tempo, 140, 0.001);
    EXPECT_EQ(data.numerator, 7);
    EXPECT_EQ(data.denominator, 8);
    ASSERT_EQ(data.tracks.size(), 1u);
    EXPECT_EQ(data.tracks[0].channel, 3);
    ASSERT_EQ(data.tracks[0].notes.size(), 40u);
    EXPECT_EQ(data.tracks[0].notes[39].start, 39.25f);
    EXPECT_EQ(data.tracks[0].notes[39].length, 0.75f);
    EXPECT_EQ(data.tracks[0].notes[39].velocity, 89);
  }
}

TEST(MidiFile, DamagedFilesHarmNothing) {
  std::vector<MidiExportTrack> tracks(3);
  for (MidiExportTrack& track : tracks) {
    for (int i = 0; i < 20; ++i) track.notes.push_back({float(i), 0.5f, 40 + i});
  }
  const Bytes whole = BuildMidiFile(tracks, 120, 4, 4);
  std::mt19937 dice(1);
  for (int i = 0; i < 100'000; ++i) {
    Bytes file = whole;
    // One to six bytes are overwritten, then about half of the files are cut, possibly down to
    // nothing. The fixed seed repeats the same damage on each run.
    for (int k = dice() % 6; k >= 0; --k) file[dice() % file.size()] = uint8_t(dice());
    if (dice() % 2) file.resize(dice() % file.size());
    // The loop binds to a member of the temporary, which keeps the whole result alive until it
    // ends.
    for (const MidiFileTrack& track : Parse(file).tracks) {
      for (const SeqNote& note : track.notes) {
        ASSERT_TRUE(note.start >= 0 && note.length > 0 && note.pitch >= 0 && note.pitch < 128);
      }
    }
  }
  const ScratchFolder folder;
  MidiFileData data;
  EXPECT_FALSE(LoadMidiFile(folder.Path(), data));
  EXPECT_FALSE(LoadMidiFile(folder / "none.mid", data));

  // It may be larger than the memory.
  WriteFile(folder / "a.mid", std::string(whole.begin(), whole.end()));
  EXPECT_TRUE(LoadMidiFile(folder / "a.mid", data));
  // The start of the file remains the valid song that has just loaded, so its size of 100 MiB is
  // what gets it refused.
  std::filesystem::resize_file(folder / "a.mid", 100 << 20);
  EXPECT_FALSE(LoadMidiFile(folder / "a.mid", data));
}

}  // namespace
}  // namespace zarvine
