#include "ui/main/BottomKeyboardOctaveButton.h"

#include <algorithm>
#include <string>

#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr int kFlashMs = 220;
constexpr float kLeastPixels = 6;  // of a text's size

struct Look {
  IColor fill, frame;
  float frameWidth;
  IColor mark;
};
constexpr Look kPressed{{255, 0, 155, 215}, {255, 155, 245, 255}, 2.4f, kWhite};
constexpr Look kHovered{{255, 55, 65, 75}, {255, 0, 190, 235}, 1.8f, kWhite};
constexpr Look kAvailable{{255, 30, 34, 40}, {255, 75, 80, 88}, 1, {255, 205, 210, 220}};
constexpr Look kUnavailable{{255, 30, 34, 40}, {255, 75, 80, 88}, 1, {255, 85, 88, 94}};

}  // namespace

BottomKeyboardOctaveButton::BottomKeyboardOctaveButton(const IRECT& r, Zarvine& plugin,
                                                       int direction, Kind kind)
    : IControl(r), mPlugin(plugin), mDirection(direction < 0 ? -1 : 1), mKind(kind) {
  mWantsMultiTouch = true;
  mDblAsSingleClick = true;
}

bool BottomKeyboardOctaveButton::IsActionAvailable() const {
  if (mKind == kShift) return mPlugin.editor->computerKeyboard.CanShiftOctave(mDirection);
  const ForwardingKeyboardControl* keyboard = mPlugin.editor->keyboardControl;
  return keyboard && keyboard->CanChangeOctaveCount(mDirection);
}

void BottomKeyboardOctaveButton::OnMouseDown(float, float, const IMouseMod&) {
  if (!IsActionAvailable()) return;
  mPressed = true;
  StartAnimation(
      [this](IControl*) {
        if (AnimationProgress() < 1) return;
        mPressed = false;
        OnEndAnimation();
      },
      kFlashMs);
  if (mKind == kShift) {
    mPlugin.editor->computerKeyboard.ShiftOctave(mDirection);
  } else {
    mPlugin.editor->computerKeyboard.ChangeOctaveCount(mDirection);
  }
}

void BottomKeyboardOctaveButton::OnMouseOver(float x, float y, const IMouseMod& mod) {
  IControl::OnMouseOver(x, y, mod);
  GetUI()->SetMouseCursor(IsActionAvailable() ? Cursor::Hand : Cursor::Arrow);
}

void BottomKeyboardOctaveButton::OnMouseOut() {
  IControl::OnMouseOut();
  GetUI()->SetMouseCursor();
}

void BottomKeyboardOctaveButton::Draw(IGraphics& g) {
  const bool isAvailable = IsActionAvailable();
  const Look& look = mPressed                      ? kPressed
                     : isAvailable && mMouseIsOver ? kHovered
                     : isAvailable                 ? kAvailable
                                                   : kUnavailable;
  const float width = mRECT.Width(), height = mRECT.Height();
  g.FillRect(look.fill, mRECT);
  g.DrawRect(look.frame, mRECT.Grow(-look.frameWidth / 2), look.frameWidth);

  const float halfWidth = std::clamp(0.22f * width, 2.5f, 7.f);
  const float halfHeight = std::clamp(0.15f * height, 3.5f, 8.f);
  const float x = mRECT.CentreX();
  const float y = mKind == kShift ? mRECT.CentreY() : mRECT.T + 0.68f * height;
  const float tip = x + halfWidth * float(mDirection), back = x - halfWidth * float(mDirection);
  g.PathMoveTo(back, y - halfHeight);
  g.PathLineTo(tip, y);
  g.PathLineTo(back, y + halfHeight);
  g.PathStroke(look.mark, 2.2f);

  if (mKind == kShift) return;
  const ForwardingKeyboardControl* keyboard = mPlugin.editor->keyboardControl;
  const int octaves = keyboard ? keyboard->OctaveCount() : ForwardingKeyboardControl::kMostOctaves;
  IText style = Bold(std::clamp(0.24f * width, 6.f, 9.f), look.mark);
  std::string text = std::to_string(octaves) + " OCT";
  if (style.size * g.TotalScale() < kLeastPixels) {  // the number alone has room to be read
    text = std::to_string(octaves);
    style.size = std::min(0.65f * width, 14.f);
  }
  if (g.MeasureText(style, text).width > width) return;  // in narrow windows
  g.DrawText(style, text, {mRECT.L, mRECT.T + 1, mRECT.R, mRECT.T + 0.42f * height});
}

}  // namespace zarvine
