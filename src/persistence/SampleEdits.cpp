// What the user does with samples: undo hangs on it.
#include "media/OscillatorMedia.h"
#include "persistence/History.h"
#include "plugin/Zarvine.h"

namespace zarvine {

bool Zarvine::LoadOscillatorSample(int oscillator, const std::string& path, std::string* error) {
  if (oscillator < 0 || oscillator >= kOscillators) return false;
  const std::string before = media[size_t(oscillator)].Get()->samplePath;
  LoadedSample loaded = ReadOscillatorSample(path);
  const bool plays = loaded.sample != nullptr;
  if (error) *error = loaded.error;
  const std::string after = loaded.media.samplePath;
  SetOscillatorSample(oscillator, std::move(loaded));
  if (plays || after.empty()) history.RecordSamplePathEdit({oscillator, before, after});
  requests.Ask(kRedrawWaveforms);
  return plays;
}

void Zarvine::ClearOscillatorSample(int oscillator) { LoadOscillatorSample(oscillator, ""); }

}  // namespace zarvine
