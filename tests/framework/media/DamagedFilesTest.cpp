// Files that were damaged on the way: each may be refused or read in part, but never crash, hang or
// take memory that its size doesn't explain.
#include <gtest/gtest.h>

#include <cstdlib>
#include <random>

#include "framework/media/AudioDecoder.h"
#include "framework/media/HeifFile.h"
#include "framework/media/PictureDecoder.h"
#include "framework/media/VideoDecoder.h"
#include "framework/os/Files.h"
#include "support/MediaFiles.h"
#include "support/UserFolder.h"

namespace iplug {
namespace {

// For longer runs, such as with a sanitizer.
int CopiesOfEach() {
  // Unset means 50 copies. Text without a number counts as 0 and is raised to 1, so the tests
  // never run empty.
  const char* wanted = std::getenv("ZARVINE_DAMAGED_FILES");
  return wanted ? std::max(std::atoi(wanted), 1) : 50;
}

// Spoils copies of a file at random. The seed fixes the whole sequence, but each draw moves it on:
// to get copy 30 again, the copies before it must be made too.
class Damage {
 public:
  explicit Damage(unsigned seed) : mRandom(seed) {}

  // The file must hold at least one byte. About half of the copies are hit only within their first
  // 512 bytes, where headers usually sit, the others anywhere.
  std::string Apply(std::string file) {
    const size_t header = std::min<size_t>(file.size(), 512);
    const size_t range = Below(2) ? header : file.size();
    for (size_t i = 0, count = 1 + Below(8); i < count; ++i) {
      // Erasing shortens the file, so the range is cut to its present size: if 16 of 520 bytes are
      // gone, the position must stay below 504.
      const size_t at = Below(std::min(range, file.size()));
      switch (Below(4)) {
        case 0:  // a number that claims too much
          for (size_t k = at; k < std::min(at + 4, file.size()); ++k) file[k] = char(0xFF);
          break;
        case 1:
          file[at] = char(file[at] ^ (1 << Below(8)));
          break;
        case 2:
          file.erase(at, 1 + Below(16));
          if (file.empty()) return file;
          break;
        default:
          file[at] = char(Below(256));
      }
    }
    // About one copy in eight also loses its tail, at least one byte and at times everything.
    if (Below(8) == 0) file.resize(Below(file.size()));
    return file;
  }

 private:
  // The end itself is excluded. An end of 0 is raised to 1, which avoids a division by zero and
  // gives 0.
  size_t Below(size_t end) { return mRandom() % std::max<size_t>(end, 1); }
  std::mt19937 mRandom;
};

void ReadSound(const std::string& path) {
  AudioDecoder decoder(path);
  int64_t samples = 0;
  for (std::vector<float> piece; decoder.Read(piece);) samples += int64_t(piece.size());
  // A damaged file may end early without an error, but one that gives no samples at all must say
  // why.
  EXPECT_TRUE(samples > 0 || !decoder.Error().empty()) << "no reason";
}

void ReadPictures(const std::string& path) {
  VideoDecoder decoder(path);
  EXPECT_EQ(decoder.Ok(), decoder.Error().empty());
  int pictures = 0;
  std::vector<uint8_t> pixels;
  while (decoder.Next() == VideoDecoder::Result::kPicture) {
    // Pictures 1, 6, 11 and so on are converted, so even a film cut down to one picture goes
    // through Keep and Convert.
    if (++pictures % 5 == 1) decoder.Convert(decoder.Keep(), 32, 32, pixels);
  }
  if (decoder.Ok()) decoder.Seek(0.1);
}

TEST(DamagedFiles, AreReadOrRefused) {
  const ScratchFolder folder;
  const std::string video = "-f lavfi -i testsrc=s=64x48:r=10:d=0.5 -f lavfi -i sine=d=0.5 ";
  const std::pair<const char*, std::string> formats[] = {
      {"a.wav", ""},
      {"b.wav", "-c:a adpcm_ms"},
      {"a.aiff", ""},
      {"a.flac", ""},
      {"a.mp3", ""},
      {"a.m4a", ""},
      {"a.ogg", ""},
      {"a.opus", ""},
      {"a.wma", ""},
      {"a.mp4", video},
      {"a.webm", video + "-c:v libvpx -c:a libvorbis"},
      {"a.avi", video},
      {"a.3gp", video + "-s 176x144 -c:v h263 -ar 32000 -c:a aac"}};
  Damage damage(1);
  for (const auto& [name, arguments] : formats) {
    // The arguments of a film name their own sources, while the others are only added to the tone.
    const bool isVideo = arguments.starts_with("-f lavfi");
    if (isVideo) {
      MakeMediaFile(folder / name, arguments);
    } else {
      MakeTone(folder / name, 440, 44100, 0.2, arguments);
    }
    std::string whole;
    ASSERT_TRUE(ReadWholeFile(folder / name, whole));
    for (int i = 0; i < CopiesOfEach(); ++i) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(i));
      // The name has no ending, so the format can be told only from the bytes.
      WriteFile(folder / "damaged", damage.Apply(whole));
      ReadSound(folder / "damaged");
      if (isVideo) ReadPictures(folder / "damaged");
    }
  }
}

TEST(DamagedFiles, SoDoPictures) {
  const ScratchFolder folder;
  std::vector<std::string> files = {MakeHeif(64, 48, 200, 100, 50)};
  for (const char* name : {"a.png", "a.jpg"}) {
    MakeMediaFile(folder / name, "-f lavfi -i testsrc=s=64x48 -frames:v 1");
    // emplace_back adds an empty string and returns a reference to it, which is filled in place.
    ASSERT_TRUE(ReadWholeFile(folder / name, files.emplace_back()));
  }
  files.push_back(
      "<svg xmlns='http://www.w3.org/2000/svg' width='40' height='30' viewBox='0 0 80 60'>"
      "<linearGradient id='g'><stop offset='0.5' stop-color='red'/></linearGradient>"
      "<g transform='rotate(30)'><path d='M0 0 C10 20 30 5 40 50 Z' fill='url(#g)'/></g></svg>");
  Damage damage(2);
  for (const std::string& whole : files) {
    for (int i = 0; i < CopiesOfEach(); ++i) {
      const std::string file = damage.Apply(whole);
      const std::span bytes(reinterpret_cast<const uint8_t*>(file.data()), file.size());
      // Both decoders get each copy, also those of the other's kind. The results are dropped, as
      // refusing and decoding are equally right here.
      DecodePicture(bytes, 64);
      DecodeSvg(bytes, 64);
    }
  }
}

}  // namespace
}  // namespace iplug
