#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ui/kit/NewsClient.h"
#include "ui/kit/Overlay.h"
#include "ui/kit/ScrollColumn.h"

namespace zarvine {

// The maker's news on a card over the whole editor.
class AnnouncerOverlay : public Overlay {
 public:
  // `close` runs when the user is done with it.
  AnnouncerOverlay(const IRECT& r, const NewsServer& server, std::function<void()> close);

  bool closesBesideCard = true;  // by a press there

  void FetchNews();  // unless there are some, or they are on their way

  void Draw(IGraphics& g) override;
  bool IsDirty() override;  // news came
  void OnResize() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool OnKeyDown(float x, float y, const IKeyPress& key) override;

 private:
  enum Part { kOutside, kCard, kClose, kRefresh, kThumb };
  Part PartAt(float x, float y) const;
  void Hover(Part part);
  void Refresh();
  void WrapNews();

  const NewsServer mServer;
  const std::function<void()> mClose;
  IRECT mCard, mCloseBox, mRefresh, mText;
  float mHeader = 0;  // its height, and the footer's
  Part mHovered = kOutside;
  ScrollColumn mScroll{ScrollColumn::Track::kJumps, 22};
  int mShownNews = -1;              // by its number
  std::vector<std::string> mLines;  // of the text at its width
  std::string mWrapped;             // that they are made of
};

}  // namespace zarvine
