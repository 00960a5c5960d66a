#include "ui/main/CornerButtons.h"

#include <algorithm>

#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace {

void DrawCornerButton(IGraphics& g, const IRECT& r, const char* label,
                      const ButtonColours& colours) {
  const float k = CompactScale(r);
  g.FillRect(colours.fill, r);
  g.DrawRect(colours.outline, r, 1.2f * k);
  const float size = FitCompactLabelFontSize(g, r, label, 12 * k, 6);
  g.DrawText({.size = size, .colour = colours.content, .font = "Roboto-Bold"}, label, r);
}

const IColor kWhite = IColor::Opaque(255, 255, 255);

}  // namespace

bool MidiSeqButton::IsHit(float x, float y) const {
  return CompactButton::IsHit(x, y) && !IsModalOverlayOpen(*this);
}

void MidiSeqButton::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).ShowMidiSequencer();
}

void MidiSeqButton::Draw(IGraphics& g) {
  if (IsModalOverlayOpen(*this)) return;
  const Transport& transport = PluginOf(*this).transport;
  const bool hovered = mMouseIsOver;
  ButtonColours colours{hovered ? IColor{230, 50, 50, 50} : IColor{200, 40, 40, 40},
                        hovered ? IColor::Opaque(140, 140, 140) : IColor{220, 100, 100, 100},
                        hovered ? kWhite : IColor{240, 200, 200, 200}};
  if (transport.playing || transport.recordingTrack >= 0) {
    colours = {hovered ? IColor{230, 25, 80, 45} : IColor{200, 18, 62, 35},
               hovered ? IColor::Opaque(90, 230, 140) : IColor{220, 60, 190, 100},
               hovered ? kWhite : IColor{240, 220, 250, 230}};
  }
  DrawCornerButton(g, mRECT, transport.playing ? "PLAYING" : "MIDI SEQ", colours);
}

bool VideoSynthButton::IsHit(float x, float y) const {
  return CompactButton::IsHit(x, y) && !IsModalOverlayOpen(*this);
}

void VideoSynthButton::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).SayNotHereYet("The video synth");
}

void VideoSynthButton::Draw(IGraphics& g) {
  if (IsModalOverlayOpen(*this)) return;
  DrawCornerButton(g, mRECT, "V.SYNTH",
                   {mMouseIsOver ? IColor{230, 25, 65, 75} : IColor{200, 40, 40, 40},
                    mMouseIsOver ? IColor::Opaque(100, 230, 220) : IColor{220, 100, 100, 100},
                    mMouseIsOver ? kWhite : IColor{240, 200, 200, 200}});
}

}  // namespace zarvine
