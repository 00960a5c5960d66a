// Loads samples into oscillators.
#include "engine/ZarvineDSP.h"
#include "framework/media/VideoDecoder.h"
#include "framework/os/Files.h"
#include "media/AudioFileDecoder.h"
#include "media/LinkFiles.h"
#include "media/MediaPaths.h"
#include "media/MediaSearch.h"
#include "media/OscillatorMedia.h"
#include "media/WaveformPeaks.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

// The mean of the file's channels; null when it can't be read.
std::shared_ptr<const SampleBuffer> ReadSample(const std::string& path,
                                               const std::atomic<bool>* stop, std::string& error) {
  DecodedAudio audio;
  if (!DecodeAudioFile(path, audio, &error, stop, Channels::kMean)) return nullptr;
  auto peaks = std::make_shared<const WaveformPeaks>(audio.samples);
  return std::make_shared<const SampleBuffer>(std::move(audio.samples), audio.sampleRate,
                                              std::move(peaks));
}

}  // namespace

std::string Zarvine::ResolveMediaPath(const std::string& path) const {
  return FindMediaFile(path, sampleFolders);
}

LoadedSample Zarvine::ReadOscillatorSample(const std::string& path, MediaSearch* search) const {
  return zarvine::ReadOscillatorSample(path, sampleFolders, nullptr, search);
}

LoadedSample ReadOscillatorSample(const std::string& path, const SampleFolders& folders,
                                  const std::atomic<bool>* stop, MediaSearch* search) {
  LoadedSample loaded;
  if (path.empty()) return loaded;
  MediaSearch own(folders);
  if (!search) search = &own;
  const auto [file, isOther] = search->Find(path);
  // The state goes on naming the one that is away.
  loaded.media.samplePath = isOther ? NormalizeDroppedPath(path) : file;
  std::string error;
  loaded.sample = ReadSample(file, stop, error);
  loaded.media.sampleMissing = !loaded.sample;
  loaded.media.sampleHasFile = !loaded.sample && iplug::IsFile(file);
  if (error == kTooLongForMemory) search->Refuse(file, error);
  if (!loaded.sample) return loaded;
  const VideoSource video = ResolveVideoSource(file, folders);
  const bool isSoundAlone = video.path == file && !iplug::HasPictures(file);
  if (!video.path.empty() && !isSoundAlone) {
    loaded.media.videoPath = video.path;
    loaded.media.videoTrimStart = video.start;
    loaded.media.videoTrimEnd = video.end;
    return loaded;
  }
  const ImageSource image = ResolveImageSource(file, folders);
  loaded.media.imagePath = image.path;
  if (!image.path.empty()) loaded.media.imageSettings = image.settings;
  return loaded;
}

void Zarvine::SetOscillatorSample(int oscillator, LoadedSample loaded) {
  if (!IsOscillator(oscillator)) return;
  media[size_t(oscillator)].Set(std::move(loaded.media));
  engines[size_t(oscillator)].sample.Set(std::move(loaded.sample));
}

}  // namespace zarvine
