/*
 * Plays a preset through a test host and turns the sound into figures and a picture by which
 * presets can be compared. PlayPresetPhrase loads the preset, plays its own song or else the fixed
 * phrase of Play, and appends the rest, so that phrase.end marks where the rest begins. The
 * measuring functions only read that sound and count on two channels with kSecond frames a second.
 * MeasurePhrase also needs more than eight seconds behind phrase.end, as its last figure comes
 * from there.
 */
#include "support/PresetPhrase.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <numeric>
#include <stdexcept>

#include "dsp/Fft.h"
#include "framework/os/Files.h"
#include "persistence/presets/PresetLibrary.h"
#include "persistence/presets/PresetText.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/PngWriter.h"
#include "support/TestHost.h"

namespace {

constexpr int kSecond = PresetPhrase::kSecond;

// The floor keeps silence at -180 dB instead of minus infinity.
double Decibels(double amplitude) { return 20 * std::log10(std::max(amplitude, 1e-9)); }

// One key for a second, a second without keys, then four keys that end at kLastKeyUp either way: a
// chord of two seconds, or single keys of which the fourth starts at 2 + 3 / 2 = 3.5 s and lasts
// half a second.
void Play(TestHost& host, const std::string& folder) {
  const bool oneByOne = folder == "Bass" || folder == "Leads";
  const int lower = folder == "Bass" ? 12 : 0;
  host.Note(48 - lower, 100, 0, kSecond);
  constexpr int kKeys[] = {48, 52, 55, 60};
  for (int i = 0; i < 4; ++i) {
    const int start = 2 * kSecond + (oneByOne ? i * kSecond / 2 : 0);
    host.Note(kKeys[i] - lower, 100, start, oneByOne ? kSecond / 2 : 2 * kSecond);
  }
}

// Remembers two inputs and two outputs, so each channel needs a filter of its own and must pass
// through it in order.
struct Biquad {
  std::array<double, 3> b;
  std::array<double, 2> a;  // behind the 1
  double x1 = 0, x2 = 0, y1 = 0, y2 = 0;

  double Next(double x) {
    const double y = b[0] * x + b[1] * x1 + b[2] * x2 - a[0] * y1 - a[1] * y2;
    x2 = std::exchange(x1, x);
    y2 = std::exchange(y1, y);
    return y;
  }
};

// The steepest step between two samples of either side.
double Steepest(const Sound& sound, int from, int to) {
  double steepest = 0;
  for (int c = 0; c < 2; ++c) {
    const std::vector<double>& wave = sound.channels[size_t(c)];
    // Each step looks back one sample, so frame 0 can't be the first.
    for (int i = std::max(from, 1); i < std::min(to, int(wave.size())); ++i) {
      steepest = std::max(steepest, std::abs(wave[size_t(i)] - wave[size_t(i) - 1]));
    }
  }
  return steepest;
}

// The largest mean of a second. Its ends fade, so that half a period of a low tone doesn't count.
double Constant(const Sound& sound) {
  double constant = 0;
  for (size_t c = 0; c < 2; ++c) {
    for (int from = 0; from + kSecond <= sound.Frames(); from += kSecond / 2) {
      double sum = 0;
      for (int i = 0; i < kSecond; ++i) {
        // The weights run from 0 to 2 and average 1, so an offset of 0.01 comes out as 0.01
        // without correction.
        sum += sound.channels[c][size_t(from + i)] * (1 - std::cos(2 * M_PI * i / kSecond));
      }
      constant = std::max(constant, std::abs(sum) / kSecond);
    }
  }
  return constant;
}

// What stands out where a key goes down, where one goes up, and where the sound falls silent.
double Click(const PresetPhrase& phrase) {
  const Sound& sound = phrase.sound;
  constexpr int kMoment = kSecond / 500, kAround = kSecond / 10;
  // Compares the steps from 0.5 ms before a moment to 2 ms after it with those of the wave nearby,
  // so that a bright tone isn't taken for a click. A negative result means that nothing stands
  // out, and the final max raises it to 0.
  const auto beyond = [&](int at, int before, int after) {
    return Steepest(sound, at - kMoment / 4, at + kMoment) - Steepest(sound, before, after);
  };
  // FirstSound gives -1 for silence, hence the max. The beginning is compared with what follows,
  // since only silence lies before it; a key that goes up is compared with what came before.
  const int first = std::max(sound.FirstSound(0, 1e-4), 0);
  double click = beyond(first, first + kMoment, first + kAround);
  for (int up : {kSecond, PresetPhrase::kLastKeyUp}) {
    if (phrase.isSong) break;  // there it may be a drum
    click = std::max(click, beyond(up, up - kAround, up - kMoment));
  }
  int end = sound.Frames() - 1;
  const auto isSilent = [&](int i) {
    return std::abs(sound.channels[0][size_t(i)]) + std::abs(sound.channels[1][size_t(i)]) < 1e-5;
  };
  while (end > 0 && isSilent(end)) --end;
  // Only a sound that falls silent before its last frame has an end to judge. The range includes
  // the step from the last audible frame to the first silent one.
  return std::max(click, end < sound.Frames() - 1 ? Steepest(sound, end - 2, end + 2) : 0);
}

}  // namespace

