#include "media/RenderedStretch.h"

#include <chrono>
#include <cmath>

#include "plugin/HeldKeys.h"
#include "plugin/OfflineRender.h"
#include "plugin/Transport.h"
#include "plugin/arrangement/ArrangementPlayer.h"

namespace zarvine {

namespace {

constexpr double kShortest = 0.001;      // beats
constexpr double kRoundingError = 1e-4;  // frames; no reason for one more
constexpr std::chrono::microseconds kPause{250};

}  // namespace

RenderedStretch::RenderedStretch(Zarvine& plugin, float startBeat, float endBeat)
    : mPlugin(plugin),
      mRate(plugin.GetSampleRate() > 0 ? plugin.GetSampleRate() : 44100),
      mStartBeat(startBeat) {
  const size_t block = size_t(std::max(plugin.GetBlockSize(), 1));
  mLeft.resize(block);
  mRight.resize(block);

  const std::lock_guard lock(plugin.engineMutex);
  const double tempo = plugin.offlineRender.tempo;
  const double beats = std::max(double(endBeat - startBeat), kShortest);
  mLength = std::max<int64_t>(1, int64_t(std::ceil(beats * 60 / tempo * mRate - kRoundingError)));
  mWasPlaying = plugin.transport.playing;
  mBeatBefore = plugin.transport.position;
  plugin.PlayWaitingMidi();
  mWasPedalDown = plugin.heldKeys.IsPedalDown();
  plugin.player.BeginStretch({startBeat, endBeat});
  Restart();
}

RenderedStretch::~RenderedStretch() {
  const std::lock_guard lock(mPlugin.engineMutex);
  mPlugin.Panic();
  mPlugin.player.EndStretch();
  mPlugin.SetSequencerPlaying(mWasPlaying, mBeatBefore);
  if (mWasPedalDown) mPlugin.heldKeys.SetPedal(true);
  mPlugin.offlineRender.active = false;
}

void RenderedStretch::Restart() {
  const std::lock_guard lock(mPlugin.engineMutex);
  mPlugin.Panic();
  mPlugin.SetSequencerPlaying(true, mStartBeat);
  mPosition = 0;
}

// A lock that is taken again at once is never free for those who wait for it.
void RenderedStretch::LetOthersIn() {
  while (mPlugin.engineMutex.IsWanted()) std::this_thread::sleep_for(kPause);
}

bool RenderedStretch::Play(int frames) {
  if (mPlugin.GetSampleRate() > 0 && mPlugin.GetSampleRate() != mRate) return false;
  double* outputs[2] = {mLeft.data(), mRight.data()};
  mPlugin.ProcessBlock(nullptr, outputs, frames);
  mPosition += frames;
  return true;
}

void RenderedStretch::Append(int frames, std::vector<float>& sound) {
  for (size_t i = 0; i < size_t(frames); ++i) {
    for (const double sample : {mLeft[i], mRight[i]}) {
      sound.push_back(std::isfinite(sample) ? float(sample) : 0.0f);
    }
  }
}

}  // namespace zarvine
