#include "imagesample/PictureSound.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dsp/Xorshift.h"
#include "framework/core/Clock.h"
#include "imagesample/SpectrumAxis.h"

namespace zarvine {

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr float kSilence = 1e-6f;

// 0..1 for each bin.
float BinChance(uint32_t bin, uint32_t seed) {
  return float(MixBits(bin ^ seed) >> 8) / float(1 << 24);
}

float WrapPhase(double phase) { return float(phase - kTurn * std::floor(phase / kTurn)); }

// What lies above the usual loudness is brought nearer to it, to half at most.
float LevelTowards(float target, float loudness) {
  if (loudness <= 1e-8f || target <= 1e-8f || target >= loudness) return 1;
  return std::clamp(std::pow(target / loudness, 0.65f), 0.5f, 1.0f);
}

// The window through which a range of the axis shows the picture.
struct PictureWindow {
  float zoom = 1, offset = 0;
  PictureWindow() = default;
  PictureWindow(const ImageSampleSettings& settings, float low, float high)
      : zoom(ClampImageZoom(settings.imageZoom, low, high)),
        offset(ClampCropOffset(settings.cropOffset, low, high, zoom)) {}
  float Row(float position, const EnergyField& field) const {
    return PicturePlace(position, zoom, offset) * float(field.Rows() - 1);
  }
};

std::vector<float> HannWindow(int size) {
  std::vector<float> window(size_t(size), 0.0f);
  for (int i = 0; i < size; ++i)
    window[size_t(i)] = float(0.5 - 0.5 * std::cos(kTurn * i / (size - 1)));
  return window;
}

std::vector<float> RowMeans(const EnergyField& field) {
  std::vector<float> means(size_t(field.Rows()));
  for (int row = 0; row < field.Rows(); ++row) {
    double sum = 0;
    for (int column = 0; column < field.Columns(); ++column) sum += field.Row(row)[column];
    means[size_t(row)] = float(sum / field.Columns());
  }
  return means;
}

}  // namespace

void PictureSound::Clear() {
  Stop();
  mSamples.clear();
}