void LoadPreset(const std::string& file, zarvine::Zarvine& synth) {
  bool loaded = false;
  if (file.ends_with(".txt")) {
    std::string text;
    if (!iplug::ReadWholeFile(file, text)) throw std::runtime_error("can't be read: " + file);
    // The text becomes a state, then a chunk, and enters the plug-in through UnserializeState,
    // where a negative result means failure.
    const auto state = zarvine::StartState();
    zarvine::ReadPresetText(text, *state);
    iplug::ByteChunk chunk;
    zarvine::EncodeState(*state, chunk);
    loaded = synth.UnserializeState(chunk, 0) >= 0;
  } else {
    loaded = synth.presetLibrary.LoadPresetFile(file);
  }
  if (!loaded) throw std::runtime_error("no preset: " + file);
}

PresetPhrase PlayPresetPhrase(const std::string& file, int macro, double turned) {
  TestHost host;
  auto& synth = host.Make<zarvine::Zarvine>();
  host.Connect(2, 2);
  host.Render(256);
  LoadPreset(file, synth);
  PresetPhrase phrase;
  const int param = zarvine::kParamMacro + macro;
  // 0 leaves the macro as the preset has it.
  if (turned != 0) host.Automate(param, synth.GetParam(param)->Normalize(turned));
  const zarvine::ProjectSnapshot& song = synth.project;
  phrase.isSong = std::any_of(song.tracks.begin(), song.tracks.end(),
                              [](const zarvine::TrackSlot& track) { return !track.items.empty(); });
  if (phrase.isSong) {
    // Length divided by tempo gives minutes: a length of 16 at tempo 120 is 16 * 60 / 120 = 8 s,
    // or 384000 frames.
    phrase.end = int(double(song.length) * 60 / song.tempo * kSecond);
    synth.SetSequencerPlaying(true, 0);
  } else {
    Play(host, std::filesystem::path(file).parent_path().filename());
  }
  const double before = host.BlockWork().seconds;
  phrase.sound = host.Render(phrase.end);
  // Seconds of work for each second of sound: 0.4 s for a phrase of 4 s gives 0.1. It is taken
  // before the rest is rendered, whose quiet would distort it.
  phrase.cost = (host.BlockWork().seconds - before) * kSecond / phrase.end;
  synth.SetSequencerPlaying(false, 0);
  // The half second beyond the eight is what MeasurePhrase takes the level of the rest from.
  const Sound rest = host.Render(8 * kSecond + kSecond / 2);
  phrase.sound.channels.resize(2);
  for (size_t c = 0; c < 2; ++c) {
    auto& wave = phrase.sound.channels[c];
    wave.insert(wave.end(), rest.channels[c].begin(), rest.channels[c].end());
  }
  return phrase;
}

SoundFigures MeasurePhrase(const PresetPhrase& phrase) {
  const Sound& sound = phrase.sound;
  const int rest = phrase.end + 8 * kSecond;
  return {Loudness(sound), Decibels(std::max(sound.Peak(0), sound.Peak(1))),
          Decibels(Constant(sound)), Decibels(Click(phrase)),
          Decibels(std::max(sound.Rms(0, rest), sound.Rms(1, rest)))};
}

