#include "ui/oscillator/SampleMarks.h"

#include "plugin/Zarvine.h"

namespace zarvine {

double SampleMarks::Value(int slot) const {
  return mPlugin.ParamValue(ParamIndex::Block(mOscillator, slot));
}

bool SampleMarks::PlaysSample() const { return int(Value(kSlotWaveform)) == kWaveSample; }
bool SampleMarks::Loops() const { return PlaysSample() && Value(kSlotSampleLoop) >= 0.5; }
bool SampleMarks::IsReversed() const { return PlaysSample() && Value(kSlotSampleReverse) >= 0.5; }

double SampleMarks::Start() const {
  const double start = Value(kSlotPhase) / 360;
  return start <= 0 && IsReversed() && !Loops() ? 1 : start;
}

double SampleMarks::LeastStart() const { return IsReversed() && !Loops() ? 0.001 : 0; }

double SampleMarks::PlaceOf(int slot) const {
  double place = slot == kSlotPhase
                     ? Start()
                     : mPlugin.GetParam(ParamIndex::Block(mOscillator, slot))->Normalized();
  if (slot == kSlotLoopStart || slot == kSlotLoopEnd) place += Value(kSlotLoopShift);
  return IsReversed() ? 1 - place : place;
}

}  // namespace zarvine
