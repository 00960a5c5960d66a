/*
 * Shows what the shared NewsClient holds, wrapped and scrollable between a header and a footer of
 * equal height. OnResize places the parts and discards the wrapped text; Draw has WrapNews fetch
 * the current text, wrap it if needed and tell mScroll how high it is. News that come later need
 * no callback, because IsDirty compares their number with the one last shown. Presses and hovering
 * share PartAt, so what lights up is also what reacts.
 */
#include "ui/kit/AnnouncerOverlay.h"

#include <algorithm>
#include <utility>

#include "framework/graphics/WrapText.h"
#include "ui/kit/Card.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

constexpr float kLineHeight = 52, kEmptyLineHeight = 36;
const IText kBody{.size = 35,
                  .colour = IColor::Opaque(225, 225, 230),
                  .align = Align::Left,
                  .valign = VAlign::Top};

// WrapNews adds these heights up and Draw steps by them; if the two differed, the scroll range
// wouldn't fit the text.
float HeightOf(const std::string& line) { return line.empty() ? kEmptyLineHeight : kLineHeight; }

}  // namespace

AnnouncerOverlay::AnnouncerOverlay(const IRECT& r, const NewsServer& server,
                                   std::function<void()> close)
    : Overlay(r), mServer(server), mClose(std::move(close)) {
  mDblAsSingleClick = true;
}

void AnnouncerOverlay::FetchNews() {
  const NewsClient& client = NewsClient::Get();
  // Showing the card again thus neither throws away loaded news nor starts a second fetch.
  if (!client.LatestNews().loaded && !client.IsFetchingNews()) Refresh();
}

void AnnouncerOverlay::Refresh() {
  NewsClient::Get().StartNewsFetch(mServer);
  mScroll.ScrollTo(0);
  SetDirty(false);
}

bool AnnouncerOverlay::IsDirty() {
  // Stays true until WrapNews, called from Draw, has taken over the new number.
  return IControl::IsDirty() || mShownNews != NewsClient::Get().LatestNews().number;
}

void AnnouncerOverlay::OnResize() {
  // In an editor of 1000 by 700, the shares of 750 and 560 are cut to 680 and 540, and the header
  // then gets its full 46.
  const float width = std::clamp(0.75f * mRECT.Width(), 280.0f, 680.0f);
  const float height = std::clamp(0.8f * mRECT.Height(), 220.0f, 540.0f);
  mCard = CardRect(mRECT, width, height);
  mHeader = std::min(0.2f * mCard.Height(), 46.0f);
  const float box = std::min(mHeader, 44.0f);
  mCloseBox = {mCard.R - box, mCard.T, mCard.R, mCard.T + box};
  const float buttonWidth = std::min(0.4f * mCard.Width(), 120.0f);
  const float buttonHeight = std::min(0.75f * mHeader, 30.0f);
  const float x = mCard.CentreX(), y = mCard.B - mHeader / 2;
  mRefresh = {x - buttonWidth / 2, y - buttonHeight / 2, x + buttonWidth / 2, y + buttonHeight / 2};
  mText = {mCard.L + 16, mCard.T + mHeader + 6, mCard.R - 16, mCard.B - mHeader - 6};
  // The width may be another now, but WrapNews compares only the text. As that is never empty, an
  // empty mWrapped makes it wrap again.
  mWrapped.clear();
}

// Anew only when it changed: a long text takes a while.
void AnnouncerOverlay::WrapNews() {
  const NewsClient& client = NewsClient::Get();
  const NewsClient::News& news = client.LatestNews();
  // A running fetch comes first, so its message replaces older news until it is done.
  const std::string text =
      client.IsFetchingNews() ? "Fetching news and updates from the server..."
      : news.text.empty() ? "No news messages available right now. Click Refresh to check again."
                          : news.text;
  if (std::exchange(mShownNews, news.number) != news.number) mScroll.ScrollTo(0);
  // mWrapped keeps the text as it came, with carriage returns, because the next comparison is with
  // the raw text again.
  if (text != mWrapped) {
    mWrapped = text;
    std::string plain = text;
    std::erase(plain, '\r');
    // Draw leaves 4 on the left and 20 on the right, so lines are wrapped 2 narrower than their
    // place.
    mLines = WrapText(*GetUI(), kBody, plain, mText.Width() - 26);
  }
  // Draw starts 4 below the top of mText; the other 4 are room under the last line.
  float height = 8;
  for (const std::string& line : mLines) height += HeightOf(line);
  mScroll.Place(mText, {mCard.R - 13, mText.T + 2, mCard.R - 5, mText.B - 2}, height);
}

