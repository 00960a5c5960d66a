#pragma once

#include "dsp/Slots.h"
#include "engine/OscillatorPart.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// A tab for each LFO of a block, that of the shown one wider. Each carries the handle from which
// its LFO is linked, where it has room, and a button that copies and pastes it.
struct LfoTabs {
  IRECT r;
  int oscillator, selected;

  enum class Part { kNone, kTab, kHandle, kCopy };
  struct Place {
    int lfo = -1;
    Part part = Part::kNone;
    bool operator==(const Place&) const = default;
  };
  Place PlaceAt(float x, float y) const;

  IRECT Tab(int lfo) const;
  // Where guide lines to the LFO end, also when its tab has no room for a handle.
  IRECT Handle(int lfo) const;
  int Source(int lfo) const;  // ModSourceId
  OscillatorPart Copied(int lfo) const { return {OscillatorPart::kLfos, oscillator, lfo}; }

  void Draw(IGraphics& g, const OscillatorPart& copied, const Place& hovered) const;

 private:
  float Scale() const;  // the panel's zoom
  bool HasHandle(int lfo) const;
  IRECT CopyButton(int lfo) const;
  void DrawTab(IGraphics& g, int lfo, const OscillatorPart& copied, const Place& hovered) const;
};

}  // namespace zarvine
