/*
 * Checks that AudioDecoder gives back the sound that went into a file: its rate, channels, level,
 * length and timing. The tests encode a known source or write the bytes by hand in a scratch
 * folder, then compare what Sound::Load reads with numbers that follow from the source. So a
 * changed duration or rate must be carried into the expected values. Two tests use the decoder
 * directly, to count samples without keeping them and to see its error texts.
 */
#include "framework/media/AudioDecoder.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cmath>
#include <filesystem>

#include "framework/os/Files.h"
#include "support/MediaFiles.h"
#include "support/ScratchFolder.h"
#include "support/Sound.h"

namespace iplug {
namespace {

// The rate is both what the encoder is asked for and what must come back. The tolerance also picks
// the length check: above 0 the frame count may be off by 2048, at 0 it must be exact.
struct Format {
  const char *name, *arguments;
  int rate;
  double tolerance;  // of level; 0: no sample may differ
};

class Formats : public testing::TestWithParam<Format> {};

TEST_P(Formats, SoundLikeTheirSource) {
  const auto [name, arguments, rate, tolerance] = GetParam();
  const ScratchFolder folder;
  MakeTone(folder / name, 441, rate, 0.5, arguments);
  const Sound sound = Sound::Load(folder / name);
  EXPECT_EQ(sound.rate, rate);
  ASSERT_EQ(sound.channels.size(), 1u);
  EXPECT_NEAR(sound.Frames(), rate / 2, tolerance > 0 ? 2048 : 0);
  // From 0.1 s to 0.4 s of the 0.5 s tone, so that neither edge counts.
  EXPECT_NEAR(sound.Frequency(0, rate / 10, rate * 4 / 10), 441, 0.5);
  // The extra 0.005 leaves room for coarse samples: half a step of 8-bit sound is 1/256, about
  // 0.0039.
  EXPECT_NEAR(sound.Peak(0, rate / 10, rate * 4 / 10), 0.5, tolerance + 0.005);
  // Nothing that an encoder puts before the start is heard.
  for (int i = 0; i < rate / 10; ++i) {
    // The sine starts at phase zero, so a start that is shifted by some frames shows as a wrong
    // level. At 44100 Hz frame 25 is a quarter of a period and must be 0.5.
    const double wanted = 0.5 * std::sin(2 * M_PI * 441 * i / rate);
    ASSERT_NEAR(sound.channels[0][size_t(i)], wanted, tolerance + 0.005) << i;
  }
}

INSTANTIATE_TEST_SUITE_P(All, Formats,
                         testing::Values(Format{"a.wav", "-c:a pcm_s16le", 22050, 0},
                                         Format{"a.wav", "-c:a pcm_u8", 44100, 0},
                                         Format{"a.wav", "-c:a pcm_s24le", 96000, 0},
                                         Format{"a.wav", "-c:a pcm_s64le", 44100, 0},
                                         Format{"a.wav", "-c:a pcm_f32le", 48000, 0},
                                         Format{"a.wav", "-c:a pcm_f64le", 44100, 0},
                                         Format{"a.aiff", "", 44100, 0},
                                         Format{"a.flac", "", 96000, 0},
                                         Format{"a.flac", "-sample_fmt s32", 48000, 0},
                                         Format{"a.mp3", "-b:a 192k", 44100, 0.02},
                                         Format{"a.m4a", "-b:a 192k", 48000, 0.02},
                                         Format{"a.ogg", "-c:a libvorbis -q:a 6", 22050, 0.03},
                                         Format{"a.opus", "-b:a 128k", 48000, 0.03}));

// As downloads leave that made room for the whole file and were broken off.
TEST(AudioDecoder, ReadsWhatComesBeforeAGigabyteOfNothing) {
  const ScratchFolder folder;
  const std::string cover =
      "-f lavfi -i testsrc=s=64x64:r=1:d=1 -c:v png -disposition:v attached_pic";
  for (const std::string& more : {std::string(), cover}) {
    MakeTone(folder / "a.flac", 441, 48000, 0.5, more);
    // The file grows to 1 GiB with zeros behind the real data, while the sound stays 0.5 s at
    // 48000 Hz, or 24000 frames.
    std::filesystem::resize_file(folder / "a.flac", 1 << 30);
    EXPECT_NEAR(Sound::Load(folder / "a.flac").Frames(), 24000, 4608);
  }
}

TEST(AudioDecoder, KeepsChannelsInOrderAndFloatsAsTheyAre) {
  const ScratchFolder folder;
  // 1.5 is beyond full scale and would be clipped on a way through integers. All three values are
  // exact in binary, so they can be compared without a tolerance.
  MakeMediaFile(folder / "a.wav", "-f lavfi -i 'aevalsrc=1.5|-0.25|0.125:d=0.1' -c:a pcm_f32le");
  const Sound sound = Sound::Load(folder / "a.wav");
  ASSERT_EQ(sound.channels.size(), 3u);
  EXPECT_EQ(sound.Frames(), 4410);
  EXPECT_EQ(sound.channels[0][99], 1.5);
  EXPECT_EQ(sound.channels[1][99], -0.25);
  EXPECT_EQ(sound.channels[2][99], 0.125);
}

TEST(AudioDecoder, ReadsTheSoundOfAVideo) {
  const ScratchFolder folder;
  MakeMediaFile(folder / "a.mp4",
                "-f lavfi -i testsrc=s=64x64:d=1 -f lavfi -i sine=f=500:r=32000:d=1");
  const Sound sound = Sound::Load(folder / "a.mp4");
  EXPECT_EQ(sound.rate, 32000);
  EXPECT_NEAR(sound.Frequency(0, 3200, 28800), 500, 1);
}

// Or a loop of it has a hole, or sound of its own beyond the end.
TEST(AudioDecoder, FindsAsManyFramesAsWereWritten) {
  const ScratchFolder folder;
  // AAC packs 1024 frames at a time. 65536 fills 64 packets, but 77777 is 75 * 1024 + 977, so the
  // padding of its last packet must not be counted.
  for (const auto& [frames, rate] : {std::pair{5000, 44100}, {65536, 44100}, {77777, 48000}}) {
    const std::string source = "-f lavfi -i sine=r=" + std::to_string(rate) +
                               " -af atrim=end_sample=" + std::to_string(frames) + " ";
    for (const char* name : {"a.wav", "a.ogg", "a.m4a", "a.mov"}) {
      MakeMediaFile(folder / name, source);
      EXPECT_EQ(Sound::Load(folder / name).Frames(), frames) << name;
    }
    // The pictures last 2 s, longer than each of the sounds (77777 / 48000 is 1.62 s), and must
    // not lengthen them.
    MakeMediaFile(folder / "a.mp4", "-f lavfi -i testsrc=s=64x64:d=2 " + source);
    EXPECT_EQ(Sound::Load(folder / "a.mp4").Frames(), frames);
  }
}

TEST(AudioDecoder, ReadsChainsOfSoundsAndWhatACrashCutOff) {
  const ScratchFolder folder;
  MakeMediaFile(folder / "a.ogg", "-f lavfi -i sine=d=0.5 -serial_offset 1");
  MakeMediaFile(folder / "b.ogg", "-f lavfi -i sine=d=0.5 -serial_offset 2");
  std::string first, second, wav;
  ASSERT_TRUE(ReadWholeFile(folder / "a.ogg", first) && ReadWholeFile(folder / "b.ogg", second));
  ASSERT_TRUE(WriteWholeFile(folder / "chain.ogg", first + second));
  // Each half brings 22050 frames; stopping where the first stream ends would lose the second.
  EXPECT_NEAR(Sound::Load(folder / "chain.ogg").Frames(), 44100, 2048);

  MakeMediaFile(folder / "a.wav", "-f lavfi -i sine=d=0.5");
  ASSERT_TRUE(ReadWholeFile(folder / "a.wav", wav));
  // The four bytes behind the chunk's name are its size. With 0 there, the sound has to be read up
  // to the end of the file.
  wav.replace(wav.find("data") + 4, 4, 4, '\0');  // its length was never written
  ASSERT_TRUE(WriteWholeFile(folder / "a.wav", wav));
  EXPECT_EQ(Sound::Load(folder / "a.wav").Frames(), 22050);
}

TEST(AudioDecoder, Reads24BitsIn32) {
  const auto number = [](uint32_t value, int bytes) {
    std::string text;
    for (int i = 0; i < bytes; ++i) text += char(value >> 8 * i);
    return text;
  };
  const std::string pcm("\x01\0\0\0\0\0\x10\0\x80\0\0\xAA\0\x38\x9B\x71", 16);
  // The header says that samples take 32 bits, of which 24 are valid. These are the upper ones, so
  // values are parts of 2^31: 0x40000000 is 0.5, and 0xE0000000, as a signed number -2^29, is
  // -0.25.
  std::string wav = "WAVEfmt " + number(40, 4) + number(0xFFFE, 2) + number(1, 2) +
                    number(44100, 4) + number(44100 * 4, 4) + number(4, 2) + number(32, 2) +
                    number(22, 2) + number(24, 2) + number(4, 4) + pcm + "data" + number(8, 4) +
                    number(0x40000000, 4) + number(0xE0000000, 4);
  wav = "RIFF" + number(uint32_t(wav.size()), 4) + wav;
  const ScratchFolder folder;
  ASSERT_TRUE(WriteWholeFile(folder / "a.wav", wav));
  EXPECT_EQ(Sound::Load(folder / "a.wav").channels[0], (std::vector<double>{0.5, -0.25}));
}

TEST(AudioDecoder, HolesInAFilmAreSilent) {
  const ScratchFolder folder;
  // Packets 20 to 39 are about frames 20480 to 40960. The ranges below keep clear of both edges,
  // and the hole must still count towards the 88200 frames.
  MakeMediaFile(folder / "a.mp4",
                "-f lavfi -i testsrc=s=64x64:d=2 -f lavfi -i sine=d=2 "
                "-bsf:a \"noise=drop='between(n,20,39)'\"");  // of 1024 frames each
  const Sound sound = Sound::Load(folder / "a.mp4");
  EXPECT_EQ(sound.Frames(), 88200);
  EXPECT_GT(sound.Rms(0, 4000, 16000), 0.05);
  EXPECT_LT(sound.Peak(0, 22000, 37000), 0.01);
  EXPECT_GT(sound.Rms(0, 45000, 84000), 0.05);
}

TEST(AudioDecoder, FilmsSoundAgainAfterAnyAmountOfPictures) {
  const ScratchFolder folder;
  // Sound resumes with packet 206, near frame 206 * 1024 = 210944, when more than 4 s of raw
  // pictures have gone by. The last check therefore starts at 215000.
  MakeMediaFile(folder / "a.mkv",  // 155 MB
                "-f lavfi -i testsrc=s=1920x1080:r=5:d=5 -f lavfi -i sine=d=5 "
                "-c:v rawvideo -allow_raw_vfw 1 -c:a aac -bsf:a \"noise=drop='between(n,9,205)'\"");
  const Sound sound = Sound::Load(folder / "a.mkv");
  EXPECT_NEAR(sound.Frames(), 5 * 44100, 2048);
  EXPECT_GT(sound.Rms(0, 215000, 220000), 0.05);
}

// Of what a browser recorded nobody knows the length.
TEST(AudioDecoder, StaysInStepWithAFilmThatIsSilentForMinutes) {
  const ScratchFolder folder;
  // The dropped packets cover 1 s to 128 s. Silence is checked from 2 s to 127 s, and the total
  // shows whether the hole was filled to its full length.
  MakeMediaFile(folder / "a.webm",
                "-f lavfi -i testsrc=s=64x48:r=1:d=130 -f lavfi -i sine=r=48000:d=130 -c:v libvpx "
                "-live 1 -c:a libopus -bsf:a \"noise=drop='between(n,50,6399)'\"");  // of 20 ms
  const Sound sound = Sound::Load(folder / "a.webm");
  EXPECT_NEAR(sound.Frames(), 130 * 48000, 2048);
  EXPECT_LT(sound.Peak(0, 2 * 48000, 127 * 48000), 0.01);
}

// A day of silence would take 16 GB.
TEST(AudioDecoder, AFewPacketsCannotLastADay) {
  const ScratchFolder folder;
  MakeMediaFile(folder / "a.mkv",
                "-f lavfi -i sine=d=1 -c:a libopus -b:a 16k "
                "-bsf:a \"setts=ts='TS+if(gt(N,20),86400/TB,0)'\"");
  AudioDecoder decoder(folder / "a.mkv");
  int64_t samples = 0;
  // Packets after number 20 are stamped a day later. Pieces are counted and forgotten, and the
  // limit ends the loop well before the 86400 * 48000 = 4.1e9 samples of a filled day.
  for (std::vector<float> piece; samples < 1e9 && decoder.Read(piece);)
    samples += int64_t(piece.size());
  EXPECT_NEAR(double(samples), 48000, 2000);
}

TEST(AudioDecoder, SaysWhatIsWrongWithAFile) {
  const ScratchFolder folder;
  MakeMediaFile(folder / "silent.mp4", "-f lavfi -i testsrc=s=64x64:d=0.2");
  ASSERT_TRUE(WriteWholeFile(folder / "text.wav", "no sound at all"));
  ASSERT_TRUE(WriteWholeFile(folder / "empty.mp3", ""));
  // Opening a pipe to read normally waits for a writer, so it has to be refused before that.
  ASSERT_EQ(mkfifo((folder / "pipe.wav").c_str(), 0600), 0);
  // A playlist must not open what it names.
  MakeTone(folder / "secret.wav", 440, 44100, 0.1);
  // secret.wav exists and is playable, so a decoder that followed either list would find sound;
  // the refusal shows that it did not.
  ASSERT_TRUE(WriteWholeFile(folder / "list.mp3", "ffconcat version 1.0\nfile secret.wav\n"));
  ASSERT_TRUE(WriteWholeFile(folder / "list.wav", "#EXTM3U\n#EXTINF:1,\nsecret.wav\n"));
  // The first is for a file that was understood but has only pictures, the second for bytes that
  // make no known format.
  const std::string noSound = "It holds no sound that can be read.",
                    nothing = "It holds no sound or video that can be read.";
  const std::pair<std::string, std::string> cases[] = {
      {folder / "missing.wav", "There is no such file."},
      {folder.Path(), "It is a folder."},
      {folder / "pipe.wav", "It is no plain file."},
      {"/dev/zero", "It is no plain file."},
      {"/proc/self/mem", "It can't be read."},  // as a disk that fails
      {folder / "silent.mp4", noSound},
      {folder / "text.wav", nothing},
      {folder / "empty.mp3", nothing},
      {folder / "list.mp3", nothing},
      {folder / "list.wav", nothing}};
  for (const auto& [path, error] : cases) {
    AudioDecoder decoder(path);
    EXPECT_FALSE(decoder.Ok()) << path;
    EXPECT_EQ(decoder.Error(), error) << path;
    std::vector<float> piece;
    EXPECT_FALSE(decoder.Read(piece));
  }
}

}  // namespace
}  // namespace iplug
