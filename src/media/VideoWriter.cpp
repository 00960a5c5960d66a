/*
 * Puts pictures and sound into an MP4 through iplug::Mp4Encoder, behind the Writer interface.
 * CreateWriter turns the wished format into one within its limits and hands out a writer only when
 * the encoder reports that it is ready. A picture passes through Fit, which brings it to the
 * film's size, and is then painted into the encoder's planes; sound goes on as it comes. After
 * Finalize or Abort, further pictures and non-empty sound are refused.
 */
#include <algorithm>
#include <cmath>
#include <cstring>

#include "media/FilmPlanes.h"
#include "media/VideoMedia.h"

namespace ZarvineVideoMedia {

namespace {

// A failed write is nearly always the disk's.
constexpr char kAdvice[] = " Check the destination and available disk space.";

class VideoWriter final : public Writer {
 public:
  VideoWriter(const std::string& path, const iplug::Mp4Encoder::Format& format)
      : mEncoder(path, format), mFitted{format.width, format.height, 0, {}} {}

  bool Ok() const { return mEncoder.Ok(); }
  const std::string& Error() const { return mEncoder.Error(); }

  AppendResult AppendVideoFrame(Frame& frame, int64_t index, std::string& error) override {
    if (mIsClosed || !frame.IsValid()) {
      error = "The sampled-video writer received an invalid frame.";
      return AppendResult::Failed;
    }
    // `picture` is either the caller's frame or mFitted, and the lambda holds it by reference, so
    // the painting has to happen within AddPicture.
    const Frame& picture = Fit(frame);
    if (mEncoder.AddPicture(index, [&](const auto& planes) { PaintPlanes(picture, planes); })) {
      return AppendResult::Accepted;
    }
    error = std::string("The system could not append the sampled video frame.") + kAdvice;
    return AppendResult::Failed;
  }

  AppendResult AppendAudio(const float* samples, int frames, int64_t first,
                           std::string& error) override {
    // Comes before the other checks: an empty block succeeds even with null samples or after the
    // end.
    if (frames <= 0) return AppendResult::Accepted;
    if (mIsClosed || !samples) {
      error = "The sampled-video audio writer is not initialized.";
      return AppendResult::Failed;
    }
    if (mEncoder.AddSound(samples, frames, first)) return AppendResult::Accepted;
    error = std::string("The system could not append sampled-video audio.") + kAdvice;
    return AppendResult::Failed;
  }

  bool EndVideoStream(std::string&) override { return true; }
  bool EndAudioStream(std::string&) override { return true; }

  bool Finalize(std::string& error) override {
    // Finish runs once at most; a repeated call reports the stored result again.
    if (!mIsClosed) mIsGood = mEncoder.Finish();
    mIsClosed = true;
    if (!mIsGood) {
      error = std::string("The system could not finalize the sampled video.") + kAdvice;
    }
    return mIsGood;
  }
  void Abort() override { mIsClosed = true; }

 private:
  // A frame of another size stands at the top left: what is larger is cut off, what it doesn't
  // cover is black.
  const Frame& Fit(const Frame& frame) {
    if (frame.width == mFitted.width && frame.height == mFitted.height) return frame;
    // Clears the whole buffer, or the rest of an earlier picture would show around a smaller one.
    // At 4 bytes a pixel, a 100x50 frame in a 200x40 film gives 40 rows of 400 bytes, set 800
    // bytes apart.
    mFitted.pixels.assign(size_t(mFitted.width) * size_t(mFitted.height) * 4, 0);
    const size_t bytes = size_t(std::min(frame.width, mFitted.width)) * 4;
    for (size_t y = 0; y < size_t(std::min(frame.height, mFitted.height)); ++y) {
      std::memcpy(mFitted.pixels.data() + y * size_t(mFitted.width) * 4,
                  frame.pixels.data() + y * size_t(frame.width) * 4, bytes);
    }
    return mFitted;
  }

  iplug::Mp4Encoder mEncoder;
  Frame mFitted;  // to the film's size
  bool mIsClosed = false;
  bool mIsGood = true;
};

}  // namespace

std::unique_ptr<Writer> CreateWriter(const std::string& path, int width, int height,
                                     int framesPerSecond, double sampleRate, int channels,
                                     std::string& error) {
  if (path.empty()) {
    error = "The sampled-video output path is invalid.";
    return nullptr;
  }
  iplug::Mp4Encoder::Format format;
  // Rounds down to even numbers, at least 2: 1081 becomes 1080, and 0 becomes 2.
  format.width = std::max(2, width / 2 * 2);
  format.height = std::max(2, height / 2 * 2);
  format.frameRate = std::clamp(framesPerSecond, 1, 120);
  // A lower rate, or one that is no number, leaves the rate that Format starts with.
  if (sampleRate > 1000) format.sampleRate = int(std::lround(sampleRate));
  format.channels = std::clamp(channels, 1, 2);
  auto writer = std::make_unique<VideoWriter>(path, format);
  if (writer->Ok()) return writer;
  error = writer->Error();
  return nullptr;
}

}  // namespace ZarvineVideoMedia