// Weighted for the head and for low tones, in blocks of 400 ms, without silence and what is quiet
// beside the rest.
double Loudness(const Sound& sound) {
  constexpr int kHop = kSecond / 10;
  // Mean power in steps of 100 ms, summed over both channels. Frames behind the last whole step
  // are left out.
  std::vector<double> hops(size_t(sound.Frames() / kHop));
  for (size_t c = 0; c < 2; ++c) {
    Biquad head{{1.53512485958697, -2.69169618940638, 1.19839281085285},
                {-1.69065929318241, 0.73248077421585}};
    Biquad low{{1, -2, 1}, {-1.99004745483398, 0.99007225036621}};
    for (size_t i = 0; i < hops.size() * kHop; ++i) {
      const double weighted = low.Next(head.Next(sound.channels[c][i]));
      hops[i / kHop] += weighted * weighted / kHop;
    }
  }
  std::vector<double> blocks;
  // Four steps make a block and each block starts one step later, so ten steps give seven blocks.
  // A sound below 400 ms gives none.
  for (size_t i = 0; i + 4 <= hops.size(); ++i) {
    blocks.push_back(std::accumulate(hops.begin() + long(i), hops.begin() + long(i) + 4, 0.0) / 4);
  }
  const auto meanAbove = [&](double gate) {
    double sum = 0;
    int count = 0;
    for (double block : blocks) {
      if (block <= gate) continue;
      sum += block;
      ++count;
    }
    // Without any block above the gate a tiny power stands in, which units turns into about -120.7
    // instead of minus infinity.
    return count > 0 ? sum / count : 1e-12;
  };
  const auto units = [](double power) { return -0.691 + 10 * std::log10(power); };
  const double absoluteGate = std::pow(10, (-70 + 0.691) / 10);
  // Two passes: the mean of the blocks above -70 sets a second gate at a tenth of its power, 10 dB
  // lower, and the blocks above that give the result. With a mean of 0.01 the second gate is
  // 0.001. The max keeps it from sinking below the first.
  return units(meanAbove(std::max(absoluteGate, 0.1 * meanAbove(absoluteGate))));
}

SoundCharacter DescribePhrase(const Sound& sound) {
  constexpr int kSize = 8192;
  const zarvine::Fft fft(kSize);
  std::vector<float> piece(kSize), re(kSize), im(kSize);
  double power = 0, weighted = 0, middle = 0, sides = 0;
  // Reads up to kLastKeyUp without asking for the length, so the sound must reach that far.
  for (int from = 0; from + kSize <= PresetPhrase::kLastKeyUp; from += kSize / 2) {
    for (int i = 0; i < kSize; ++i) {
      const double left = sound.channels[0][size_t(from + i)];
      const double right = sound.channels[1][size_t(from + i)];
      middle += (left + right) * (left + right);
      sides += (left - right) * (left - right);
      piece[size_t(i)] = float((left + right) * (0.5 - 0.5 * std::cos(2 * M_PI * i / kSize)));
    }
    fft.ForwardReal(piece.data(), re.data(), im.data());
    // Bin 0 is left out because the logarithm of 0 Hz is minus infinity.
    for (int bin = 1; bin < kSize / 2; ++bin) {
      // An octave higher counts four times, as in music that is about as loud everywhere.
      const double hz = bin * double(kSecond) / kSize,
                   magnitude = std::hypot(re[size_t(bin)], im[size_t(bin)]) * hz;
      power += magnitude * magnitude;
      // Adds up octaves from 1 kHz, weighted by power: equal shares at 500 and 2000 Hz give -1 and
      // 1, which cancel out to 0.
      weighted += magnitude * magnitude * std::log2(hz / 1000);
    }
  }
  // The factor is -50 dB. The search for the end follows the left channel, and the length is
  // negative if that fades before the last key goes up.
  const double threshold = std::max(sound.Peak(0), sound.Peak(1)) * 0.00316;
  int end = sound.Frames();
  while (end > 0 && std::abs(sound.channels[0][size_t(end) - 1]) < threshold) --end;
  // The small terms keep silence finite and give it a width of 0 dB.
  return {weighted / std::max(power, 1e-12), double(end - PresetPhrase::kLastKeyUp) / kSecond,
          10 * std::log10((sides + 1e-9) / (middle + 1e-9))};
}

