// What the user does with samples: undo hangs on it.
#include "media/MediaSearch.h"
#include "media/OscillatorMedia.h"
#include "persistence/History.h"
#include "plugin/Zarvine.h"

namespace zarvine {

bool Zarvine::LoadOscillatorSample(int oscillator, const std::string& path) {
  if (!IsOscillator(oscillator)) return false;
  const std::string before = media[size_t(oscillator)].Get()->samplePath;
  MediaSearch search(sampleFolders);
  LoadedSample loaded = ReadOscillatorSample(path, nullptr, &search);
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

}  // namespace zarvine
