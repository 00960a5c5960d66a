// Edits that change many parameters at once.
#include <algorithm>

#include "fxedition/engine/ZarvineFXDSP.h"
#include "fxedition/plugin/SoundPath.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/state/FxStateChunk.h"

namespace fxedition {

using FxParamLayout::Block;

namespace {

bool IsBlock(int block) { return block >= 0 && block < kBlocks; }
bool IsLfo(int lfo) { return lfo >= 0 && lfo < kLfos; }

// A negative `lfo` stands for the oscillator's own wave.
int WaveParam(int block, int lfo) {
  return Block(block, lfo < 0 ? int(kSlotWaveform) : LfoSlot(lfo, kLfoWave));
}

}  // namespace

void ZarvineFX::ResetToInitPreset() {
  // Held for the whole change, so others who take the lock don't see half a preset. ArrangePedals
  // locks again, which works because the mutex is recursive.
  std::lock_guard lock(stateMutex);
  mAudio->FadeOutNotes();
  // Needs the old values for its comparison, so it comes before any parameter is set; EndPreset
  // follows once all are in place.
  mAudio->BeginPreset([this](int param) { return GetParam(param)->Default(); });
  ArrangePedals(InitialStages());
  links = *std::make_unique<GlobalLinks>();
  for (iplug::IParam& param : Params()) param.Set(param.Default());
  for (int m = 0; m < kMacros; ++m) SetMacroName(m, StartMacroName(m));
  OnParamReset(iplug::kPresetRecall);
  mAudio->EndPreset();
  stateLoaded = true;
}

void ZarvineFX::CopyParam(int from, int to) {
  // Setting the value tells nobody, so the change is then marked for the engines and sent on. What
  // is sent is read back from the target, as a plain value and not a normalized one.
  GetParam(to)->Set(ParamValue(from));
  OnParamChange(to);
  SendParameterValueFromDelegate(to, ParamValue(to), false);
}

void ZarvineFX::CopySlots(int fromBlock, int toBlock, int first, int end) {
  if (!IsBlock(fromBlock) || !IsBlock(toBlock) || fromBlock == toBlock) return;
  for (int slot = first; slot < end; ++slot) {
    CopyParam(Block(fromBlock, slot), Block(toBlock, slot));
  }
}

void ZarvineFX::CopyLfo(int fromBlock, int fromLfo, int toBlock, int toLfo) {
  if (!IsBlock(fromBlock) || !IsBlock(toBlock)) return;
  if (fromLfo == -1) {
    // Each LFO goes to the one with the same number, whatever `toLfo` says. Within one block there
    // is nothing to do.
    for (int l = 0; fromBlock != toBlock && l < kLfos; ++l) CopyLfo(fromBlock, l, toBlock, l);
    return;
  }
  if (!IsLfo(fromLfo)) return;
  // From LFO 2 of block 0 to block 3 with -1, the target is LFO 2 of block 3.
  if (!IsLfo(toLfo)) toLfo = fromLfo;
  if (fromBlock == toBlock && fromLfo == toLfo) return;
  for (int field = 0; field < kLfoFields; ++field) {
    CopyParam(Block(fromBlock, LfoSlot(fromLfo, zarvine::LfoField(field))),
              Block(toBlock, LfoSlot(toLfo, zarvine::LfoField(field))));
  }
  CopyCustomShape(fromBlock, fromLfo, toBlock, toLfo);
}

void ZarvineFX::CopyArpSettings(int fromBlock, int toBlock) {
  // The range depends on the order of the slots: one inserted between these two is copied as well,
  // and kSlotFxOn itself is not.
  CopySlots(fromBlock, toBlock, kSlotArpOn, kSlotFxOn);
}

void ZarvineFX::CopyNoteTunings(int fromBlock, int toBlock) {
  CopySlots(fromBlock, toBlock, kSlotNoteTuning, kSlotNoteTuning + 12);
}

void ZarvineFX::Paste(const zarvine::OscillatorPart& from, const zarvine::OscillatorPart& to) {
  using zarvine::OscillatorPart;
  const int a = from.oscillator, b = to.oscillator;
  // The kind of `from` decides alone; `to` gives just the block and the LFO.
  switch (from.kind) {
    case OscillatorPart::kOscillator:
      CopySlots(a, b, kSlotVolume, kSlotFm);
      return CopyCustomShape(a, -1, b, -1);
    case OscillatorPart::kFilter:
      return CopySlots(a, b, kSlotFilterType, kSlotMidiMap);
    case OscillatorPart::kLfos:
      return CopyLfo(a, from.lfo, b, to.lfo);
    case OscillatorPart::kArp:
      return CopyArpSettings(a, b);
    case OscillatorPart::kNoteMask:
      // The map is a single slot, the one at which the filter's range stops.
      CopySlots(a, b, kSlotMidiMap, kSlotMidiMap + 1);
      return CopyNoteTunings(a, b);
    case OscillatorPart::kShape:
      return CopyCustomShape(a, from.lfo, b, to.lfo);
    case OscillatorPart::kNoteTunings:
      return CopyNoteTunings(a, b);
    default:
      return;
  }
}

void ZarvineFX::CopyCustomShape(int fromBlock, int fromLfo, int toBlock, int toLfo) {
  // Negative LFO numbers pass, as they mean the oscillator's wave.
  if (!IsBlock(fromBlock) || !IsBlock(toBlock) || fromLfo >= kLfos || toLfo >= kLfos) return;
  CopyParam(WaveParam(fromBlock, fromLfo), WaveParam(toBlock, toLfo));
  std::lock_guard lock(stateMutex);
  const CustomShape& from = engines[size_t(fromBlock)]->Shape(fromLfo);
  CustomShape& to = engines[size_t(toBlock)]->Shape(toLfo);
  // A shape isn't set from its own points, which would be read while they are replaced.
  if (&from != &to) to.SetPoints(from.points);
}

}  // namespace fxedition
