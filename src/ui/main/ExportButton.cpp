#include "ui/main/ExportButton.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "framework/core/Clock.h"
#include "plugin/Capture.h"
#include "plugin/LiveRecording.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

constexpr float kCorner = 10;
constexpr double kRecordedSeconds = 30;

IText Label(float size, const IColor& colour) { return Bold(size, colour, Align::Left); }

void DrawMicrophone(IGraphics& g, float x, float y, const IColor& colour) {
  g.FillRoundRect(colour, {x - 2.3f, y - 5.8f, x + 2.3f, y + 2.2f}, 2.3f);
  g.PathMoveTo(x - 4.5f, y - 1.8f);  // the holder, whose lowest point is at 4.2
  g.PathCubicTo(x - 4.5f, y + 6.2f, x + 4.5f, y + 6.2f, x + 4.5f, y - 1.8f);
  g.PathStroke(colour, 1.35f);
  g.DrawLine(colour, x, y + 4.2f, x, y + 7, 1.35f);
}

}  // namespace

ExportButton::ExportButton(const IRECT& r, Zarvine& plugin) : IControl(r), mPlugin(plugin) {
  mDblAsSingleClick = true;
}

void ExportButton::OnMouseDown(float, float, const IMouseMod&) { mPlugin.RecordLiveOutput(); }

bool ExportButton::IsDirty() { return IControl::IsDirty() || mPlugin.recording.armed; }

void ExportButton::Draw(IGraphics& g) { mPlugin.recording.armed ? DrawRecording(g) : DrawIdle(g); }

void ExportButton::DrawIdle(IGraphics& g) const {
  const bool lit = mMouseIsOver;
  const IRECT& r = mRECT;
  g.FillRoundRect(lit ? IColor::Opaque(110, 110, 125) : IColor::Opaque(75, 75, 85), r, kCorner);
  g.DrawRoundRect(lit ? IColor::Opaque(55, 55, 62) : IColor::Opaque(38, 38, 44), r, kCorner, 1);
  const IColor red = lit ? IColor::Opaque(255, 70, 70) : IColor::Opaque(210, 45, 45);
  const IColor grey = lit ? kWhite : IColor::Opaque(215, 215, 220);
  const IText style = Label(13, grey);
  const float y = r.CentreY();
  if (!mPlugin.IsStandalone()) {  // a host records inputs itself
    const float x = r.CentreX() - 19;
    g.FillCircle(red, x, y, 3.5f);
    IText centred = style;
    centred.align = Align::Centre;
    g.DrawText(centred, "REC", {x + 6, r.T, r.R - 4, r.B});
    return;
  }
  // Dot, text and microphone, centred together.
  constexpr float kTextAt = 11.4f, kGap = 6, kMicrophone = 9;
  const float width = g.MeasureText(style, "REC").width;
  const float left = r.CentreX() - (width + kTextAt + kGap + kMicrophone) / 2;
  const float textEnd = left + kTextAt + width;
  g.FillCircle(red, left + 3.2f, y, 3.2f);
  g.DrawText(style, "REC", {left + kTextAt, r.T, textEnd + 4, r.B});
  const float x = textEnd + kGap + kMicrophone / 2;
  DrawMicrophone(g, x, y, grey);
  if (!mPlugin.capture.micEnabled) {
    const IColor slash = lit ? IColor::Opaque(255, 75, 75) : IColor::Opaque(225, 55, 55);
    g.DrawLine(slash, x + 5.2f, y - 5.2f, x - 5.2f, y + 5.2f, 1.65f);
  }
}

void ExportButton::DrawRecording(IGraphics& g) const {
  const IRECT& r = mRECT;
  const double now = double(Now()) / 1e9;
  const float pulse = float(0.5 + 0.5 * std::sin(5.5 * now));
  for (const double start : {0.0, 0.5}) {  // two frames that grow and fade
    const float f = float(std::fmod(1.3 * now + start, 1.0));
    g.DrawRoundRect({int(150 * (1 - f) * (1 - f)), 255, 60, 60}, r.Grow(7 * f), kCorner + 2.8f * f,
                    1.2f);
  }
  const int more = mMouseIsOver ? 30 : 0;
  const int red = std::min(int(185 + 55 * pulse) + (mMouseIsOver ? 25 : 0), 255);
  const int others = int(25 + 25 * pulse) + more;
  g.FillRoundRect(IColor::Opaque(red, others, others), r, kCorner);
  const int edge = int(140 + 95 * pulse);
  g.DrawRoundRect(IColor::Opaque(255, edge, edge), r, kCorner, 1.2f + 0.6f * pulse);

  const double rate = mPlugin.GetSampleRate() > 0 ? mPlugin.GetSampleRate() : 48000;
  const double seconds = double(mPlugin.recording.written.load()) / (2 * rate);
  IRECT track{r.L + 12, r.B - 3.5f, r.R - 12, r.B - 1.5f};
  g.FillRoundRect({100, 0, 0, 0}, track, 1);
  const float done = float(std::min(seconds / kRecordedSeconds, 1.0));
  track.R = track.L + track.Width() * done;
  if (done > 0.001f) g.FillRoundRect(IColor::Opaque(255, 240, 150), track, 1);

  IText style = Label(12, kWhite);
  style.align = Align::Centre;
  char time[16];
  std::snprintf(time, sizeof time, "%d:%02d", int(seconds) / 60, int(seconds) % 60);
  const std::string text =
      mMouseIsOver ? std::string("STOP (") + time + ")" : "REC " + std::string(time);
  const IRECT room{r.L + 24, r.T, r.R - 6, r.B - 2};
  if (g.MeasureText(style, text).width > room.Width()) {  // in small windows
    return g.DrawText(style, mMouseIsOver ? "STOP" : time, {r.L, r.T, r.R, r.B - 2});
  }
  const float x = r.L + 16, y = r.CentreY() - 1;
  g.FillCircle(kWhite.WithAlpha(int(80 + 150 * pulse)), x, y, 4.5f + 2.5f * pulse);
  g.FillCircle(kWhite, x, y, 3.2f);
  g.DrawText(style, text, room);
}

}  // namespace zarvine
