#pragma once

#include "spectrometer/FrequencyAxis.h"
#include "spectrometer/LiveSpectrum.h"
#include "ui/kit/HintSource.h"
#include "ui/kit/Overlay.h"
#include "ui/overlays/SpectrometerPane.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// The spectrometer: what is heard as a waterfall, over the right half of the blocks or over all of
// them. What shines through a ground that isn't black can be used as ever.
class SpectralDisplayOverlay : public Overlay, public HintSource, public IdleListener {
 public:
  SpectralDisplayOverlay(SpectrumRingBuffer& ring, SpectrometerSettings& settings);
  ~SpectralDisplayOverlay() override;

  IRECT Area(const OverlayAreas& areas) const override;
  void CloseOthers() override;
  bool CoversBlocks() const override { return false; }
  bool AllowsLinks() const override { return !mExpanded; }
  bool TakeKey(const IKeyPress& key) override;
  void OnSoundLoaded() override { Hide(true); }

  void OnAttached() override;
  void OnResize() override { mPane.Place(Body()); }
  void OnIdleTick() override;
  void Hide(bool hide) override;
  bool IsDirty() override;
  void Draw(IGraphics& g) override;

  bool IgnoresMouseAt(float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  std::string HintTextAt(float x, float y) const override;

 private:
  enum Button { kExpand, kSettings, kClose, kNone };
  struct Point {
    float x = -1, y = -1;
    bool operator==(const Point&) const = default;
  };

  IRECT Body() const;     // between header and status bar
  IRECT Picture() const;  // which stays where it is when the pane opens
  IRECT ReadoutRect() const;
  FrequencyAxis Axis() const;
  double SampleRate() const;
  IRECT Place(Button button) const;
  Button ButtonAt(float x, float y) const;
  void OpenPane(bool open);
  bool TakeColumns();  // false: none came

  void DrawPicture(IGraphics& g, const IRECT& r) const;
  void DrawFrequencyAxis(IGraphics& g, const IRECT& r) const;
  void DrawCrosshair(IGraphics& g, const IRECT& r) const;
  void DrawHeader(IGraphics& g) const;
  void DrawButton(IGraphics& g, Button button) const;
  void DrawStatusBar(IGraphics& g) const;

  SpectrometerSettings& mSettings;
  LiveSpectrum mSpectrum;
  SpectrometerPane mPane;
  bool mExpanded = false, mPaneOpen = false;
  Button mHovered = kNone;
  Point mPointer;  // over the picture; else -1, -1

  // Columns go round in the image: the next one replaces the oldest.
  int mImage = -1, mNextColumn = 0;
  SpectrumPainter::Size mSize{0, 0};
};

}  // namespace zarvine
