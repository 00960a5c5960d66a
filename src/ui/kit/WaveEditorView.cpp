#include "ui/kit/WaveEditorView.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {

constexpr float kInset = 10;      // of the wave in the plot
constexpr double kMargin = 0.05;  // that can be seen above and below full levels

}  // namespace

float WaveEditorView::ToX(double position) const {
  return plot.L + kInset + float((position - scrollX) * zoomX) * (plot.Width() - 2 * kInset);
}
float WaveEditorView::ToY(double value) const {
  return plot.CentreY() - float((value - scrollY) * zoomY) * (plot.Height() - 2 * kInset) / 2;
}
double WaveEditorView::PositionAt(float x) const {
  return double((x - plot.L - kInset) / (plot.Width() - 2 * kInset)) / zoomX + scrollX;
}
double WaveEditorView::ValueAt(float y) const {
  return double((plot.CentreY() - y) / (plot.Height() - 2 * kInset) * 2) / zoomY + scrollY;
}

void WaveEditorView::Reset() {
  zoomX = zoomY = 1;
  scrollX = scrollY = 0;
}

double WaveEditorView::HiddenY() const { return std::max(0.01, 1 - 1 / zoomY); }

void WaveEditorView::Clamp() {
  zoomX = std::max(zoomX, 1.0);
  zoomY = std::max(zoomY, 1.0);
  scrollX = std::clamp(scrollX, 0.0, HiddenX());
  const double most = zoomY > 1 ? 1 + kMargin - 1 / zoomY : 0;
  scrollY = std::clamp(scrollY, -most, most);
}

void WaveEditorView::Place(double position, double value, float x, float y) {
  scrollX += position - PositionAt(x);
  scrollY += value - ValueAt(y);
  Clamp();
}

void WaveEditorView::ZoomTo(double newZoomX, double newZoomY, float x, float y) {
  const double position = PositionAt(x), value = ValueAt(y);
  zoomX = std::max(newZoomX, 1.0);
  zoomY = std::max(newZoomY, 1.0);
  Place(position, value, x, y);
}

void WaveEditorView::Move(float dX, float dY) {
  scrollX -= double(dX) / (double(plot.Width()) * zoomX);
  scrollY += double(dY) / (double(plot.Height()) * zoomY / 2);
  Clamp();
}

// ---- Scroll bars ----

IRECT WaveEditorView::TrackX() const {
  const float top = plot.B + scrollBarGap;
  return {plot.L, top, plot.R, top + 12};
}
IRECT WaveEditorView::TrackY() const { return {plot.R + 2, plot.T, plot.R + 14, plot.B}; }

IRECT WaveEditorView::ThumbX() const {
  const IRECT track = TrackX();
  const float width = std::max(30.0f, track.Width() / float(zoomX));
  const double part = HiddenX() > 0.001 ? scrollX / HiddenX() : 0;
  const float left = track.L + (track.Width() - width) * float(part);
  return {left, track.T, left + width, track.B};
}

IRECT WaveEditorView::ThumbY() const {
  const IRECT track = TrackY();
  const float height = std::max(30.0f, track.Height() / float(zoomY));
  const double part = std::clamp(1 - (HiddenY() + scrollY) / (2 * HiddenY()), 0.0, 1.0);
  const float top = track.T + (track.Height() - height) * float(part);
  return {track.L, top, track.R, top + height};
}

void WaveEditorView::JumpToX(float x) {
  scrollX = double((x - plot.L) / plot.Width()) - 0.5 / zoomX;
  Clamp();
}
void WaveEditorView::JumpToY(float y) {
  scrollY = (1 - 2 * double((y - plot.T) / plot.Height())) * HiddenY();
  Clamp();
}
void WaveEditorView::DragThumbX(float dX) {
  const float way = TrackX().Width() - ThumbX().Width();
  if (way > 0) scrollX += double(dX / way) * HiddenX();
  Clamp();
}
void WaveEditorView::DragThumbY(float dY) {
  const float way = TrackY().Height() - ThumbY().Height();
  if (way > 0) scrollY -= 2 * double(dY / way) * HiddenY();
  Clamp();
}

bool WavePinch::Follow(const IGestureInfo& info, WaveEditorView& view, double mostZoom) {
  using State = IGestureInfo::State;
  constexpr float kJump = 80;  // other fingers have taken over
  if (info.state == State::Ended || info.state == State::Cancelled) {
    active = false;
    return false;
  }
  const float middle = std::clamp(info.x, view.plot.L + 10, view.plot.R - 10);
  const bool begins = !active;
  if (begins) *this = {true, view.zoomX, std::clamp(view.PositionAt(middle), 0.0, 1.0), middle};
  if (std::abs(middle - x) > kJump) {
    active = false;
    return false;
  }
  x = middle;
  if (info.state == State::InProgress) {
    view.zoomX = std::clamp(zoom * (info.scale > 0.001f ? info.scale : 1), 1.0, mostZoom);
    view.Place(place, 0, x, view.plot.CentreY());
  }
  return begins;
}

}  // namespace zarvine
