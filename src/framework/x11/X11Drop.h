#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "framework/graphics/IGraphics.h"
#include "framework/x11/X11Connection.h"

namespace iplug::igraphics {

// The receiving end of drag and drop between programs (the XDND protocol). Other programs talk to
// the top-level window; when that is a host's, it names ours as its deputy. UI thread.
class X11Drop {
 public:
  X11Drop(std::shared_ptr<X11Connection> x, IGraphics& graphics, xcb_window_t window);
  ~X11Drop();
  X11Drop(const X11Drop&) = delete;
  X11Drop& operator=(const X11Drop&) = delete;

  void Accept(X11Events* owner);  // from now on; where the window stands must be settled
  bool TakeEvent(const xcb_generic_event_t& event);  // true: it was about a drop

 private:
  void Enter(const uint32_t* data);
  void Over(const uint32_t* data);
  void Leave();
  void Begin(const uint32_t* data);
  void AskForNext();
  void TakeAnswer(const xcb_selection_notify_event_t& event);
  void TakePart();
  void Finish();
  void Reply(X11Atom message, uint32_t flags, uint32_t action);
  std::string TakeProperty(xcb_atom_t& type);
  void KeepAnswer(const std::string& bytes);

  const std::shared_ptr<X11Connection> mX;
  IGraphics& mGraphics;
  const xcb_window_t mWindow;
  xcb_window_t mTopLevel = 0;  // whose drops come here

  // Of the drag over the window.
  xcb_window_t mSource = 0;  // 0: there is none
  std::vector<xcb_atom_t> mTypes;
  PixelPoint mPointer;  // on the screen

  // Of the drop: its types are asked for one after the other.
  std::vector<xcb_atom_t> mAsked;
  xcb_timestamp_t mTime = XCB_CURRENT_TIME;
  std::map<xcb_atom_t, std::string> mAnswers;
  bool mComesInParts = false;
  std::string mParts;
  UiLoop::Handle mPatience = 0;  // ends a drop whose source fell silent
};

}  // namespace iplug::igraphics
