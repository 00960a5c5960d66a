#pragma once

#include <cstdint>
#include <optional>

#include "ui/kit/HintSource.h"
#include "ui/kit/Toolkit.h"
#include "ui/main/EdgeScroll.h"
#include "ui/main/PanelScroll.h"

namespace zarvine {

// The view onto the strip of oscillator blocks. It moves, zooms, hides and shows the blocks'
// controls, which are attached beneath it; its own are the two rows of tabs at the edges, which are
// scroll bars as well, and a cross that ends the zoom.
class PluginScrollControl : public IControl, public HintSource {
 public:
  explicit PluginScrollControl(const IRECT& r);

  // Places all children. Without `force` those that stay where they are aren't touched.
  void UpdateChildLayout(bool force = false);
  void ScrollToOscillator(int oscillator);
  void ScrollToSection(int section);
  void ToggleZoom(int section);  // see PanelScroll::zoom; of the one that is zoomed, ends it
  // By a press there. The second one of a double click doesn't reach what has come under it.
  void ToggleZoomAt(float x, float y, int section);
  // While a link is dragged: scrolls when the pointer rests near an edge. `from`: where the drag
  // began, -1 unknown. True: it moved.
  bool AutoScrollNearEdges(float x, float y, float fromX, float fromY);
  void ResetAutoScroll() { mEdges.Reset(); }

  const PanelScroll& Scroll() const { return mScroll; }
  void BeginPan(float x, float y);  // as with Alt

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override { OnMouseDown(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsHit(float x, float y) const override;
  bool IsScrollHit(float x, float y) const override { return IsHit(x, y); }
  void OnResize() override;
  void Draw(IGraphics& g) override;
  std::optional<int> HintIdAt(float x, float y) const override;

 private:
  enum class Press { kNone, kPan, kOscillatorBar, kSectionBar, kZoomBar };

  // ---- Where the panel's own parts are
  IRECT OscillatorBar() const;  // absent when everything fits
  IRECT SectionBar() const;
  IRECT OscillatorTab(int oscillator) const;
  IRECT SectionTab(int section) const;
  IRECT OscillatorThumb() const;
  IRECT SectionThumb() const;
  IRECT ZoomThumb() const;
  IRECT CloseButton() const;  // absent without zoom
  int OscillatorTabAt(float x, float y) const;
  int SectionTabAt(float x, float y) const;

  void Glide();         // until the targets are reached
  void FollowScroll();  // after the view moved
  void ChangeZoom(int zoom);
  bool IsSecondPress(float x, float y) const;  // of the double click that zoomed

  void DrawOscillatorTabs(IGraphics& g) const;
  void DrawOscillatorNames(IGraphics& g) const;
  void DrawRoutes(IGraphics& g) const;
  void DrawSectionTabs(IGraphics& g) const;
  void DrawSectionNames(IGraphics& g) const;
  void DrawThumb(IGraphics& g, const IRECT& r, Press bar) const;
  void DrawCloseButton(IGraphics& g) const;

  PanelScroll mScroll;
  EdgeScroll mEdges;
  Press mPress = Press::kNone;
  float mPressX = 0, mPressY = 0, mTravel = 0;
  float mOffsetX = 0, mOffsetY = 0;  // at the press
  int mPressedTab = -1;              // chosen on release unless the thumb was dragged
  float mPointerX = -1, mPointerY = -1;
  float mZoomX = -1, mZoomY = -1;  // where a press zoomed, and when
  int64_t mZoomTime = 0;
};

}  // namespace zarvine
