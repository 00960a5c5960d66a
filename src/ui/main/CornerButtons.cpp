#include "ui/main/CornerButtons.h"

#include "plugin/RecordedMidi.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/overlays/VideoSampleOverlay.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

bool MidiSeqButton::IsHit(float x, float y) const {
  return CompactButton::IsHit(x, y) && !IsModalOverlayOpen(*this);
}

void MidiSeqButton::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).ShowMidiSequencer();
}

void MidiSeqButton::Draw(IGraphics& g) {
  if (IsModalOverlayOpen(*this)) return;
  const Zarvine& plugin = PluginOf(*this);
  const bool playing = plugin.transport.playing;
  const bool hovered = mMouseIsOver;
  ButtonColours colours{hovered ? IColor::Opaque(50, 50, 50) : IColor::Opaque(40, 40, 40),
                        hovered ? IColor::Opaque(140, 140, 140) : IColor::Opaque(100, 100, 100),
                        hovered ? kWhite : IColor::Opaque(200, 200, 200)};
  if (playing || plugin.recordedMidi.recording) {
    colours = {hovered ? IColor::Opaque(25, 80, 45) : IColor::Opaque(18, 62, 35),
               hovered ? IColor::Opaque(90, 230, 140) : IColor::Opaque(60, 190, 100),
               hovered ? kWhite : IColor::Opaque(220, 250, 230)};
  }
  DrawFlatButton(g, mRECT, playing ? "PLAYING" : "MIDI SEQ", colours);
}

bool VideoSynthButton::IsHit(float x, float y) const {
  return CompactButton::IsHit(x, y) && !IsModalOverlayOpen(*this);
}

void VideoSynthButton::OnMouseDown(float, float, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  auto* video = editor.Find<VideoSampleOverlay>();
  video->IsShowing(-1) ? editor.ShowOverlay(video, false) : video->ShowAll();
}

void VideoSynthButton::Draw(IGraphics& g) {
  if (IsModalOverlayOpen(*this)) return;
  DrawFlatButton(g, mRECT, "V.SYNTH",
                 {mMouseIsOver ? IColor::Opaque(25, 65, 75) : IColor::Opaque(40, 40, 40),
                  mMouseIsOver ? IColor::Opaque(100, 230, 220) : IColor::Opaque(100, 100, 100),
                  mMouseIsOver ? kWhite : IColor::Opaque(200, 200, 200)});
}

bool UnfocusButton::IsShown() const {
  return PluginOf(*this).HasFocusedOscillator() && !IsModalOverlayOpen(*this);
}

bool UnfocusButton::IsHit(float x, float y) const {
  return CompactButton::IsHit(x, y) && IsShown();
}

void UnfocusButton::OnMouseDown(float, float, const IMouseMod&) {
  PluginOf(*this).ClearOscillatorFocus();
}

void UnfocusButton::Draw(IGraphics& g) {
  if (!IsShown()) return;
  DrawFlatButton(g, mRECT, "UNFOCUS",
                 {mMouseIsOver ? IColor::Opaque(55, 30, 35) : IColor::Opaque(38, 22, 26),
                  mMouseIsOver ? IColor::Opaque(255, 130, 150) : IColor::Opaque(230, 80, 120),
                  mMouseIsOver ? kWhite : IColor::Opaque(230, 230, 235)});
}

}  // namespace zarvine
