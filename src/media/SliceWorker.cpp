#include "media/SliceWorker.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <utility>

#include "framework/os/Files.h"
#include "media/MediaPaths.h"
#include "media/WavExport.h"

namespace zarvine {

namespace {

constexpr int kPreviewSide = 640;    // pixels
constexpr float kSlicePeak = 0.98f;  // of full scale

void Remove(const std::string& path) {
  std::error_code ignored;
  if (!path.empty()) std::filesystem::remove(path, ignored);
}

void Remove(const SliceResult& result) {
  Remove(result.wavPath);
  Remove(result.videoPath);
}

}  // namespace

SliceWorker::~SliceWorker() {
  CancelAll();
  mStopPictures = true;
  {
    const std::lock_guard lock(mMutex);
    mEnds = true;
  }
  mWake.notify_one();
  if (mThread.joinable()) mThread.join();
}

template <typename T>
void SliceWorker::Ask(std::optional<Wish<T>>& wish, T what, std::atomic<bool>* stop) {
  {
    const std::lock_guard lock(mMutex);
    wish = Wish<T>{std::move(what)};
    if (stop) *stop = true;
  }
  mWake.notify_one();
  if (!mThread.joinable()) mThread = std::thread([this] { Run(); });
}

void SliceWorker::Load(const std::string& path) { Ask(mPath, path, &mStopReading); }

std::unique_ptr<SliceSource> SliceWorker::TakeSource() {
  const std::lock_guard lock(mMutex);
  return std::move(mSource);
}

void SliceWorker::OpenVideo(const std::string& path, double position) {
  {
    const std::lock_guard lock(mMutex);
    const int version = mPreview.version + 1;
    mPreview = {.position = position,
                .status = path.empty() ? "" : "Loading video frame...",
                .version = version};
    mPosition.reset();
  }
  if (path.empty() && !mThread.joinable()) return;
  Ask(mVideo, path);
  if (!path.empty()) ShowPicture(position);
}

void SliceWorker::ShowPicture(double position) { Ask(mPosition, std::clamp(position, 0.0, 1.0)); }

SlicePreview SliceWorker::Preview() {
  const std::lock_guard lock(mMutex);
  return mPreview;
}

void SliceWorker::Write(SliceJob job) {
  {
    const std::lock_guard lock(mMutex);
    mIsWriting = true;
  }
  mProgress = 0;
  Ask(mJob, std::move(job));
}

std::optional<SliceResult> SliceWorker::TakeResult() {
  const std::lock_guard lock(mMutex);
  return std::exchange(mResult, std::nullopt);
}

bool SliceWorker::IsWriting() {
  const std::lock_guard lock(mMutex);
  return mIsWriting;
}

void SliceWorker::CancelAll() {
  const std::lock_guard lock(mMutex);
  mPath.reset();
  mSource.reset();
  mJob.reset();
  mStopReading = mStopWriting = true;
  mIsWriting = false;
  if (const auto result = std::exchange(mResult, std::nullopt)) Remove(*result);
}

void SliceWorker::Run() {
  Lock lock(mMutex);
  while (true) {
    mWake.wait(lock, [this] { return mEnds || mPath || mVideo || mPosition || mJob; });
    if (mEnds) return mReader.reset();
    if (mVideo) {  // whether there are pictures is soon known
      ReadVideo(lock);
    } else if (mPath) {
      ReadSource(lock);
    } else if (mJob) {
      WriteSlice(lock);
    } else {
      ReadPicture(lock);
    }
  }
}

void SliceWorker::ReadSource(Lock& lock) {
  const auto wish = std::move(*std::exchange(mPath, std::nullopt));
  mStopReading = false;
  lock.unlock();
  auto source = std::make_unique<SliceSource>();
  if (DecodeAudioFile(wish.what, source->audio, &source->error, &mStopReading)) {
    source->mono.reserve(size_t(source->audio.Frames()));
    AppendMean(source->audio.samples, source->audio.channels, source->mono);
    source->peaks = std::make_unique<const WaveformPeaks>(source->mono);
  }
  lock.lock();
  if (!mStopReading) mSource = std::move(source);
}

void SliceWorker::ReadVideo(Lock& lock) {
  const auto wish = std::move(*std::exchange(mVideo, std::nullopt));
  lock.unlock();
  mReader.reset();
  std::string error;
  if (!wish.what.empty()) {
    mReader = ZarvineVideoMedia::CreateReader(wish.what, error, kPreviewSide, true);
  }
  lock.lock();
  if (mVideo) return;  // another one already
  const double duration = mReader ? mReader->Info().duration : 0;
  mPreview.duration = std::isfinite(duration) ? std::max(duration, 0.0) : 0;
  mPreview.isThere = wish.what.empty() || mReader;
  if (!mPreview.isThere) {
    mPreview.status =
        error.empty() ? "Video preview unavailable" : "Could not decode video preview";
  }
  ++mPreview.version;
}

void SliceWorker::ReadPicture(Lock& lock) {
  const auto wish = std::move(*std::exchange(mPosition, std::nullopt));
  if (!mReader) return;
  lock.unlock();
  ZarvineVideoMedia::SharedFrame frame;
  std::string error;
  const bool isRead = mReader->ReadFrame(MapClipTime(mReader->Info(), wish.what), frame, error,
                                         [this] { return mStopPictures.load(); });
  lock.lock();
  if (mVideo) return;  // that picture is of the last one
  mPreview.frame = isRead ? std::move(frame) : nullptr;
  mPreview.position = wish.what;
  mPreview.status = isRead          ? ""
                    : error.empty() ? "Video preview unavailable"
                                    : "Could not decode video frame";
  ++mPreview.version;
}

void SliceWorker::WriteSlice(Lock& lock) {
  const auto wish = std::move(*std::exchange(mJob, std::nullopt));
  mStopWriting = false;
  lock.unlock();
  if (!wish.what.videoPath.empty()) mReader.reset();  // its memory is needed
  SliceResult result = WriteFiles(wish.what);
  lock.lock();
  if (mStopWriting) {  // nobody wants it any more
    lock.unlock();
    Remove(result);
    lock.lock();
    return;
  }
  mResult = std::move(result);
  mIsWriting = false;
}

SliceResult SliceWorker::WriteFiles(const SliceJob& job) {
  const VideoTrim& part = job.part;
  const float peak = PeakLevel(part.sound);
  const double fullScale = peak > 0 ? peak / kSlicePeak : 1;
  if (!WriteWav16(job.wavPath, part.sound, part.channels, int(part.sampleRate), fullScale)) {
    return {"", "", "The sliced WAV could not be written."};
  }
  if (job.videoPath.empty()) return {job.wavPath, "", ""};
  std::string error;
  const FilmWatch watch{mProgress, [this] { return mStopWriting.load(); }};
  const iplug::PartialFile film(job.videoPath);  // a crash leaves no broken one
  if (TrimVideoRange(job.source, film.Name(), part, watch, error)) {
    const std::string path = KeepFinishedFile(film, job.videoPath);
    if (!path.empty()) return {job.wavPath, path, ""};
    error = "The trimmed video could not be saved.";
  }
  Remove(job.wavPath);
  return {"", "", error};
}

}  // namespace zarvine
