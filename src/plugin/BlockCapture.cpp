// Levels, pictures and recordings of an audio block for the editor.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "dsp/FrameMath.h"
#include "engine/ZarvineDSP.h"
#include "plugin/AudioBlock.h"
#include "plugin/Capture.h"
#include "plugin/LiveRecording.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/OfflineRender.h"
#include "plugin/Zarvine.h"

namespace zarvine {

float Zarvine::GetOscWaveformSlidingSpeed(int oscillator) const {
  return IsOscillator(oscillator) ? float(waveforms.oscillatorSpeed[size_t(oscillator)]) : 1.0f;
}

// Null: silence.
void Zarvine::ShowWaveform(int o, const double* left, const double* right) {
  const bool wanted = waveforms.wantedOscillators.load(std::memory_order_relaxed) >> o & 1;
  if (!wanted && !offlineRender.waveforms) return;
  const auto [newest, before] =
      left ? engines[size_t(o)].GetWaveformSyncPoints() : std::pair<double, double>{-1, -1};
  const float speed = GetOscWaveformSlidingSpeed(o);
  if (offlineRender.waveforms && left) {
    offlineRender.waveforms->WriteOscillator(o, left, right, block.frames, speed, newest, before);
  }
  if (wanted) {
    waveforms.oscillators[size_t(o)].WriteDoubles(left, right, block.frames, speed, newest, before);
  }
}

void Zarvine::UpdateLevelMeters() {
  for (size_t o = 0; o < kOscillators; ++o) {
    const PlayedOscillator& played = ensemble.oscillators[o];
    Capture::StereoLevel& shown = capture.oscillatorLevels[o];
    shown.left = played.routing.on ? played.meterLeft : 0.0f;
    shown.right = played.routing.on ? played.meterRight : 0.0f;
    capture.levels[o] = std::max<float>(shown.left, shown.right);
  }
  capture.levels[kMasterMeter] = float(block.peak);
}

// ---- The output beside a sample's playhead

void Zarvine::WatchPlayhead() {
  const int o = capture.positionOscillator;
  block.captureStart = -1;
  if (!capture.positionWanted || !IsOscillator(o)) return;
  block.captureStart = engines[size_t(o)].samplePlayhead;
  block.captureSample = engines[size_t(o)].sample.Current();
}

void Zarvine::CapturePosition() {
  const int o = capture.positionOscillator;
  if (!capture.positionWanted || block.rendering || !block.master[0]) return;
  float from = float(block.captureStart), to = -1;
  bool continuous = false;
  if (IsOscillator(o)) {
    to = engines[size_t(o)].samplePlayhead;
    continuous = block.captureSample == engines[size_t(o)].sample.Current() && from >= 0 &&
                 from <= 1 && to >= 0 && to <= 1 && std::abs(to - from) <= 0.25f;
  }
  capture.output.PushBlock(block.master[0], block.master[1], block.frames, from, to, continuous);
}

// ---- Recording

void Zarvine::RecordOutput() {
  if (!recording.armed || block.rendering || !block.master[0]) return;
  std::unique_lock lock(recording.lock, std::try_to_lock);
  if (!lock.owns_lock() || !recording.armed) return;  // it may have ended in between
  const bool vocodes = std::any_of(engines.begin(), engines.end(), [](const ZarvineDSP& engine) {
    return engine.params.IsOn(kSlotVocoder);
  });
  const bool withInput = !vocodes && capture.micEnabled && block.inputCount > 0 && block.inputs[0];
  const double* left = block.master[0];
  const double* right = block.master[1] ? block.master[1] : left;
  for (int i = 0; i < block.frames; ++i) {
    const size_t at = recording.written.load(std::memory_order_relaxed);
    if (at + 2 > recording.samples.size()) {
      recording.armed = false;
      return;
    }
    recording.samples[at] = float(left[i] + (withInput ? block.input.left[size_t(i)] : 0));
    recording.samples[at + 1] = float(right[i] + (withInput ? block.input.right[size_t(i)] : 0));
    recording.written.store(at + 2, std::memory_order_release);
  }
}

// ---- The arrangement's audio tracks

// Null is silence.
void Zarvine::ShowTrack(int track, const double* left, const double* right, float peak) {
  const size_t t = size_t(track);
  if (track + kTrackMeter < kLevelMeters) {
    iplug::Relaxed<float>& level = capture.levels[t + kTrackMeter];
    level = track == 0 ? std::max(float(level), peak) : peak;  // the first shows the input too
  }
  if (track >= kWaveformTracks) return;
  const float speed = waveforms.trackSpeed[t];
  if (waveforms.wantedTracks.load() >> track & 1) {
    waveforms.tracks[t].WriteDoubles(left, right, block.frames, speed, -1, -1);
  }
  if (WaveformTapSet* taps = offlineRender.waveforms) {
    taps->tracks[t].WriteDoubles(left, right, block.frames, speed, -1, -1);
    taps->writtenTracks |= 1u << track;
  }
}

}  // namespace zarvine
