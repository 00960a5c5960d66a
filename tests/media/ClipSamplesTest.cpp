#include "media/ClipSamples.h"

#include <gtest/gtest.h>

#include <filesystem>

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
}

}  // namespace
}  // namespace zarvine
