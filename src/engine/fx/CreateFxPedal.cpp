#include <iterator>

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

template <typename Pedal>
std::unique_ptr<FXBase> Make() {
  return std::make_unique<Pedal>();
}
template <typename Pedal>
std::unique_ptr<FXBase> MakeSameAtAnyRate() {
  return std::make_unique<SameAtAnyRate>(Make<Pedal>);
}

// By PedalType.
constexpr std::unique_ptr<FXBase> (*kMakers[])() = {
    Make<FXEq>,
    Make<FXDistortion>,
    Make<FXBitcrusher>,
    Make<FXCompressor>,
    MakeSameAtAnyRate<FXPhaser>,
    MakeSameAtAnyRate<FXFlanger>,
    MakeSameAtAnyRate<FXChorus>,
    MakeSameAtAnyRate<FXFilter>,
    MakeSameAtAnyRate<FXDelay>,
    MakeSameAtAnyRate<FXReverb>,
    Make<FXVolume>,
};
static_assert(std::size(kMakers) == kPedalVolume + 1);

}  // namespace

std::unique_ptr<FXBase> CreateFxPedal(FxNodeId node) {
  return kMakers[IsFxNode(node) ? GetFxNodePedalType(node) : kPedalVolume]();
}

}  // namespace zarvine