bool PictureSound::Begin(const EnergyField& field, const ImageSampleSettings& settings,
                         std::string& error) {
  Clear();
  if (field.Peak() <= kSilence) {
    error = settings.mode == 1 ? "No filled foreground was detected against the image background."
                               : "The image edge field is flat. Increase contrast or normal depth.";
    return false;
  }
  mRate = std::clamp(settings.sampleRate, 8000, 192'000);
  mFieldScale = 1 / field.Peak();
  mContrast = settings.contrast;
  mSines.clear();
  mEnvelopes.clear();
  mPartials.clear();
  mFrameCount = 0;
  if (settings.customKey && !FindPartials(field, settings)) {
    error = "Enable at least one harmony note inside the selected range.";
    return false;
  }
  const double seconds = std::clamp(settings.durationSeconds, 0.25f, 16.0f);
  const int total = int(mRate * seconds);
  mSamples.assign(size_t(total), 0.0f);
  mFade = std::min(std::max(mRate / 100, 1), total / 2);
  if (settings.customKey) {
    mStage = Stage::Envelopes;
  } else {
    mFrameCount = (total + kHop - 2) / kHop + 1;
    FindBins(field, settings);
    mStage = Stage::Frames;
  }
  mNext = 0;
  return true;
}

bool PictureSound::FindPartials(const EnergyField& field, const ImageSampleSettings& settings) {
  const int top = HighestPictureNote(mRate);
  const int low = std::clamp(settings.lowNote, kLowestPictureNote, top - 1);
  const int high = std::clamp(settings.highNote, low + 1, top);
  // The whole picture fits into the range, or the range is cut out of it.
  const int first = settings.imprint ? low : kLowestPictureNote;
  const int last = settings.imprint ? high : top;
  const auto position = [&](int note) { return float(note - first) / float(last - first); };
  const PictureWindow window =
      settings.imprint ? PictureWindow() : PictureWindow(settings, position(low), position(high));
  for (int note = low; note <= high; ++note) {
    if (settings.pitchClassMask >> (note % 12) & 1) {
      mPartials.push_back({NoteHz(note), window.Row(position(note), field)});
    }
  }
  return !mPartials.empty();
}

void PictureSound::FindBins(const EnergyField& field, const ImageSampleSettings& settings) {
  const double top = HighestPictureHz(mRate);
  const double low = std::clamp(double(settings.lowCutHz), kLowestPictureHz, top / kSemitone);
  const double high = std::max(std::min(double(settings.highCutHz), top), low * kSemitone);
  const double axisLow = settings.imprint ? low : kLowestPictureHz;
  const double axisHigh = settings.imprint ? high : top;
  const PictureWindow window = settings.imprint
                                   ? PictureWindow()
                                   : PictureWindow(settings, FrequencyToLogPosition(low, mRate),
                                                   FrequencyToLogPosition(high, mRate));
  const std::vector<float> means = RowMeans(field);
  const auto meanAt = [&](float row) {
    row = std::clamp(row, 0.0f, float(field.Rows() - 1));
    const auto upper = size_t(row), lower = std::min(upper + 1, means.size() - 1);
    return Between(means[upper], means[lower], row - float(upper));
  };

  mBins.clear();
  mFirstBin = std::max(int(std::ceil(low * kFrame / mRate)), 1);
  const int lastBin = std::min(int(std::floor(high * kFrame / mRate)), kFrame / 2 - 1);
  double energy = 0;
  for (int bin = mFirstBin; bin <= lastBin; ++bin) {
    const double hz = std::clamp(double(bin) * mRate / kFrame, axisLow, axisHigh);
    const double position = std::log(hz / axisLow) / std::log(axisHigh / axisLow);
    const float row = window.Row(float(position), field);
    const float start = BinChance(uint32_t(bin), 0xA511E9B3);
    const float drift = (BinChance(uint32_t(bin), 0x63D83595) - 0.5f) * 0.5f;
    mBins.push_back({row, WrapPhase(start * kTurn + 0.15 * field.Direction(0, row)),
                     WrapPhase((bin + drift) * kTurn * kHop / kFrame)});
    const float loudness = BinLevel(meanAt(row));
    energy += double(loudness) * loudness;
  }
  mTargetRms = mBins.empty() ? 0 : float(std::sqrt(energy / double(mBins.size())));
  mWindow = HannWindow(kFrame);
  mWindowSum.assign(mSamples.size(), 0.0f);
}

float PictureSound::BinLevel(float energy) const {
  return std::pow(SoftEnergyCurve(energy * mFieldScale, mContrast), 0.65f);
}

bool PictureSound::Step(const EnergyField& field, int64_t until) {
  const int total = int(mSamples.size());
  // Does a stage in pieces; false when the time is up before its end.
  const auto work = [&](int end, int piece, auto&& part) {
    while (mNext < end) {
      const int to = std::min(mNext + piece, end);
      part(mNext, to);
      mNext = to;
      if (mNext < end && iplug::Now() >= until) return false;
    }
    mNext = 0;
    return true;
  };
  while (mStage != Stage::None) {
    switch (mStage) {
      case Stage::Envelopes:
        if (!work(Partials(), 1,
                  [&](int from, int) { ReadEnvelope(field, mPartials[size_t(from)]); }))
          return false;
        LevelColumns(field.Columns());
        mStage = Stage::Partials;
        break;
      case Stage::Partials:
        if (!work(total, 64, [&](int from, int to) { AddPartials(from, to, field.Columns()); }))
          return false;
        mStage = Stage::Level;
        break;
      case Stage::Frames:
        if (!work(mFrameCount, 1, [&](int, int) { AddFrame(field); })) return false;
        for (size_t i = 0; i < mSamples.size(); ++i) {
          mSamples[i] = mWindowSum[i] > 1e-5f ? mSamples[i] / mWindowSum[i] : 0;
        }
        mStage = Stage::Level;
        break;
      case Stage::Level:
        if (mNext == 0) mDcInput = mDcOutput = mPeak = 0;
        if (!work(total, 4096, [&](int from, int to) { FadeAndMeasure(from, to); })) return false;
        mStage = Stage::Gain;
        break;
      case Stage::Gain: {
        const float gain = mPeak > 1e-8f ? 0.98f / mPeak : 1;
        if (!work(total, 8192, [&](int from, int to) {
              for (int i = from; i < to; ++i) mSamples[size_t(i)] *= gain;
            }))
          return false;
        mStage = Stage::None;
        break;
      }
      case Stage::None:
        break;
    }
  }
  return true;
}

void PictureSound::ReadEnvelope(const EnergyField& field, const Partial& partial) {
  double sine = 0, cosine = 0;
  for (int column = 0; column < field.Columns(); ++column) {
    const float energy = field.Energy(float(column), partial.row);
    const float direction = field.Direction(float(column), partial.row);
    sine += std::sin(direction) * energy;
    cosine += std::cos(direction) * energy;
    mEnvelopes.push_back(std::pow(SoftEnergyCurve(energy * mFieldScale, mContrast), 0.78f));
  }
  const double start = std::atan2(sine, cosine), step = kTurn * partial.hz / mRate;
  mSines.push_back({std::sin(start), std::cos(start), std::sin(step), std::cos(step)});
}

// Smooths each envelope, evens out columns that are louder than the others, and lays the table out
// as it is played: all partials of a column side by side.
void PictureSound::LevelColumns(int columns) {
  const size_t partials = mSines.size(), count = size_t(columns);
  const double step = double(mSamples.size()) / mRate / std::max(columns - 1, 1);  // seconds
  const auto rise = float(1 - std::exp(-step / 0.003)), fall = float(1 - std::exp(-step / 0.024));
  std::vector<float> played(mEnvelopes.size());
  for (size_t p = 0; p < partials; ++p) {
    float level = mEnvelopes[p * count];
    for (size_t c = 0; c < count; ++c) {
      const float wanted = mEnvelopes[p * count + c];
      level += (wanted - level) * (wanted > level ? rise : fall);
      played[c * partials + p] = level;
    }
  }
  std::vector<float> loudness(count);
  double sum = 0;
  for (size_t c = 0; c < count; ++c) {
    double energy = 0;
    for (size_t p = 0; p < partials; ++p) {
      energy += double(played[c * partials + p]) * played[c * partials + p];
    }
    loudness[c] = float(std::sqrt(energy / double(partials)));
    sum += loudness[c];
  }
  for (size_t c = 0; c < count; ++c) {
    const float gain = LevelTowards(float(sum / double(count)), loudness[c]);
    for (size_t p = 0; p < partials; ++p) played[c * partials + p] *= gain;
  }
  mEnvelopes.swap(played);
}

void PictureSound::AddPartials(int from, int to, int columns) {
  const size_t partials = mSines.size();
  const double gain = 1 / std::sqrt(double(partials));
  const double columnStep = double(columns - 1) / std::max(int(mSamples.size()) - 1, 1);
  for (int i = from; i < to; ++i) {
    const double column = i * columnStep;
    const int left = std::min(int(column), columns - 1), right = std::min(left + 1, columns - 1);
    const auto toRight = float(column - left);
    const float* before = mEnvelopes.data() + size_t(left) * partials;
    const float* after = mEnvelopes.data() + size_t(right) * partials;
    double sum = 0;
    for (size_t p = 0; p < partials; ++p) {
      auto& [sine, cosine, stepSine, stepCosine] = mSines[p];
      sum += double(Between(before[p], after[p], toRight)) * sine;
      const double next = sine * stepCosine + cosine * stepSine;
      cosine = cosine * stepCosine - sine * stepSine;
      sine = next;
    }
    mSamples[size_t(i)] = float(sum * gain);
  }
  if (to % 2048 == 0) {  // rounding makes them grow or shrink
    for (Sine& sine : mSines) {
      const double length = std::hypot(sine.sine, sine.cosine);
      sine.sine /= length;
      sine.cosine /= length;
    }
  }
}

void PictureSound::AddFrame(const EnergyField& field) {
  const int total = int(mSamples.size()), start = mNext * kHop;
  const float column =
      std::min(float(start) / float(std::max(total - 1, 1)), 1.0f) * float(field.Columns() - 1);
  mReal.fill(0);
  mImaginary.fill(0);
  double energy = 0;
  for (size_t i = 0; i < mBins.size(); ++i) {
    Bin& bin = mBins[i];
    const float level = BinLevel(field.Energy(column, bin.row));
    energy += double(level) * level;
    const size_t at = size_t(mFirstBin) + i, mirror = kFrame - at;
    mReal[at] = mReal[mirror] = level * 0.5f * std::cos(bin.phase);
    mImaginary[at] = level * 0.5f * std::sin(bin.phase);
    mImaginary[mirror] = -mImaginary[at];
    bin.phase = WrapPhase(double(bin.phase) + bin.turn);
  }
  const float loudness = mBins.empty() ? 0 : float(std::sqrt(energy / double(mBins.size())));
  const float gain = LevelTowards(mTargetRms, loudness);
  mFft.Inverse(mReal.data(), mImaginary.data());
  for (int u = 0; u < kFrame; ++u) {
    const int i = start - kFrame / 2 + u;
    if (i < 0 || i >= total) continue;
    const float weight = mWindow[size_t(u)];
    mSamples[size_t(i)] += weight * gain * mReal[size_t(u)];
    mWindowSum[size_t(i)] += weight;
  }
}

void PictureSound::FadeAndMeasure(int from, int to) {
  const int total = int(mSamples.size());
  const auto keep = float(std::exp(-10 * std::numbers::pi / mRate));  // above 5 Hz
  for (int i = from; i < to; ++i) {
    float sample = mSamples[size_t(i)];
    if (!mSines.empty()) {
      mDcOutput = keep * mDcOutput + (sample - mDcInput);
      mDcInput = sample;
      sample = mDcOutput;
    }
    sample *= std::min(float(std::min(total - i - 1, i)) / float(mFade), 1.0f);
    mSamples[size_t(i)] = sample;
    mPeak = std::max(mPeak, std::abs(sample));
  }
}

}  // namespace zarvine
