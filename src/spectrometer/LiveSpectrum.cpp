/*
 * Paints slices of the spectrum on a worker thread and queues them for the UI thread. Follow sets
 * mWork once a step's worth of frames has come; Run then wakes, paints step after step until none
 * is left, and clears it, while Take empties the queue. The mutex is let go during painting, so
 * the state may change meanwhile: Run looks at mShown again before it queues, and a new mChanges
 * makes it rebuild its painter.
 */
#include "spectrometer/LiveSpectrum.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace zarvine {

namespace {

constexpr uint64_t kMostBehind = 28672;  // frames, with those of the analysis: the ring goes round
constexpr size_t kMostSlices = 512;      // a whole picture

float ToDbfs(float peak) { return peak > 1e-6f ? 20 * std::log10(peak) : -120; }

}  // namespace

LiveSpectrum::~LiveSpectrum() {
  Show(false);
  if (!mThread.joinable()) return;
  {
    const std::lock_guard lock(mMutex);
    // Set under the lock, so the thread can't miss it between its check and its sleep. The lock
    // must be gone before the join, as Run needs it to return.
    mEnds = true;
  }
  mWake.notify_one();
  mThread.join();
}

void LiveSpectrum::Show(bool show) {
  const std::lock_guard lock(mMutex);
  if (std::exchange(mShown, show) == show) return;
  if (show) {
    mRing.Activate();
    mRead = mRing.FramesWritten();
    ++mChanges;  // nothing leads over from what was heard before
    if (!mThread.joinable()) mThread = std::thread([this] { Run(); });
  } else {
    mRing.Deactivate();
    mSlices.clear();
    mNewest = {};
  }
}

void LiveSpectrum::Set(SpectrometerSettings settings, double sampleRate) {
  const std::lock_guard lock(mMutex);
  // Taking over the stored opacity makes a change of opacity alone compare as equal, so no painter
  // is rebuilt for it.
  settings.opacity = mSettings.opacity;  // not of the columns
  if (settings == mSettings && sampleRate == mSampleRate) return;
  const bool otherSteps = settings.fps != mSettings.fps || settings.fftSize != mSettings.fftSize ||
                          settings.resolution != mSettings.resolution || sampleRate != mSampleRate;
  // Steps of another length or analysis start from now; a new palette, window, curve or gating
  // goes on from where the drawing was.
  if (otherSteps) mRead = mRing.FramesWritten();
  mSettings = settings;
  mSampleRate = sampleRate;
  ++mChanges;
}

void LiveSpectrum::Follow() {
  const std::lock_guard lock(mMutex);
  if (!mShown || mWork || mRing.FramesWritten() < mRead + StepSize()) return;
  mWork.emplace();
  mWake.notify_one();
}

bool LiveSpectrum::Take(SpectrumSlice& slice) {
  const std::lock_guard lock(mMutex);
  if (mSlices.empty()) return false;
  slice = std::move(mSlices.front());
  mSlices.pop_front();
  return true;
}

LiveSpectrum::Readout LiveSpectrum::Newest() const {
  const std::lock_guard lock(mMutex);
  return mNewest;
}

uint64_t LiveSpectrum::StepSize() const {
  constexpr long kShortest = 32;
  // At 48000 Hz and 60 fps a step is 800 frames.
  const auto step = uint64_t(std::max(std::lround(mSampleRate / mSettings.fps), kShortest));
  // A longer step could never be taken: NextStep keeps mRead within this distance of the newest
  // frame, so it would wait for ever.
  return std::min(step, kMostBehind - uint64_t(mSettings.fftSize));
}

// Leaves out the oldest frames, which the ring is about to lose.
std::optional<LiveSpectrum::Step> LiveSpectrum::NextStep() {
  // An analysis reaches fftSize frames back from the end of its step, so mRead may lag by only
  // what is left of kMostBehind: 24576 frames with an fftSize of 4096.
  const uint64_t written = mRing.FramesWritten(), most = kMostBehind - uint64_t(mSettings.fftSize);
  if (written > mRead + most) mRead = written - most;
  if (!mShown || written < mRead + StepSize()) return std::nullopt;
  const uint64_t from = std::exchange(mRead, mRead + StepSize());
  return Step{from, mRead};
}

void LiveSpectrum::Run() {
  std::optional<SpectrumPainter> painter;
  std::vector<float> samples;
  int changes = 0;  // that the painter knows
  std::unique_lock lock(mMutex);
  for (;;) {
    mWake.wait(lock, [this] { return mEnds || mWork; });
    if (mEnds) return;
    // Show raises mChanges before it starts the thread, so the first round builds the painter.
    // That is done without the lock, and the loop then starts over, in case the settings changed
    // again or the thread is to end.
    if (std::exchange(changes, mChanges) != mChanges) {
      const SpectrometerSettings settings = mSettings;
      const double sampleRate = mSampleRate;
      lock.unlock();
      painter.emplace(settings, sampleRate);
      samples.resize(size_t(painter->FrameSize()));
      lock.lock();
      continue;
    }
    const std::optional<Step> step = NextStep();
    if (!step) {
      mWork.reset();
      continue;
    }
    lock.unlock();
    SpectrumSlice slice;
    mRing.ReadLatest(samples.data(), samples.size(), step->to);
    const Readout readout{painter->Paint(samples.data(), slice),
                          ToDbfs(mRing.PeakSince(step->from, step->to))};
    lock.lock();
    // Hidden while painting: Show has already emptied the queue, so this slice is dropped. The
    // next round finds no step and clears mWork.
    if (!mShown) continue;
    // If nobody takes the slices, the oldest give way and the queue stays bounded.
    if (mSlices.size() == kMostSlices) mSlices.pop_front();
    mSlices.push_back(std::move(slice));
    mNewest = readout;
  }
}

}  // namespace zarvine
