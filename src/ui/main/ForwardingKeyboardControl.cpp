#include "ui/main/ForwardingKeyboardControl.h"

#include <algorithm>
#include <cmath>

#include "dsp/ScaleSnap.h"
#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kNearMiss = 25;  // a press so far beside the keys still plays the nearest one
constexpr float kBlackReach = 0.62f, kLoudestWhite = 0.82f;  // of the keyboard's height

// The nearest place inside, unless the point is too far away.
float PullInside(float v, float first, float last) {
  return v >= first - kNearMiss && v <= last + kNearMiss ? std::clamp(v, first, last - 1) : v;
}

}  // namespace

ForwardingKeyboardControl::ForwardingKeyboardControl(const IRECT& r, Zarvine& plugin)
    : IVKeyboardControl(r, 0, 127), mPlugin(plugin) {}

// ---- Range ----

int ForwardingKeyboardControl::OctaveCount() const {
  return std::clamp((HighKey() - LowKey() + 12) / 12, 1, kMostOctaves);
}

bool ForwardingKeyboardControl::CanChangeOctaveCount(int direction) const {
  if (direction == 0) return false;
  return direction < 0 ? OctaveCount() > 1 : OctaveCount() < kMostOctaves;
}

// ---- Playing ----

int ForwardingKeyboardControl::KeyAtPoint(float x, float y) const {
  const IRECT r = KeysRECT();
  x = PullInside(x, r.L, r.R);
  y = PullInside(y, r.T, r.B);
  if (!r.Contains(x, y)) return -1;
  // Black keys can be hit a little below their end.
  const float blackEnd = r.T + r.Height() * BlackHeightRatio();
  if (y < r.T + r.Height() * kBlackReach) y = std::min(y, blackEnd - 0.01f);
  const int key = IVKeyboardControl::KeyAtPoint(x, y);
  return key < 0 ? -1 : mPlugin.heldKeys.KeyInScale(key);
}

int ForwardingKeyboardControl::VelocityAt(int key, float y) const {
  const IRECT keys = KeysRECT();
  const float depth = keys.Height() * (IsBlackKey(key) ? kBlackReach : kLoudestWhite);
  const float share = std::clamp((y - keys.T) / std::max(depth, 1.f), 0.f, 1.f);
  return std::clamp(int(std::lround((share * 0.99f + 0.01f) * 126)) + 1, 1, 127);
}

void ForwardingKeyboardControl::SendNoteOff(int key) {
  IVKeyboardControl::SendNoteOff(key);
  SetKeyPressed(key, IsLit(key));  // somebody else may hold it
}

bool ForwardingKeyboardControl::IsTouched(int key) const { return IsHeldByOtherTouch(key, -1); }

bool ForwardingKeyboardControl::IsLit(int key) const {
  // The first two light up at once; the plug-in learns of them with its next block.
  return IsTouched(key) || mPlugin.editor->computerKeyboard.IsSounding(key) ||
         mPlugin.heldKeys.litKeys[key];
}

void ForwardingKeyboardControl::UpdateLitKeys() {
  for (int key = LowKey(); key <= HighKey(); ++key) {
    SetKeyPressed(key, IsLit(key));
    const bool isRoot = mPlugin.heldKeys.chordRoots[key];
    if (mChordRoots[size_t(key)] != isRoot) SetDirty(false);
    mChordRoots[size_t(key)] = isRoot;
  }
}

// ---- Strip ----

KeyboardStrip ComputeKeyboardStripLayout(const IRECT& strip) {
  constexpr float kWhiteKeys = 75;  // of keys 0 to 127; each end of the strip is as wide as one
  const float width = strip.Width() / (kWhiteKeys + 2);
  const float middle = std::floor(strip.CentreY());
  const float left = strip.L + width, right = strip.R - width;
  return {.leftUpper = {strip.L, strip.T, left, middle},
          .leftLower = {strip.L, middle, left, strip.B},
          .keyboard = {left, strip.T, right, strip.B},
          .rightUpper = {right, strip.T, strip.R, middle},
          .rightLower = {right, middle, strip.R, strip.B}};
}

}  // namespace zarvine