void AnnouncerOverlay::Draw(IGraphics& g) {
  DrawCard(g, mRECT, mCard);
  const IText title = Bold(std::clamp(0.48f * mHeader, 14.0f, 20.0f), kWhite);
  g.DrawText(title, "Zarvine News & Updates",
             {mCard.L + 6, mCard.T, mCard.R - 6, mCard.T + mHeader});
  DrawCloseBox(g, mCloseBox, mHovered == kClose);
  for (const float y : {mCard.T + mHeader, mCard.B - mHeader}) {
    g.DrawLine(kCardLine, mCard.L + 1, y, mCard.R - 1, y);
  }
  g.FillRoundRect(mHovered == kRefresh ? IColor::Opaque(100, 100, 115) : IColor::Opaque(65, 65, 75),
                  mRefresh, 4);
  g.DrawRoundRect(IColor::Opaque(160, 160, 175), mRefresh, 4);
  g.DrawText(Bold(14, kWhite), "REFRESH", mRefresh);
  if (mText.Height() <= 10 || mText.Width() <= 20) return;

  // Has to come before Offset() is read, since it may scroll to the top and sets the scroll range.
  WrapNews();
  g.PathClipRegion(mText);
  float y = mText.T + 4 - mScroll.Offset();
  for (const std::string& line : mLines) {
    const IRECT place{mText.L + 4, y, mText.R - 20, y + HeightOf(line)};
    // Lines out of sight aren't drawn, but still move y on for those below.
    if (!line.empty() && place.Intersects(mText)) g.DrawText(kBody, line, place);
    y = place.B;
  }
  // The bar lies to the right of mText, so the clipping has to end before it is drawn.
  g.PathClipRegion();
  mScroll.DrawBar(g, mHovered == kThumb);
}

AnnouncerOverlay::Part AnnouncerOverlay::PartAt(float x, float y) const {
  // The smaller parts are tested first: the close box and the button lie on the card, which would
  // otherwise claim them.
  if (mCloseBox.Contains(x, y)) return kClose;
  if (mRefresh.Contains(x, y)) return kRefresh;
  if (mScroll.IsOnThumb(x, y)) return kThumb;
  return mCard.Contains(x, y) ? kCard : kOutside;
}

void AnnouncerOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  const Part part = PartAt(x, y);
  if (part == kClose || (part == kOutside && closesBesideCard)) return mClose();
  if (part == kRefresh) return Refresh();
  if (mScroll.Press(x, y)) SetDirty(false);
}

void AnnouncerOverlay::OnMouseDrag(float, float y, float, float, const IMouseMod&) {
  if (mScroll.Drag(y)) SetDirty(false);
}

void AnnouncerOverlay::OnMouseUp(float, float, const IMouseMod&) {
  mScroll.Release();
  SetDirty(false);
}

void AnnouncerOverlay::OnMouseWheel(float, float, const IMouseMod&, float d) {
  // A positive d moves towards the top, 50 units for each 1.
  mScroll.ScrollBy(-50 * d);
  SetDirty(false);
}

void AnnouncerOverlay::Hover(Part part) {
  if (std::exchange(mHovered, part) != part) SetDirty(false);
}

void AnnouncerOverlay::OnMouseOver(float x, float y, const IMouseMod&) { Hover(PartAt(x, y)); }
void AnnouncerOverlay::OnMouseOut() { Hover(kOutside); }

bool AnnouncerOverlay::OnKeyDown(float, float, const IKeyPress& key) {
  if (key.code == IKeyPress::kEscape) {
    mClose();
    return true;
  }
  // With 436 of text height a page is about 349, so more than one line of the old view stays
  // visible.
  const float page = 0.8f * mText.Height();
  const float distance = key.code == IKeyPress::kUp         ? -45
                         : key.code == IKeyPress::kDown     ? 45
                         : key.code == IKeyPress::kPageUp   ? -page
                         : key.code == IKeyPress::kPageDown ? page
                                                            : 0;
  // With nothing to scroll the key counts as unhandled.
  if (distance == 0 || !mScroll.CanScroll()) return false;
  mScroll.ScrollBy(distance);
  SetDirty(false);
  return true;
}

}  // namespace zarvine
