#include "ui/main/PanelScroll.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

PanelScroll::IRECT SectionArea(int oscillator, int section) {
  const float left = BlockLeft(oscillator);
  return {left, kSectionTops[section], left + kBlockWidth, kSectionTops[section + 1]};
}

void PanelScroll::SetView(const IRECT& view) {
  mView = view;
  mX.SetMost(std::max(kStripWidth - mView.Width(), 0.0f));
  mY.SetMost(std::max(kContentHeight - mView.Height(), 0.0f));
  mZoomOffset = std::clamp(mZoomOffset, 0.0f, ZoomOverflow());
}

PanelScroll::IRECT PanelScroll::Viewport() const {
  return mView.Width() > 2 * kBar + 1 ? mView.Grow(-kBar, 0) : mView;
}

PanelScroll::IRECT PanelScroll::ZoomPort() const {
  const IRECT port = Viewport();
  return port.Width() > 4 * kCross ? IRECT{port.L + kCross, port.T, port.R - kBar, port.B} : port;
}

// ---- Offsets ----

void PanelScroll::MoveTo(float x, float y) {
  mX.MoveTo(x);
  mY.MoveTo(y);
}

bool PanelScroll::IsMoving() const { return mX.IsMoving() || mY.IsMoving(); }

bool PanelScroll::Step() {
  const float x = X(), y = Y();
  mX.Step();
  mY.Step();
  return X() != x || Y() != y;
}

int PanelScroll::Oscillator() const {
  if (zoom >= 0) return zoom / kBlockSections;
  return std::clamp(int(std::lround(mX.current / kBlockPitch)), 0, kOscillators - 1);
}

int PanelScroll::Section() const {
  if (zoom >= 0) return zoom % kBlockSections;
  const auto distance = [y = mY.current + kStripTop](float top) { return std::abs(top - y); };
  return int(std::min_element(kSectionTops, kSectionTops + kBlockSections,
                              [&](float a, float b) { return distance(a) < distance(b); }) -
             kSectionTops);
}

// ---- Zoom ----

void PanelScroll::ZoomInto(int id) {
  zoom = id;
  mZoomOffset = 0;
}

float PanelScroll::ZoomScale() const { return zoom < 0 ? 1 : ZoomPort().Width() / kBlockWidth; }

float PanelScroll::ZoomOverflow() const {
  if (zoom < 0) return 0;
  const float height = SectionArea(Oscillator(), Section()).Height() * ZoomScale();
  return std::max(height - Viewport().Height(), 0.0f);
}

bool PanelScroll::SetZoomOffset(float offset) {
  offset = std::clamp(offset, 0.0f, ZoomOverflow());
  if (std::abs(offset - mZoomOffset) <= 0.001f) return false;
  mZoomOffset = offset;
  return true;
}

PanelScroll::IRECT PanelScroll::Map(const IRECT& r) const {
  if (zoom < 0) return r.Move(-X(), mView.T - kStripTop - Y());
  const IRECT area = SectionArea(Oscillator(), Section()), port = ZoomPort();
  const float scale = ZoomScale();
  const float top =
      port.T + std::max(port.Height() - area.Height() * scale, 0.0f) / 2 - mZoomOffset;
  const auto x = [&](float at) { return port.L + (at - area.L) * scale; };
  const auto y = [&](float at) { return top + (at - area.T) * scale; };
  return {x(r.L), y(r.T), x(r.R), y(r.B)};
}

}  // namespace zarvine
