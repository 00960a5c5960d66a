#pragma once

#include <vector>

#include "engine/fx/FxNodes.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class FXClippedLabel;
class FXPedalBody;
class FXRoutingMatrixSlot;
class ModMultiplierKnob;
class ModulatableKnob;

class FXOverlay : public IControl {
 public:
  // What belongs to one pedal. The board places all of it.
  struct Card {
    FxNodeId node = 0;
    FXPedalBody* body = nullptr;
    FXClippedLabel* label = nullptr;
    std::vector<ModulatableKnob*> knobs;
    std::vector<ModMultiplierKnob*> companions;  // one for each knob
    std::vector<FXRoutingMatrixSlot*> cells;     // one for each oscillator
  };

  explicit FXOverlay(const IRECT& r);

  void ResetView() {}

  void AddPedal(Card card) { mCards.push_back(std::move(card)); }
  void Hide(bool hide) override;
  void Draw(IGraphics& g) override;

 private:
  std::vector<Card> mCards;
};

}  // namespace zarvine
