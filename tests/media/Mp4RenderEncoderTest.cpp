#include "media/Mp4RenderEncoder.h"

#include <gtest/gtest.h>

#include <cmath>

#include "framework/core/Clock.h"
#include "framework/media/AudioDecoder.h"
#include "media/BackgroundWriter.h"
#include "support/ScratchFolder.h"

using namespace ZarvineVideoMedia;
using zarvine::Mp4RenderEncoder;

namespace {

struct Log {
  std::vector<int64_t> pictures, sounds;
  int ended = 0;
  bool isFinal = false, isAborted = false;
};

// Takes one of `patience` offers.
class SlowWriter : public Writer {
 public:
  SlowWriter(Log& log, int patience) : mLog(log), mPatience(patience) {}
  AppendResult AppendVideoFrame(Frame&, int64_t index, std::string&) override {
    return Take(mLog.pictures, index, mPictureOffers);
  }
  AppendResult AppendAudio(const float*, int, int64_t first, std::string&) override {
    return Take(mLog.sounds, first, mSoundOffers);
  }
  bool EndVideoStream(std::string&) override { return ++mLog.ended == 2; }
  bool EndAudioStream(std::string&) override { return ++mLog.ended == 1; }
  bool Finalize(std::string&) override { return mLog.isFinal = true; }
  void Abort() override { mLog.isAborted = true; }

 private:
  AppendResult Take(std::vector<int64_t>& taken, int64_t index, int& offers) {
    if (mPatience == 0 || ++offers % mPatience != 0) return AppendResult::Busy;
    taken.push_back(index);
    return AppendResult::Accepted;
  }
  Log& mLog;
  const int mPatience;  // 0: takes nothing
  int mPictureOffers = 0, mSoundOffers = 0;
};

// Each look at the clock takes a second.
class HastyClock {
 public:
  HastyClock() { iplug::SetClockSource(&mSource); }
  ~HastyClock() { iplug::SetClockSource(nullptr); }
  int64_t seconds = 0;

 private:
  static int64_t Next(void* clock) {
    return ++static_cast<HastyClock*>(clock)->seconds * 1'000'000'000;
  }
  const iplug::ClockSource mSource{Next, Next, this};
};

void ExpectAllInOrder(Mp4RenderEncoder& encoder, const Log& log) {
  Frame picture;
  std::vector<int64_t> order;
  for (int i = 0; i < 60; ++i) {
    EXPECT_TRUE(encoder.QueueAudioVideo(picture, i, {0, 0}, i));
    order.push_back(i);
  }
  EXPECT_TRUE(encoder.Flush());
  EXPECT_EQ(log.pictures, order);
  EXPECT_EQ(log.sounds, order);
  EXPECT_TRUE(log.isFinal);
}

TEST(Mp4RenderEncoder, GivesUpOnAWriterThatTakesNothing) {
  HastyClock clock;
  Log log;
  std::atomic<bool> cancel{false};
  {
    Mp4RenderEncoder encoder(std::make_unique<SlowWriter>(log, 0), cancel);
    Frame picture;
    for (int i = 0; i < 45; ++i) EXPECT_TRUE(encoder.QueueAudioVideo(picture, i, {0, 0}, i));
    const int64_t start = clock.seconds;
    EXPECT_FALSE(encoder.QueueAudioVideo(picture, 45, {0, 0}, 45));
    EXPECT_NEAR(double(clock.seconds - start), 31, 3);
    EXPECT_EQ(encoder.Error(), "The MP4 encoder stopped accepting audio/video.");
    EXPECT_FALSE(encoder.Flush());
    EXPECT_EQ(encoder.Error(), "The MP4 encoder stopped accepting audio.");
  }
  EXPECT_TRUE(log.isAborted);
}

TEST(Mp4RenderEncoder, WaitsForASlowWriterAndKeepsTheOrder) {
  HastyClock clock;
  Log log;
  std::atomic<bool> cancel{false};
  Mp4RenderEncoder encoder(std::make_unique<SlowWriter>(log, 7), cancel);
  ExpectAllInOrder(encoder, log);

  cancel = true;
  Frame picture;
  Mp4RenderEncoder cancelled(std::make_unique<SlowWriter>(log, 1), cancel);
  EXPECT_FALSE(cancelled.QueueAudioVideo(picture, 0, {}, 0));
  EXPECT_FALSE(cancelled.Flush());
}

// Fails at the picture with this index.
class FailingWriter final : public SlowWriter {
 public:
  FailingWriter(Log& log, int64_t index) : SlowWriter(log, 1), mIndex(index) {}
  AppendResult AppendVideoFrame(Frame& frame, int64_t index, std::string& error) override {
    if (index != mIndex) return SlowWriter::AppendVideoFrame(frame, index, error);
    error = "It is full.";
    return AppendResult::Failed;
  }

