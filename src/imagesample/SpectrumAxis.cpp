#include "imagesample/SpectrumAxis.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

double HighestPictureHz(int sampleRate) {
  return std::clamp(0.49 * std::max(sampleRate, 1), kLowestPictureHz * kSemitone, 20'000.0);
}

int HighestPictureNote(int sampleRate) {
  const double note = 12 * std::log2(HighestPictureHz(sampleRate) / 440) + 69;
  return std::clamp(int(std::floor(note)), kLowestPictureNote + 1, 135);
}

double NoteHz(int note) { return 440 * std::exp2((note - 69) / 12.0); }

float FrequencyToLogPosition(double hz, int sampleRate) {
  const double top = HighestPictureHz(sampleRate);
  const double known = std::clamp(hz, kLowestPictureHz, top);
  return float(std::log(known / kLowestPictureHz) / std::log(top / kLowestPictureHz));
}

std::string MidiNoteName(int note) {
  static constexpr const char* kNames[12] = {"C",  "C#", "D",  "D#", "E",  "F",
                                             "F#", "G",  "G#", "A",  "A#", "B"};
  note = std::clamp(note, 0, 135);
  return kNames[note % 12] + std::to_string(note / 12 - 1);
}

float ClampImageZoom(float zoom, float a, float b) {
  const float span =
      std::max(std::abs(std::clamp(a, 0.0f, 1.0f) - std::clamp(b, 0.0f, 1.0f)), 0.0001f);
  return std::max(std::min(std::isfinite(zoom) ? zoom : 1, 8.0f), span);
}

float ClampCropOffset(float offset, float a, float b, float zoom) {
  const auto [low, high] = std::minmax({std::clamp(a, 0.0f, 1.0f), std::clamp(b, 0.0f, 1.0f)});
  zoom = ClampImageZoom(zoom, low, high);
  const float most = 0.5f - (0.5f - low) / zoom, least = -0.5f - (0.5f - high) / zoom;
  return std::max(std::min(std::isfinite(offset) ? offset : 0, most), least);
}

}  // namespace zarvine
