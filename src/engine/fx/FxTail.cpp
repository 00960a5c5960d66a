#include "engine/fx/FxTail.h"

#include <algorithm>
#include <cmath>

#include "dsp/SyncDivisionTable.h"
#include "engine/ParamIndex.h"

namespace zarvine {

void FxTailEstimate::Add(FxNodeId node, double tempo, const std::function<double(int)>& readParam) {
  const auto read = [&](int param) { return readParam(ParamIndex::FxParamForRow(node, param)); };
  const int type = GetFxNodePedalType(node);
  if (type == kPedalDelay) {
    const bool sync = read(kParamDelaySync) >= 0.5;
    const double beat = 60 / (tempo > 10 ? tempo : 120);
    const auto seconds = [&](int param) {
      const double ms = read(param);
      return sync ? beat * SyncDivisionAt((ms - 1) / 1999).beats : ms * 0.001;
    };
    const double time = std::max(seconds(kParamDelayTime1), seconds(kParamDelayTime2));
    const double feedback = std::clamp(read(kParamDelayFeedback) / 100, 0.01, 0.95);
    const double tail = std::log(1e-4) * time / std::log(feedback);
    delay = std::max(delay, std::clamp(tail, 0.25, 30.0));
    firstEcho = std::max(firstEcho, time + 0.1);
  } else if (type == kPedalReverb) {
    reverb = std::max(reverb, read(kParamReverbDecay) * 2.5);
    firstEcho = std::max(firstEcho, 0.5);
  }
}

}  // namespace zarvine
