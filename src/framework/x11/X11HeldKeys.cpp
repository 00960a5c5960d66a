#include "framework/x11/X11HeldKeys.h"

#include <utility>

namespace iplug::igraphics {

X11HeldKeys::X11HeldKeys(IGraphics& graphics, std::shared_ptr<X11Connection> x)
    : mGraphics(graphics), mX(std::move(x)) {}

bool X11HeldKeys::Take(xcb_keycode_t place, IKeyPress& key, bool down) {
  const auto held = mKeys.find(place);
  if (down) {
    // A chord that is held isn't typed into the value that a click opens, nor played what is typed.
    const bool isTyped = mGraphics.IsTextEntryOpen();
    if (held != mKeys.end() && held->second.isTyped != isTyped) return false;
    mKeys[place] = {{.code = key.code, .text = "", .place = key.place}, isTyped};
  } else if (held != mKeys.end()) {
    key.code = held->second.key.code;  // Shift or the layout may have changed since
    key.place = held->second.key.place;
    mKeys.erase(held);
  }
  return true;
}

void X11HeldKeys::Release() {
  for (const auto& [_, held] : std::exchange(mKeys, {})) mGraphics.Key(held.key, true);
}

// Releases go to somebody else now. But on a click some window managers give the focus to the outer
// window for a moment, and a chord would end with the press of a knob.
void X11HeldKeys::FocusOut() {
  constexpr int64_t kMoment = 50'000'000;  // ns
  mHasFocus = false;
  if (mKeys.empty() || mAway.IsRunning()) return;
  mAway.Start(kMoment, [this] {
    mAway.Stop();
    mHasFocus ? ReleaseLost() : Release();
  });
}

// Ends the keys whose release somebody else was told meanwhile.
void X11HeldKeys::ReleaseLost() {
  const auto down = mX->Ask(xcb_query_keymap_reply, xcb_query_keymap(mX->Xcb()));
  if (!down) return;
  for (const auto& [place, held] : std::map(mKeys)) {
    const bool isDown = down->keys[place / 8] >> place % 8 & 1;
    if (!isDown && mKeys.erase(place) != 0) mGraphics.Key(held.key, true);
  }
}

}  // namespace iplug::igraphics
