// Copies sections between oscillator blocks.
#include "engine/ZarvineDSP.h"
#include "media/OscillatorMedia.h"
#include "persistence/PanelState.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

bool AreTwoOscillators(int a, int b) { return IsOscillator(a) && IsOscillator(b) && a != b; }

// One section between two oscillators.
struct Copier {
  Zarvine& plugin;
  int from, to;

  ZarvineDSP& From() const { return plugin.engines[size_t(from)]; }
  ZarvineDSP& To() const { return plugin.engines[size_t(to)]; }

  void Param(int source, int target) const {
    plugin.PasteParam(target, plugin.OwnParamValue(source));
  }
  void Slot(int slot, int targetSlot) const {
    Param(ParamIndex::Block(from, slot), ParamIndex::Block(to, targetSlot));
  }
  void Slots(int first, int end) const {
    for (int slot = first; slot < end; ++slot) Slot(slot, slot);
  }
  void ArpRandomAndTrigger() const {
    for (int i = 0; i < 4; ++i) {
      Param(ParamIndex::PerOscArpRandom(from, i), ParamIndex::PerOscArpRandom(to, i));
    }
    Param(ParamIndex::PerOscStepTrigger(from), ParamIndex::PerOscStepTrigger(to));
  }
  void Resample() const {
    Param(ParamIndex::PerOscSampleResample(from), ParamIndex::PerOscSampleResample(to));
  }

  // -1 is the wave, else an LFO.
  void Shape(int lfo, int targetLfo) const {
    plugin.SetShape(to, targetLfo, From().Shape(lfo).points, From().Mirror(lfo));
    if (targetLfo < 0) return;
    To().lfos[targetLfo].perNoteRandom = lfo >= 0 && From().lfos[lfo].perNoteRandom;
  }
  // Both play the same data from then on, at the same pitch and between the same marks.
  void Sample() const {
    Slots(kSlotSampleLoop, kSlotBlendGain);
    const int wave = int(plugin.OwnParamValue(ParamIndex::Block(from, kSlotWaveform)));
    if (wave == kWaveSample) Slot(kSlotKeyTrackPitch, kSlotKeyTrackPitch);  // off for drums
    To().sample.Set(From().sample.Get());
    plugin.media[size_t(to)].Set(*plugin.media[size_t(from)].Get());
    plugin.requests.Ask(kRedrawWaveforms);
  }
};

}  // namespace

void Zarvine::CopyOscillatorParams(int from, int to) {
  if (!AreTwoOscillators(from, to)) return;
  const Copier copy{*this, from, to};
  copy.Slots(kSlotVolume, kSlotDfm);
  copy.Resample();
  copy.Shape(-1, -1);
  waveforms.oscillatorSpeed[size_t(to)] = waveforms.oscillatorSpeed[size_t(from)];
  copy.Sample();
}

void Zarvine::CopyFilter(int from, int to) {
  if (AreTwoOscillators(from, to)) Copier{*this, from, to}.Slots(kSlotFilterType, kSlotMidiMap);
}

void Zarvine::CopyLfo(int from, int lfo, int to, int toLfo) {
  if (!IsOscillator(from) || !IsOscillator(to) || lfo >= kLfos) return;
  if (lfo < 0) {
    for (int l = 0; l < kLfos && from != to; ++l) CopyLfo(from, l, to, l);
    return;
  }
  if (toLfo < 0 || toLfo >= kLfos) toLfo = lfo;
  if (from == to && lfo == toLfo) return;
  const Copier copy{*this, from, to};
  for (int field = 0; field < kLfoFields; ++field) {
    copy.Slot(LfoSlot(lfo, LfoField(field)), LfoSlot(toLfo, LfoField(field)));
  }
  copy.Slot(kSlotLfoStartPhase + lfo, kSlotLfoStartPhase + toLfo);
  copy.Slot(kSlotLfoHold + lfo, kSlotLfoHold + toLfo);
  copy.Shape(lfo, toLfo);
}

void Zarvine::CopyArpSettings(int from, int to) {
  if (!AreTwoOscillators(from, to)) return;
  const Copier copy{*this, from, to};
  copy.Slots(kSlotArpOn, kSlotFxOn);
  copy.ArpRandomAndTrigger();
}

void Zarvine::CopyNoteMask(int from, int to) {
  if (!AreTwoOscillators(from, to)) return;
  Copier{*this, from, to}.Slot(kSlotMidiMap, kSlotMidiMap);
  panels.noteHighlight[size_t(to)] = panels.noteHighlight[size_t(from)];
  requests.Ask(kRedrawNoteMasks);
  CopyNoteTunings(from, to);
}

void Zarvine::CopyNoteTunings(int from, int to) {
  if (!AreTwoOscillators(from, to)) return;
  Copier{*this, from, to}.Slots(kSlotNoteTuning, kSlotLfoStartPhase);
}

void Zarvine::CopyCustomShape(int from, int fromLfo, int to, int toLfo) {
  if (!IsOscillator(from) || !IsOscillator(to) || fromLfo >= kLfos || toLfo >= kLfos) return;
  if (from == to && fromLfo == toLfo) return;
  const auto selector = [](int lfo) { return lfo < 0 ? kSlotWaveform : LfoSlot(lfo, kLfoWave); };
  const Copier copy{*this, from, to};
  copy.Slot(selector(fromLfo), selector(toLfo));
  copy.Shape(fromLfo, toLfo);
  if (fromLfo < 0 && toLfo < 0) copy.Sample();
}

// All but the sample.
void Zarvine::CopyWholeOscillator(int from, int to) {
  if (!AreTwoOscillators(from, to)) return;
  const Copier copy{*this, from, to};
  copy.Slots(0, kBlockSlots);
  copy.ArpRandomAndTrigger();
  copy.Param(ParamIndex::PerOscSpectralBlend(from), ParamIndex::PerOscSpectralBlend(to));
  copy.Resample();
  for (int lfo = -1; lfo < kLfos; ++lfo) copy.Shape(lfo, lfo);
  {
    std::lock_guard lock(engineMutex);
    copy.To().modulation.depths = copy.From().modulation.depths;
    copy.To().modulation.routesDirty = true;
  }
  for (int lfo = 0; lfo < kLfos; ++lfo) RefreshLfoSourceLinks(lfo);
  CopyNoteMask(from, to);
  requests.Ask(kRedrawWaveforms);
  requests.Ask(kRedrawAll);
}

}  // namespace zarvine
