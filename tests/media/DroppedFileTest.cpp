#include "media/DroppedFile.h"

#include <gtest/gtest.h>

namespace zarvine {
namespace {

TEST(DroppedFile, TheFirstFileThatFitsDecides) {
  const struct {
    std::vector<std::string> dropped;
    DroppedFile::Kind kind;
    const char* path;
  } cases[] = {
      {{"/a/read me.txt", "/a/song.wav"}, DroppedFile::kSound, "/a/song.wav"},
      {{"/a/song.wav", "/a/song.mid"}, DroppedFile::kSound, "/a/song.wav"},
      {{"", "/a/SONG.MIDI"}, DroppedFile::kMidi, "/a/SONG.MIDI"},
      {{"file:///a/two%20presets.zip"}, DroppedFile::kPreset, "/a/two presets.zip"},
      {{"/a/face.HEIC"}, DroppedFile::kPicture, "/a/face.HEIC"},
      {{"/a.wav/b", "/a/b.flac", "/a/b.ogg"}, DroppedFile::kNothing, ""},
  };
  for (const auto& c : cases) {
    const DroppedFile file = FindUsableFile(c.dropped);
    EXPECT_EQ(file.kind, c.kind) << c.dropped.back();
    EXPECT_EQ(file.path, c.path);
  }
}

}  // namespace
}  // namespace zarvine
