// The user's changes of the pedals' arrangement, which the engines hardly notice.
#include "engine/fx/PedalBoard.h"
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::ArrangePedals(FxChainStages stages) {
  RecordCompoundEdit([&] {
    // Pedals take long to build: the engines are busy only for the exchange.
    FxChainChange change = pedals.PrepareFxChain(std::move(stages));
    const std::lock_guard lock(engineMutex);
    pedals.ExchangeFxChain(change);
  });
}

void Zarvine::SetRoutingRowSum(FxNodeId node, bool on) {
  if (!IsFxNode(node)) return;
  RecordCompoundEdit([&] {
    const int param = ParamIndex::RoutingSumParam(node);
    param < 0 ? pedals.SetSum(node, on) : PasteParam(param, on);
  });
}

}  // namespace zarvine
