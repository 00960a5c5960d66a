#include "ui/oscillator/LfoDisplayControl.h"

#include <algorithm>

#include "dsp/SyncDivisionTable.h"
#include "engine/ZarvineDSP.h"
#include "persistence/PanelState.h"
#include "plugin/Capture.h"
#include "plugin/Zarvine.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EnvelopeDrawing.h"
#include "ui/kit/LfoPicture.h"
#include "ui/kit/SourceColours.h"
#include "ui/shell/Editor.h"

namespace zarvine {

LfoDisplayControl::LfoDisplayControl(const IRECT& r, int oscillator, int lfo)
    : IControl(r), mOscillator(oscillator), mLfo(lfo) {
  mIgnoreMouse = true;
}

double LfoDisplayControl::Value(int field) const {
  const int slot = LfoSlot(mLfo, LfoField(field));
  return PluginOf(*this).ParamValue(ParamIndex::Block(mOscillator, slot));
}

double LfoDisplayControl::Rate() const {
  if (Value(kLfoSync) < 0.5) return Value(kLfoRate);
  const Zarvine& plugin = PluginOf(*this);
  const int rate = ParamIndex::Block(mOscillator, LfoSlot(mLfo, kLfoRate));
  const double tempo = UsableTempo(plugin.capture.tempo);
  return tempo / 60 / SyncDivisionAt(plugin.GetParam(rate)->Normalized()).beats;
}

void LfoDisplayControl::Draw(IGraphics& g) {
  const EnvelopePreview& preview =
      EditorOf(*this).envelopePreviews.lfos[size_t(mOscillator)][size_t(mLfo)];
  if (preview.kind != EnvelopePreview::kNone) {
    DrawEnvelope(g, preview.param % kBlockSlots - LfoSlot(mLfo, kLfoRate));
  } else {
    DrawCourse(g);
  }
  const OscillatorPart shape{OscillatorPart::kShape, mOscillator, mLfo};
  if (shape.Takes(PluginOf(*this).panels.copied)) DrawPasteHint(g, mRECT);
}

void LfoDisplayControl::DrawEnvelope(IGraphics& g, int changedField) const {
  const int stage = changedField - kLfoAttack + 1;
  const bool known = stage >= 1 && stage <= 4;
  const auto lit = known ? DrawnStage(stage) : DrawnStage::kNone;
  const EnvelopePicture picture{.attack = Value(kLfoAttack),
                                .decay = Value(kLfoDecay),
                                .sustain = Value(kLfoSustain) / 100,
                                .release = Value(kLfoRelease),
                                .title = "LFO " + std::to_string(mLfo + 1) + " ADSR",
                                .lit = lit,
                                .label = known ? FormatEnvelopeLabel(lit, Value(changedField)) : "",
                                .colour = ModSourceColour(kSourceLfo + mLfo)};
  picture.Draw(g, mRECT);
}

void LfoDisplayControl::DrawCourse(IGraphics& g) const {
  ZarvineDSP& engine = PluginOf(*this).engines[size_t(mOscillator)];
  const LfoDisplay& now = engine.lfoDisplay[mLfo];
  const int start = ParamIndex::Block(mOscillator, kSlotLfoStartPhase + mLfo);
  const LfoPicture picture{
      .shape = int(Value(kLfoWave)),
      .mirror = engine.Mirror(mLfo),
      .drawn = &engine.Shape(mLfo),
      .phase = now.valid ? double(now.phase) : PluginOf(*this).ParamValue(start) / 360,
      .cycles = LfoPicture::CyclesFor(Rate()),
      .randomCounter = now.valid ? int(now.randomCounter) : 0};
  picture.Draw(g, mRECT);
}

}  // namespace zarvine
