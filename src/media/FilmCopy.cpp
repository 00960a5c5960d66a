/*
 * Copies chosen pictures of one film into a writer together with new sound. For each picture the
 * plan gives a place, the reader decodes it, and the writer is asked until it takes it, with
 * pieces of sound handed over between the tries. After the last picture the video stream is ended,
 * the remaining sound follows, then the audio stream is ended and the file finalized. A failure at
 * any step ends the copy with the library's reason, or else with one of the given texts.
 */
#include "media/FilmCopy.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <new>
#include <thread>

#include "framework/core/Clock.h"
#include "framework/media/VideoDecoder.h"

namespace zarvine {

using ZarvineVideoMedia::AppendResult;

namespace {

constexpr int64_t kPatience = 30'000'000'000;   // ns without progress
constexpr std::chrono::milliseconds kPause{2};  // before a busy writer is asked again
constexpr int kSoundAtOnce = 8192;              // frames

// Hands pictures and sound to the writer at its pace.
class FilmCopier {
 public:
  // Only whole frames count: 5 values in 2 channels make 2 frames. The plan's channels must not be
  // 0.
  FilmCopier(ZarvineVideoMedia::Writer& writer, const FilmPlan& plan, const FilmTexts& texts,
             const FilmWatch& watch, std::string& error)
      : mWriter(writer),
        mPlan(plan),
        mTexts(texts),
        mWatch(watch),
        mError(error),
        mSoundFrames(int64_t(plan.sound.size()) / plan.channels) {}

  bool Copy(ZarvineVideoMedia::Reader& reader) {
    ZarvineVideoMedia::SharedFrame frame;
    for (int64_t i = 0; i < mPlan.pictures; ++i) {
      if (mWatch.cancel()) return Fail(mTexts.cancelled);
      const double time = MapClipTime(reader.Info(), mPlan.placeOf(i));
      if (!reader.ReadFrame(time, frame, mError, mWatch.cancel)) {
        // A read that was broken off by the cancel callback also returns false, so the two are
        // told apart here.
        return Fail(mWatch.cancel() ? mTexts.cancelled : mTexts.read);
      }
      if (!WritePicture(*frame, i)) return false;
      mWatch.progress = 0.9f * float(i + 1) / float(mPlan.pictures);
    }
    if (!mWriter.EndVideoStream(mError)) return Fail(mTexts.pictureEnd);
    if (!WriteRestOfSound()) return false;
    if (!mWriter.EndAudioStream(mError)) return Fail(mTexts.soundEnd);
    return mWriter.Finalize(mError) || Fail(mTexts.end);
  }

 private:
  // Waits until the writer has taken the picture; sound goes on meanwhile.
  bool WritePicture(ZarvineVideoMedia::Frame frame, int64_t index) {
    // Starts anew for each picture and again whenever sound is accepted, so a slow writer is given
    // up only when neither moves for 30 seconds.
    int64_t lastMove = iplug::Now();
    while (true) {
      if (mWatch.cancel()) return Fail(mTexts.cancelled);
      const AppendResult taken = mWriter.AppendVideoFrame(frame, index, mError);
      if (taken == AppendResult::Failed) return Fail(mTexts.picture);
      // Without sound left this counts as busy, so that a picture that isn't taken still runs into
      // the pause and the time limit.
      const AppendResult heard = HasSound() ? WriteSound() : AppendResult::Busy;
      if (heard == AppendResult::Failed) return Fail(mTexts.sound);
      if (taken == AppendResult::Accepted) return true;
      if (heard == AppendResult::Accepted) {
        lastMove = iplug::Now();
      } else if (iplug::Now() - lastMove >= kPatience) {
        return Fail(mTexts.stuck);
      } else {
        std::this_thread::sleep_for(kPause);
      }
    }
  }

  bool WriteRestOfSound() {
    while (HasSound()) {
      if (mWatch.cancel()) return Fail(mTexts.cancelled);
      const AppendResult heard = WriteSound();
      if (heard == AppendResult::Failed) return Fail(mTexts.sound);
      if (heard == AppendResult::Busy) std::this_thread::sleep_for(kPause);
      // Pictures fill 0 to 0.9 and sound goes on to 0.98: half of the sound gives 0.94.
      mWatch.progress = 0.9f + 0.08f * float(mWrittenSound) / float(mSoundFrames);
    }
    return true;
  }

  bool HasSound() const { return mWrittenSound < mSoundFrames; }
  AppendResult WriteSound() {
    // 20000 frames go out as 8192, 8192 and 3616.
    const int count = int(std::min<int64_t>(mSoundFrames - mWrittenSound, kSoundAtOnce));
    const float* samples = mPlan.sound.data() + mWrittenSound * mPlan.channels;
    const AppendResult result = mWriter.AppendAudio(samples, count, mWrittenSound, mError);
    // A busy writer leaves the position alone, and the same piece is offered again.
    if (result == AppendResult::Accepted) mWrittenSound += count;
    return result;
  }

  bool Fail(const char* reason) {
    // A reason that is already there is more exact and stays. The error must therefore be empty
    // when the copy begins.
    if (mError.empty()) mError = reason;
    return false;
  }

  ZarvineVideoMedia::Writer& mWriter;
  const FilmPlan& mPlan;
  const FilmTexts& mTexts;
  const FilmWatch& mWatch;
  std::string& mError;
  const int64_t mSoundFrames;
  int64_t mWrittenSound = 0;  // frames
};

}  // namespace

bool CopyFilm(ZarvineVideoMedia::Reader& reader, ZarvineVideoMedia::Writer& writer,
              const FilmPlan& plan, const FilmTexts& texts, const FilmWatch& watch,
              std::string& error) {
  try {
    return FilmCopier(writer, plan, texts, watch, error).Copy(reader);
  } catch (const std::bad_alloc&) {
    error = iplug::kVideoLacksMemory;
    return false;
  }
}

int FilmRate(double videoRate) {
  if (!std::isfinite(videoRate) || videoRate <= 0) return 30;
  // Clamped after rounding, so 0.3 becomes 1 rather than 0. 29.97 gives 30 and 120 gives 60.
  return int(std::clamp(std::round(videoRate), 1.0, 60.0));
}

}  // namespace zarvine
