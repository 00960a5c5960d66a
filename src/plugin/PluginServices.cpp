// Small questions that hosts and the editor ask, and the switches behind them.
#include <algorithm>

#include "plugin/Zarvine.h"

namespace zarvine {

bool Zarvine::GetBusName(bool input, int bus, int /*buses*/, std::string& name) {
  const char* const inputs[] = {"Main Input", "Sidechain"};
  const char* const outputs[] = {"Master", "Sidechain Fallback"};
  if (bus < 0 || bus >= (input ? 2 : 2 + kOscillators)) return false;
  if (bus < 2) {
    name = (input ? inputs : outputs)[bus];
  } else {
    name = "OSC " + std::to_string(bus - 1);
  }
  return true;
}

void Zarvine::OnHostRequestingImportantParameters(int count, std::vector<int>& params) {
  constexpr int kImportant[] = {kParamMasterVolume, kParamMasterCutoff, kParamMasterResonance,
                                kParamMacro,        kParamMacro + 1,    kParamMacro + 2,
                                kParamMacro + 3,    kParamMacro + 4,    kParamMacro + 5,
                                kParamMacro + 6,    kParamMacro + 7,    kParamTune,
                                kParamReverbMix,    kParamDelayMix};
  const int most = std::clamp(count, 0, int(std::size(kImportant)));
  params.insert(params.end(), kImportant, kImportant + most);
}

float Zarvine::GetOscWaveformSlidingSpeed(int oscillator) const {
  return oscillator >= 0 && oscillator < kOscillators
             ? float(waveforms.oscillatorGain[size_t(oscillator)])
             : 1.0f;
}

int Zarvine::GetOversamplingFactor() const {
  return settings.enableOversampling && !settings.lqMode
             ? RoundedOversampling(settings.oversampling)
             : 1;
}

int Zarvine::GetFilterOversamplingFactor() const {
  return settings.enableFilterOversampling ? RoundedOversampling(settings.filterOversampling) : 1;
}

void Zarvine::SetRoutingRowSum(FxNodeId node, bool on) {
  if (!IsFxNode(node)) return;
  pedals.SetSum(node, on);
  const int param = ParamIndex::RoutingSumParam(node);
  if (param >= 0) {
    GetParam(param)->Set(on);
    SendParameterValueFromDelegate(param, on, true);
  }
  stateModified = true;
}

// Pedals take long to build: the engines are busy only for the exchange.
void Zarvine::ArrangePedals(FxChainStages stages) {
  FxChainChange change = pedals.PrepareFxChain(std::move(stages));
  {
    std::lock_guard lock(engineMutex);
    pedals.ExchangeFxChain(change);
  }
  if (!bulkUpdateActive) stateModified = true;
}

int Zarvine::SoundingVoices() const {
  int count = 0;
  for (const ZarvineDSP& engine : engines) {
    for (const Voice& voice : engine.ActiveVoices()) count += voice.GetBusy();
  }
  return count;
}

}  // namespace zarvine