 private:
  const int64_t mIndex;
};

TEST(Mp4RenderEncoder, EncodesInTheBackgroundAsInTheForeground) {
  const std::atomic<bool> cancel{false};
  Frame picture;
  Log log;
  {
    Mp4RenderEncoder encoder(
        std::make_unique<BackgroundWriter>(std::make_unique<SlowWriter>(log, 3), 2), cancel);
    ExpectAllInOrder(encoder, log);
  }
  for (int64_t last : {3, 59}) {  // the last one fails after all were taken
    Log failed;
    {
      Mp4RenderEncoder encoder(
          std::make_unique<BackgroundWriter>(std::make_unique<FailingWriter>(failed, last), 2),
          cancel);
      bool goesOn = true;
      for (int i = 0; i < 60 && goesOn; ++i) {
        goesOn = encoder.QueueAudioVideo(picture, i, {0, 0}, i);
      }
      EXPECT_FALSE(goesOn && encoder.Flush());
      EXPECT_EQ(encoder.Error(), "It is full.");
    }
    EXPECT_FALSE(failed.isFinal);
    EXPECT_TRUE(failed.isAborted);
  }
}

TEST(Mp4RenderEncoder, SoundAndPicturesStayTogetherForTenMinutes) {
  const ScratchFolder folder;
  const std::string path = folder / "film.mp4";
  constexpr int kRate = 44100, kPictures = 600 * 30, kFlashes[] = {15, kPictures - 15};
  const auto frameOf = [](int64_t picture) { return std::llrint(kRate / 30.0 * double(picture)); };
  std::atomic<bool> cancel{false};
  std::string error;
  {
    Mp4RenderEncoder encoder(CreateWriter(path, 32, 32, 30, kRate, 2, error), cancel);
    Frame picture;
    for (int i = 0; i < kPictures; ++i) {
      const bool flashes = i == kFlashes[0] || i == kFlashes[1];
      picture.width = picture.height = 32;
      picture.pixels.assign(32 * 32 * 4, flashes ? 255 : 0);
      std::vector<float> sound(size_t(frameOf(i + 1) - frameOf(i)) * 2);
      if (flashes) std::fill_n(sound.begin(), 400, 0.9f);
      ASSERT_TRUE(encoder.QueueAudioVideo(picture, i, std::move(sound), frameOf(i)));
    }
    ASSERT_TRUE(encoder.Flush());
  }
  std::vector<double> clicks;
  iplug::AudioDecoder decoder(path);
  int64_t frame = 0;
  for (std::vector<float> piece; decoder.Read(piece);) {
    for (size_t i = 0; i < piece.size(); i += 2, ++frame) {
      const double time = double(frame) / kRate;
      if (piece[i] > 0.5f && (clicks.empty() || time > clicks.back() + 1)) clicks.push_back(time);
    }
  }
  ASSERT_EQ(clicks.size(), 2u);
  const auto reader = CreateReader(path, error, 0, false);
  for (size_t i = 0; i < 2; ++i) {
    SharedFrame shown;
    ASSERT_TRUE(reader->ReadFrame(clicks[i] + 0.01, shown, error));
    EXPECT_GT(shown->pixels[0], 200) << clicks[i];
    EXPECT_NEAR(shown->time, clicks[i], 0.01);
  }
}

}  // namespace
