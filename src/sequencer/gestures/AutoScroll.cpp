#include "sequencer/gestures/AutoScroll.h"

#include <algorithm>
#include <cmath>

#include "framework/core/Clock.h"
#include "sequencer/MidiSeqOverlay.h"

namespace zarvine {

namespace {

// Scaled units.
constexpr float kZone = 28;         // beside an edge
constexpr float kClearOfZone = 15;  // so far from it, the pointer has left it
constexpr float kFurther = 4, kLeastDistance = 8;

constexpr float kSlowest = 0.25f, kFastest = 2.5f;
constexpr float kSpansPerSecond = 0.03f * 60, kRowsPerSecond = 0.35f * 60;

IRECT ScrollArea(const SeqLayout& layout) {
  const IRECT seen = layout.ContentRectBelowRuler();
  return {layout.TimelineLeft(), seen.T, layout.TimelineRight(), seen.B};
}

}  // namespace

void AutoScroll::Axis::Begin(float at, float low, float high, float scale) {
  *this = {at, at <= low + kZone * scale, at >= high - kZone * scale};
}

float AutoScroll::Axis::Push(float at, float low, float high, float scale) {
  const float zone = kZone * scale, clear = zone + kClearOfZone * scale;
  leftLow |= at > low + clear;
  leftHigh |= at < high - clear;
  const float beyondHigh = at - (high - zone), beyondLow = low + zone - at;
  const bool mayRise = !startedHigh || leftHigh || at > pressed + kFurther * scale;
  const bool mayFall = !startedLow || leftLow || at < pressed - kFurther * scale;
  if (beyondHigh >= 0 && mayRise) return std::clamp(beyondHigh / zone, kSlowest, kFastest);
  if (beyondLow >= 0 && mayFall) return -std::clamp(beyondLow / zone, kSlowest, kFastest);
  return 0;
}

void AutoScroll::Begin(const MidiSeqOverlay& view, float x, float y) {
  const SeqLayout& layout = view.Layout();
  const IRECT area = ScrollArea(layout);
  mAcross.Begin(x, area.L, area.R, layout.ScaleUI(1));
  mDown.Begin(y, area.T, area.B, layout.ScaleUI(1));
  mHasMoved = false;
  mLastStep = 0;
}

bool AutoScroll::Step(MidiSeqOverlay& view, float x, float y, bool inTime, bool tracks) {
  const SeqLayout& layout = view.Layout();
  const float scale = layout.ScaleUI(1);
  mHasMoved |= std::hypot(x - mAcross.pressed, y - mDown.pressed) > kLeastDistance * scale;
  if (!mHasMoved || !(inTime || tracks)) return false;
  const IRECT area = ScrollArea(layout);
  const float across = inTime ? mAcross.Push(x, area.L, area.R, scale) : 0;
  const float down = tracks ? mDown.Push(y, area.T, area.B, scale) : 0;

  // As fast when ticks come late.
  const int64_t now = iplug::Now(), before = std::exchange(mLastStep, now);
  const float seconds = before ? std::clamp(float(now - before) * 1e-9f, 0.001f, 0.05f) : 0.016f;
  if (across == 0 && down == 0) return false;
  SeqZoom& zoom = view.edit.zoom;
  const SeqZoom old = zoom;
  const float row = view.edit.noteEditorOpen ? layout.NoteRowHeight() : layout.TrackBaseHeight();
  zoom.scrollBeat += view.edit.VisibleBeatSpan() * kSpansPerSecond * across * seconds;
  zoom.scrollY += row * kRowsPerSecond * down * seconds;
  view.ArrangementChanged();
  view.Layout();  // keeps it in range
  return zoom.scrollBeat != old.scrollBeat || zoom.scrollY != old.scrollY;
}

}  // namespace zarvine
