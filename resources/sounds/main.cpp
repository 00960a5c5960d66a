// Makes what is installed for all users: presets of both products out of their texts, samples, and
// the saw tables.
//
//   make_sounds SOURCES TARGET
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <iostream>
#include <numeric>
#include <stdexcept>
#include <vector>

#include "Chains.h"
#include "dsp/AWTables.h"
#include "framework/core/PresetFile.h"
#include "framework/media/WavFile.h"
#include "framework/os/Files.h"
#include "framework/os/ScriptFields.h"
#include "imagesample/ImageToSampleEngine.h"
#include "media/LinkFiles.h"
#include "persistence/presets/PresetText.h"
#include "samples/Tools.h"

namespace fs = std::filesystem;

namespace {

// No fault of a source: the next file would fail, too.
[[noreturn]] void FailToWrite(const std::string& path) {
  throw std::runtime_error("can't write " + path);
}

iplug::ByteChunk MakeSound(std::string_view text) {
  const auto state = zarvine::StartState();
  zarvine::ReadPresetText(text, *state);
  iplug::ByteChunk chunk;
  zarvine::EncodeState(*state, chunk);
  return chunk;
}

using MakeState = iplug::ByteChunk (*)(std::string_view text);

void MakePreset(const fs::path& source, const std::string& target, MakeState make) {
  std::string text;
  if (!iplug::ReadWholeFile(source, text)) throw iplug::ScriptError{0, "can't be read"};
  const iplug::ByteChunk state = make(text);
  fs::create_directories(fs::path(target).parent_path());
  if (!iplug::WriteFxpFile(target, source.stem().string(), state)) FailToWrite(target);
}

// 16 bits, as loud as they can be. What is no loop fades over its last moment, so that it neither
// begins nor ends with a click.
void MakeSample(sounds::Sample sample, const std::string& folder) {
  constexpr double kLoudest = 0.89;
  sounds::Wave& wave = sample.wave;
  if (sample.kind == sounds::Sample::Kind::kLoop) {
    const double mean = std::accumulate(wave.begin(), wave.end(), 0.0) / double(wave.size());
    for (double& value : wave) value -= mean;
    // From where the wave crosses zero most slowly.
    size_t start = 0;
    double least = 1e9;
    for (size_t i = 1; i < wave.size(); ++i) {
      if (wave[i - 1] > 0 || wave[i] < 0 || wave[i] - wave[i - 1] >= least) continue;
      least = wave[i] - wave[i - 1];
      start = i;
    }
    std::rotate(wave.begin(), wave.begin() + long(start), wave.end());
  } else if (sample.kind == sounds::Sample::Kind::kSound) {
    sounds::HighPass(wave, 15);
    constexpr size_t kIn = 24, kOut = 1200;  // frames
    for (size_t i = 0; i < std::min(kIn, wave.size()); ++i) wave[i] *= double(i) / kIn;
    for (size_t i = 0; i < std::min(kOut, wave.size()); ++i) {
      wave[wave.size() - 1 - i] *= double(i) / kOut;
    }
  }
  const auto [low, high] = std::minmax_element(wave.begin(), wave.end());
  const double gain = kLoudest * 32767 / std::max(-*low, *high);
  std::vector<int16_t> samples;
  for (double value : wave) samples.push_back(int16_t(std::lround(value * gain)));
  const std::string path = folder + "/" + sample.name + ".wav";
  iplug::WavWriter file(path, int(sounds::kRate), 1, iplug::WavWriter::Format::Pcm16);
  file.Write(samples.data(), samples.size());
  if (!file.Close()) FailToWrite(path);
}

void MakeSamples(const std::string& folder) {
  fs::create_directories(folder);
  for (const auto make :
       {sounds::MakeDrums, sounds::MakeStrings, sounds::MakeHeld, sounds::MakePhrases}) {
    for (sounds::Sample& sample : make()) MakeSample(std::move(sample), folder);
  }
}

// A picture, the sound that it is, and the note that joins them.
void MakePictureSample(const fs::path& picture, const std::string& folder) {
  zarvine::ImageSampleSettings settings;
  settings.durationSeconds = 4;
  settings.sampleRate = int(sounds::kRate);
  settings.columns = 512;
  settings.rows = 256;
  settings.lowNote = 36;
  settings.highNote = 108;
  settings.imprint = true;
  settings.pitchClassMask = 0b001010010101;  // C D E G A: what one key plays stays friendly
  settings.averages = false;                 // songs have these samples already
  zarvine::ImageToSampleEngine engine;
  std::string error;
  if (!engine.LoadImage(picture, error, settings.averages) || !engine.BeginSound(settings, error)) {
    throw iplug::ScriptError{0, picture.string() + ": " + error};
  }
  while (engine.StepSound(error) == zarvine::ImageToSampleEngine::Progress::Working) {
  }
  const std::vector<float>& sound = engine.Samples();
  MakeSample({picture.stem(), {sound.begin(), sound.end()}}, folder);
  const std::string name = picture.filename();
  fs::copy_file(picture, folder + "/" + name);
  const std::string sample = folder + "/" + picture.stem().string() + ".wav";
  if (!zarvine::WriteImageLink(sample, "Factory Samples/" + name, &settings)) FailToWrite(sample);
}

// False when one of them has a fault; all faults are told.
bool MakePresets(const fs::path& folder, const fs::path& target, MakeState make) {
  bool isWhole = true;
  for (const auto& entry : fs::directory_iterator(folder)) {
    const fs::path& path = entry.path();
    if (path.extension() != ".txt") continue;
    try {
      MakePreset(path, target / (path.stem().string() + ".fxp"), make);
    } catch (const iplug::ScriptError& error) {
      iplug::ReportScriptError(path.c_str(), error);
      isWhole = false;
    }
  }
  return isWhole;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 3) {
    std::cerr << "make_sounds SOURCES TARGET\n";
    return 1;
  }
  const fs::path sources = argv[1], target = argv[2];
  try {
    const std::string tables = target / "Zarvine_AWTables.bin";
    fs::remove_all(target);  // with what has no source any more
    MakeSamples(target / "Factory Samples");
    for (const auto& picture : fs::directory_iterator(sources / "pictures")) {
      MakePictureSample(picture.path(), target / "Factory Samples");
    }
    bool isWhole = true;
    for (const auto& entry : fs::directory_iterator(sources)) {
      if (!entry.is_directory()) continue;
      const fs::path folder = entry.path().filename();
      isWhole &= folder == "chains"
                     ? MakePresets(entry, target / "Effect Chains", MakeChain)
                     : MakePresets(entry, target / "Factory Presets" / folder, MakeSound);
    }
    if (!isWhole) return 1;
    zarvine::AWTables({{}, {}, tables});
    if (!fs::exists(tables)) FailToWrite(tables);
    return 0;
  } catch (const iplug::ScriptError& error) {
    iplug::ReportScriptError("make_sounds", error);
  } catch (const std::exception& error) {
    std::cerr << "make_sounds: " << error.what() << "\n";
  }
  return 1;
}
