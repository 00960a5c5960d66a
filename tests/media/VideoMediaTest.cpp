/*
 * Writes small films, with the project's own writer or with ffmpeg, and reads them back by time.
 * In the films of WriteFilm the grey level tells which picture was shown, so a wrong seek or a
 * stale cache shows up as a wrong number. SeekCount tells how the reader got there. Other tests
 * cover lengths, turning, scaling, colours and the errors of both sides. A writer takes its
 * pictures and sound first and Finalize last; its file is read after that.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "media/VideoReader.h"
#include "support/MediaFiles.h"
#include "support/ScratchFolder.h"
#include "support/UserFolder.h"

using namespace ZarvineVideoMedia;

namespace {

// Fills alpha with the level as well; Read nevertheless expects 255 there after the film has been
// written and read.
Frame Plain(int width, int height, uint8_t level) {
  Frame frame{width, height, 0, std::vector<uint8_t>(size_t(width * height) * 4, level)};
  return frame;
}

// Takes the second of four bytes, green, which stands for the level in grey pictures. Rows have no
// padding: at 64 pixels width, (32, 24) is byte (24 * 64 + 32) * 4 + 1 = 6273.
int Level(const Frame& frame, int x, int y) {
  return frame.pixels[size_t(y * frame.width + x) * 4 + 1];
}
int Middle(const Frame& frame) { return Level(frame, frame.width / 2, frame.height / 2); }

class VideoMedia : public testing::Test {
 protected:
  // Picture i of the film has the level 40 + 2 i, and stands until the next given index.
  std::string WriteFilm(const std::vector<int>& indices, int width = 64, int height = 48) {
    const std::string path = folder / "film.mp4";
    const auto writer = CreateWriter(path, width, height, 30, 44100, 2, error);
    EXPECT_TRUE(writer) << error;
    for (int i : indices) {
      // The level has to fit into a byte, so 107 is the highest index (254); 108 would wrap to 0.
      EXPECT_EQ(Append(*writer, Plain(width, height, uint8_t(40 + 2 * i)), i),
                AppendResult::Accepted);
    }
    // 44100 / 30 = 1470 frames of sound belong to each picture, in two channels. The sound lasts
    // to the end of the last picture, so the indices must ascend and not be empty.
    const std::vector<float> silence(size_t(indices.back() + 1) * 1470 * 2);
    EXPECT_EQ(writer->AppendAudio(silence.data(), int(silence.size() / 2), 0, error),
              AppendResult::Accepted);
    EXPECT_TRUE(writer->Finalize(error)) << error;
    return path;
  }
  // Takes the frame by value: a temporary will do, and the caller's frame stays as it was for
  // later comparison.
  AppendResult Append(Writer& writer, Frame frame, int64_t index) {
    return writer.AppendVideoFrame(frame, index, error);
  }
  std::string Make(const std::string& name, const std::string& options) {
    const std::string path = folder / name;
    MakeMediaFile(path, options);
    return path;
  }
  Frame Read(Reader& reader, double time) {
    SharedFrame frame;
    EXPECT_TRUE(reader.ReadFrame(time, frame, error)) << error;
    // EXPECT doesn't end the test, so a missing frame has to be caught before it is dereferenced.
    if (!frame) return {};
    EXPECT_TRUE(frame->IsValid());
    EXPECT_EQ(frame->pixels[3], 255);
    return *frame;
  }

  ScratchFolder folder;
  std::string error;
};

std::vector<int> UpTo(int count) {
  std::vector<int> indices(static_cast<size_t>(count));
  for (int i = 0; i < count; ++i) indices[size_t(i)] = i;
  return indices;
}

TEST_F(VideoMedia, EachPictureShowsFromItsTimeToTheNext) {
  VideoReader reader(WriteFilm(UpTo(90)), 0, false);
  ASSERT_TRUE(reader.Ok()) << reader.Error();
  EXPECT_NEAR(reader.Info().duration, 3, 0.05);
  EXPECT_EQ(reader.Info().frameRate, 30);
  for (int i = 0; i < 90; ++i) {
    const Frame frame = Read(reader, i / 30.0);
    EXPECT_NEAR(Middle(frame), 40 + 2 * i, 1) << i;
    EXPECT_NEAR(frame.time, i / 30.0, 0.001);
  }
  EXPECT_EQ(reader.SeekCount(), 1) << "only to the start";
  // Jumps both ways and asks late in each picture's time: 80.9 / 30 must still show picture 80,
  // not the nearer 81.
  for (int i : {80, 3, 47, 46, 89, 0}) {
    EXPECT_NEAR(Middle(Read(reader, (i + 0.9) / 30)), 40 + 2 * i, 1) << i;
  }
  // Times beyond either end give the last or the first picture.
  EXPECT_NEAR(Middle(Read(reader, 1000)), 40 + 2 * 89, 1);
  EXPECT_NEAR(Middle(Read(reader, -1)), 40, 1);
}

TEST_F(VideoMedia, ASlideShowChangesOnTime) {
  VideoReader reader(WriteFilm({0, 30, 31, 75, 89}), 0, true);
  // Picture 30 begins at 1 s, 31 at 1.03 s and 75 at 2.5 s, so 2.4 s still shows 31. The times lie
  // close to the changes on both sides.
  for (const auto& [time, shown] : {std::pair{0.97, 0}, {1.01, 30}, {2.4, 31}, {2.6, 75}}) {
    EXPECT_NEAR(Middle(Read(reader, time)), 40 + 2 * shown, 1) << time;
  }
}

TEST_F(VideoMedia, CachesForgetWhatWasUsedLongestAgo) {
  VideoReader reader(WriteFilm(UpTo(60)), 0, false);
  ASSERT_EQ(reader.CacheCapacity(), 12u);
  for (int i = 0; i < 12; ++i) Read(reader, i / 30.0);
  // Pictures 0 to 11 fill the cache. Using 0 again makes 1 the oldest, so 12 pushes out 1, and 0
  // and 2 are still there without a seek.
  Read(reader, 0);
  EXPECT_EQ(reader.SeekCount(), 1);
  Read(reader, 12 / 30.0);  // takes the place of the second one
  Read(reader, 0);
  Read(reader, 2 / 30.0);
  EXPECT_EQ(reader.SeekCount(), 1);
  // Picture 1 is gone and lies behind the decoder, which costs the second seek.
  Read(reader, 1 / 30.0);
  EXPECT_EQ(reader.SeekCount(), 2);

  VideoReader large(folder / "film.mp4", 0, true);
  // The range is given from its end to its start. All 60 pictures then come from memory, even
  // backwards, with no seek but the first.
  large.PrefetchRange(1, 0);
  for (int i = 59; i >= 0; --i) EXPECT_NEAR(Middle(Read(large, i / 30.0)), 40 + 2 * i, 1);
  EXPECT_EQ(large.SeekCount(), 1);
}

TEST_F(VideoMedia, RunsBackwardsWithoutSearchingForEachPicture) {
  VideoReader reader(WriteFilm(UpTo(100)), 0, false);
  for (int turn = 0; turn < 2; ++turn) {
    for (int i = 0; i < 100; ++i) EXPECT_NEAR(Middle(Read(reader, i / 30.0)), 40 + 2 * i, 1) << i;
    for (int i = 99; i >= 0; --i) EXPECT_NEAR(Middle(Read(reader, i / 30.0)), 40 + 2 * i, 1) << i;
  }
  // The two ways back alone are 198 steps, so a seek must bring in a whole run of pictures.
  EXPECT_LT(reader.SeekCount(), 12);
}

// Browsers record them so, and cuts of broadcasts begin late.
TEST_F(VideoMedia, FindsTheEndOfFilmsThatDontTellIt) {
  // The first kind is written without a length, the second begins at 5 s. Both have to count from
  // 0 and last 3 s, not 8.
  for (const std::string kind : {"-live 1", "-output_ts_offset 5"}) {
    const std::string path =
        Make("film.webm",
             "-f lavfi -i testsrc=s=64x48:d=3:r=25 -f lavfi -i sine=d=2 -c:v libvpx " + kind);
    const auto reader = CreateReader(path, error, 0, false);
    ASSERT_TRUE(reader) << error;
    EXPECT_NEAR(reader->Info().duration, 3, 0.05) << kind;
    EXPECT_NEAR(reader->Info().audioLength, 2, 0.05) << kind;
    for (double time : {2.5, 0.5, 2.9}) EXPECT_NEAR(Read(*reader, time).time, time, 0.04) << kind;
  }
}

// Later than FFmpeg looks for it.
TEST_F(VideoMedia, FindsTheStartOfLateSound) {
  for (const std::string kind : {"matroska", "matroska -live 1", "mpegts"}) {
    // An mp2 packet holds 1152 samples, 24 ms at 48 kHz. Dropping the first 333 removes 7.99 s,
    // which leaves 2 s of sound that start at 8.
    const auto reader = CreateReader(
        Make("film",
             "-f lavfi -i testsrc=s=64x48:r=25:d=10 -f lavfi -i sine=r=48000:d=10 -c:v "
             "mpeg2video -c:a mp2 -bsf:a \"noise=drop='lt(n,333)'\" -f " +
                 kind),
        error, 0, false);
    ASSERT_TRUE(reader) << error;
    EXPECT_NEAR(reader->Info().audioStart, 8, 0.1) << kind;
    EXPECT_NEAR(reader->Info().audioLength, 2, 0.1) << kind;
  }
}

// Nearly as long as its pictures, by whole packets.
TEST_F(VideoMedia, KnowsTheLengthOfSoundThatBeginsAtOnce) {
  const auto reader = CreateReader(
      Make("film.avi",
           "-f lavfi -i testsrc=s=64x48:r=25:d=1 -f lavfi -i sine=r=48000:d=1 -c:a libmp3lame"),
      error, 0, false);
  ASSERT_TRUE(reader) << error;
  // 26 pictures of 40 ms are 1.04 s, and 43 packets of 1152 samples at 48 kHz are 1.032 s. The
  // narrow tolerance tells these from the plain second that was asked for.
  EXPECT_NEAR(reader->Info().duration, 1.04, 0.001);
  EXPECT_NEAR(reader->Info().audioLength, 1.032, 0.001);
}

TEST_F(VideoMedia, AReadCanBeStopped) {
  const auto reader = CreateReader(WriteFilm(UpTo(90)), error, 0, false);
  SharedFrame frame;
  // A stopped read returns false without an error text, and the reader can be used again
  // afterwards.
  EXPECT_FALSE(reader->ReadFrame(2.9, frame, error, [] { return true; }));
  EXPECT_EQ(error, "");
  EXPECT_NEAR(Middle(Read(*reader, 2.9)), 40 + 2 * 87, 1);
}

TEST_F(VideoMedia, TurnsAndShrinksPictures) {
  // White at the left.
  Make("flat.mp4",
       "-f lavfi -i color=black:s=1000x500:r=10:d=1 -vf drawbox=w=500:color=white:t=fill");
  // ffmpeg 5 turns a film by its metadata, later ones by an option of the input.
  const bool isOld = std::system("ffmpeg -v quiet -h long | grep -q display_rotation") != 0;
  const auto whiteCorners = [&](int degrees) {
    const std::string input = "-i " + (folder / "flat.mp4") + " -c copy";
    const std::string path =
        Make("turned.mp4", isOld ? input + " -metadata:s:v rotate=" + std::to_string(degrees)
                                 : "-display_rotation " + std::to_string(degrees) + " " + input);
    const auto reader = CreateReader(path, error, 640, false);
    const Frame frame = Read(*reader, 0.5);
    // The longer side is limited to 640, so 1000x500 becomes 640x320, and a quarter turn swaps the
    // two.
    EXPECT_EQ(frame.width, degrees % 180 ? 320 : 640);
    EXPECT_EQ(frame.height, degrees % 180 ? 640 : 320);
    std::string white;
    // The corners are read from the top left to the bottom right, five pixels inside. "W.W." is
    // white on the left, "..WW" white at the bottom.
    for (int y : {5, frame.height - 5}) {
      for (int x : {5, frame.width - 5}) white += Level(frame, x, y) > 128 ? 'W' : '.';
    }
    return white;
  };
  EXPECT_EQ(whiteCorners(0), "W.W.");
  EXPECT_EQ(whiteCorners(90), "..WW") << "the program counts against the clock";
  EXPECT_EQ(whiteCorners(180), ".W.W");
  EXPECT_EQ(whiteCorners(270), "WW..");
  // With true as the last argument the limit of 640 isn't applied to the reported size.
  EXPECT_EQ(CreateReader(folder / "flat.mp4", error, 640, true)->Info().width, 1000);
}

TEST_F(VideoMedia, ShowsPixelsThatAreNotSquareAsTheyWereMeant) {
  // The height stays and the width is multiplied by the shape of the pixel: 720 * 64 / 45 = 1024,
  // 720 * 8 / 9 = 640, 1440 * 4 / 3 = 1920.
  const std::tuple<const char*, const char*, int, int> films[] = {
      {"dv.avi", "720x576:r=25:d=1 -vf setsar=64/45 -c:v dvvideo -pix_fmt yuv420p", 1024, 576},
      {"dvd.mov", "720x480:r=25:d=1 -vf setsar=8/9 -c:v mpeg2video", 640, 480},
      {"hdv.mp4", "1440x1080:r=25:d=1 -vf setsar=4/3 -preset ultrafast", 1920, 1080}};
  for (const auto& [name, options, width, height] : films) {
    const std::string path = Make(name, std::string("-f lavfi -i testsrc=s=") + options);
    const auto reader = CreateReader(path, error, 0, false);
    ASSERT_TRUE(reader) << name << error;
    const Frame frame = Read(*reader, 0.5);
    EXPECT_EQ(frame.width, width) << name;
    EXPECT_EQ(frame.height, height) << name;
  }
}

TEST_F(VideoMedia, ThinLinesStayWhenPicturesGetSmaller) {
  const std::string path = Make("lines.mp4",
                                "-f lavfi -i color=black:s=1280x720:r=10:d=1 -vf "
                                "drawgrid=w=7:h=0:t=1:color=white -pix_fmt yuv444p -qp 0");
  const Frame frame = Read(*CreateReader(path, error, 320, false), 0.5);
  int dark = 0;  // no pixel may lie between the lines, which are seven apart and cover four
  for (int x = 0; x + 2 < 320; ++x) {
    // One pixel stands for four, so three neighbours cover twelve and contain at least one line.
    // Averaged, a white line leaves about 255 / 4 = 64 there, above the limit of 40; picking
    // single pixels could miss it entirely.
    dark += Level(frame, x, 90) + Level(frame, x + 1, 90) + Level(frame, x + 2, 90) < 40;
  }
  EXPECT_EQ(dark, 0);
}

// Captures of a screen have pictures only while something moves.
TEST_F(VideoMedia, ARateThatVariesSaysNothing) {
  const std::string capture =
      "-f lavfi -i testsrc=s=64x48:r=30:d=20 -vf "
      "\"select='lt(mod(t,10),0.9)',settb=1/90000,setpts='PTS+floor(random(1)*1400)'\" "
      "-fps_mode passthrough -enc_time_base 1:90000 -video_track_timescale 90000";
  EXPECT_EQ(CreateReader(Make("capture.mp4", capture), error, 0, false)->Info().frameRate, 30);
  const std::string camera = "-f lavfi -i testsrc=s=64x48:r=60:d=2";
  EXPECT_EQ(CreateReader(Make("camera.mp4", camera), error, 0, false)->Info().frameRate, 60);
}

TEST_F(VideoMedia, ReadsWhatPeopleHave) {
  // Odd sizes must be reported exactly, though codecs work in blocks.
  const std::string picture = "-f lavfi -i testsrc=s=321x181:r=25:d=2 ";
  const std::string sound = "-f lavfi -i sine=d=1 ";
  const std::pair<const char*, std::string> films[] = {
      {"odd and silent.mkv", picture + "-c:v libx264 -pix_fmt yuv444p"},
      {"thin.mov", picture + "-vf format=argb,colorchannelmixer=aa=0.3 -c:v qtrle"},
      {"old.avi", picture + sound + "-c:v mpeg4"},
      {"stream.ts", picture + sound + "-c:v mpeg2video"},
      {"web.webm", picture + sound + "-c:v libvpx -deadline realtime"},
      {"phone.mov", picture + sound + "-c:v libx264 -bf 3 -g 300 -pix_fmt yuv444p"},
  };
  for (const auto& [name, options] : films) {
    SCOPED_TRACE(name);
    const std::string path = folder / name;
    MakeMediaFile(path, options);
    const auto reader = CreateReader(path, error, 0, false);
    ASSERT_TRUE(reader) << error;
    EXPECT_EQ(reader->Info().width, 321);
    EXPECT_EQ(reader->Info().height, 181);
    EXPECT_NEAR(reader->Info().duration, 2, 0.1);
    const bool hasSound = options.find("sine") != std::string::npos;
    EXPECT_NEAR(reader->Info().audioLength, hasSound ? 1 : 0, 0.1);
    // The middle of the clip is the middle of the sound, at 0.5 s; without sound it is the middle
    // of the pictures, at 1 s.
    EXPECT_NEAR(MapClipTime(reader->Info(), 0.5), hasSound ? 0.5 : 1, 0.1);
    const double start = reader->Info().videoStart;  // some begin with a little sound
    for (double time : {1.5, 0.5, 0.54, 1.9, 0.0}) {
      // The expected time is the start of the picture shown: 0.54 * 25 = 13.5, so picture 13 at
      // 0.52 s. The 0.01 keeps a product just below a whole number from falling to the picture
      // before.
      EXPECT_NEAR(Read(*reader, start + time).time, start + std::floor(time * 25 + 0.01) / 25,
                  0.002)
          << time;
    }
  }
}

TEST_F(VideoMedia, SaysWhyAFileIsRefused) {
  const auto refusal = [&](const std::string& path) {
    // Cleared first, so that the text comes from this call and not from the one before.
    error.clear();
    EXPECT_FALSE(CreateReader(path, error, 0, false));
    return error;
  };
  EXPECT_EQ(refusal(folder / "missing.mp4"), "There is no such file.");
  EXPECT_EQ(refusal(folder.Path()), "It is a folder.");
  WriteFile(folder / "text.mp4", "no film");
  EXPECT_NE(refusal(folder / "text.mp4"), "");
  EXPECT_EQ(refusal(Make("sound.wav", "-f lavfi -i sine=d=1")),
            "The selected file does not contain a readable video track.");
  // The writer doesn't create a missing folder.
  EXPECT_FALSE(CreateWriter(folder / "missing/film.mp4", 64, 64, 30, 44100, 2, error));
  EXPECT_EQ(error, "The system could not create the sampled-video file.");
  EXPECT_FALSE(CreateWriter("", 64, 64, 30, 44100, 2, error));
}

TEST_F(VideoMedia, WritesAnySizeRateAndAmountOfPicture) {
  const std::string path = folder / "film.mp4";
  // 50 kHz is no rate of AAC; frames come smaller and larger than the film.
  const auto writer = CreateWriter(path, 641, 361, 240, 50000, 6, error);
  ASSERT_TRUE(writer) << error;
  for (int i = 0; i < 120; ++i) {
    // Frames aren't scaled to the film: larger ones are cropped, smaller ones lie at the top left
    // with black around them.
    Frame frame = i < 60 ? Plain(800, 600, 200) : Plain(320, 180, 200);
    EXPECT_EQ(writer->AppendVideoFrame(frame, i, error), AppendResult::Accepted);
  }
  std::vector<float> sound(50000 * 2, 0.25f);
  // A single NAN mustn't make the block fail.
  sound[7] = NAN;
  EXPECT_EQ(writer->AppendAudio(sound.data(), 50000, 0, error), AppendResult::Accepted);
  // No frames at all are accepted, and then the pointer may be null.
  EXPECT_EQ(writer->AppendAudio(nullptr, 0, 0, error), AppendResult::Accepted);
  // An empty frame is refused, but the film can still be finished; after Finalize a good frame is
  // refused as well.
  EXPECT_EQ(Append(*writer, {}, 0), AppendResult::Failed);
  EXPECT_TRUE(writer->Finalize(error)) << error;
  EXPECT_EQ(Append(*writer, Plain(64, 64, 0), 0), AppendResult::Failed);

  const auto reader = CreateReader(path, error, 0, false);
  ASSERT_TRUE(reader) << error;
  // Odd sizes are rounded down to even ones, and the rate of 240 is held to 120, so the 120
  // pictures last one second.
  EXPECT_EQ(reader->Info().width, 640);
  EXPECT_EQ(reader->Info().height, 360);
  EXPECT_EQ(reader->Info().frameRate, 120);
  EXPECT_NEAR(reader->Info().audioLength, 1, 0.03);
  // 0.2 s falls among the large frames and 0.8 s among the small ones. (300, 170) lies within
  // 320x180, (600, 300) outside it.
  const Frame covered = Read(*reader, 0.2), corner = Read(*reader, 0.8);
  EXPECT_NEAR(Level(covered, 600, 300), 200, 3);
  EXPECT_NEAR(Level(corner, 300, 170), 200, 5);
  EXPECT_NEAR(Level(corner, 600, 300), 0, 3);
}

TEST_F(VideoMedia, KeepsColours) {
  constexpr int kSize = 64;
  const uint32_t colours[] = {0xFF2020D0, 0xFF30C040, 0xFFE07010, 0xFF12A0F0};  // A, B, G, R
  Frame frame = Plain(kSize, kSize, 0);
  for (int i = 0; i < kSize * kSize; ++i) {
    // Four upright bars, 16 pixels wide. On a little-endian machine 0xFF2020D0 lies in memory as
    // D0 20 20 FF: blue, green, red, alpha.
    std::memcpy(frame.pixels.data() + i * 4, &colours[i % kSize / 16], 4);
  }
  const std::string path = folder / "film.mp4";
  const auto writer = CreateWriter(path, kSize, kSize, 30, 44100, 2, error);
  ASSERT_TRUE(writer) << error;
  for (int i = 0; i < 10; ++i) Append(*writer, frame, i);
  ASSERT_TRUE(writer->Finalize(error)) << error;

  const auto reader = CreateReader(path, error, 0, false);
  ASSERT_TRUE(reader) << error;
  const Frame read = Read(*reader, 0.2);
  for (int column = 0; column < 4; ++column) {
    // Compares the centre of each bar, eight pixels from its edges, where neighbouring colours
    // don't blend in. Alpha is left out.
    const size_t middle = size_t(kSize / 2 * kSize + column * 16 + 8) * 4;
    for (size_t c = middle; c < middle + 3; ++c) {
      EXPECT_NEAR(read.pixels[c], frame.pixels[c], 4) << "colour " << column;
    }
  }
}

TEST_F(VideoMedia, PositionsFollowTheSound) {
  VideoInfo info;
  info.duration = info.videoLength = 10;
  // Without sound the position runs over the pictures; with sound it runs over that: 1 + 0.5 * 4 =
  // 3. Positions above 1 count as 1, which gives 5.
  EXPECT_DOUBLE_EQ(MapClipTime(info, 0.5), 5);
  info.audioStart = 1;
  info.audioLength = 4;
  EXPECT_DOUBLE_EQ(MapClipTime(info, 0.5), 3);
  EXPECT_DOUBLE_EQ(MapClipTime(info, 2), 5);
  info.videoStart = 2;
  info.videoLength = 2;
  // The pictures now cover 2 to 4 s, so the sound's start at 1 is moved up to 2 and its end at 5
  // down to just below 4, where the last picture still shows.
  EXPECT_DOUBLE_EQ(MapClipTime(info, 0), 2);
  EXPECT_DOUBLE_EQ(MapClipTime(info, 1), 3.9999);
}

TEST_F(VideoMedia, AFullDiskIsNoCompleteFile) {
  // Writing to this Linux device fails with "no space left". The writer may notice that at once or
  // only later, so both are allowed, but Finalize mustn't report success.
  const auto writer = CreateWriter("/dev/full", 64, 64, 30, 44100, 2, error);
  if (writer) {
    for (int i = 0; i < 30; ++i) Append(*writer, Plain(64, 64, 99), i);
    EXPECT_FALSE(writer->Finalize(error));
    EXPECT_FALSE(writer->Finalize(error)) << "however often it is asked";
  }
}

}  // namespace
