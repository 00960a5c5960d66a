#pragma once

#include "ui/kit/Toolkit.h"
#include "ui/oscillator/FilterDisplay.h"

namespace zarvine {

struct SampleBuffer;

// What an oscillator plays: its wave as the voices read it, or its sample. While its envelopes or
// its filter are turned it shows those.
class OscillatorDisplay : public IControl {
 public:
  OscillatorDisplay(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  double Value(int slot) const;  // of the oscillator's parameter
  void DrawEnvelope(IGraphics& g, bool ofFilter, int changedSlot) const;
  void DrawWave(IGraphics& g, int wave) const;
  void DrawSample(IGraphics& g) const;
  void DrawStartRegion(IGraphics& g, float columns) const;
  void DrawPlayhead(IGraphics& g, float columns, bool reversed) const;
  void DrawProblem(IGraphics& g, const char* problem, const std::string& path) const;
  void DrawDropInvitation(IGraphics& g) const;

  const int mOscillator;
  FilterDisplay mFilter;
};

}  // namespace zarvine
