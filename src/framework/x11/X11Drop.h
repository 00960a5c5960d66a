#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "framework/core/UiTimer.h"
#include "framework/graphics/IGraphics.h"
#include "framework/x11/X11Connection.h"
#include "framework/x11/X11DropArea.h"

namespace iplug::igraphics {

// What drag and drop between programs (the XDND protocol) has in common.
constexpr uint32_t kDropVersion = 5;
constexpr uint32_t kDropAccepted = 1, kTellAllMoves = 2;
PixelPoint PlaceOfDrag(const uint32_t* data);  // on the screen
void ReplyToDrag(X11Connection& x, xcb_window_t source, xcb_window_t target, X11Atom message,
                 uint32_t flags, xcb_atom_t action = XCB_NONE);

// The editor's end of it, from the first word to the bytes of what is dropped. UI thread.
class X11Drop {
 public:
  X11Drop(std::shared_ptr<X11Connection> x, IGraphics& graphics, xcb_window_t window);
  ~X11Drop();
  X11Drop(const X11Drop&) = delete;
  X11Drop& operator=(const X11Drop&) = delete;

  void Accept();  // from now on; where the window stands must be settled
  xcb_window_t Window() const { return mWindow; }
  bool TakeEvent(const xcb_generic_event_t& event);  // true: it was about a drop

 private:
  void Enter(const xcb_client_message_event_t& message);
  void Over(const uint32_t* data);
  void Leave();
  void Begin(const uint32_t* data);
  void AskForNext();
  void TakeAnswer(const xcb_selection_notify_event_t& event);
  void TakePart();
  void Finish();
  void Reply(X11Atom message, bool accepted);
  std::string TakeProperty(xcb_atom_t& type);
  void KeepAnswer(const std::string& bytes);

  const std::shared_ptr<X11Connection> mX;
  IGraphics& mGraphics;
  const xcb_window_t mWindow;
  std::shared_ptr<X11DropArea> mArea;

  // The drag over the window.
  xcb_window_t mSource = 0;  // 0: there is none
  xcb_window_t mTarget = 0;  // which the source thinks it talks to
  std::vector<xcb_atom_t> mTypes;
  PixelPoint mPointer;  // on the screen

  // The drop: its types are asked for one after the other.
  std::vector<xcb_atom_t> mAsked;
  xcb_timestamp_t mTime = XCB_CURRENT_TIME;
  std::map<xcb_atom_t, std::string> mAnswers;
  bool mComesInParts = false;
  std::string mParts;
  UiTimer mPatience;  // ends a drop whose source fell silent
};

}  // namespace iplug::igraphics
