#include "ui/main/MobilePianoRollOverlay.h"

#include <algorithm>
#include <cmath>

#include "framework/core/Clock.h"
#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"
#include "ui/main/ChordMenu.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace {

constexpr float kHeader = 60, kWhiteKeys = 75;  // of keys 0 to 127
constexpr float kSmallestKey = 35, kLargestKey = 140;
constexpr float kStepButton = 25;              // at the ends of the octave selector
constexpr int64_t kShortestNote = 30'000'000;  // ns, so that a quick tap is heard
constexpr int kHighestOctave = 8;

float Share(float at, float from, float to) {
  return to > from ? std::clamp((at - from) / (to - from), 0.0f, 1.0f) : 0;
}

}  // namespace

MobilePianoRollOverlay::MobilePianoRollOverlay(const IRECT& r, Zarvine& plugin)
    : ForwardingKeyboardControl(r, plugin), mPlugin(plugin) {
  mDblAsSingleClick = true;
}

// ---- Places ----

IRECT MobilePianoRollOverlay::KeysArea() const {
  const bool strips = mRECT.Width() > 2 * mKeyWidth + 50;
  return {mRECT.L + (strips ? 2 * mKeyWidth : 0), mRECT.T + kHeader, mRECT.R, mRECT.B};
}

IRECT MobilePianoRollOverlay::KeysRECT() const {
  const IRECT area = KeysArea();
  const float left = area.L - mScroll;
  return {left, area.T, left + kWhiteKeys * mKeyWidth, area.B};
}

IRECT MobilePianoRollOverlay::PartRECT(int part) const {
  const float width = mRECT.Width(), top = mRECT.T;
  const bool wide = width >= 520;
  const IRECT close{mRECT.L + 8, top + 10, mRECT.L + (wide ? 78 : 63), top + 50};
  const float button = std::clamp(0.11f * width, wide ? 75.0f : 65.0f, 120.0f);
  const float scale = close.R + 6, chord = scale + button + 6, octave = chord + button + 12;
  const float field = std::clamp(std::max(mRECT.R - octave - 15, 60.0f) / 3, 85.0f, 240.0f);
  const float size = octave + field + 10, view = size + 0.8f * field + 10;
  const IRECT keys = KeysArea();
  switch (part) {
    case kClose:
      return close;
    case kScale:
      return {scale, top + 10, scale + button, top + 50};
    case kChord:
      return {chord, top + 10, chord + button, top + 50};
    case kOctave:
      return {octave, top + 5, octave + field, top + 55};
    case kSize:
      return {size, top + 5, size + 0.8f * field, top + 55};
    case kView:
      return view + 40 < mRECT.R ? IRECT{view, top + 5, mRECT.R - 15, top + 55} : IRECT{};
    case kPitch:
      return keys.L > mRECT.L ? IRECT{mRECT.L, keys.T, mRECT.L + mKeyWidth, keys.B} : IRECT{};
    default:
      return keys.L > mRECT.L ? IRECT{mRECT.L + mKeyWidth, keys.T, keys.L, keys.B} : IRECT{};
  }
}

IControl& MobilePianoRollOverlay::ModWheel() const {
  return *EditorOf(*this).graphics.GetControlWithTag(kTagModWheel);
}

float MobilePianoRollOverlay::MostScroll() const {
  return std::max(0.0f, kWhiteKeys * mKeyWidth - KeysArea().Width());
}

void MobilePianoRollOverlay::ScrollTo(float x) {
  mScroll = std::clamp(x, 0.0f, MostScroll());
  SetDirty(false);
}

void MobilePianoRollOverlay::SetStartOctave(int octave) {
  mStartOctave = std::clamp(octave, 0, kHighestOctave);
  ScrollTo(7 * float(mStartOctave) * mKeyWidth);
}

int MobilePianoRollOverlay::KeyAtPoint(float x, float y) const {
  return KeysArea().Contains(x, y) ? ForwardingKeyboardControl::KeyAtPoint(x, y) : -1;
}

