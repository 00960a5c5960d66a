// What the user does with samples: undo hangs on it.
#include <filesystem>

#include "media/LinkFiles.h"
#include "media/MediaSearch.h"
#include "media/OscillatorMedia.h"
#include "media/UnfinishedSlices.h"
#include "persistence/History.h"
#include "plugin/Zarvine.h"

namespace zarvine {

bool Zarvine::LoadOscillatorSample(int oscillator, const std::string& path) {
  if (!IsOscillator(oscillator)) return false;
  const std::string before = media[size_t(oscillator)].Get()->samplePath;
  MediaSearch search(sampleFolders);
  LoadedSample loaded = ReadOscillatorSample(path, &search);
  requests.Tell(search.Notice());
  const bool plays = loaded.sample != nullptr;
  const std::string after = loaded.media.samplePath;
  SetOscillatorSample(oscillator, std::move(loaded));
  if (after.empty()) ClearOscillatorImage(oscillator);
  if (plays || after.empty()) history.RecordSamplePathEdit({oscillator, before, after});
  requests.Ask(kRedrawWaveforms);
  return plays;
}

void Zarvine::ClearOscillatorSample(int oscillator) { LoadOscillatorSample(oscillator, ""); }

std::string Zarvine::UseSlice(int oscillator, const SliceResult& slice) {
  const std::string before = media[size_t(oscillator)].Get()->samplePath;
  std::string error;
  RecordCompoundEdit([&] {
    if (!LoadOscillatorSample(oscillator, slice.wavPath)) {
      LoadOscillatorSample(oscillator, before);
      error = "The sliced WAV could not be loaded.";
      return;
    }
    if (!slice.videoPath.empty() && !SetOscillatorVideo(oscillator, slice.videoPath, 0, 1)) {
      error = "The cropped video copy could not be attached.";
    }
    const int waveform = ParamIndex::Block(oscillator, kSlotWaveform);
    SendParameterValueFromUI(waveform, GetParam(waveform)->Normalize(kWaveSample));
  });
  return error;
}

void Zarvine::UseFinishedSlices() {
  const auto slice = unfinishedSlices.TakeFinished();
  if (!slice) return;
  const auto& [worker, oscillator, before, result] = *slice;
  std::string notice = result.error;
  if (notice.empty() && media[size_t(oscillator)].Get() == before) {
    notice = UseSlice(oscillator, result);
  } else if (notice.empty()) {  // in another preset, or beside another sample
    if (!result.videoPath.empty()) WriteVideoLink(result.wavPath, {result.videoPath});
    notice =
        "Another sound was chosen while a sample was being cut. It is kept in \"User Samples\": " +
        std::filesystem::path(result.wavPath).filename().string();
  }
  if (!notice.empty()) requests.Tell(notice);
}

}  // namespace zarvine
