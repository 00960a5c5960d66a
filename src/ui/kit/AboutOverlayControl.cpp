/*
 * Lays out a card whose text rows hang at fixed distances from its lower edge, while the picture
 * takes the height that is left above them. OnResize sets the card and, if there is a page, the
 * link's rectangle, which drawing, presses and hovering all go by. A press on the link opens the
 * page; a press anywhere else, or Escape, calls mClose, and hiding is left to whoever gave it.
 */
#include "ui/kit/AboutOverlayControl.h"

#include <algorithm>
#include <utility>

#include "ui/kit/Card.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/Wordmark.h"

namespace zarvine {

AboutOverlayControl::AboutOverlayControl(const IRECT& r, const std::string& title,
                                         const std::string& page, std::function<void()> close)
    : Overlay(r), mTitle(title), mPage(page), mClose(std::move(close)) {
  mDblAsSingleClick = true;
}

void AboutOverlayControl::OnResize() {
  mCard = CardRect(mRECT, 500, 560);
  if (!mPage.empty()) mLink = {mCard.L, mCard.B - 146, mCard.R, mCard.B - 118};
}

void AboutOverlayControl::Draw(IGraphics& g) {
  DrawCard(g, mRECT, mCard);
  const float down = mPage.empty() ? 44 : 0;  // into the room of the link
  // Both distances count upwards from the card's lower edge: row(218, 186) is 32 high and ends 186
  // above it, or 142 without a link.
  const auto row = [&](float top, float bottom) {
    return IRECT{mCard.L, mCard.B - top + down, mCard.R, mCard.B - bottom + down};
  };
  // On a card 560 high with a link this leaves 560 - 232 - 16 - 16 = 296. On a very low card the
  // max makes the height negative, and the check below drops the picture and its line.
  const IRECT picture{mCard.L + 16, mCard.T + 16, mCard.R - 16,
                      std::max(mCard.B - 232 + down, mCard.T) - 16};
  if (picture.Height() > 40) {
    const float name = 0.16f * picture.Height();
    DrawMakerSign(g, {picture.L, picture.T, picture.R, picture.B - 1.5f * name});
    DrawWordmark(g, {picture.L, picture.B - 1.2f * name, picture.R, picture.B - 0.2f * name},
                 "QUENDRY", kWhite);
    const float line = mCard.B - 226 + down;
    g.DrawLine(kCardLine, mCard.L + 20, line, mCard.R - 20, line);
  }
  g.DrawText(Bold(24, kWhite), mTitle, row(218, 186));
  g.DrawText({.size = 16, .colour = IColor::Opaque(200, 200, 200)}, "Made by Quendry",
             row(178, 154));
  if (!mPage.empty()) {
    const IText style{
        .size = 20,
        .colour = mLinkHovered ? IColor::Opaque(130, 215, 255) : IColor::Opaque(80, 180, 255)};
    g.DrawText(style, mPage, mLink);
    if (mLinkHovered) {
      // The link's rectangle is as wide as the card, so the underline takes its ends from the
      // measured text.
      const float half = g.MeasureText(style, mPage).width / 2, x = mLink.CentreX();
      g.DrawLine(style.colour, x - half, mLink.B - 2, x + half, mLink.B - 2, 1.2f);
    }
  }
  g.DrawText({.size = 18, .colour = {150, 200, 200, 200}}, "Click anywhere to close",
             {mCard.L, mCard.B - 36, mCard.R, mCard.B - 12});
}

void AboutOverlayControl::OnMouseDown(float x, float y, const IMouseMod&) {
  if (mLink.Contains(x, y)) {
    GetUI()->OpenURL(mPage);
  } else {
    mClose();
  }
}

void AboutOverlayControl::HoverLink(bool hovered) {
  // Goes on only when the state changes, so that mere mouse moves cause neither a new cursor nor a
  // redraw.
  if (std::exchange(mLinkHovered, hovered) == hovered) return;
  GetUI()->SetMouseCursor(hovered ? Cursor::Hand : Cursor::Arrow);
  SetDirty(false);
}

void AboutOverlayControl::OnMouseOver(float x, float y, const IMouseMod&) {
  HoverLink(mLink.Contains(x, y));
}

bool AboutOverlayControl::OnKeyDown(float, float, const IKeyPress& key) {
  if (key.code != IKeyPress::kEscape) return false;
  mClose();
  return true;
}

void AboutOverlayControl::Hide(bool hide) {
  // Puts the arrow cursor back and clears the highlight, or the card would come up with its link
  // lit the next time.
  if (hide) HoverLink(false);
  IControl::Hide(hide);
}

}  // namespace zarvine
