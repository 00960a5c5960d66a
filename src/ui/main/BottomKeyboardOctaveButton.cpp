#include "ui/main/BottomKeyboardOctaveButton.h"

#include <algorithm>
#include <cmath>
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
  const ForwardingKeyboardControl& keys = *mPlugin.editor->keyboardControl;
  if (mKind == kCount) return keys.CanChangeOctaveCount(mDirection);
  if (!keys.ShowsAllKeys()) {
    return keys.LowKey() + 12 * mDirection >= 0 && keys.HighKey() + 12 * mDirection <= 127;
  }
  const int base = mPlugin.editor->computerKeyboard.base;
  return mDirection < 0 ? base > 0 : base < 108;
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
  mKind == kShift ? Shift() : ChangeCount();
}

// Where all keys are shown, only the letters of the computer keyboard move.
void BottomKeyboardOctaveButton::Shift() {
  const ForwardingKeyboardControl& keys = *mPlugin.editor->keyboardControl;
  const int shift = keys.ShowsAllKeys() ? 0 : 12 * mDirection;
  mPlugin.editor->computerKeyboard.base += 12 * mDirection;
  ShowKeys(keys.LowKey() + shift, keys.HighKey() + shift);
}

void BottomKeyboardOctaveButton::ChangeCount() {
  const ForwardingKeyboardControl& keys = *mPlugin.editor->keyboardControl;
  const int octaves = keys.OctaveCount() + mDirection;
  if (octaves == ForwardingKeyboardControl::kMostOctaves) return ShowKeys(0, 127);
  // Whole octaves around the middle of what is shown.
  const int span = 12 * octaves - 1;
  const double middle = (keys.LowKey() + keys.HighKey()) / 2.0;
  const int wanted = 12 * int(std::lround((middle - span / 2.0) / 12));
  const int low = std::clamp(wanted, 0, 127 - span) / 12 * 12;
  ShowKeys(low, low + span);
}

void BottomKeyboardOctaveButton::ShowKeys(int low, int high) {
  Editor& editor = *mPlugin.editor;
  ForwardingKeyboardControl& keys = *editor.keyboardControl;
  editor.computerKeyboard.StayWithin(low, high);
  if (keys.LowKey() != low || keys.HighKey() != high) {
    keys.ReleaseHeldKeys();
    keys.SetNoteRange(low, high);
  }
  editor.RedrawAll();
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
  const int octaves = mPlugin.editor->keyboardControl->OctaveCount();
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
