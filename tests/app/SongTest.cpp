#include <gtest/gtest.h>

#include <cmath>

#include "framework/media/WavFile.h"
#include "framework/shell/IPlugAPP.h"
#include "plugin/Zarvine.h"
#include "support/FakeClock.h"
#include "support/FakeDevices.h"
#include "support/MidiFile.h"
#include "support/Sound.h"
#include "support/UserFolder.h"

namespace {

using namespace std::string_view_literals;

constexpr int kRate = 48000, kBuffer = 512;
constexpr int kBeat = 19200;  // frames, at the song's tempo

// 96 ticks a beat of 0.4 s: C, E and A for a beat each, then A major for two.
constexpr std::string_view kSong =
    "MThd\0\0\0\6\0\0\0\1\0\x60"
    "MTrk\0\0\0\x3C"
    "\0\xFF\x51\3\x06\x1A\x80"
    "\0\x90\x3C\x64"
    "\x60\x80\x3C\0"
    "\0\x90\x40\x64"
    "\x60\x80\x40\0"
    "\0\x90\x45\x64"
    "\x60\x80\x45\0"
    "\0\x90\x39\x64"
    "\0\x90\x3D\x64"
    "\0\x90\x40\x64"
    "\x81\x40\x80\x39\0"
    "\0\x80\x3D\0"
    "\0\x80\x40\0"
    "\0\xFF\x2F\0"sv;

double Pitch(int key) { return 440 * std::exp2((key - 69) / 12.0); }

// The program with the real instrument, on a sound card and a MIDI keyboard made of software.
class SongTest : public testing::Test {
 protected:
  SongTest() {
    audio.devices = {{0, "Card", 0, 2, {kRate}, kRate, 0, false, true}};
    midi.inputs = {"Keys"};
  }
  iplug::ProgramParts Parts() {
    iplug::ProgramParts parts;
    parts.title = "Zarvine";
    parts.dataFolder = folder / "";
    parts.makePlugin = [](const iplug::InstanceInfo& instance) {
      return std::make_unique<zarvine::Zarvine>(instance);
    };
    parts.sound.make = audio.Factory();
    parts.midi = midi.Make();
    return parts;
  }
  // Everything at its time, buffer by buffer, and what the card gets into the file.
  void Record(const MidiFile& song, double seconds, const std::string& path) {
    iplug::WavWriter writer(path, kRate, 2, iplug::WavWriter::Format::Float32);
    int64_t now = 0;  // ns
    const auto waitUntil = [&](double time) {
      const int64_t next = std::llround(time * 1e9);
      clock.Advance(next - now);
      now = next;
    };
    auto event = song.events.begin();
    for (int frame = 0; frame < seconds * kRate; frame += kBuffer) {
      const double end = double(frame + kBuffer) / kRate;
      for (; event != song.events.end() && event->seconds < end; ++event) {
        waitUntil(event->seconds);
        midi.Send("Keys", event->message);
      }
      waitUntil(end);
      const Sound buffer{kRate, audio.Main()->Run(kBuffer)};
      ASSERT_EQ(writer.Write(buffer.Interleaved().data(), kBuffer), uint64_t(kBuffer));
    }
    ASSERT_TRUE(writer.Close());
  }

  FakeClock clock;
  UserFolder folder;
  FakeAudio audio;
  FakeMidi midi;
};

TEST_F(SongTest, AMidiFilePlayedIntoTheProgramIsHeardInTheRecording) {
  const std::string path = folder / "song.wav";
  {
    iplug::IPlugAPP app(Parts());
    ASSERT_TRUE(app.Start());
    ASSERT_NE(audio.Main(), nullptr);
    Record(ReadMidiFile(kSong), 4, path);
    audio.Main()->isGone = true;  // nobody asks for the fade at the end
  }
  const Sound sound = Sound::Load(path);
  ASSERT_EQ(sound.rate, kRate);
  ASSERT_EQ(sound.channels.size(), 2u);
  for (int channel : {0, 1}) {
    const int keys[] = {60, 64, 69};
    for (int i = 0; i < 3; ++i) {
      const int end = (i + 1) * kBeat;
      EXPECT_NEAR(sound.Frequency(channel, end - kBeat / 2, end), Pitch(keys[i]), 0.5) << keys[i];
    }
    for (int key = 55; key < 67; ++key) {
      const bool isInChord = key == 57 || key == 61 || key == 64;
      const double level = sound.LevelAt(Pitch(key), channel, 4 * kBeat, 5 * kBeat);
      EXPECT_EQ(level > 0.05, isInChord) << key << ": " << level;
    }
    EXPECT_LT(sound.Peak(channel, sound.Frames() - kRate / 2), 1e-5);
  }
}

}  // namespace
