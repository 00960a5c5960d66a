#include "media/SampledVideo.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <exception>
#include <filesystem>
#include <utility>

#include "framework/os/Files.h"
#include "media/MediaPaths.h"
#include "media/WavExport.h"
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
  Stop();
  if (mThread.joinable()) mThread.join();
}

void SampledVideo::Start(const Source& source, double sampleRate, const std::string& path) {
  if (std::exchange(mIsAwaited, true)) return;
  if (mThread.joinable()) mThread.join();
  mFilm = std::make_shared<Film>();
  mFilm->source = source;
  if (sampleRate > 1000) mFilm->rate = sampleRate;
  mFilm->path = path;
  mFilm->isWanted = mCapture.makesFilm;
  mFilm->state = State::Recording;
  mIsOver = false;
  mCapture.output.Resize(size_t(std::ceil(mFilm->rate * kBufferedSeconds)));
  mCapture.positionOscillator = source.oscillator;
  mCapture.positionWanted = true;
  *mCapture.makesFilm = true;
  mThread = std::thread([this] { Record(); });
}

void SampledVideo::Stop() {
  if (GetState() != State::Recording || mIsOver) return;
  mFilm->work = std::make_unique<iplug::BackgroundWork>();
  mIsOver = true;
}

std::optional<SampledVideo::Result> SampledVideo::TakeResult() {
  if (GetState() != State::Idle || !mIsAwaited) return std::nullopt;
  const bool hasFailed = !mFilm->result.error.empty();
  mIsAwaited = hasFailed && *mCapture.makesFilm;
  if (hasFailed && !mIsAwaited) mFilm = std::make_shared<Film>();  // was thrown away
  return mFilm->result;
}

void SampledVideo::TryAgain() {
  mFilm->work = std::make_unique<iplug::BackgroundWork>();
  MakeFilm();
}

void SampledVideo::Record() {
  while (!mIsOver) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    Drain();
  }
  mCapture.positionWanted = false;
  mCapture.positionOscillator = -1;
  Drain();
  MakeFilm();
}

void SampledVideo::MakeFilm() {
  mFilm->state = State::Encoding;
  iplug::FinishBeforeExit([film = mFilm] { film->Make(); });
}

void SampledVideo::Drain() {
  std::vector<float> sound, positions;
  while (mCapture.output.Drain(sound, &positions) > 0) mFilm->Add(sound, positions);
}

// ---- The film

void SampledVideo::Film::Add(const std::vector<float>& heard, const std::vector<float>& positions) {
  const double before = double(sound.size() / 2);
  for (size_t i = 0; i < positions.size(); ++i) {
    const double position = positions[i], time = (before + double(i)) / rate;
    if (!(position >= 0 && position <= 1)) continue;
    const double moved = places.empty() ? 1 : std::abs(position - places.back().position);
    const bool isLate = !places.empty() && time - places.back().time >= 1 / kPlacesPerSecond;
    if (moved > kFarMove || (moved > kLeastMove && isLate)) places.push_back({time, position});
  }
  sound.insert(sound.end(), heard.begin(), heard.end());
  seconds = double(sound.size() / 2) / rate;
}

double SampledVideo::Film::PositionAt(double time) const {
  if (places.empty()) return 0;
  const auto next = std::lower_bound(places.begin(), places.end(), time,
                                     [](const Place& place, double t) { return place.time < t; });
  if (next == places.begin()) return next->position;
  if (next == places.end()) return places.back().position;
  const Place& last = next[-1];
  const double way = next->position - last.position, span = next->time - last.time;
  if (span > kPause) return last.position;
  if (std::abs(way) > kJump || span < 1e-9) {
    return next->time - time < time - last.time ? next->position : last.position;
  }
  return last.position + way * (time - last.time) / span;
}

void SampledVideo::Film::Make() {
  const auto underWay = std::move(work);
  result = {};
  progress = 0;
  try {
    result.error = Write();
  } catch (const std::exception& exception) {  // it takes much memory
    result.error = exception.what();
  }
  const bool hasFailed = !result.error.empty();
  if (hasFailed ? !*isWanted : !isWanted->exchange(false)) {
    std::error_code ignored;
    std::filesystem::remove(result.path, ignored);  // thrown away when all was written
    result = {};
  }
  if (result.error.empty()) sound = {};
  state = State::Idle;
}

std::string SampledVideo::Film::Write() {
  std::string error;
  const auto reader = ZarvineVideoMedia::CreateReader(source.path, error, 0, true);
  if (!reader || !(reader->Info().duration > 0)) {
    return error.empty() ? "The source video is not ready for recording." : error;
  }
  const ZarvineVideoMedia::VideoInfo& info = reader->Info();
  const int frameRate = FilmRate(info.frameRate);
  const iplug::PartialFile file(path);  // a crash leaves no broken film
  const auto writer = ZarvineVideoMedia::CreateWriter(file.Name(), info.width, info.height,
                                                      frameRate, rate, 2, error);
  if (!writer) return error.empty() ? "Could not initialize the sampled-video render." : error;
  // Above full scale it would be cut off.
  const float peak = std::max(PeakLevel(sound), 1.0f);
  for (float& sample : sound) sample /= peak;
  const double length = std::max(source.end - source.start, 0.0);
  const FilmPlan plan{.pictures = std::max<int64_t>(1, int64_t(std::ceil(frameRate * seconds))),
                      .placeOf =
                          [&](int64_t picture) {
                            return source.start + length * PositionAt(double(picture) / frameRate);
                          },
                      .sound = sound,
                      .channels = 2};
  const FilmWatch watch{progress, [this] { return !*isWanted; }};
  if (!CopyFilm(*reader, *writer, plan, kTexts, watch, error)) {
    writer->Abort();
    return error;
  }
  result.path = KeepFinishedFile(file, path);
  return result.path.empty() ? kTexts.end : "";
}

}  // namespace zarvine