int MobilePianoRollOverlay::KeyAtX(float x) const {
  const IRECT area = KeysArea();
  const int key =
      IVKeyboardControl::KeyAtPoint(std::clamp(x, area.L, area.R - 1), KeysRECT().T + 1);
  return key >= 0 ? key : x <= area.L ? 0 : 127;
}

std::vector<KeySplitBars::Bar> MobilePianoRollOverlay::FindBars() const {
  const float room = std::min(90.0f, 0.35f * (mRECT.Height() - kHeader));
  const IRECT area = KeysArea();
  auto bars = mBars.Find(
      mPlugin, {mRECT.T + 62, room, 14, 24, 2, 0, 127, [this](int key) {
                  // The end of a key is its own right edge, not the next one's
                  // left.
                  if (key == 0) return KeyX(0);
                  const int last = key - 1;
                  const float width = mKeyWidth;
                  return key > 127 || IsBlackKey(key)
                             ? KeyX(last) + width * (IsBlackKey(last) ? BlackWidthRatio() : 1)
                             : KeyX(key);
                }});
  std::erase_if(
      bars, [&](const KeySplitBars::Bar& bar) { return bar.r.R <= area.L || bar.r.L >= area.R; });
  return bars;
}

// ---- Pointer ----

void MobilePianoRollOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  for (int part = 0; part < kParts; ++part) {
    if (PartRECT(part).Contains(x, y)) return Press(part, x, y, mod);
  }
  const std::vector<KeySplitBars::Bar> bars = FindBars();
  const KeySplitBars::Bar* bar = KeysArea().Contains(x, y) ? KeySplitBars::At(bars, x, y) : nullptr;
  if (bar && !mBars.IsDragging()) {
    mBars.Begin(mPlugin, *bar, KeySplitBars::PartAt(*bar, x), KeyAtX(x));
    mBarTouch = mod.touch;
  } else {
    ForwardingKeyboardControl::OnMouseDown(x, y, mod);
  }
  SetDirty(false);
}

void MobilePianoRollOverlay::Press(int part, float x, float y, const IMouseMod& mod) {
  const HeldKeys& keys = mPlugin.heldKeys;
  mMenu.Clear();
  if (part == kClose) {
    if (keys.chordRecording) mPlugin.StopChordRecording();
    return EditorOf(*this).SetBigKeysMode(false);
  }
  if (part == kScale) {
    AddScaleItems(mPlugin, mMenu);
    return ShowPopupMenuForControl(*this, mMenu, PartRECT(part));
  }
  if (part == kChord) {
    if (!mod.R && keys.chordRecording) return mPlugin.StopChordRecording();
    if (!mod.R && keys.chordNotes == 0) return mPlugin.StartChordRecording();
    AddChordItems(mPlugin, mMenu);
    return ShowPopupMenuForControl(*this, mMenu, PartRECT(part));
  }
  const IRECT r = PartRECT(part);
  if (part == kOctave && y >= r.B - kStepButton) {
    if (x < r.L + kStepButton) return SetStartOctave(mStartOctave - 1);
    if (x >= r.R - kStepButton) return SetStartOctave(mStartOctave + 1);
  }
  mSizeCentre = (KeysArea().Width() / 2 + mScroll) / mKeyWidth;
  mDragged[mod.touch] = part;
  Turn(part, x, y);
}

