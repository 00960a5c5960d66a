// How the sample editor looks.
#include <algorithm>
#include <cmath>

#include "dsp/SampleSlot.h"
#include "media/WaveformPeaks.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/oscillator/PeakDrawing.h"
#include "ui/oscillator/SamplerToggleButton.h"
#include "ui/overlays/SampleEditorOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

const IColor kStartColour = IColor::Opaque(0, 200, 255);
const IColor kLoopStartColour = IColor::Opaque(90, 230, 110);
const IColor kLoopEndColour = IColor::Opaque(230, 90, 90);
const IColor kLoopColour{150, 255, 180, 50};
const IColor kOnColour = IColor::Opaque(55, 100, 55), kOffColour = IColor::Opaque(60, 60, 60);

// The ends may come in either order, as a loop can be turned and a reversed sample mirrors its
// places. With the wave from 120 to 500, the ends 300 and 100 give a band from 120 to 300, and one
// wholly out of sight draws nothing.
void FillBand(IGraphics& g, const IRECT& wave, float from, float to, const IColor& fill,
              const IColor& outline = {0, 0, 0, 0}) {
  if (from > to) std::swap(from, to);
  const IRECT band{std::max(from, wave.L), wave.T, std::min(to, wave.R), wave.B};
  if (band.IsEmpty()) return;
  g.FillRect(fill, band);
  if (outline.A > 0) g.DrawRect(outline, band);
}

// An arrow out of a tray.
void DrawExportIcon(IGraphics& g, const IRECT& r, const IColor& colour) {
  const float size = 0.42f * std::min(r.Width(), r.Height()), x = r.CentreX(), y = r.CentreY();
  const float side = 0.7f * size, head = 0.45f * size;
  g.PathMoveTo(x - side, y + 0.15f * size);
  g.PathLineTo(x - side, y + 0.65f * size);
  g.PathLineTo(x + side, y + 0.65f * size);
  g.PathLineTo(x + side, y + 0.15f * size);
  g.PathStroke(colour, 1.5f);
  g.DrawLine(colour, x, y - 0.75f * size, x, y + 0.25f * size, 1.5f);
  g.PathMoveTo(x - head, y - 0.3f * size);
  g.PathLineTo(x, y - 0.75f * size);
  g.PathLineTo(x + head, y - 0.3f * size);
  g.PathStroke(colour, 1.5f);
}

}  // namespace

// Paints from the ground upwards. The flags go loop end, loop start, start, the reverse of the
// order in which HitTest asks for them, so that where they overlap the one on top is the one that
// is gripped.
void SampleEditorOverlay::Draw(IGraphics& g) {
  const SampleEditorLayout at = Layout();
  DrawOverlayBackground(g, mRECT);
  DrawHeader(g, at);
  const Zarvine& plugin = PluginOf(*this);
  const bool resamples = plugin.ParamValue(ParamIndex::PerOscSampleResample(mOscillator)) >= 0.5;
  DrawOverlayButton(g, at.resample, resamples ? "RESAMPLE ON" : "RESAMPLE OFF", 12,
                    mHovered.part == kResample, resamples ? kOnColour : kOffColour);
  DrawOverlayButton(g, at.done, "Done", 14, mHovered.part == kDone, IColor::Opaque(80, 80, 80),
                    mHovered.part == kDone ? 2 : 1);
  g.DrawRect({50, 255, 255, 255}, at.wave);
  // Held for the whole drawing, so the buffer stays alive even if the oscillator gets another one
  // meanwhile.
  const auto sample = Sample();
  if (!sample || sample->Frames() == 0 || !sample->peaks) {
    return g.DrawText(Bold(16, IColor::Opaque(200, 200, 200)), "No sample loaded", at.wave);
  }
  // Has to come before DrawWave, whose regions use it. OnIdleTick compares against it to find out
  // whether the picture is out of date.
  mShown = FindHeard();
  DrawWave(g, at, *sample);
  const bool loops = Marks().Loops();
  if (loops) DrawFades(g, at);
  DrawScrollBar(g, mView);
  if (loops) {
    DrawMarker(g, at, kLoopEnd, at.loopEnd, at.loopEndDrop, "LE", kLoopEndColour);
    DrawMarker(g, at, kLoopStart, at.loopStart, at.loopStartDrop, "LS", kLoopStartColour);
  }
  DrawMarker(g, at, kStart, at.start, 0, "S", kStartColour);
  DrawFader(g, at, kStartRandom, at.start, Value(kSlotStartRandom), kStartColour);
  if (loops) {
    // A fade takes at most half of the loop, so its share is doubled to use the whole way of the
    // fader: a fade of 0.25 stands halfway up. HitTest doubles it in the same way.
    DrawFader(g, at, kFadeIn, at.loopStart, 2 * Value(kSlotSampleFadeIn), kLoopStartColour);
    DrawFader(g, at, kFadeOut, at.loopEnd, 2 * Value(kSlotSampleFadeOut), kLoopEndColour);
    const IRECT& handle = at.shiftHandle;
    if (at.IsInSight(handle.CentreX())) {
      const float y = handle.CentreY();
      // The line reaches from one end of the loop to the other, and is cut here because an end
      // that is scrolled out of sight would pull it across the margins.
      const float from = std::clamp(at.loopStart, at.wave.L, at.wave.R);
      const float to = std::clamp(at.loopEnd, at.wave.L, at.wave.R);
      g.DrawLine(kLoopColour, from, y, to, y, 1.5f);
      g.FillRect(IsLit(kShift) ? kWhite : kLoopColour, handle);
      g.DrawRect(kBlack, handle);
    }
    DrawCurveRow(g, at);
  }
  if (mShown.playhead >= 0) {
    // The engine counts from the start of the sample, while the wave shows a reversed one
    // backwards: a playhead at 0.2 is drawn at 0.8. Negative means that nothing sounds.
    const float place = Marks().IsReversed() ? 1 - mShown.playhead : mShown.playhead;
    const float x = mView.ToX(double(place));
    if (at.IsInSight(x)) g.DrawLine({200, 255, 255, 255}, x, at.wave.T, x, at.wave.B, 2);
  }
}

