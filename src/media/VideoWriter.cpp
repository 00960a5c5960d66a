#include <algorithm>
#include <cmath>

#include "framework/media/Mp4Encoder.h"
#include "media/VideoMedia.h"

namespace ZarvineVideoMedia {

namespace {

class VideoWriter final : public Writer {
 public:
  VideoWriter(const std::string& path, const iplug::Mp4Encoder::Format& format)
      : mEncoder(path, format) {}

  bool Ok() const { return mEncoder.Ok(); }
  const std::string& Error() const { return mEncoder.Error(); }

  AppendResult AppendVideoFrame(Frame& frame, int64_t index, std::string& error) override {
    if (mIsClosed || !frame.IsValid()) {
      error = "The sampled-video writer received an invalid frame.";
      return AppendResult::Failed;
    }
    if (mEncoder.AddPicture(frame.pixels.data(), frame.width, frame.height, index)) {
      return AppendResult::Accepted;
    }
    error = "The system could not append the sampled video frame.";
    return AppendResult::Failed;
  }

  AppendResult AppendAudio(const float* samples, int frames, int64_t first,
                           std::string& error) override {
    if (frames <= 0) return AppendResult::Accepted;
    if (mIsClosed || !samples) {
      error = "The sampled-video audio writer is not initialized.";
      return AppendResult::Failed;
    }
    if (mEncoder.AddSound(samples, frames, first)) return AppendResult::Accepted;
    error = "The system could not append sampled-video audio.";
    return AppendResult::Failed;
  }

  bool EndVideoStream(std::string&) override { return true; }
  bool EndAudioStream(std::string&) override { return true; }

  bool Finalize(std::string& error) override {
    if (!mIsClosed) mIsGood = mEncoder.Finish();
    mIsClosed = true;
    if (!mIsGood) error = "The system could not finalize the sampled video.";
    return mIsGood;
  }
  void Abort() override { mIsClosed = true; }

 private:
  iplug::Mp4Encoder mEncoder;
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
  format.width = std::max(2, width / 2 * 2);
  format.height = std::max(2, height / 2 * 2);
  format.frameRate = std::clamp(framesPerSecond, 1, 120);
  if (sampleRate > 1000) format.sampleRate = int(std::lround(sampleRate));
  format.channels = std::clamp(channels, 1, 2);
  auto writer = std::make_unique<VideoWriter>(path, format);
  if (writer->Ok()) return writer;
  error = writer->Error();
  return nullptr;
}

}  // namespace ZarvineVideoMedia
