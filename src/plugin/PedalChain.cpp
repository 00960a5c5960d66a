// Changes of the pedals' arrangement, which the engines hardly notice.
#include "engine/fx/PedalBoard.h"
#include "plugin/Zarvine.h"

namespace zarvine {

// Pedals take long to build: the engines are busy only for the exchange.
void Zarvine::ArrangePedals(FxChainStages stages) {
  FxChainChange change = pedals.PrepareFxChain(std::move(stages));
  {
    std::lock_guard lock(engineMutex);
    pedals.ExchangeFxChain(change);
  }
  if (!bulkUpdateActive) stateModified = true;
}

void Zarvine::SetRoutingRowSum(FxNodeId node, bool on) {
  if (!IsFxNode(node)) return;
  pedals.SetSum(node, on);
  const int param = ParamIndex::RoutingSumParam(node);
  if (param >= 0) {
    GetParam(param)->Set(on);
    SendParameterValueFromDelegate(param, on, true);
    requests.Ask(kTellHost);
  }
  stateModified = true;
}

}  // namespace zarvine