void SampleEditorOverlay::DrawHeader(IGraphics& g, const SampleEditorLayout& at) const {
  DrawOverlayTitle(g, at.frame, at.kHeaderButtons,
                   "OSC " + std::to_string(mOscillator + 1) + " — Sample Editor");
  const float size = std::clamp(0.6f * at.frame.HeaderButtonHeight(), 12.0f, 16.0f);
  struct Button {
    int place, part, slot;  // slot -1: it has a text
    const char* label;
  };
  // Each row ties a place in the header to the part that HitTest reports there and to the slot
  // whose value it shows. The same pairs of place and part are in kHeaderParts, and both have to
  // change together.
  constexpr Button kButtons[] = {
      {SampleEditorLayout::kResetView, kResetView, -1, "R"},
      {SampleEditorLayout::kZoomIn, kZoomIn, -1, "+"},
      {SampleEditorLayout::kZoomOut, kZoomOut, -1, "-"},
      {SampleEditorLayout::kLoop, kLoop, kSlotSampleLoop, ""},
      {SampleEditorLayout::kPingPong, kPingPong, kSlotPingPong, ""},
      {SampleEditorLayout::kReverse, kReverse, kSlotSampleReverse, ""},
      {SampleEditorLayout::kSnap, kSnap, kSlotZeroCrossSnap, ""},
      {SampleEditorLayout::kExport, kExport, -1, ""},
  };
  for (const Button& button : kButtons) {
    const IRECT r = at.frame.HeaderButtonRect(button.place);
    // Buttons without a slot count as off. State 2 is the third state of the loop, and gets a
    // bright fill with a black icon to tell it from plain on.
    const int state = button.slot < 0 ? 0 : int(Value(button.slot) + 0.5);
    const IColor fill = state == 0   ? kOffColour
                        : state == 1 ? kOnColour
                                     : IColor::Opaque(50, 230, 50);
    // Only a button that is off is passed on as hovered, because the grey for hovering would
    // replace the fill that shows its state.
    DrawOverlayButton(g, r, button.label, size, mHovered.part == button.part && state == 0, fill,
                      state > 0 || mHovered.part == button.part ? 2 : 1);
    if (button.slot >= 0) DrawSamplerIcon(g, r, button.slot, state == 2 ? kBlack : kWhite);
  }
  const auto sample = Sample();
  const bool canExport = sample && sample->Frames() > 0;
  // Comes after the loop, which would otherwise paint the button's fill over it. It is greyed
  // while there are no frames to export.
  DrawExportIcon(g, at.frame.HeaderButtonRect(SampleEditorLayout::kExport),
                 canExport ? kWhite : IColor{150, 150, 150, 150});
}

