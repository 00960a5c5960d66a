#include "framework/graphics/KeyboardControls.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

namespace iplug::igraphics {

namespace {

const IColor kWhite = IColor::Opaque(245, 245, 245);
const IColor kBlack = IColor::Opaque(20, 20, 25);
const IColor kBlackTop = IColor::Opaque(52, 52, 60);
const IColor kLit = IColor::Opaque(60, 140, 210);
const IColor kGap = IColor::Opaque(70, 70, 78);

// White keys of an octave that begin left of each of its keys.
constexpr int kWhitesBefore[12] = {0, 1, 1, 2, 2, 3, 4, 4, 5, 5, 6, 6};

int WhiteIndex(int key) { return key / 12 * 7 + kWhitesBefore[key % 12]; }

// How much of a black key lies left of the gap between its white neighbours.
float ShareLeftOfGap(int key) {
  switch (key % 12) {
    case 1:
      return 7 / 12.f;
    case 3:
      return 5 / 12.f;
    case 6:
      return 8 / 12.f;
    case 8:
      return 6 / 12.f;
    default:
      return 4 / 12.f;
  }
}

}  // namespace

IVKeyboardControl::IVKeyboardControl(const IRECT& r, int lowKey, int highKey)
    : IControl(r), mLow(lowKey), mHigh(highKey), mPressedKeys(128) {
  mWantsMultiTouch = true;
  mDblAsSingleClick = true;
}

void IVKeyboardControl::SetNoteRange(int lowKey, int highKey) {
  mLow = std::clamp(lowKey, 0, 127);
  mHigh = std::clamp(highKey, mLow, 127);
  SetDirty(false);
}

void IVKeyboardControl::SetKeyPressed(int key, bool pressed) {
  if (key < 0 || key > 127 || (pressed && (key < mLow || key > mHigh))) return;
  if (mPressedKeys[size_t(key)] == pressed) return;
  mPressedKeys[size_t(key)] = pressed;
  SetDirty(false);
}

bool IVKeyboardControl::IsKeyPressed(int key) const {
  return key >= mLow && key <= mHigh && mPressedKeys[size_t(key)];
}

float IVKeyboardControl::WhiteKeyWidth() const {
  const int whites = WhiteIndex(mHigh) - WhiteIndex(mLow) + !IsBlackKey(mHigh);
  return KeysRECT().Width() / float(std::max(whites, 1));
}

float IVKeyboardControl::KeyX(int key) const {
  const float white = WhiteKeyWidth();
  const float x = KeysRECT().L + float(WhiteIndex(key) - WhiteIndex(mLow)) * white;
  return IsBlackKey(key) ? x - ShareLeftOfGap(key) * BlackWidthRatio() * white : x;
}

int IVKeyboardControl::KeyAtPoint(float x, float y) const {
  const IRECT keys = KeysRECT();
  if (!keys.Contains(x, y)) return -1;
  const float white = WhiteKeyWidth();
  const bool beforeBlackEnds = y < keys.T + keys.Height() * BlackHeightRatio();
  for (const bool black : {true, false}) {  // black keys lie on top
    if (black && !beforeBlackEnds) continue;
    const float width = black ? white * BlackWidthRatio() : white;
    for (int key = mLow; key <= mHigh; ++key) {
      if (IsBlackKey(key) == black && x >= KeyX(key) && x < KeyX(key) + width) return key;
    }
  }
  return -1;
}

int IVKeyboardControl::VelocityAt(int key, float y) const {
  const IRECT keys = KeysRECT();
  const float depth = keys.Height() * (IsBlackKey(key) ? BlackHeightRatio() : 0.8f);
  const float share = std::clamp((y - keys.T) / std::max(depth, 1.f), 0.f, 1.f);
  return 1 + int(std::lround(share * 126));
}

void IVKeyboardControl::SendNoteOn(int key, int velocity) {
  if (PluginBase* plugin = GetDelegate()) {
    plugin->SendMidiMsgFromUI(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, key, velocity));
  }
  SetKeyPressed(key, true);
}

void IVKeyboardControl::SendNoteOff(int key) {
  if (PluginBase* plugin = GetDelegate()) {
    plugin->SendMidiMsgFromUI(IMidiMsg::Make(IMidiMsg::kNoteOff, 0, key, 0));
  }
  SetKeyPressed(key, false);
}

bool IVKeyboardControl::IsHeldByOtherTouch(int key, int touch) const {
  return std::any_of(mTouchKeys.begin(), mTouchKeys.end(), [=](const auto& held) {
    return held.first != touch && held.second.key == key;
  });
}

void IVKeyboardControl::HoldKey(int touch, int key) {
  HeldKey& held = mTouchKeys[touch];
  const int last = std::exchange(held.key, key);
  if (last == key) return;
  if (last >= 0 && !IsHeldByOtherTouch(last, touch)) SendNoteOff(last);
  if (key >= 0 && !IsHeldByOtherTouch(key, touch)) SendNoteOn(key, held.velocity);
}

void IVKeyboardControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  const int key = KeyAtPoint(x, y);
  if (key < 0) return;
  mTouchKeys[mod.touch].velocity = VelocityAt(key, y);
  HoldKey(mod.touch, key);
}

void IVKeyboardControl::OnMouseDrag(float x, float y, float, float, const IMouseMod& mod) {
  if (mTouchKeys.count(mod.touch)) HoldKey(mod.touch, KeyAtPoint(x, y));
}

void IVKeyboardControl::OnMouseUp(float, float, const IMouseMod& mod) {
  if (!mTouchKeys.count(mod.touch)) return;
  HoldKey(mod.touch, -1);
  mTouchKeys.erase(mod.touch);
}

void IVKeyboardControl::ReleaseHeldKeys() {
  std::set<int> keys;
  for (const auto& [touch, held] : std::exchange(mTouchKeys, {})) keys.insert(held.key);
  keys.erase(-1);
  for (int key : keys) SendNoteOff(key);
  mPressedKeys.assign(128, false);
  SetDirty(false);
}

void IVKeyboardControl::Draw(IGraphics& g) {
  const IRECT keys = KeysRECT();
  const float white = WhiteKeyWidth(), black = white * BlackWidthRatio();
  const float blackBottom = keys.T + keys.Height() * BlackHeightRatio();
  g.FillRect(kWhite, keys);
  for (int key = mLow; key <= mHigh; ++key) {
    if (IsBlackKey(key)) continue;
    const float x = KeyX(key);
    if (IsKeyPressed(key)) g.FillRect(kLit, {x, keys.T, x + white, keys.B});
    if (key > mLow) g.FillRect(kGap, {x - 0.5f, keys.T, x + 0.5f, keys.B});
  }
  for (int key = mLow; key <= mHigh; ++key) {
    if (!IsBlackKey(key)) continue;
    const float x = KeyX(key);
    g.FillRect(kBlack, {x, keys.T, x + black, blackBottom});
    // The lighter top of the key lets it stand out from its neighbours.
    const IRECT top{x + black * 0.15f, keys.T, x + black * 0.85f, blackBottom - black * 0.35f};
    g.FillRect(IsKeyPressed(key) ? kLit : kBlackTop, top);
  }
}

// ---- Wheel ----

IWheelControl::IWheelControl(const IRECT& r, int controller)
    : IControl(r), mController(controller) {
  mDblAsSingleClick = true;
  SetValue(controller == kPitchBend ? 0.5 : 0);
}

void IWheelControl::Turn(double value) {
  value = std::clamp(value, 0.0, 1.0);
  if (value == GetValue()) return;
  SetValue(value);
  SetDirty(true);
  PluginBase* plugin = GetDelegate();
  if (!plugin) return;
  if (mController == kPitchBend) {
    const int bend = std::min(int(std::lround(value * 16384)), 16383);  // 8192 = centre
    plugin->SendMidiMsgFromUI(IMidiMsg::Make(IMidiMsg::kPitchBend, 0, bend & 127, bend >> 7));
  } else {
    plugin->SendMidiMsgFromUI(
        IMidiMsg::Make(IMidiMsg::kController, 0, mController, int(std::lround(value * 127))));
  }
}

void IWheelControl::OnMouseDown(float, float, const IMouseMod&) { SetDirty(false); }

void IWheelControl::OnMouseDrag(float, float, float, float dY, const IMouseMod&) {
  Turn(GetValue() - double(dY) / std::max(mRECT.Height(), 1.f));
}

void IWheelControl::OnMouseUp(float, float, const IMouseMod&) {
  if (mController == kPitchBend) Turn(0.5);
}

void IWheelControl::Draw(IGraphics& g) {
  const IColor well = IColor::Opaque(12, 14, 19), wheel = IColor::Opaque(46, 50, 60);
  const IColor ridge = IColor::Opaque(74, 80, 94), mark = IColor::Opaque(0, 190, 235);
  g.FillRoundRect(well, mRECT, 5);
  const IRECT body = mRECT.Grow(-3);
  g.FillRoundRect(wheel, body, 3);
  // A cylinder seen from the front: ridges crowd towards its ends and turn with the value.
  constexpr int kRidges = 40;
  const float half = body.Height() / 2;
  const float turned = (float(GetValue()) - 0.5f) * 1.9f;  // radians
  for (int i = 0; i < kRidges; ++i) {
    const float angle = std::remainder(float(i) * 6.2831853f / kRidges + turned, 6.2831853f);
    if (std::fabs(angle) > 1.45f) continue;
    const float y = body.CentreY() - std::sin(angle) * half;
    const float light = std::cos(angle);
    if (i == 0) {
      g.FillRoundRect(mark, {body.L + 2, y - 2, body.R - 2, y + 2}, 2, 0.4f + 0.6f * light);
    } else {
      g.FillRect(ridge, {body.L + 2, y - 0.6f, body.R - 2, y + 0.6f}, light);
    }
  }
}

}  // namespace iplug::igraphics