bool DrawSpectrogram(const Sound& sound, const std::string& pngFile) {
  constexpr int kWidth = 1000, kWave = 80, kTones = 480, kHeight = kWave + kTones, kSize = 8192;
  std::vector<uint8_t> rgba(size_t(kWidth) * kHeight * 4, 255);
  const auto paint = [&](int x, int y, double r, double g, double b) {
    uint8_t* pixel = &rgba[(size_t(y) * kWidth + size_t(x)) * 4];
    // Only three bytes are written, so the fourth keeps its 255 and the pixel stays opaque.
    for (double value : {r, g, b}) *pixel++ = uint8_t(std::clamp(value, 0.0, 1.0) * 255);
  };
  const zarvine::Fft fft(kSize);
  std::vector<float> window(kSize), re(kSize), im(kSize);
  // Equal ratios of frequency take equal heights: 30 Hz lands on the lowest row, 559, and 1 kHz on
  // 308.
  const auto row = [](double hz) {
    return kHeight - 1 - int(kTones * std::log2(hz / 30) / std::log2(24000.0 / 30));
  };
  const double perPixel = double(sound.Frames()) / kWidth;
  for (int x = 0; x < kWidth; ++x) {
    const int from = int(x * perPixel), to = int((x + 1) * perPixel);
    const double peak = std::max(sound.Peak(0, from, to), sound.Peak(1, from, to));
    for (int y = 0; y < kWave; ++y) {
      const bool isInside = std::abs(y - kWave / 2) <= peak * kWave / 2;
      paint(x, y, 0.1, isInside ? 0.8 : 0.1, isInside ? 0.6 : 0.12);
    }
    for (int i = 0; i < kSize; ++i) {
      // The window is centred on the column's first frame; what lies outside the sound counts as
      // 0.
      const int at = from + i - kSize / 2;
      const bool isThere = at >= 0 && at < sound.Frames();
      const double sum =
          isThere ? sound.channels[0][size_t(at)] + sound.channels[1][size_t(at)] : 0;
      window[size_t(i)] = float(sum * (0.5 - 0.5 * std::cos(2 * M_PI * i / kSize)));
    }
    fft.ForwardReal(window.data(), re.data(), im.data());
    for (int y = kWave; y < kHeight; ++y) {
      // The reverse of row, as a fraction of a bin. Rows count downwards, so y + 1 is the lower
      // edge in frequency.
      const auto bin = [&](int pixel) {
        const double octaves = double(kHeight - pixel) / kTones * std::log2(24000.0 / 30);
        return 30 * std::exp2(octaves) * kSize / kSecond;
      };
      float loudest = 0;
      // Low rows are narrower than a bin, so neighbours show the same one; high rows span many and
      // show the loudest. The min holds rounding at the top within the spectrum.
      for (int b = int(bin(y + 1)); b <= std::min(int(bin(y)), kSize / 2); ++b) {
        loudest = std::max(loudest, std::hypot(re[size_t(b)], im[size_t(b)]));
      }
      const double level = Decibels(double(loudest) / (kSize / 2)) / 100 + 1;  // 0 at -100 dB
      paint(x, y, 2 * level - 0.7, 2.5 * level - 1.4, level < 0.5 ? 1.6 * level : 3 * level - 2);
    }
    // Drawn after the column's tones, which would otherwise cover the dots.
    for (double hz : {100.0, 1000.0, 10000.0, 15000.0}) {
      if (x % 4 == 0) paint(x, row(hz), 0.6, 0.6, 0.6);
    }
  }
  for (int second = 1; second * kSecond < sound.Frames(); ++second) {
    for (int y = 0; y < kHeight; y += 4) paint(int(second * kSecond / perPixel), y, 0.6, 0.6, 0.6);
  }
  return WriteRgbaPng(pngFile, kWidth, kHeight, rgba);
}
