#include "ui/oscillator/WaveformPencilButton.h"

#include <algorithm>
#include <cmath>

#include "engine/ModSources.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"
#include "ui/overlays/SampleEditorOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

WaveformPencilButton::WaveformPencilButton(const IRECT& r, int oscillator, int lfo, int mode)
    : WaveButton(r, oscillator), mLfo(lfo), mMode(mode) {}

bool WaveformPencilButton::IsShown() const {
  const int slot = mLfo < 0 ? int(kSlotWaveform) : LfoSlot(mLfo, kLfoWave);
  const int wave = int(PluginOf(*this).ParamValue(ParamIndex::Block(mOscillator, slot)));
  return wave == (mMode == kEditSample ? kWaveSample : kWaveCustom);
}

void WaveformPencilButton::OnMouseDown(float, float, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  if (mMode != kEditSample) return editor.ShowWaveEditor(mOscillator, mLfo);
  auto* sampleEditor = editor.Find<SampleEditorOverlay>();
  sampleEditor->SetOscillator(mOscillator);
  editor.ShowOverlay(sampleEditor, true);
}

WaveButton::Face WaveformPencilButton::GetFace() const {
  return PlainFace(mLfo < 0 ? kAccentColour : ModSourceColour(kSourceLfo + mLfo));
}

// A gear with eight teeth.
void WaveformPencilButton::DrawIcon(IGraphics& g, const IColor& colour) {
  constexpr float kRoot = 0.28274333f, kTip = 0.17671458f;  // half a tooth, in radians
  const float outer = 0.32f * std::min(mRECT.Width(), mRECT.Height()), inner = 0.7f * outer;
  const float x = mRECT.CentreX(), y = mRECT.CentreY(), line = 1.2f * Scale();
  const auto corner = [&](float angle, float radius, bool first = false) {
    const float toX = x + radius * std::cos(angle), toY = y + radius * std::sin(angle);
    first ? g.PathMoveTo(toX, toY) : g.PathLineTo(toX, toY);
  };
  for (int tooth = 0; tooth < 8; ++tooth) {
    const float angle = float(tooth) * float(M_PI) / 4 - float(M_PI) / 2;
    corner(angle - kRoot, inner, tooth == 0);
    corner(angle - kTip, outer);
    corner(angle + kTip, outer);
    corner(angle + kRoot, inner);
  }
  g.PathClose();
  g.PathStroke(colour, line);
  g.DrawCircle(colour, x, y, 0.38f * outer, line);
}

}  // namespace zarvine
