/*
 * Writes the sound of a picture to a new WAV and hands it to an oscillator. Failures before the
 * load return without touching the oscillator; loading, link and waveform then go into one
 * compound edit.
 */
#include "imagesample/ImageImport.h"

#include <filesystem>

#include "media/MediaPaths.h"
#include "media/OscillatorMedia.h"
#include "media/SampleFolders.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace fs = std::filesystem;

std::string ImportImageSound(Zarvine& plugin, int oscillator, const ImageToSampleEngine& engine,
                             const ImageSampleSettings& settings) {
  std::error_code failed;
  fs::create_directories(plugin.sampleFolders.userSamples, failed);
  if (failed) return "The User Samples folder could not be created.";
  // A name of its own each time: presets and undo may still want the last one.
  const std::string stem = "image_" + fs::path(engine.SourcePath()).stem().string();
  const std::string path = UnusedPath(plugin.sampleFolders.userSamples, stem, ".wav");
  std::string error;
  if (!engine.SaveWav(path, settings, error)) return error;
  // Taken before the edit, as loading the new file changes the path.
  const std::string before = plugin.media[size_t(oscillator)].Get()->samplePath;
  plugin.RecordCompoundEdit([&] {
    if (!plugin.LoadOscillatorSample(oscillator, path)) {
      // Returns to the earlier sample and skips the link and the waveform below.
      plugin.LoadOscillatorSample(oscillator, before);
      error = "The WAV was written but could not be loaded into the oscillator.";
      return;
    }
    plugin.WriteImageLink(oscillator, engine.SourcePath(), &settings);
    const int waveform = ParamIndex::Block(oscillator, kSlotWaveform);
    // The parameter is sent in its normalized form, so the waveform's number is converted first.
    plugin.SendParameterValueFromUI(waveform, plugin.GetParam(waveform)->Normalize(kWaveSample));
  });
  return error;
}

}  // namespace zarvine
