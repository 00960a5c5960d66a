#include "media/FilmCopy.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

#include "framework/core/Clock.h"

namespace zarvine {

using ZarvineVideoMedia::AppendResult;

namespace {

constexpr int64_t kPatience = 30'000'000'000;  // ns without progress
constexpr int kSoundAtOnce = 8192;             // frames

// Hands the sound to the writer, a piece whenever it has room.
class SoundPump {
 public:
  SoundPump(ZarvineVideoMedia::Writer& writer, const FilmPlan& plan)
      : mWriter(writer), mPlan(plan), mFrames(int64_t(plan.sound.size()) / plan.channels) {}

  bool IsDone() const { return mNext >= mFrames; }
  float Progress() const { return float(mNext) / float(std::max<int64_t>(mFrames, 1)); }

  AppendResult Move(std::string& error) {
    const int count = int(std::min<int64_t>(mFrames - mNext, kSoundAtOnce));
    const float* samples = mPlan.sound.data() + mNext * mPlan.channels;
    const AppendResult result = mWriter.AppendAudio(samples, count, mNext, error);
    if (result == AppendResult::Accepted) mNext += count;
    return result;
  }

 private:
  ZarvineVideoMedia::Writer& mWriter;
  const FilmPlan& mPlan;
  const int64_t mFrames;
  int64_t mNext = 0;
};

void WaitForWriter() { std::this_thread::sleep_for(std::chrono::milliseconds(2)); }

bool Fail(std::string& error, const char* reason) {
  if (error.empty()) error = reason;
  return false;
}

// Until the writer has taken the picture; sound goes on meanwhile.
bool WritePicture(ZarvineVideoMedia::Writer& writer, ZarvineVideoMedia::Frame frame, int64_t index,
                  SoundPump& sound, const FilmTexts& texts, const FilmWatch& watch,
                  std::string& error) {
  int64_t lastMove = iplug::Now();
  while (true) {
    if (watch.cancel()) return Fail(error, texts.cancelled);
    const AppendResult taken = writer.AppendVideoFrame(frame, index, error);
    if (taken == AppendResult::Failed) return Fail(error, texts.picture);
    const AppendResult heard = sound.IsDone() ? AppendResult::Busy : sound.Move(error);
    if (heard == AppendResult::Failed) return Fail(error, texts.sound);
    if (taken == AppendResult::Accepted) return true;
    if (heard == AppendResult::Accepted) {
      lastMove = iplug::Now();
    } else if (iplug::Now() - lastMove >= kPatience) {
      return Fail(error, texts.stuck);
    } else {
      WaitForWriter();
    }
  }
}

}  // namespace

bool CopyFilm(ZarvineVideoMedia::Reader& reader, ZarvineVideoMedia::Writer& writer,
              const FilmPlan& plan, const FilmTexts& texts, const FilmWatch& watch,
              std::string& error) {
  SoundPump sound(writer, plan);
  ZarvineVideoMedia::SharedFrame frame;
  for (int64_t i = 0; i < plan.pictures; ++i) {
    if (watch.cancel()) return Fail(error, texts.cancelled);
    const double time = MapClipTime(reader.Info(), plan.placeOf(i));
    if (!reader.ReadFrame(time, frame, error, watch.cancel)) {
      return Fail(error, watch.cancel() ? texts.cancelled : texts.read);
    }
    if (!WritePicture(writer, *frame, i, sound, texts, watch, error)) return false;
    watch.progress = 0.9f * float(i + 1) / float(plan.pictures);
  }
  if (!writer.EndVideoStream(error)) return Fail(error, texts.pictureEnd);
  while (!sound.IsDone()) {
    if (watch.cancel()) return Fail(error, texts.cancelled);
    const AppendResult heard = sound.Move(error);
    if (heard == AppendResult::Failed) return Fail(error, texts.sound);
    if (heard == AppendResult::Busy) WaitForWriter();
    watch.progress = 0.9f + 0.08f * sound.Progress();
  }
  if (!writer.EndAudioStream(error)) return Fail(error, texts.soundEnd);
  return writer.Finalize(error) || Fail(error, texts.end);
}

int FilmRate(double videoRate) {
  if (!std::isfinite(videoRate) || videoRate <= 0) return 30;
  return int(std::clamp(std::round(videoRate), 1.0, 60.0));
}

}  // namespace zarvine
