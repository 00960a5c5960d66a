#pragma once

#include <map>
#include <memory>

#include "framework/core/UiTimer.h"
#include "framework/graphics/IGraphics.h"
#include "framework/x11/X11Connection.h"

namespace iplug::igraphics {

// The keys that are held in a window. Each that the editor was told of ends there, too, whoever
// hears its release. UI thread.
class X11HeldKeys {
 public:
  X11HeldKeys(IGraphics& graphics, std::shared_ptr<X11Connection> x);

  // False: nobody is told of this press. A release becomes that of the key which was pressed.
  bool Take(xcb_keycode_t place, IKeyPress& key, bool down);
  void Release();  // all of them

  bool HasFocus() const { return mHasFocus; }
  void FocusIn(bool isOwn) { mHasFocus = isOwn; }  // false: a window inside this one has got it
  void FocusOut();

 private:
  void ReleaseLost();

  IGraphics& mGraphics;
  const std::shared_ptr<X11Connection> mX;
  struct HeldKey {
    IKeyPress key;  // as it was told
    bool isTyped;   // into an entry
  };
  std::map<xcb_keycode_t, HeldKey> mKeys;
  bool mHasFocus = false;
  UiTimer mAway;  // runs while the focus may come back to the held keys
};

}  // namespace iplug::igraphics
