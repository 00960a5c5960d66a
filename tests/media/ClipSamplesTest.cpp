#include "media/ClipSamples.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "media/MediaSearch.h"
#include "support/ScratchFolder.h"
#include "support/Sound.h"

namespace zarvine {
namespace {

TEST(ClipSamples, AFileIsLoadedOnceHoweverItIsNamed) {
  const ScratchFolder folder;
  Sound{.channels = {std::vector<double>(100, 0.5)}}.SaveWav(folder / "a.wav");
  std::filesystem::create_symlink("a.wav", folder / "b.wav");
  const SampleFolders none;
  ClipSamples samples(none);
  const auto sample = samples.Get(folder / "a.wav");
  ASSERT_TRUE(sample);
  EXPECT_EQ(samples.Get(folder / "./a.wav"), sample);
  EXPECT_EQ(samples.Get("file://" + folder / "b.wav"), sample);

  Sound{.channels = {std::vector<double>(200, 0.5)}}.SaveWav(folder / "a.wav");
  EXPECT_EQ(samples.Get(folder / ".//a.wav")->Frames(), 200) << "it is another one now";
  EXPECT_EQ(samples.Get(folder / "a.wav"), sample);
  samples.ReadAgain(folder / "a.wav");
  EXPECT_EQ(samples.Get(folder / "a.wav")->Frames(), 200);
}

TEST(ClipSamples, AnotherArrangementReadsOnlyWhatIsNew) {
  const ScratchFolder folder;
  const std::string same = folder / "same.wav", other = folder / "other.wav";
  const Sound sound{.channels = {std::vector<double>(100, 0.5)}};
  sound.SaveWav(same);
  const SampleFolders none;
  ClipSamples samples(none);
  const auto exchange = [&](const std::vector<std::string>& paths) {
    MediaSearch search(none);
    samples.Exchange(paths, search);
  };
  exchange({same, other, same, ""});
  const auto kept = samples.Get(same);
  ASSERT_TRUE(kept);
  EXPECT_FALSE(samples.Get(other));
  sound.SaveWav(other);  // its disk is there again
  exchange({other, same});
  EXPECT_EQ(samples.Get(same), kept);
  EXPECT_TRUE(samples.Get(other));
  exchange({other});
  EXPECT_FALSE(samples.Knows(same));
}

}  // namespace
}  // namespace zarvine
