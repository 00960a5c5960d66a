/*
 * Measures, joins, loads and saves sound that is held as one vector of samples for each channel.
 * The measuring methods work on the span that Part cuts from a channel, so a range past the end is
 * shortened, and an empty one gives 0, or -1 in FirstSound. SaveWav goes through Interleaved,
 * which puts the channels into the order of a file.
 */
#include "support/Sound.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <stdexcept>

#include "framework/media/AudioDecoder.h"
#include "framework/media/WavFile.h"

namespace {

// The span points into the sound and must not outlive it. Of 100 samples, 80 to 200 gives the last
// 20; a channel that doesn't exist throws.
std::span<const double> Part(const Sound& sound, int channel, int from, int to) {
  const std::vector<double>& samples = sound.channels.at(size_t(channel));
  const size_t end = to < 0 ? samples.size() : std::min(size_t(to), samples.size());
  const size_t begin = std::min(size_t(from), end);
  return {samples.data() + begin, end - begin};
}

}  // namespace

double Sound::Peak(int channel, int from, int to) const {
  double peak = 0;
  for (double sample : Part(*this, channel, from, to)) peak = std::max(peak, std::abs(sample));
  return peak;
}

double Sound::Rms(int channel, int from, int to) const {
  const auto part = Part(*this, channel, from, to);
  double sum = 0;
  for (double sample : part) sum += sample * sample;
  return part.empty() ? 0 : std::sqrt(sum / double(part.size()));
}

int Sound::FirstSound(int channel, double threshold) const {
  const auto part = Part(*this, channel, 0, -1);
  const auto loud = [threshold](double sample) { return std::abs(sample) > threshold; };
  const auto first = std::find_if(part.begin(), part.end(), loud);
  return first == part.end() ? -1 : int(first - part.begin());
}

double Sound::Frequency(int channel, int from, int to) const {
  const auto part = Part(*this, channel, from, to);
  double first = -1, last = -1;
  // Starts at -1 because the first crossing only opens a period.
  int periods = -1;
  for (size_t i = 1; i < part.size(); ++i) {
    if (part[i - 1] >= 0 || part[i] < 0) continue;
    // From -1 to 3 the crossing lies 3 / 4 of a frame before i.
    last = double(i) - part[i] / (part[i] - part[i - 1]);  // where the line between them is 0
    if (++periods == 0) first = last;
  }
  // Crossings at 10, 110 and 210 are two periods in 200 frames, so 480 Hz at a rate of 48000.
  return periods < 1 ? 0 : periods * rate / (last - first);
}

double Sound::LevelAt(double hz, int channel, int from, int to) const {
  const auto part = Part(*this, channel, from, to);
  double sine = 0, cosine = 0;
  for (size_t i = 0; i < part.size(); ++i) {
    const double angle = 2 * M_PI * hz * double(i) / rate;
    sine += part[i] * std::sin(angle);
    cosine += part[i] * std::cos(angle);
  }
  // Sine and cosine together make the phase irrelevant. Over whole periods a tone of amplitude 1
  // adds up to half the number of samples, hence the 2.
  return part.empty() ? 0 : 2 * std::hypot(sine, cosine) / double(part.size());
}

double Sound::SteepestStep(int channel, int from, int to) const {
  const auto part = Part(*this, channel, from, to);
  double step = 0;
  for (size_t i = 1; i < part.size(); ++i) step = std::max(step, std::abs(part[i] - part[i - 1]));
  return step;
}

double Sound::SharpestBend(int channel, int from, int to) const {
  const auto part = Part(*this, channel, from, to);
  double bend = 0;
  for (size_t i = 2; i < part.size(); ++i) {
    // A straight slope gives 0 however steep it is, while 0, 1, 0 gives 2.
    bend = std::max(bend, std::abs(part[i] - 2 * part[i - 1] + part[i - 2]));
  }
  return bend;
}

void Sound::Append(const Sound& next) {
  // Lets an empty sound take on the channels of the first one appended; channels that next lacks
  // are dropped.
  channels.resize(next.channels.size());
  for (size_t c = 0; c < channels.size(); ++c) {
    channels[c].insert(channels[c].end(), next.channels[c].begin(), next.channels[c].end());
  }
}

std::vector<float> Sound::Interleaved() const {
  // Sized by the first channel, so no other may be longer.
  std::vector<float> samples(channels.size() * size_t(Frames()));
  for (size_t c = 0; c < channels.size(); ++c) {
    for (size_t i = 0; i < channels[c].size(); ++i) {
      samples[i * channels.size() + c] = float(channels[c][i]);
    }
  }
  return samples;
}

Sound Sound::Load(const std::string& path) {
  iplug::AudioDecoder decoder(path);
  Sound sound{double(decoder.Rate()), std::vector<std::vector<double>>(size_t(decoder.Channels()))};
  for (std::vector<float> piece; decoder.Read(piece);) {
    for (size_t i = 0; i < piece.size(); ++i) {
      // Relies on each piece starting with the first channel, that is, on whole frames.
      sound.channels[i % sound.channels.size()].push_back(piece[i]);
    }
  }
  // Reading also ends on a failure, and only Error tells that from the end of the file.
  if (!decoder.Error().empty()) throw std::runtime_error(path + ": " + decoder.Error());
  return sound;
}

bool Sound::SaveWav(const std::string& path) const {
  iplug::WavWriter writer(path, int(rate), int(channels.size()), iplug::WavWriter::Format::Float32);
  writer.Write(Interleaved().data(), uint64_t(Frames()));
  return writer.Close();
}
