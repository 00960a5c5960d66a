#include "media/SampledVideo.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>

#include "plugin/Capture.h"

namespace zarvine {

namespace {

constexpr int kBufferedSeconds = 10;
constexpr double kJump = 0.25;  // of the sample: a loop begins anew, nothing lies between
// Places are kept as often as a film can show them, and at once where the head jumps.
constexpr double kPlacesPerSecond = 240;
constexpr double kLeastMove = 0.00001, kFarMove = 0.05;  // of the sample
constexpr double kPause = 0.1;  // seconds without a new place: the picture stood still

constexpr FilmTexts kTexts{.cancelled = "The recording was cancelled.",
                           .read = "Could not render a sampled-video frame.",
                           .picture = "Could not render a sampled-video frame.",
                           .sound = "Could not render sampled-video audio.",
                           .pictureEnd = "Could not finish the sampled-video picture stream.",
                           .soundEnd = "Could not finish the sampled-video audio stream.",
                           .end = "Could not finalize the sampled video.",
                           .stuck = "The sampled-video encoder made no progress for 30 seconds."};

}  // namespace

SampledVideo::~SampledVideo() {
  GiveUp();
  if (mThread.joinable()) mThread.join();
}

void SampledVideo::GiveUp() { mCancel = mIsOver = true; }

void SampledVideo::Start(const Source& source, double sampleRate, const std::string& path) {
  if (mState != State::Idle || mHasResult) return;
  if (mThread.joinable()) mThread.join();
  mSource = source;
  mRate = sampleRate > 1000 ? sampleRate : 44100;
  mPath = path;
  mSound.clear();
  mPlaces.clear();
  mIsOver = mHasResult = false;
  mProgress = 0;
  mSeconds = 0;
  mCapture.output.Resize(size_t(std::ceil(mRate * kBufferedSeconds)));
  mCapture.positionOscillator = source.oscillator;
  mCapture.positionWanted = true;
  mCapture.makesFilm = true;
  mState = State::Recording;
  mThread = std::thread([this] { Run(); });
}

void SampledVideo::Stop() {
  if (mState != State::Recording || mIsOver) return;
  mWork = std::make_unique<iplug::BackgroundWork>();
  mIsOver = true;
}

std::optional<SampledVideo::Result> SampledVideo::TakeResult() {
  if (mState != State::Idle || !mHasResult.exchange(false)) return std::nullopt;
  return Result{mError.empty() ? mPath : "", mError};
}

void SampledVideo::Run() {
  while (!mIsOver) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    Drain();
  }
  mCapture.positionWanted = false;
  mCapture.positionOscillator = -1;
  Drain();
  mState = State::Encoding;
  mError = MakeFilm();
  if (!mError.empty()) {
    std::error_code ignored;
    std::filesystem::remove(mPath, ignored);
  }
  mSound = {};
  mHasResult = !mCancel;
  mCapture.makesFilm = false;
  mState = State::Idle;
  mWork.reset();
}

void SampledVideo::Drain() {
  std::vector<float> sound, positions;
  while (mCapture.output.Drain(sound, &positions) > 0) {
    const double before = double(mSound.size() / 2);
    for (size_t i = 0; i < positions.size(); ++i) {
      const double position = positions[i], time = (before + double(i)) / mRate;
      if (!(position >= 0 && position <= 1)) continue;
      const double moved = mPlaces.empty() ? 1 : std::abs(position - mPlaces.back().position);
      const bool isLate = !mPlaces.empty() && time - mPlaces.back().time >= 1 / kPlacesPerSecond;
      if (moved > kFarMove || (moved > kLeastMove && isLate)) mPlaces.push_back({time, position});
    }
    mSound.insert(mSound.end(), sound.begin(), sound.end());
  }
  mSeconds = double(mSound.size() / 2) / mRate;
}

double SampledVideo::PositionAt(double time) const {
  if (mPlaces.empty()) return 0;
  const auto next = std::lower_bound(mPlaces.begin(), mPlaces.end(), time,
                                     [](const Place& place, double t) { return place.time < t; });
  if (next == mPlaces.begin()) return next->position;
  if (next == mPlaces.end()) return mPlaces.back().position;
  const Place& last = next[-1];
  const double way = next->position - last.position, span = next->time - last.time;
  if (span > kPause) return last.position;
  if (std::abs(way) > kJump || span < 1e-9) {
    return next->time - time < time - last.time ? next->position : last.position;
  }
  return last.position + way * (time - last.time) / span;
}

std::string SampledVideo::MakeFilm() {
  std::string error;
  const auto reader = ZarvineVideoMedia::CreateReader(mSource.path, error, 0, true);
  if (!reader || !(reader->Info().duration > 0)) {
    return error.empty() ? "The source video is not ready for recording." : error;
  }
  const ZarvineVideoMedia::VideoInfo& info = reader->Info();
  const int frameRate = FilmRate(info.frameRate);
  const auto writer =
      ZarvineVideoMedia::CreateWriter(mPath, info.width, info.height, frameRate, mRate, 2, error);
  if (!writer) return error.empty() ? "Could not initialize the sampled-video render." : error;
  const double length = std::max(mSource.end - mSource.start, 0.0);
  const FilmPlan plan{.pictures = std::max<int64_t>(1, int64_t(std::ceil(frameRate * mSeconds))),
                      .placeOf =
                          [&](int64_t picture) {
                            return mSource.start + length * PositionAt(double(picture) / frameRate);
                          },
                      .sound = mSound,
                      .channels = 2};
  const FilmWatch watch{mProgress, [this] { return mCancel.load(); }};
  if (CopyFilm(*reader, *writer, plan, kTexts, watch, error)) return "";
  writer->Abort();
  return error;
}

}  // namespace zarvine
