#pragma once

#include <algorithm>

#include "ui/kit/Overlay.h"
#include "ui/kit/WaveEditorView.h"

namespace zarvine {

// The frame that the overlays for samples share: margins and small buttons at the top right, which
// grow a little with the window.
struct OverlayFrame {
  explicit OverlayFrame(const IRECT& bounds)
      : r(bounds),
        side(std::clamp(0.035f * r.Width(), 10.0f, 30.0f)),
        edge(std::clamp(0.03f * r.Height(), 8.0f, 18.0f)),
        header(std::clamp(0.07f * r.Height(), 28.0f, 36.0f)) {}

  float HeaderButtonHeight() const { return std::max(22.0f, 0.75f * header); }
  IRECT HeaderButtonRect(int fromRight) const {
    const float width = std::clamp(0.032f * r.Width(), 24.0f, 30.0f);
    const float gap = std::clamp(0.005f * r.Width(), 3.0f, 5.0f);
    const float right = r.R - side - float(fromRight) * (width + gap);
    return {right - width, r.T + edge, right, r.T + edge + HeaderButtonHeight()};
  }
  IRECT Title(int buttons) const {
    return {r.L + side, r.T + edge, HeaderButtonRect(buttons - 1).L - 8,
            r.T + edge + HeaderButtonHeight()};
  }

  const IRECT r;
  const float side, edge, header;
};

// Above the keyboard, or over it where that would leave no room for a wave.
inline IRECT SampleOverlayArea(const OverlayAreas& areas) {
  constexpr float kLowest = 200;
  return areas.aboveKeyboard.Height() < kLowest ? areas.belowTop : areas.aboveKeyboard;
}

// Closes what would lie over an overlay for samples: the others of its kind, the performance panel,
// video and spectrometer.
void MakeRoomFor(Overlay& overlay);

void DrawOverlayBackground(IGraphics& g, const IRECT& r);

// The bar below a wave, for scrolling along it.
void DrawScrollBar(IGraphics& g, const WaveEditorView& view);

// A flat button with a text.
void DrawOverlayButton(IGraphics& g, const IRECT& r, const std::string& label, float size,
                       bool hovered, const IColor& fill = IColor::Opaque(60, 60, 60),
                       float outline = 1);

// The title of an overlay, cut to its place.
void DrawOverlayTitle(IGraphics& g, const OverlayFrame& frame, int buttons,
                      const std::string& text);

}  // namespace zarvine
