#include "media/VideoTrim.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>
#include <thread>

#include "framework/core/Clock.h"

namespace zarvine {

using ZarvineVideoMedia::AppendResult;

namespace {

constexpr int64_t kPatience = 30'000'000'000;  // ns without progress
constexpr int kSoundAtOnce = 8192;             // frames

// A film has one or two channels; further ones are left out.
VideoTrim WithTwoChannels(const VideoTrim& trim) {
  VideoTrim cut{trim.start, trim.end, {}, 2, trim.sampleRate};
  const size_t channels = size_t(trim.channels), frames = trim.sound.size() / channels;
  for (size_t i = 0; i < frames; ++i) {
    cut.sound.push_back(trim.sound[i * channels]);
    cut.sound.push_back(trim.sound[i * channels + 1]);
  }
  return cut;
}

// Hands the sound to the writer, a piece whenever it has room.
class SoundPump {
 public:
  SoundPump(ZarvineVideoMedia::Writer& writer, const VideoTrim& trim)
      : mWriter(writer), mTrim(trim), mFrames(int64_t(trim.sound.size()) / trim.channels) {}

  int64_t Frames() const { return mFrames; }
  bool IsDone() const { return mNext >= mFrames; }
  float Progress() const { return float(mNext) / float(mFrames); }

  AppendResult Move(std::string& error) {
    const int count = int(std::min<int64_t>(mFrames - mNext, kSoundAtOnce));
    const float* samples = mTrim.sound.data() + mNext * mTrim.channels;
    const AppendResult result = mWriter.AppendAudio(samples, count, mNext, error);
    if (result == AppendResult::Accepted) mNext += count;
    return result;
  }

 private:
  ZarvineVideoMedia::Writer& mWriter;
  const VideoTrim& mTrim;
  const int64_t mFrames;
  int64_t mNext = 0;
};

void WaitForWriter() { std::this_thread::sleep_for(std::chrono::milliseconds(2)); }

// A reason of our own, where the library gave none.
bool Fail(std::string& error, const char* reason) {
  if (error.empty()) error = reason;
  return false;
}

constexpr const char* kCancelled = "Video trimming was cancelled.";
constexpr const char* kNoSound = "Could not write the trimmed video audio.";

// Until the writer has taken the picture; sound goes on meanwhile.
bool WritePicture(ZarvineVideoMedia::Writer& writer, const ZarvineVideoMedia::Frame& frame,
                  int64_t index, SoundPump& sound, const TrimWatch& watch, std::string& error) {
  int64_t lastMove = iplug::Now();
  while (true) {
    if (watch.cancel()) return Fail(error, kCancelled);
    const AppendResult taken = writer.AppendVideoFrame(frame, index, error);
    if (taken == AppendResult::Failed) return Fail(error, "Could not write a trimmed video frame.");
    const AppendResult heard = sound.IsDone() ? AppendResult::Busy : sound.Move(error);
    if (heard == AppendResult::Failed) return Fail(error, kNoSound);
    if (taken == AppendResult::Accepted) return true;
    if (heard == AppendResult::Accepted) {
      lastMove = iplug::Now();
    } else if (iplug::Now() - lastMove >= kPatience) {
      return Fail(error, "The video trimmer made no progress for 30 seconds.");
    } else {
      WaitForWriter();
    }
  }
}

int FilmRate(double videoRate) {
  if (!std::isfinite(videoRate) || videoRate <= 0) return 30;
  return int(std::clamp(std::round(videoRate), 1.0, 60.0));
}

}  // namespace

bool CopyVideoRange(ZarvineVideoMedia::Reader& reader, ZarvineVideoMedia::Writer& writer,
                    int frameRate, const VideoTrim& trim, const TrimWatch& watch,
                    std::string& error) {
  SoundPump sound(writer, trim);
  const double length = double(sound.Frames()) / trim.sampleRate;
  const int64_t pictures = std::max<int64_t>(1, int64_t(std::ceil(frameRate * length)));
  ZarvineVideoMedia::Frame frame;
  for (int64_t i = 0; i < pictures; ++i) {
    if (watch.cancel()) return Fail(error, kCancelled);
    const double time =
        std::min(double(i) / frameRate, std::max(0.0, length - 0.5 / frameRate)) / length;
    const double place = trim.start + (trim.end - trim.start) * time;
    if (!reader.ReadFrame(MapClipTime(reader.Info(), place), frame, error)) {
      return Fail(error, "Could not decode a frame while trimming.");
    }
    if (!WritePicture(writer, frame, i, sound, watch, error)) return false;
    watch.progress = 0.9f * float(i + 1) / float(pictures);
  }
  if (!writer.EndVideoStream(error)) {
    return Fail(error, "Could not finish the trimmed video frames.");
  }
  while (!sound.IsDone()) {
    if (watch.cancel()) return Fail(error, kCancelled);
    const AppendResult heard = sound.Move(error);
    if (heard == AppendResult::Failed) return Fail(error, kNoSound);
    if (heard == AppendResult::Busy) WaitForWriter();
    watch.progress = 0.9f + 0.08f * sound.Progress();
  }
  if (!writer.EndAudioStream(error)) {
    return Fail(error, "Could not finish the trimmed video audio.");
  }
  return writer.Finalize(error) || Fail(error, "Could not finalize the trimmed video.");
}

bool TrimVideoRange(const std::string& source, const std::string& output, const VideoTrim& trim,
                    const TrimWatch& watch, std::string& error) {
  error.clear();
  watch.progress = 0;
  const bool isEmpty = !(trim.start < trim.end) || trim.channels < 1 || !(trim.sampleRate > 0) ||
                       trim.sound.size() < size_t(trim.channels);
  if (isEmpty) return Fail(error, "The selected video range is empty.");
  if (trim.channels > 2) return TrimVideoRange(source, output, WithTwoChannels(trim), watch, error);

  const auto reader = ZarvineVideoMedia::CreateReader(source, error, 0, true);
  if (!reader || !(reader->Info().duration > 0) || reader->Info().width <= 0) {
    return Fail(error, "Could not open the video for trimming.");
  }
  const ZarvineVideoMedia::VideoInfo& info = reader->Info();
  if (!std::isfinite(MapClipTime(info, trim.start)) ||
      !std::isfinite(MapClipTime(info, trim.end))) {
    return Fail(error, "The selected video range has an invalid duration.");
  }
  const int frameRate = FilmRate(info.frameRate);
  const auto writer = ZarvineVideoMedia::CreateWriter(output, info.width, info.height, frameRate,
                                                      trim.sampleRate, trim.channels, error);
  if (!writer) return Fail(error, "Could not create the trimmed video file.");
  if (CopyVideoRange(*reader, *writer, frameRate, trim, watch, error)) {
    watch.progress = 1;
    return true;
  }
  writer->Abort();
  std::error_code ignored;
  std::filesystem::remove(output, ignored);
  watch.progress = 0;
  return false;
}

}  // namespace zarvine
