/*
 * Plays the source's side of the XDND protocol over an X connection of its own. DropAt finds the
 * window under a point, announces the types, and drops once the window has agreed. Between these
 * steps WaitFor runs this process's own loop, because the receiver lives there, and serves its
 * requests for the data through Answer and SendPart.
 */
#include "support/DragSource.h"

#include <xcb/xcb.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"

namespace {

// Bytes. Larger offers go in parts: 120,000 bytes go as 50,000, 50,000, 20,000 and an empty part.
constexpr size_t kLargestPart = 50'000;

// Replies and events of xcb come from malloc and belong to the caller. A null one is fine, as
// unique_ptr then calls no deleter.
template <typename Reply>
std::unique_ptr<Reply, decltype(&free)> Own(Reply* reply) {
  return {reply, &free};
}

}  // namespace

DragSource::DragSource(Offers offers)
    : mOffers(std::move(offers)), mX(xcb_connect(nullptr, nullptr)) {
  mRoot = xcb_setup_roots_iterator(xcb_get_setup(mX)).data->root;
  mWindow = xcb_generate_id(mX);
  xcb_create_window(mX, XCB_COPY_FROM_PARENT, mWindow, mRoot, 0, 0, 1, 1, 0,
                    XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
  // Requests for the dragged data go to the owner of this selection, so without it no receiver
  // could fetch anything.
  xcb_set_selection_owner(mX, mWindow, Atom("XdndSelection"), XCB_CURRENT_TIME);
}

DragSource::~DragSource() { xcb_disconnect(mX); }

bool DragSource::DropAt(int x, int y, int patience) {
  // The outermost window there that takes drops, or its deputy.
  mTarget = mReceiver = 0;
  // Each step goes to the child under the point, and a child of 0 ends the search.
  for (uint32_t window = mRoot; window && !mTarget;) {
    const auto at = Own(xcb_translate_coordinates_reply(
        mX, xcb_translate_coordinates(mX, mRoot, window, int16_t(x), int16_t(y)), nullptr));
    window = at ? at->child : 0;
    if (window && Property(window, "XdndAware")) mTarget = window;
  }
  if (!mTarget) return false;
  const uint32_t deputy = Property(mTarget, "XdndProxy");
  mReceiver = deputy ? deputy : mTarget;

  std::vector<uint32_t> types;
  for (const auto& [type, bytes] : mOffers) types.push_back(Atom(type));
  xcb_change_property(mX, XCB_PROP_MODE_REPLACE, mWindow, Atom("XdndTypeList"), XCB_ATOM_ATOM, 32,
                      uint32_t(types.size()), types.data());
  // XdndEnter has room for three types. Bit 0 sends the receiver to the list on the window for the
  // others, and resize fills missing ones with 0.
  const bool hasMore = types.size() > 3;
  types.resize(3);
  Tell("XdndEnter", 5u << 24 | hasMore, types[0], types[1], types[2]);
  // The place is packed into one number: 100, 50 becomes 6553650.
  Tell("XdndPosition", 0, uint32_t(x) << 16 | uint32_t(y), 0, Atom("XdndActionCopy"));
  uint32_t flags = 0;
  // Bit 0 says that the window would take the drop. After a refusal or silence it must hear that
  // the drag has left.
  if (!WaitFor("XdndStatus", flags, patience) || !(flags & 1)) {
    Tell("XdndLeave", 0, 0, 0, 0);
    return false;
  }
  Tell("XdndDrop", 0, 0, 0, 0);
  return WaitFor("XdndFinished", flags, patience) && flags & 1;
}

bool DragSource::WaitFor(const char* message, uint32_t& flags, int patience) {
  for (const int64_t end = iplug::Now() + patience * 1'000'000ll; iplug::Now() < end;) {
    iplug::UiLoop::Get().Step(1'000'000);
    while (const auto event = Own(xcb_poll_for_event(mX))) {
      // The top bit marks events that came through a send request, as these messages do: 161
      // becomes 33, a client message.
      switch (event->response_type & 0x7F) {
        case XCB_SELECTION_REQUEST:
          Answer(reinterpret_cast<const xcb_selection_request_event_t&>(*event));
          break;
        case XCB_PROPERTY_NOTIFY: {
          const auto& changed = reinterpret_cast<const xcb_property_notify_event_t&>(*event);
          // Deleting the property is how the receiver asks for the next part. Writing one also
          // raises this event, with another state, and must not count.
          if (changed.state == XCB_PROPERTY_DELETE) SendPart(changed.window, changed.atom);
          break;
        }
        case XCB_CLIENT_MESSAGE: {
          const auto& told = reinterpret_cast<const xcb_client_message_event_t&>(*event);
          // Replies name the window they come from. One from another window or of another kind is
          // dropped, and the waiting goes on.
          if (told.type != Atom(message) || told.data.data32[0] != mTarget) break;
          flags = told.data.data32[1];
          return true;
        }
      }
    }
  }
  return false;
}

void DragSource::Answer(const xcb_selection_request_event_t& request) {
  const auto offer = mOffers.find(NameOf(request.target));
  xcb_selection_notify_event_t answer{};
  // The property stays 0 for a type that was not offered, which tells the requestor that it gets
  // nothing.
  answer.response_type = XCB_SELECTION_NOTIFY;
  answer.requestor = request.requestor;
  answer.selection = request.selection;
  answer.target = request.target;
  if (offer != mOffers.end()) {
    answer.property = request.property;
    const std::string& bytes = offer->second;
    const bool inParts = bytes.size() > kLargestPart;
    if (inParts) {
      mRest = bytes;
      mRestType = request.target;
      const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
      // Chosen before the INCR property is written, or the deletion that asks for the first part
      // could be missed.
      xcb_change_window_attributes(mX, request.requestor, XCB_CW_EVENT_MASK, &events);
      const auto size = uint32_t(bytes.size());
      xcb_change_property(mX, XCB_PROP_MODE_REPLACE, request.requestor, request.property,
                          Atom("INCR"), 32, 1, &size);
    } else {
      xcb_change_property(mX, XCB_PROP_MODE_REPLACE, request.requestor, request.property,
                          request.target, 8, uint32_t(bytes.size()), bytes.data());
    }
  }
  xcb_send_event(mX, 0, request.requestor, 0, reinterpret_cast<const char*>(&answer));
  xcb_flush(mX);
}

// An empty one ends them.
void DragSource::SendPart(uint32_t window, uint32_t property) {
  // A type of 0 means that no transfer is under way, so other deleted properties cause no writing.
  if (!mRestType) return;
  const std::string part = mRest.substr(0, kLargestPart);
  xcb_change_property(mX, XCB_PROP_MODE_REPLACE, window, property, mRestType, 8,
                      uint32_t(part.size()), part.data());
  xcb_flush(mX);
  if (part.empty()) mRestType = 0;
  mRest.erase(0, part.size());
}

void DragSource::Tell(const char* message, uint32_t first, uint32_t second, uint32_t third,
                      uint32_t fourth) {
  xcb_client_message_event_t event{};
  event.response_type = XCB_CLIENT_MESSAGE;
  event.format = 32;
  event.window = mTarget;
  event.type = Atom(message);
  const uint32_t data[] = {mWindow, first, second, third, fourth};
  std::copy(std::begin(data), std::end(data), event.data.data32);
  // Sent to the deputy if there is one, while the event itself still names the window dragged
  // over.
  xcb_send_event(mX, 0, mReceiver, 0, reinterpret_cast<const char*>(&event));
  xcb_flush(mX);
}

uint32_t DragSource::Property(uint32_t window, const char* name) {
  const auto reply = Own(xcb_get_property_reply(
      mX, xcb_get_property(mX, 0, window, Atom(name), XCB_ATOM_ANY, 0, 1), nullptr));
  // Exactly one 32-bit value is asked for, and a property of another size counts as missing.
  const bool hasValue = reply && xcb_get_property_value_length(reply.get()) == 4;
  return hasValue ? *static_cast<const uint32_t*>(xcb_get_property_value(reply.get())) : 0;
}

uint32_t DragSource::Atom(const std::string& name) {
  const auto reply = Own(xcb_intern_atom_reply(
      mX, xcb_intern_atom(mX, 0, uint16_t(name.size()), name.c_str()), nullptr));
  return reply ? reply->atom : 0;
}

std::string DragSource::NameOf(uint32_t atom) {
  const auto reply = Own(xcb_get_atom_name_reply(mX, xcb_get_atom_name(mX, atom), nullptr));
  if (!reply) return "";
  return {xcb_get_atom_name_name(reply.get()), size_t(xcb_get_atom_name_name_length(reply.get()))};
}
