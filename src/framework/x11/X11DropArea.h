#pragma once

#include <memory>
#include <vector>

#include "framework/x11/X11Connection.h"

namespace iplug::igraphics {

class X11Drop;

// A top-level window as other programs know it: they tell it alone what is dragged over it. This
// brings each drag to the editor under the pointer, and back to the host what is none of ours. All
// editors in the window share it. UI thread.
class X11DropArea : private X11Events {
 public:
  static std::shared_ptr<X11DropArea> Of(std::shared_ptr<X11Connection> x, xcb_window_t topLevel);
  X11DropArea(std::shared_ptr<X11Connection> x, xcb_window_t topLevel);
  ~X11DropArea();
  X11DropArea(const X11DropArea&) = delete;
  X11DropArea& operator=(const X11DropArea&) = delete;

  void Add(X11Drop& editor);
  void Remove(X11Drop& editor);

 private:
  void OnEvent(const xcb_generic_event_t& event) override;
  void OnEventsDone() override {}
  void OnServerLost() override {}

  X11Drop* EditorAt(PixelPoint place) const;
  void Tell(const xcb_client_message_event_t& message);
  void SetDeputy(xcb_window_t editor);  // 0: none any more

  const std::shared_ptr<X11Connection> mX;
  const xcb_window_t mTopLevel;
  bool mHostTakesDrops = false, mHasOtherDeputy = false;
  std::vector<X11Drop*> mEditors;
  xcb_client_message_event_t mEnter{};  // of the drag, which every editor on its way is told
  bool mIsTold = false;                 // somebody was told: mOver, or the host
  X11Drop* mOver = nullptr;
};

}  // namespace iplug::igraphics
