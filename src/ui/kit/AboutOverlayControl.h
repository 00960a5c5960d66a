#pragma once

#include <functional>
#include <string>

#include "ui/kit/Overlay.h"

namespace zarvine {

// Who made this, and which version it is: on a card over the whole editor.
class AboutOverlayControl : public Overlay {
 public:
  // Without a `page` there is no link. `close` runs when the user is done with it.
  AboutOverlayControl(const IRECT& r, const std::string& title, const std::string& page,
                      std::function<void()> close);

  void Draw(IGraphics& g) override;
  void OnResize() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override { HoverLink(false); }
  bool OnKeyDown(float x, float y, const IKeyPress& key) override;
  void Hide(bool hide) override;

 private:
  void HoverLink(bool hovered);

  const std::string mTitle, mPage;
  const std::function<void()> mClose;
  IRECT mCard, mLink;
  bool mLinkHovered = false;
};

}  // namespace zarvine
