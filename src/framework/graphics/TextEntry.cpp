/*
 * Edits one line of text on behalf of another control, the owner, which is set only while the
 * field is open. Keys and presses end up in MoveCaret, directly or through ReplaceSelection, and
 * it also scrolls the text and restarts the blinking. Caret and anchor count whole characters, not
 * bytes, and the text between them is selected. Complete hands the text to the owner; Close alone
 * drops it.
 */
#include "framework/graphics/TextEntry.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/core/Clock.h"
#include "framework/graphics/IGraphics.h"
#include "framework/os/Text.h"

namespace iplug::igraphics {

namespace {

constexpr int64_t kBlinkNs = 530'000'000;
constexpr float kPadding = 4;
const IColor kFrame = IColor::Opaque(0, 170, 225);
const IColor kSelection{150, 0, 130, 190};

// Parts a text into its characters. Control characters have no place in one line.
std::vector<std::string> Characters(std::string_view text) {
  std::vector<std::string> characters;
  while (!text.empty()) {
    const std::string_view start = text;
    const char32_t character = TakeCharacter(text);
    if (character < 32 || character == 127) continue;
    // TakeCharacter shortens the text from the front, so the difference in size is the number of
    // bytes this character took.
    characters.emplace_back(start.substr(0, start.size() - text.size()));
  }
  return characters;
}

}  // namespace

TextEntry::TextEntry() : IControl({}) { mHide = true; }

void TextEntry::Open(IControl* owner, const IText& style, const IRECT& r, const std::string& text) {
  mOwner = owner;
  mStyle = style;
  mStyle.colour = style.entryText;
  mStyle.angle = 0;
  mCharacters = Characters(text);
  mAnchor = 0;
  mEdited = false;
  // The rectangle comes before MoveCaret, which places the text in it.
  SetTargetAndDrawRECTs(r);
  Hide(false);
  // The anchor stays at 0, so all is selected and the first character typed replaces it.
  MoveCaret(int(mCharacters.size()), true);
  mOwner->SetDirty(false);
}

void TextEntry::Close() {
  // The owner is cleared first, so a second Close finds none and only hides the field again.
  if (IControl* owner = std::exchange(mOwner, nullptr)) owner->SetDirty(false);
  Hide(true);
}

void TextEntry::Complete() {
  // Close forgets the owner, and a new Open replaces the characters, so both are taken beforehand.
  IControl* owner = mOwner;
  const std::string text = Text();
  Close();  // first: the answer may open the next entry
  owner->OnTextEntryCompletion(text);
}

void TextEntry::TakeKey(const IKeyPress& key) {
  const int end = int(mCharacters.size());
  const bool selected = mCaret != mAnchor;
  switch (key.code) {
    case IKeyPress::kEnter:
      // A parameter that is only looked at stays: its text may be rounded.
      mEdited || !mOwner->GetParam() ? Complete() : Close();
      return;
    case IKeyPress::kEscape:
      Close();
      return;
    case IKeyPress::kLeft:
      // Without Shift an arrow drops the selection at its edge: caret 2 and anchor 5 lead to 2
      // with Left and to 5 with Right.
      MoveCaret(selected && !key.S ? std::min(mCaret, mAnchor) : mCaret - 1, key.S);
      return;
    case IKeyPress::kRight:
      MoveCaret(selected && !key.S ? std::max(mCaret, mAnchor) : mCaret + 1, key.S);
      return;
    case IKeyPress::kHome:
      MoveCaret(0, key.S);
      return;
    case IKeyPress::kEnd:
      MoveCaret(end, key.S);
      return;
    case IKeyPress::kBackspace:
    case IKeyPress::kDelete:
      // With nothing selected, the neighbouring character gets selected and then removed. At the
      // end of the text the clamp leaves caret and anchor equal, and nothing happens.
      if (!selected)
        mAnchor = std::clamp(mCaret + (key.code == IKeyPress::kDelete ? 1 : -1), 0, end);
      if (mCaret != mAnchor) ReplaceSelection("");
      return;
    default:
      break;
  }
  if (key.C && key.code == 'A') {
    mAnchor = 0;
    MoveCaret(end, true);
  } else if (!key.C && !Characters(key.text).empty()) {
    ReplaceSelection(key.text);
  }
}

void TextEntry::ReplaceSelection(const std::string& text) {
  // std::minmax returns references, so these names stand for mCaret and mAnchor themselves; move
  // the caret only after their last use.
  const auto [from, to] = std::minmax(mCaret, mAnchor);
  std::vector<std::string> added = Characters(text);
  // The selected characters make room: a limit of 7 with 6 characters, 2 of them selected, leaves
  // 3. A text that is already too long gives a negative room, which counts as 0.
  const int room = mOwner->mTextEntryLength - (int(mCharacters.size()) - (to - from));
  added.resize(size_t(std::clamp(room, 0, int(added.size()))));
  if (added.empty() && from == to) return;
  mCharacters.erase(mCharacters.begin() + from, mCharacters.begin() + to);
  mCharacters.insert(mCharacters.begin() + from, added.begin(), added.end());
  mEdited = true;
  MoveCaret(from + int(added.size()), false);
}

void TextEntry::MoveCaret(int position, bool keepAnchor) {
  mCaret = std::clamp(position, 0, int(mCharacters.size()));
  if (!keepAnchor) mAnchor = mCaret;
  // Restarts the blinking with a visible caret; the mouse handlers also measure their double click
  // time from here.
  mCaretMoved = Now();

  const IRECT inner = mRECT.Grow(-kPadding, 0);
  const float width = WidthOf(int(mCharacters.size())), caret = WidthOf(mCaret);
  if (width <= inner.Width()) {
    const float room = inner.Width() - width;
    mTextLeft = inner.L + (mStyle.align == Align::Left     ? 0
                           : mStyle.align == Align::Centre ? room / 2
                                                           : room);
  } else {
    // No gap at either end, and the caret in sight.
    mTextLeft = std::clamp(mTextLeft, inner.R - width, inner.L);
    // With inner 0..100, a width of 150, the caret at 130 and the text at 0, the range is
    // -130..-30; the text moves to -30 and the caret to 100.
    mTextLeft = std::clamp(mTextLeft, inner.L - caret, inner.R - caret);
  }
  SetDirty(false);
}

std::string TextEntry::Part(int from, int to) const {
  std::string part;
  for (int i = from; i < to; ++i) part += mCharacters[size_t(i)];
  return part;
}

float TextEntry::WidthOf(int count) const {
  // Measures the beginning of the text as one string, not as a sum of single characters.
  return GetUI()->MeasureText(mStyle, Part(0, count)).width;
}

int TextEntry::PositionAt(float x) const {
  int nearest = 0;
  float distance = std::fabs(x - mTextLeft);
  for (int i = 1; i <= int(mCharacters.size()); ++i) {
    const float d = std::fabs(x - mTextLeft - WidthOf(i));
    // On a tie the earlier position stays. With characters 10 wide, 16 into the text is nearest to
    // position 2.
    if (d < distance) {
      nearest = i;
      distance = d;
    }
  }
  return nearest;
}

void TextEntry::Draw(IGraphics& g) {
  const float radius = std::min(3.f, mRECT.Height() / 4);
  IColor background = mStyle.entryBackground;
  background.A = 255;  // what lies beneath would make the text hard to read
  g.FillRoundRect(background, mRECT, radius);
  // A scrolled text starts left of the field and may run past its right edge; the clip holds until
  // the frame is drawn.
  g.PathClipRegion(mRECT.Grow(-1));
  const float lineHeight = std::min(mStyle.size, mRECT.Height() - 2);
  const IRECT line{mRECT.L, mRECT.CentreY() - lineHeight / 2, mRECT.R,
                   mRECT.CentreY() + lineHeight / 2};
  if (mCaret != mAnchor) {
    const auto [from, to] = std::minmax(mCaret, mAnchor);
    g.FillRect(kSelection, {mTextLeft + WidthOf(from), line.T, mTextLeft + WidthOf(to), line.B});
  }
  IText style = mStyle;
  // mTextLeft already contains the alignment, so aligning again would shift the text away from
  // caret and selection.
  style.align = Align::Left;
  style.valign = VAlign::Middle;
  g.DrawText(style, Text(), {mTextLeft, line.T, mRECT.R, line.B});
  if (mCaretShown) {
    const float x = mTextLeft + WidthOf(mCaret);
    g.FillRect(mStyle.colour, {x - 0.5f, line.T, x + 0.75f, line.B});
  }
  g.PathClipRegion();
  g.DrawRoundRect(kFrame, mRECT.Grow(-0.5f), radius, 1);
}

void TextEntry::OnRescale() {
  // What was typed is dropped here, without a call to the owner's completion.
  if (mOwner) Close();
}

bool TextEntry::IsDirty() {
  const bool shown = (Now() - mCaretMoved) / kBlinkNs % 2 == 0;
  // Even phases show the caret: 0.6 s after a move is phase 1, hidden, and 1.1 s is phase 2,
  // shown. The exchange stands apart from the return so that Draw gets the new state even when the
  // control is dirty anyway.
  const bool blinked = std::exchange(mCaretShown, shown) != shown;
  return IControl::IsDirty() || blinked;
}

void TextEntry::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (mTargetRECT.Contains(x, y)) {
    // The second press of a double click whose first one opened the field leaves all selected.
    const bool untouched = mAnchor == 0 && mCaret == int(mCharacters.size());
    if (untouched && Now() - mCaretMoved < int64_t(mDblClickMs) * 1'000'000) return;
    MoveCaret(PositionAt(x), mod.S);
  } else if (mEdited) {
    Complete();
  } else {
    Close();
  }
}

void TextEntry::OnMouseDrag(float x, float, float, float, const IMouseMod&) {
  // A hand that isn't still leaves selected what its double click selected.
  const bool isAll = mAnchor == 0 && mCaret == int(mCharacters.size());
  if (isAll && Now() - mCaretMoved < int64_t(mDblClickMs) * 1'000'000) return;
  // A press outside may have closed the field, and a drag after it finds no owner.
  if (mOwner) MoveCaret(PositionAt(x), true);
}

void TextEntry::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  if (!mTargetRECT.Contains(x, y)) return OnMouseDown(x, y, mod);
  mAnchor = 0;
  // This also renews the time of the last move, so a slight drag right afterwards keeps all
  // selected.
  MoveCaret(int(mCharacters.size()), true);
}

}  // namespace iplug::igraphics
