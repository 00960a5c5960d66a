#pragma once

#include <vector>

#include "dsp/Slots.h"
#include "ui/kit/HintSource.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class Zarvine;

// One of the lines leads from `source` to `target`: unlike the rest of the window they show a blend
// from its first percent on.
bool HasSendLine(const Zarvine& plugin, int source, int target);

// Lines between the blocks from each modulator to its carriers. A button on each swaps the two.
class OscRoutingOverlay : public IControl, public HintSource {
 public:
  explicit OscRoutingOverlay(const IRECT& r);

  void OnAttached() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override { OnMouseDown(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;
  std::string HintTextAt(float x, float y) const override;

 private:
  struct SendLine {
    int modulator = -1, carrier = -1;
    IRECT from, to;  // the two blend buttons
    float startX = 0, endX = 0, laneY = 0;

    IRECT SwapButton() const;
    bool SamePair(const SendLine& other) const {
      return modulator == other.modulator && carrier == other.carrier;
    }
  };
  std::vector<SendLine> FindLines() const;  // those that are shown
  SendLine LineAt(float x, float y) const;  // whose button is there

  std::vector<IRECT> mBlendButtons;  // on the strip
  SendLine mHovered;
};

}  // namespace zarvine