void MobilePianoRollOverlay::Turn(int part, float x, float y) {
  const IRECT r = PartRECT(part);
  if (part == kOctave) {
    SetStartOctave(int(std::lround(kHighestOctave * Share(x, r.L + 30, r.R - 30))));
  } else if (part == kSize) {
    mKeyWidth = kSmallestKey + (kLargestKey - kSmallestKey) * Share(x, r.L, r.R);
    ScrollTo(mSizeCentre * mKeyWidth - KeysArea().Width() / 2);
  } else if (part == kView) {
    const float thumb =
        std::max(20.0f, r.Width() * std::min(1.0f, KeysArea().Width() / (kWhiteKeys * mKeyWidth)));
    ScrollTo(MostScroll() * Share(x - thumb / 2, r.L, r.R - thumb));
  } else if (part == kPitch) {
    mPitch = 2 * Share(r.B - y, 0, r.Height()) - 1;
    const int bend = std::clamp(8192 + int(8192 * mPitch), 0, 16383);
    mPlugin.SendMidiMsgFromUI({0, 0xE0, uint8_t(bend & 127), uint8_t(bend >> 7)});
  } else if (part == kMod) {
    const float modulation = Share(r.B - y, 0, r.Height());
    ModWheel().SetValueFromDelegate(double(modulation));
    mPlugin.SendMidiMsgFromUI({0, 0xB0, 1, uint8_t(127 * modulation)});
  }
  SetDirty(false);
}

void MobilePianoRollOverlay::OnMouseDrag(float x, float y, float dX, float dY,
                                         const IMouseMod& mod) {
  if (const auto dragged = mDragged.find(mod.touch); dragged != mDragged.end()) {
    return Turn(dragged->second, x, y);
  }
  if (mBars.IsDragging() && mod.touch == mBarTouch) {
    mBars.Move(mPlugin, KeyAtX(x));
    return SetDirty(false);
  }
  ForwardingKeyboardControl::OnMouseDrag(x, y, dX, dY, mod);
}

void MobilePianoRollOverlay::OnMouseUp(float x, float y, const IMouseMod& mod) {
  if (const auto dragged = mDragged.find(mod.touch); dragged != mDragged.end()) {
    if (dragged->second == kPitch) {
      mPitch = 0;  // it springs back
      mPlugin.SendMidiMsgFromUI({0, 0xE0, 0, 64});
    }
    mDragged.erase(dragged);
  } else if (mBars.IsDragging() && mod.touch == mBarTouch) {
    mBars.End(mPlugin);
  } else {
    ForwardingKeyboardControl::OnMouseUp(x, y, mod);
  }
  SetDirty(false);
}

void MobilePianoRollOverlay::OnMouseOver(float x, float y, const IMouseMod&) {
  mBars.PointAt(*this, FindBars(), x, y);
}

void MobilePianoRollOverlay::OnMouseOut() { mBars.Leave(*this); }

void MobilePianoRollOverlay::OnPopupMenuSelection(IPopupMenu* menu) {
  const IPopupMenu::Item* item = menu ? menu->ChosenItem() : nullptr;
  if (item) ApplyChordMenu(mPlugin, *item);
  SetDirty(false);
}

// ---- Notes ----

void MobilePianoRollOverlay::SendNoteOn(int key, int velocity) {
  // A note that still rings out ends first, or its end would cut this one.
  if (mEnding.erase(key)) ForwardingKeyboardControl::SendNoteOff(key);
  ForwardingKeyboardControl::SendNoteOn(key, velocity);
}

void MobilePianoRollOverlay::SendNoteOff(int key) {
  mEnding[key] = iplug::Now() + kShortestNote;
  StartAnimation([this](IControl*) { SendEndedNotes(); }, 1000);
}

void MobilePianoRollOverlay::SendEndedNotes() {
  std::erase_if(mEnding, [this, now = iplug::Now()](const auto& ending) {
    if (now < ending.second) return false;
    ForwardingKeyboardControl::SendNoteOff(ending.first);
    return true;
  });
  if (mEnding.empty()) OnEndAnimation();
}

void MobilePianoRollOverlay::ReleaseHeldKeys() {
  ForwardingKeyboardControl::ReleaseHeldKeys();
  for (const auto& ending : std::exchange(mEnding, {})) {
    ForwardingKeyboardControl::SendNoteOff(ending.first);
  }
  mBars.End(mPlugin);
}

void MobilePianoRollOverlay::Hide(bool hide) {
  if (hide && !IsHidden() && GetUI()) {
    if (mPlugin.heldKeys.chordRecording) mPlugin.StopChordRecording();
    ReleaseHeldKeys();
  }
  IControl::Hide(hide);
}

}  // namespace zarvine