void SampleEditorOverlay::DrawWave(IGraphics& g, const SampleEditorLayout& at,
                                   const SampleBuffer& sample) const {
  const IRECT& wave = at.wave;
  for (int quarter = 0; quarter <= 4; ++quarter) {
    // The quarters belong to the sample and not to the window, so they move with zoom and
    // scrolling: at zoom 4, scrolled to 0, only the lines at 0 and 0.25 are in sight.
    const float x = mView.ToX(quarter / 4.0);
    if (at.IsInSight(x)) g.DrawLine({50, 255, 255, 255}, x, wave.T, x, wave.B);
  }
  g.DrawLine({80, 255, 255, 255}, wave.L, wave.CentreY(), wave.R, wave.CentreY());
  DrawRegions(g, at);
  // Asks just for the part in sight: scrolled to 0.25 at zoom 2, that is 0.25 to 0.75. Ten pixels
  // stay free on either side, and a very narrow wave still gets one column. The warp has to be the
  // one that Snapped uses, or markers would snap to crossings that aren't where the wave shows
  // them.
  const auto& peaks =
      sample.peaks->Draw(sample.data, {.columns = std::max(1, int(wave.Width() - 20)),
                                       .start = mView.scrollX,
                                       .end = mView.scrollX + 1 / mView.zoomX,
                                       .warpCentre = Value(kSlotPulseWidth) / 100,
                                       .reversed = Marks().IsReversed(),
                                       .subSamples = 2});
  FillPeaks(g, peaks, wave.L + 10, wave.CentreY(), 0.45f * (wave.Height() - 20),
            {200, 0, 200, 255});
}

// The loop as it sounds, with its modulation, and where notes may start by chance.
void SampleEditorOverlay::DrawRegions(IGraphics& g, const SampleEditorLayout& at) const {
  const SampleMarks marks = Marks();
  // For places as the engine counts them: reversed, a loop from 0.2 to 0.5 is drawn from 0.8 down
  // to 0.5, which FillBand puts in order.
  const auto x = [&](double place) { return mView.ToX(marks.IsReversed() ? 1 - place : place); };
  if (marks.Loops()) {
    FillBand(g, at.wave, x(mShown.loopStart), x(mShown.loopEnd), {40, 255, 180, 50},
             {100, 255, 180, 50});
  }
  const double range = Value(kSlotStartRandom);
  if (range <= 0) return;
  // In this state notes start within the loop, so the range is a share of its length, counted from
  // its start. With the loop from 100 to 300 pixels, 0.5 covers 100 to 200. The difference keeps
  // its sign, so a turned loop is covered leftwards.
  if (int(Value(kSlotSampleLoop)) == 2) {
    const float to = at.loopStart + (at.loopEnd - at.loopStart) * float(range);
    return FillBand(g, at.wave, at.loopStart, to, {50, 0, 150, 255});
  }
  // Otherwise the range lies evenly around the start: 0.2 around a start of 0.4 covers 0.3 to 0.5.
  // What passes the edges of the wave is cut off by FillBand.
  const double start = marks.PlaceOf(kSlotPhase);
  FillBand(g, at.wave, mView.ToX(start - range / 2), mView.ToX(start + range / 2),
           {30, 0, 200, 255});
}

void SampleEditorOverlay::DrawFades(IGraphics& g, const SampleEditorLayout& at) const {
  // Negative for a turned loop, and then both fades run leftwards. With the loop from 100 to 300
  // pixels and both fades at 0.25, one rises from 100 to 150 and the other falls from 250 to 300.
  const float loop = at.loopEnd - at.loopStart;
  const float fadedIn = at.loopStart + loop * float(Value(kSlotSampleFadeIn));
  const float fadesOut = at.loopEnd - loop * float(Value(kSlotSampleFadeOut));
  const auto draw = [&](float from, float to, int slot, bool rises, const IColor& colour) {
    const auto curve = FadeCurve(int(Value(slot)));
    // About one step for each pixel, up to 100. The lower limit matters for a fade of no length,
    // where zero steps would make t a division of zero by zero.
    const int steps = int(std::clamp(std::abs(to - from), 1.0f, 100.0f));
    for (int i = 0; i <= steps; ++i) {
      const float t = float(i) / float(steps);
      // Fading out runs through the same curve backwards in time, so it starts at the full level
      // and ends at none.
      const float level = FadeCurveValue(curve, rises ? t : 1 - t);
      const float x = from + (to - from) * t, y = at.wave.B - 0.9f * at.wave.Height() * level;
      i == 0 ? g.PathMoveTo(x, y) : g.PathLineTo(x, y);
    }
    g.PathStroke(colour, 2);
  };
  // A fade can reach far beyond the window when zoomed in, and a path isn't cut by itself. The
  // clip has to be lifted again below, or it would hold for what is drawn next.
  g.PathClipRegion(at.wave);
  draw(at.loopStart, fadedIn, kSlotFadeInCurve, true, {200, 255, 150, 50});
  draw(fadesOut, at.loopEnd, kSlotFadeOutCurve, false, {200, 50, 150, 255});
  g.PathClipRegion();
}

