#include "media/Mp4RenderEncoder.h"

#include <chrono>
#include <cstdio>
#include <limits>
#include <thread>

#include "framework/core/Clock.h"

namespace zarvine {

using ZarvineVideoMedia::AppendResult;
using ZarvineVideoMedia::Frame;

namespace {

constexpr int64_t kPatience = 30'000'000'000;  // ns without progress
constexpr std::chrono::milliseconds kPause{2};
constexpr size_t kMostSpare = 32;
constexpr size_t kAny = std::numeric_limits<size_t>::max();

}  // namespace

Mp4RenderEncoder::Mp4RenderEncoder(std::unique_ptr<ZarvineVideoMedia::Writer> writer,
                                   const std::atomic<bool>& cancel)
    : mWriter(std::move(writer)), mCancel(cancel) {}

Mp4RenderEncoder::~Mp4RenderEncoder() {
  if (mWriter) mWriter->Abort();
}

bool Mp4RenderEncoder::QueueAudioVideo(Frame& picture, int64_t index, std::vector<float> sound,
                                       int64_t firstFrame) {
  if (!sound.empty()) mSounds.push_back({firstFrame, std::move(sound)});
  mPictures.push_back({index, std::move(picture)});
  picture = {};
  const bool goesOn = DrainTo(kMostWaiting, kAny, [&] {
    std::printf(
        "[Zarvine] Error: MP4 encoder backpressure timeout (pending video: %zu, audio: %zu)\n",
        mPictures.size(), mSounds.size());
    return Fail("The MP4 encoder stopped accepting audio/video.");
  });
  if (!mSpare.empty()) {
    picture = std::move(mSpare.back());
    mSpare.pop_back();
  }
  return goesOn;
}

bool Mp4RenderEncoder::Flush() {
  if (!DrainTo(kAny, 0, [&] {
        std::printf("[Zarvine] Error: MP4 encoder audio flush timeout (pending audio: %zu)\n",
                    mSounds.size());
        return Fail("The MP4 encoder stopped accepting audio.");
      })) {
    return false;
  }
  if (!mWriter->EndAudioStream(mError)) return false;
  if (!DrainTo(0, 0, [&] {
        std::printf("[Zarvine] Error: MP4 encoder video flush timeout (pending video: %zu)\n",
                    mPictures.size());
        return Fail("The MP4 encoder stopped accepting video.");
      })) {
    return false;
  }
  if (!mWriter->EndVideoStream(mError) || !mWriter->Finalize(mError)) return false;
  mWriter.reset();
  return !mCancel;
}

bool Mp4RenderEncoder::Fail(const char* error) {
  std::fflush(stdout);
  mError = error;
  return false;
}

// Waits until no more than these wait for the writer.
template <typename GiveUp>
bool Mp4RenderEncoder::DrainTo(size_t pictures, size_t sounds, GiveUp giveUp) {
  size_t waiting = kAny;
  for (int64_t progress = iplug::Now();;) {
    if (mCancel || !DrainQueues()) return false;
    if (mPictures.size() <= pictures && mSounds.size() <= sounds) return true;
    const size_t left = mPictures.size() + mSounds.size();
    if (left < waiting) {
      waiting = left;
      progress = iplug::Now();
    } else if (iplug::Now() - progress > kPatience) {
      return giveUp();
    }
    std::this_thread::sleep_for(kPause);
  }
}

// Hands over as much as the writer takes now, sound first. False: it failed.
bool Mp4RenderEncoder::DrainQueues() {
  while (!mSounds.empty()) {
    const Sound& sound = mSounds.front();
    const AppendResult result = mWriter->AppendAudio(
        sound.samples.data(), int(sound.samples.size() / 2), sound.firstFrame, mError);
    if (result == AppendResult::Failed) return false;
    if (result == AppendResult::Busy) break;
    mSounds.pop_front();
  }
  while (!mPictures.empty()) {
    Picture& picture = mPictures.front();
    const AppendResult result = mWriter->AppendVideoFrame(picture.frame, picture.index, mError);
    if (result == AppendResult::Failed) return false;
    if (result == AppendResult::Busy) break;
    if (mSpare.size() < kMostSpare) mSpare.push_back(std::move(picture.frame));
    mPictures.pop_front();
  }
  return true;
}

}  // namespace zarvine
