#include "ui/oscillator/WaveformMirrorButton.h"

#include <algorithm>
#include <vector>

#include "engine/ModSources.h"
#include "engine/ZarvineDSP.h"
#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/ShapeEdits.h"
#include "ui/kit/SourceColours.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

// The wave that is this one seen in a mirror; -1: none has a name of its own. LFOs' shapes have the
// same numbers.
int Opposite(int wave) {
  return IsLfoShape(wave) && wave != kLfoCustom ? kLfoShapeRows[wave].inMirror : -1;
}

}  // namespace

WaveformMirrorButton::WaveformMirrorButton(const IRECT& r, int oscillator, int lfo)
    : WaveButton(r, oscillator), mLfo(lfo) {}

int WaveformMirrorButton::WaveParam() const {
  return ParamIndex::Block(mOscillator, mLfo < 0 ? int(kSlotWaveform) : LfoSlot(mLfo, kLfoWave));
}
int WaveformMirrorButton::Wave() const { return int(PluginOf(*this).ParamValue(WaveParam())); }
bool WaveformMirrorButton::IsShown() const { return mLfo >= 0 || Wave() != kWaveSample; }

bool WaveformMirrorButton::IsMirrored() const {
  const int wave = Wave(), opposite = Opposite(wave);
  if (opposite >= 0) return opposite < wave;  // the second of two is the first one, mirrored
  return PluginOf(*this).engines[size_t(mOscillator)].Mirror(mLfo);
}

void WaveformMirrorButton::OnMouseDown(float, float, const IMouseMod&) {
  Zarvine& plugin = PluginOf(*this);
  ZarvineDSP& engine = plugin.engines[size_t(mOscillator)];
  const std::vector<ShapePoint> before = engine.Shape(mLfo).points;
  const bool wasMirrored = engine.Mirror(mLfo);
  const int wave = Wave(), opposite = Opposite(wave);
  const std::vector<ShapePoint> after = wave == kWaveCustom ? Mirrored(before) : before;
  const bool mirrored = opposite < 0 && !wasMirrored;
  plugin.SetShape(mOscillator, mLfo, after, mirrored);
  plugin.history.RecordShapeEdit({mOscillator, mLfo, before, after, wasMirrored, mirrored});
  if (opposite >= 0) {
    plugin.SendParameterValueFromUI(WaveParam(), plugin.GetParam(WaveParam())->Normalize(opposite));
  }
  EditorOf(*this).RedrawAll();
}

WaveButton::Face WaveformMirrorButton::GetFace() const {
  if (IsMirrored()) return {kWhite, kWhite, kBlack};
  return PlainFace(mLfo < 0 ? kAccentColour : ModSourceColour(kSourceLfo + mLfo));
}

// Two triangles on either side of a mirror.
void WaveformMirrorButton::DrawIcon(IGraphics& g, const IColor& colour) {
  const float s = Scale();
  for (float y = -0.6f; y < 0.6f; y += 0.32f) {
    g.DrawLine(colour, X(0), Y(y), X(0), Y(y + 0.18f), 1.2f * s);
  }
  g.FillTriangle(colour, X(-0.18f), Y(-0.42f), X(-0.18f), Y(0.42f), X(-0.66f), Y(0.42f));
  g.DrawTriangle(colour, X(0.22f), Y(-0.38f), X(0.22f), Y(0.38f), X(0.62f), Y(0.38f), s);
}

}  // namespace zarvine
