#include "ui/oscillator/OscillatorDisplay.h"

#include <algorithm>
#include <cmath>

#include "dsp/SampleLoop.h"
#include "dsp/Waveforms.h"
#include "engine/ZarvineDSP.h"
#include "media/OscillatorMedia.h"
#include "media/WaveformPeaks.h"
#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/EnvelopeDrawing.h"
#include "ui/kit/WavePicture.h"
#include "ui/oscillator/PeakDrawing.h"
#include "ui/oscillator/SampleMarks.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kReach = 0.38f;  // of the height, for a full level

}  // namespace

OscillatorDisplay::OscillatorDisplay(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {
  mIgnoreMouse = true;
}

double OscillatorDisplay::Value(int slot) const {
  return PluginOf(*this).ParamValue(ParamIndex::Block(mOscillator, slot));
}

void OscillatorDisplay::Draw(IGraphics& g) {
  const EnvelopePreview& preview =
      EditorOf(*this).envelopePreviews.oscillators[size_t(mOscillator)];
  if (preview.kind == EnvelopePreview::kFilter) {
    return mFilter.Draw(g, mRECT, GetFilterSettings(PluginOf(*this), mOscillator));
  }
  if (preview.kind != EnvelopePreview::kNone) {
    const bool ofFilter = preview.kind == EnvelopePreview::kFilterEnvelope;
    return DrawEnvelope(g, ofFilter, preview.param % kBlockSlots);
  }
  const int wave = int(Value(kSlotWaveform));
  wave == kWaveSample ? DrawSample(g) : DrawWave(g, wave);
  const OscillatorPart shape{OscillatorPart::kShape, mOscillator, -1};
  if (shape.Takes(PluginOf(*this).panels.copied)) DrawPasteHint(g, mRECT);
  if (g.dragOverActive) DrawDropInvitation(g);
}

void OscillatorDisplay::DrawEnvelope(IGraphics& g, bool ofFilter, int changedSlot) const {
  const int first = ofFilter ? kSlotFilterAttack : kSlotAttack;
  const int stage = changedSlot - first + 1;
  const bool known = stage >= 1 && stage <= 4;
  const auto lit = known ? DrawnStage(stage) : DrawnStage::kNone;
  const EnvelopePicture picture{.attack = Value(first),
                                .decay = Value(first + 1),
                                .sustain = Value(first + 2) / 100,
                                .release = Value(first + 3),
                                .title = ofFilter ? "VCF ADSR" : "OSC ADSR",
                                .lit = lit,
                                .label = known ? FormatEnvelopeLabel(lit, Value(changedSlot)) : "",
                                .colour = ofFilter ? IColor::Opaque(80, 220, 240) : kAccentColour};
  picture.Draw(g, mRECT);
}

void OscillatorDisplay::DrawWave(IGraphics& g, int wave) const {
  const OscillatorState& engine = PluginOf(*this).engines[size_t(mOscillator)];
  const double sign = engine.mirrorWave && WaveMirrorsBySign(wave) ? -1 : 1;
  double width = Value(kSlotPulseWidth) / 100;
  if (wave == kWaveSquare) width = 1 - width;  // of the part in which a voice's pulse is low
  WavePicture{wave, width, engine.drawnWave, sign}.Draw(g, mRECT);
}

void OscillatorDisplay::DrawSample(IGraphics& g) const {
  g.FillRect(kValueBoxColour, mRECT);
  g.DrawRect(kValueFrameColour, mRECT);
  const Zarvine& plugin = PluginOf(*this);
  const auto media = plugin.media[size_t(mOscillator)].Get();
  const auto sample = plugin.engines[size_t(mOscillator)].sample.Get();
  if (media->sampleMissing) {
    return DrawProblem(g, media->sampleHasFile ? "No Sound" : "Missing File", media->samplePath);
  }
  if (!sample || sample->Frames() == 0 || !sample->peaks) {
    return g.DrawText(Bold(13 * DisplayScale(mRECT), IColor::Opaque(200, 200, 200)),
                      "Drop file here", mRECT);
  }
  const bool reversed = Value(kSlotSampleReverse) >= 0.5;
  const int columns = std::max(1, int(mRECT.Width()));
  const auto& peaks = sample->peaks->Draw(sample->data, {.columns = columns,
                                                         .warpCentre = Value(kSlotPulseWidth) / 100,
                                                         .reversed = reversed,
                                                         .subSamples = 2});
  DrawStartRegion(g, float(columns));
  FillPeaks(g, peaks, mRECT.L, mRECT.CentreY(), kReach * mRECT.Height(), kAccentColour);
  DrawPlayhead(g, float(columns), reversed);
}

// Where notes may start by chance.
void OscillatorDisplay::DrawStartRegion(IGraphics& g, float columns) const {
  const double range = Value(kSlotStartRandom);
  if (range <= 0) return;
  const SampleMarks marks{PluginOf(*this), mOscillator};
  double from = marks.PlaceOf(kSlotPhase) - range / 2, to = from + range;
  if (int(Value(kSlotSampleLoop)) == 2) {
    from = marks.PlaceOf(kSlotLoopStart);
    to = from + range * (marks.PlaceOf(kSlotLoopEnd) - from);
  }
  const auto x = [&](double place) {
    return std::clamp(mRECT.L + columns * float(place), mRECT.L, mRECT.R);
  };
  const IRECT region{x(std::min(from, to)), mRECT.T, x(std::max(from, to)), mRECT.B};
  if (region.Width() > 0) g.FillRect({30, 0, 200, 255}, region);
}

void OscillatorDisplay::DrawPlayhead(IGraphics& g, float columns, bool reversed) const {
  const auto place = PluginOf(*this).engines[size_t(mOscillator)].SoundingSamplePlace();
  if (!place) return;
  const auto shown = float(SampleWarp(Value(kSlotPulseWidth) / 100).ToWave(double(*place)));
  const float x = mRECT.L + columns * (reversed ? 1 - shown : shown);
  g.DrawLine(kWhite, x, mRECT.T, x, mRECT.B, 1.5f * DisplayScale(mRECT));
}

void OscillatorDisplay::DrawProblem(IGraphics& g, const char* problem,
                                    const std::string& path) const {
  g.FillRect(IColor::Opaque(30, 10, 10), mRECT);
  g.DrawRect(kValueFrameColour, mRECT);
  const float scale = DisplayScale(mRECT);
  const float top = mRECT.T + 28 * scale;  // below the buttons
  const float middle = top + 26 * scale;
  g.DrawText(Bold(13 * scale, IColor::Opaque(255, 90, 90)), problem,
             {mRECT.L, top, mRECT.R, middle});
  const size_t most = size_t(std::max(8, int(mRECT.Width() / scale / 6)));
  std::string shown = path;
  if (path.size() > most) {
    size_t cut = path.size() - (most - 3);
    while (cut < path.size() && (path[cut] & 0xC0) == 0x80) ++cut;  // inside a character
    shown = "..." + path.substr(cut);
  }
  g.DrawText({.size = 10 * scale, .colour = IColor::Opaque(200, 200, 200)}, shown,
             {mRECT.L, middle, mRECT.R, middle + 20 * scale});
}

void OscillatorDisplay::DrawDropInvitation(IGraphics& g) const {
  g.FillRect({180, 0, 20, 40}, mRECT);
  g.DrawRect(IColor::Opaque(0, 200, 255), mRECT, 2);
  g.DrawText(Bold(13 * DisplayScale(mRECT), kAccentColour), "Drop sample here", mRECT);
}

}  // namespace zarvine