void SampleEditorOverlay::DrawMarker(IGraphics& g, const SampleEditorLayout& at, int part, float x,
                                     float drop, const char* label, const IColor& colour) const {
  if (!at.IsInSight(x)) return;
  const IRECT flag = at.Flag(x, drop);
  const bool isLit = IsLit(part);
  const IColor shown = isLit ? kWhite : colour;
  g.DrawLine(shown, x, at.wave.T, x, flag.T, 1.5f);
  g.FillTriangle(shown, flag.L, flag.B, flag.R, flag.B, x, flag.T);
  if (isLit) g.DrawCircle({76, 255, 255, 255}, x, flag.CentreY(), 12.8f, 2);
  // The label goes down by as much as its flag, so the names of markers that stand close together
  // are stacked like the flags.
  const float top = at.wave.T + 2 + drop;
  const IRECT text{x + 4, top, x + 24, top + 12};  // beside its line
  // A black copy, one pixel off, keeps the label readable over the wave. The label keeps its own
  // colour even while line and flag are lit.
  g.DrawText(Bold(11, kBlack, Align::Left), label, text.Move(1, 1));
  g.DrawText(Bold(11, colour, Align::Left), label, text);
}

void SampleEditorOverlay::DrawFader(IGraphics& g, const SampleEditorLayout& at, int part, float x,
                                    double share, const IColor& colour) const {
  if (!at.IsInSight(x)) return;
  const float y = at.FaderY(share);
  const IRECT knob{x - 9, y - 3.75f, x + 9, y + 3.75f};
  g.DrawLine(colour.WithAlpha(80), x, at.FaderY(0), x, y, 1.5f);
  g.FillRoundRect(IsLit(part) ? kWhite : colour, knob, 1.5f);
  g.DrawRoundRect(kBlack, knob, 1.5f, 0.8f);
}

void SampleEditorOverlay::DrawCurveRow(IGraphics& g, const SampleEditorLayout& at) const {
  // In the order of FadeCurve. The index is at once the name, the curve that is drawn and the
  // value of the slot, so all three have to stay in step.
  static constexpr const char* kNames[] = {"Lin", "Exp", "Log", "S"};
  const IRECT& row = at.curveRow;
  // The row is empty while the sample doesn't loop or the window is too low for it.
  if (row.Width() <= 10 || row.Height() <= 10) return;
  g.FillRect(IColor::Opaque(35, 35, 35), row);
  g.DrawRect({100, 80, 80, 80}, row);
  g.DrawLine({80, 200, 200, 200}, row.CentreX(), row.T + 3, row.CentreX(), row.B - 3);
  for (const bool fadeOut : {false, true}) {
    const int part = fadeOut ? kFadeOutCurve : kFadeInCurve;
    const float left = (fadeOut ? row.CentreX() : row.L) + 8;
    const float size = std::clamp(0.22f * row.Height(), 10.0f, 12.0f);
    g.DrawText(Bold(size, {220, 200, 200, 200}, Align::Left),
               fadeOut ? "Fade Out Curve" : "Fade In Curve",
               {left, row.T + 2, left + row.Width() / 2 - 16, row.T + 15});
    for (int curve = 0; curve < 4; ++curve) {
      const IRECT r = at.CurveCell(fadeOut, curve);
      const bool isChosen = int(Value(fadeOut ? kSlotFadeOutCurve : kSlotFadeInCurve)) == curve;
      // Part and curve are compared together, as the four cells of a side share one part.
      const bool isHovered = mHovered == Hit{part, curve};
      const IColor lit = fadeOut ? kLoopEndColour : kLoopStartColour;
      const IColor on = fadeOut ? IColor::Opaque(115, 45, 45) : IColor::Opaque(45, 115, 55);
      const int grey = isHovered ? 70 : 48;
      g.FillRect(isChosen ? on : IColor::Opaque(grey, grey, grey), r);
      g.DrawRect(isChosen ? lit : IColor::Opaque(110, 110, 110), r, isChosen || isHovered ? 2 : 1);
      for (int i = 0; i <= 16; ++i) {
        const float t = float(i) / 16;
        const float level = FadeCurveValue(FadeCurve(curve), fadeOut ? 1 - t : t);
        const float x = r.L + 3 + (r.Width() - 6) * t;
        // Leaves ten pixels at the bottom for the name and two at the top: in a cell 32 high, the
        // curve has 20 for its rise.
        const float y = r.B - 10 - (r.Height() - 12) * level;
        i == 0 ? g.PathMoveTo(x, y) : g.PathLineTo(x, y);
      }
      g.PathStroke(isChosen ? lit : IColor{200, 180, 180, 180}, 1.5f);
      g.DrawText(Bold(9, isChosen ? kWhite : IColor{220, 200, 200, 200}), kNames[curve],
                 {r.L, r.B - 10, r.R, r.B - 1});
    }
  }
}

}  // namespace zarvine
