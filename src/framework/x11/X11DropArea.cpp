/*
 * Stands between drag sources and the editors that share a top-level window. The first editor
 * added becomes the window's XDND proxy, and OnEvent gets the messages. It keeps an Enter until a
 * Position tells where the pointer is, then replays it to the editor found there, or else to the
 * host. Editors are held as plain pointers, so each must be removed before it dies.
 */
#include "framework/x11/X11DropArea.h"

#include <algorithm>
#include <map>

#include "framework/x11/X11Desktop.h"
#include "framework/x11/X11Drop.h"

namespace iplug::igraphics {

std::shared_ptr<X11DropArea> X11DropArea::Of(std::shared_ptr<X11Connection> x,
                                             xcb_window_t topLevel) {
  // Weak, so that an area ends with the last editor that holds it.
  static std::map<xcb_window_t, std::weak_ptr<X11DropArea>> areas;
  std::erase_if(areas, [](const auto& area) { return area.second.expired(); });
  std::shared_ptr<X11DropArea> area = areas[topLevel].lock();
  if (!area) {
    area = std::make_shared<X11DropArea>(std::move(x), topLevel);
    areas[topLevel] = area;
  }
  return area;
}

X11DropArea::X11DropArea(std::shared_ptr<X11Connection> x, xcb_window_t topLevel)
    : mX(std::move(x)), mTopLevel(topLevel) {
  const auto has = [this](X11Atom name, xcb_atom_t type) {
    return !mX->Property(mTopLevel, mX->Atom(name), type).empty();
  };
  // Read before Add writes the same properties, or our own would pass for the host's.
  mHostTakesDrops = has(X11Atom::XdndAware, XCB_ATOM_ATOM);
  mHasOtherDeputy = has(X11Atom::XdndProxy, XCB_ATOM_WINDOW);
  mX->AddDrops(mTopLevel, this);
}

X11DropArea::~X11DropArea() { mX->RemoveDrops(mTopLevel); }

void X11DropArea::Add(X11Drop& editor) {
  mEditors.push_back(&editor);
  mX->AddDrops(editor.Window(), this);  // some hosts pass on what they are told
  if (mEditors.size() == 1) SetDeputy(editor.Window());
}

void X11DropArea::Remove(X11Drop& editor) {
  std::erase(mEditors, &editor);
  if (mOver == &editor) {
    mOver = nullptr;
    mIsTold = false;
  }
  // If the editor's window is the top level itself, the registration is the area's own and stays
  // until the destructor.
  if (editor.Window() != mTopLevel) mX->RemoveDrops(editor.Window());
  SetDeputy(mEditors.empty() ? 0 : mEditors.front()->Window());
}

// Messages to the host's window are sent to its deputy.
void X11DropArea::SetDeputy(xcb_window_t editor) {
  const auto set = [this](xcb_window_t window, X11Atom name, xcb_atom_t type, uint32_t value) {
    xcb_change_property(mX->Xcb(), XCB_PROP_MODE_REPLACE, window, mX->Atom(name), type, 32, 1,
                        &value);
  };
  if (editor) set(editor, X11Atom::XdndAware, XCB_ATOM_ATOM, kDropVersion);
  if (editor == mTopLevel || mHasOtherDeputy) return;
  // A proxy names itself too, by which sources tell a live one from a leftover.
  if (editor) {
    set(editor, X11Atom::XdndProxy, XCB_ATOM_WINDOW, editor);
    set(mTopLevel, X11Atom::XdndProxy, XCB_ATOM_WINDOW, editor);
    if (!mHostTakesDrops) set(mTopLevel, X11Atom::XdndAware, XCB_ATOM_ATOM, kDropVersion);
  } else {
    xcb_delete_property(mX->Xcb(), mTopLevel, mX->Atom(X11Atom::XdndProxy));
    if (!mHostTakesDrops) {
      xcb_delete_property(mX->Xcb(), mTopLevel, mX->Atom(X11Atom::XdndAware));
    }
  }
  xcb_flush(mX->Xcb());
}

X11Drop* X11DropArea::EditorAt(PixelPoint place) const {
  const int x = int(place.x), y = int(place.y);
  // The pointer counts as one whole pixel: 10.7, 5.2 becomes {10, 5, 11, 6}. Where editors
  // overlap, the one added first wins.
  const auto found = std::find_if(mEditors.begin(), mEditors.end(), [&](const X11Drop* editor) {
    const auto room = FindPlace(*mX, editor->Window());
    return room && room->Contains({x, y, x + 1, y + 1});
  });
  return found == mEditors.end() ? nullptr : *found;
}

void X11DropArea::OnEvent(const xcb_generic_event_t& event) {
  auto message = reinterpret_cast<const xcb_client_message_event_t&>(event);
  if (message.type == mX->Atom(X11Atom::XdndEnter)) {
    mEnter = message;
    mIsTold = false;  // it has no place yet
    return;
  }
  // The first word of an XDND message is its source, so this drops messages of any drag but the
  // last that entered.
  if (message.data.data32[0] != mEnter.data.data32[0]) return;
  if (message.type == mX->Atom(X11Atom::XdndPosition)) {
    X11Drop* under = EditorAt(PlaceOfDrag(message.data.data32));
    if (!mIsTold || under != mOver) {
      // Has to go out before mOver changes, since Tell sends to mOver.
      xcb_client_message_event_t leave = message;
      leave.type = mX->Atom(X11Atom::XdndLeave);
      if (mIsTold) Tell(leave);
      mOver = under;
      mIsTold = true;
      Tell(mEnter);
    }
  }
  if (mIsTold) Tell(message);
}

void X11DropArea::Tell(const xcb_client_message_event_t& message) {
  if (mOver) {
    mOver->TakeEvent(reinterpret_cast<const xcb_generic_event_t&>(message));
  } else if (mHostTakesDrops) {
    xcb_send_event(mX->Xcb(), 0, mTopLevel, 0, reinterpret_cast<const char*>(&message));
    xcb_flush(mX->Xcb());
  } else if (message.type == mX->Atom(X11Atom::XdndPosition)) {
    // Refuses, as kDropAccepted is missing, but asks for further moves, so that an editor reached
    // later still hears of the drag.
    ReplyToDrag(*mX, message.data.data32[0], message.window, X11Atom::XdndStatus, kTellAllMoves);
  }
}

}  // namespace iplug::igraphics
