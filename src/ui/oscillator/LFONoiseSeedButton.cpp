#include "ui/oscillator/LFONoiseSeedButton.h"

#include "engine/ZarvineDSP.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"
#include "ui/shell/Editor.h"

namespace zarvine {

LFONoiseSeedButton::LFONoiseSeedButton(const IRECT& r, int oscillator, int lfo)
    : WaveButton(r, oscillator, ParamIndex::Block(oscillator, LfoSlot(lfo, kLfoWave))), mLfo(lfo) {}

bool LFONoiseSeedButton::IsShown() const {
  return int(PluginOf(*this).ParamValue(GetParamIdx())) < kWaveSample;
}

void LFONoiseSeedButton::OnMouseDown(float, float, const IMouseMod&) {
  Zarvine& plugin = PluginOf(*this);
  auto& random = plugin.engines[size_t(mOscillator)].lfos[mLfo].perNoteRandom;
  plugin.RecordCompoundEdit([&] { random = !random; });
  plugin.requests.Ask(kRedrawPresetName | kRedrawAll);
}

WaveButton::Face LFONoiseSeedButton::GetFace() const {
  if (PluginOf(*this).engines[size_t(mOscillator)].lfos[mLfo].perNoteRandom) {
    return {kWhite, kWhite, kBlack};
  }
  return PlainFace(ModSourceColour(kSourceLfo + mLfo));
}

void LFONoiseSeedButton::DrawIcon(IGraphics& g, const IColor& colour) {
  g.DrawText(Bold(12 * Scale(), colour), "?", mRECT);
}

}  // namespace zarvine
