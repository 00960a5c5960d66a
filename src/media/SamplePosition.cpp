#include "media/SamplePosition.h"

#include <algorithm>
#include <span>

#include "dsp/voice/Voice.h"
#include "engine/ZarvineDSP.h"

namespace zarvine {

double SamplePosition(ZarvineDSP& engine) {
  const std::span<Voice> voices = engine.ActiveVoices();
  const int lead = engine.sampleVoice;
  const float playhead = engine.samplePlayhead;
  if (lead >= 0 && lead < int(voices.size()) && voices[size_t(lead)].IsSounding() &&
      playhead >= 0 && playhead <= 1) {
    return playhead;
  }
  const auto next = std::find_if(voices.begin(), voices.end(),
                                 [](const Voice& voice) { return voice.IsSounding(); });
  engine.sampleVoice = next == voices.end() ? -1 : int(next - voices.begin());
  engine.samplePlayhead = -1;
  return engine.params[kSlotPhase];
}

}  // namespace zarvine
