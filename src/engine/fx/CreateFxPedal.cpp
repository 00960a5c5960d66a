#include "engine/fx/FXBitcrusher.h"
#include "engine/fx/FXCompressor.h"
#include "engine/fx/FXDelay.h"
#include "engine/fx/FXDistortion.h"
#include "engine/fx/FXEq.h"
#include "engine/fx/FXFilter.h"
#include "engine/fx/FXModDelay.h"
#include "engine/fx/FXReverb.h"
#include "engine/fx/FxNodePedals.h"
#include "engine/fx/SameAtAnyRate.h"

namespace zarvine {

namespace {

// A volume stage is the gain of its sends; there is nothing left to do.
class FXVolume : public FXBase {
 public:
  void Init(double /*sampleRate*/) override {}
  void SetParam(int /*index*/, double /*value*/) override {}

 protected:
  void Render(double* /*left*/, double* /*right*/, int /*frames*/) override {}
  void ClearSound() override {}
};

}  // namespace

std::unique_ptr<FXBase> CreateFxPedal(FxNodeId node) {
  switch (GetFxNodePedalType(node)) {
    case kPedalEq:
      return std::make_unique<FXEq>();
    case kPedalDistortion:
      return std::make_unique<FXDistortion>();
    case kPedalBitcrusher:
      return std::make_unique<FXBitcrusher>();
    case kPedalCompressor:
      return std::make_unique<FXCompressor>();
    case kPedalPhaser:
      return std::make_unique<SameAtAnyRate>(std::make_unique<FXPhaser>);
    case kPedalFlanger:
      return std::make_unique<SameAtAnyRate>(std::make_unique<FXFlanger>);
    case kPedalChorus:
      return std::make_unique<SameAtAnyRate>(std::make_unique<FXChorus>);
    case kPedalFilter:
      return std::make_unique<SameAtAnyRate>([] { return std::make_unique<FXFilter>(); });
    case kPedalDelay:
      return std::make_unique<SameAtAnyRate>(std::make_unique<FXDelay>);
    case kPedalReverb:
      return std::make_unique<SameAtAnyRate>(std::make_unique<FXReverb>);
    default:
      return std::make_unique<FXVolume>();
  }
}

}  // namespace zarvine
