#include "imagesample/ImageImport.h"

#include <algorithm>
#include <filesystem>

#include "media/MediaPaths.h"
#include "media/OscillatorMedia.h"
#include "media/SampleFolders.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

bool IsPathInsideFolder(const fs::path& path, const fs::path& folder) {
  std::error_code error;
  const fs::path inner = fs::weakly_canonical(path, error);
  const fs::path outer = fs::weakly_canonical(folder, error);
  return !outer.empty() &&
         std::mismatch(outer.begin(), outer.end(), inner.begin(), inner.end()).first == outer.end();
}

bool IsPlayedElsewhere(Zarvine& plugin, int oscillator, const std::string& path) {
  for (int o = 0; o < kOscillators; ++o) {
    if (o != oscillator && plugin.media[size_t(o)].Get()->samplePath == path) return true;
  }
  const std::lock_guard lock(plugin.projectMutex);
  for (const AudioTrackSlot& track : plugin.project.audioTracks) {
    for (const SeqItem& clip : track.clips) {
      if (clip.filePath == path) return true;
    }
  }
  return false;
}

// A sound that was made of a picture before gives way to the new one; nothing else is overwritten.
std::string Destination(Zarvine& plugin, int oscillator, const std::string& picture) {
  const std::string& folder = plugin.sampleFolders.userSamples;
  const std::string old = plugin.media[size_t(oscillator)].Get()->samplePath;
  std::error_code error;
  if (!old.empty() && fs::is_regular_file(old, error) && fs::exists(old + ".ilink", error) &&
      IsPathInsideFolder(old, folder) && !IsPlayedElsewhere(plugin, oscillator, old)) {
    return old;
  }
  return UnusedPath(folder, "image_" + fs::path(picture).stem().string(), ".wav");
}

}  // namespace

std::string ImportImageSound(Zarvine& plugin, int oscillator, const ImageToSampleEngine& engine,
                             const ImageSampleSettings& settings) {
  std::error_code failed;
  fs::create_directories(plugin.sampleFolders.userSamples, failed);
  if (failed) return "The User Samples folder could not be created.";
  const std::string path = Destination(plugin, oscillator, engine.SourcePath());
  std::string error;
  if (!engine.SaveWav(path, settings, error)) return error;
  const std::string before = plugin.media[size_t(oscillator)].Get()->samplePath;
  plugin.RecordCompoundEdit([&] {
    if (!plugin.LoadOscillatorSample(oscillator, path)) {
      plugin.LoadOscillatorSample(oscillator, before);
      error = "The WAV was written but could not be loaded into the oscillator.";
      return;
    }
    plugin.WriteImageLink(oscillator, engine.SourcePath(), &settings);
    const int waveform = ParamIndex::Block(oscillator, kSlotWaveform);
    plugin.SetParameterValue(waveform, plugin.GetParam(waveform)->Normalize(kWaveSample));
  });
  return error;
}

}  // namespace zarvine
