#include "framework/graphics/MessageBox.h"

#include <algorithm>
#include <utility>

#include "framework/graphics/IGraphics.h"
#include "framework/graphics/WrapText.h"

namespace iplug::igraphics {

namespace {

// Sizes on the screen, in layout units at draw scale 1.
constexpr float kWidth = 400, kMargin = 24, kLineHeight = 21, kCaptionHeight = 34;
constexpr float kButtonWidth = 92, kButtonHeight = 32, kButtonGap = 10;
constexpr float kEdge = 12;  // room around the panel in a small window

const IColor kDimmed{130, 0, 0, 0};
const IColor kPanel{255, 34, 37, 45};
const IColor kPanelFrame{255, 78, 84, 98};
const IColor kCaption = IColor::Opaque(255, 255, 255);
const IColor kText = IColor::Opaque(205, 210, 220);
const IColor kFirstButton = IColor::Opaque(0, 135, 190);
const IColor kFirstButtonHovered = IColor::Opaque(0, 158, 220);
const IColor kButton = IColor::Opaque(58, 63, 75);
const IColor kButtonHovered = IColor::Opaque(76, 82, 97);

IText TextStyle(float unit) { return {.size = 16 * unit, .colour = kText, .align = Align::Left}; }

}  // namespace

MessageBox::MessageBox() : IControl({}) {
  mHide = true;
  mDblAsSingleClick = true;
}

void MessageBox::Show(const std::string& text, const std::string& caption, BoxButtons buttons,
                      BoxAnswer answer) {
  mWaiting.push_back({text, caption, buttons, std::move(answer)});
  if (mWaiting.size() == 1) ShowFirst();
}

void MessageBox::CloseAll() {
  mWaiting.clear();
  Hide(true);
}

void MessageBox::Answer(int result) {
  if (mWaiting.empty()) return;
  const Box answered = std::move(mWaiting.front());
  mWaiting.pop_front();
  ShowFirst();
  if (answered.answer) answered.answer(result);
}

void MessageBox::TakeKey(const IKeyPress& key) {
  if (key.code == IKeyPress::kEnter) Answer(mButtons.front().result);
  if (key.code == IKeyPress::kEscape) Answer(mButtons.back().result);
}

void MessageBox::ShowFirst() {
  mHovered = mPressed = -1;
  Hide(mWaiting.empty());
  if (mWaiting.empty()) return;
  SetTargetAndDrawRECTs(GetUI()->Bounds());
  // In a very small window the whole box gets smaller until its buttons can be seen.
  mUnit = 1 / GetUI()->DrawScale();
  while (LayOut() > mRECT.Height() && mUnit > 0.1f) mUnit *= 0.9f;
}

float MessageBox::LayOut() {
  const Box& box = mWaiting.front();
  const float width = std::min(kWidth * mUnit, mRECT.Width() - 2 * kEdge * mUnit);
  mLines = WrapText(*GetUI(), TextStyle(mUnit), box.text, width - 2 * kMargin * mUnit);
  const float height =
      (3 * kMargin + kCaptionHeight + kLineHeight * float(mLines.size()) + kButtonHeight) * mUnit;
  const float left = mRECT.CentreX() - width / 2, top = mRECT.CentreY() - height / 2;
  mPanel = {left, top, left + width, top + height};

  mButtons.clear();
  switch (box.buttons) {
    case kOK:
      mButtons = {{"OK", kResultOK, {}}};
      break;
    case kOKCancel:
      mButtons = {{"OK", kResultOK, {}}, {"Cancel", kResultCancel, {}}};
      break;
    case kYesNo:
      mButtons = {{"Yes", kResultYes, {}}, {"No", kResultNo, {}}};
      break;
  }
  float right = mPanel.R - kMargin * mUnit;
  const float bottom = mPanel.B - kMargin * mUnit;
  for (size_t i = mButtons.size(); i-- > 0;) {
    mButtons[i].rect = {right - kButtonWidth * mUnit, bottom - kButtonHeight * mUnit, right,
                        bottom};
    right -= (kButtonWidth + kButtonGap) * mUnit;
  }
  return height;
}

void MessageBox::OnRescale() {
  if (IsOpen()) ShowFirst();
}

void MessageBox::Draw(IGraphics& g) {
  g.FillRect(kDimmed, mRECT);
  g.DrawDropShadow(mPanel, mPanel.Grow(24 * mUnit), 4 * mUnit, 8 * mUnit, 20 * mUnit);
  g.FillRoundRect(kPanel, mPanel, 8 * mUnit);
  g.DrawRoundRect(kPanelFrame, mPanel, 8 * mUnit, mUnit);

  IText style = TextStyle(mUnit);
  IRECT line = mPanel.Grow(-kMargin * mUnit);
  line.B = line.T + 22 * mUnit;
  IText caption = style;
  caption.colour = kCaption;
  caption.font = "Roboto-Bold";
  caption.size = 18 * mUnit;
  g.DrawText(caption, mWaiting.front().caption, line);
  line = line.Move(0, kCaptionHeight * mUnit);
  line.B = line.T + kLineHeight * mUnit;
  for (const std::string& text : mLines) {
    g.DrawText(style, text, line);
    line = line.Move(0, kLineHeight * mUnit);
  }

  for (int i = 0; i < int(mButtons.size()); ++i) {
    const Button& button = mButtons[size_t(i)];
    const bool lit = i == mHovered && (mPressed < 0 || mPressed == i);
    const IColor& colour =
        i == 0 ? (lit ? kFirstButtonHovered : kFirstButton) : (lit ? kButtonHovered : kButton);
    g.FillRoundRect(colour, i == mPressed && lit ? button.rect.Grow(-mUnit) : button.rect,
                    5 * mUnit);
    g.DrawText({.size = 15 * mUnit, .colour = kCaption, .font = "Roboto-Medium"}, button.label,
               button.rect);
  }
}

int MessageBox::ButtonAt(float x, float y) const {
  const auto found = std::find_if(mButtons.begin(), mButtons.end(),
                                  [=](const Button& button) { return button.rect.Contains(x, y); });
  return found == mButtons.end() ? -1 : int(found - mButtons.begin());
}

void MessageBox::OnMouseDown(float x, float y, const IMouseMod&) {
  mHovered = mPressed = ButtonAt(x, y);
  SetDirty(false);
}

void MessageBox::OnMouseUp(float x, float y, const IMouseMod&) {
  const int pressed = std::exchange(mPressed, -1);
  SetDirty(false);
  if (pressed >= 0 && pressed == ButtonAt(x, y)) Answer(mButtons[size_t(pressed)].result);
}

void MessageBox::OnMouseOver(float x, float y, const IMouseMod&) {
  if (std::exchange(mHovered, ButtonAt(x, y)) != mHovered) SetDirty(false);
}

void MessageBox::OnMouseOut() {
  mHovered = -1;
  SetDirty(false);
}

}  // namespace iplug::igraphics
