#include "framework/x11/X11Drop.h"

#include <algorithm>
#include <array>
#include <optional>

#include "framework/x11/DropFormats.h"
#include "framework/x11/X11Desktop.h"

namespace iplug::igraphics {

namespace {

constexpr int64_t kLongestSilence = 10'000'000'000;  // ns
constexpr uint32_t kWordsPerRequest = 1 << 16;

// What the editor can use, the best coding of a text first.
constexpr X11Atom kUsable[] = {X11Atom::TextUriList, X11Atom::TextMozUrl,  X11Atom::TextHtml,
                               X11Atom::TextUtf8,    X11Atom::UTF8_STRING, X11Atom::TextPlain};

struct Offer : DropOffer {
  std::map<std::string, std::string> formats;
  std::optional<std::string> Get(const std::string& format) const override {
    const auto found = formats.find(format);
    return found == formats.end() ? std::nullopt : std::optional(found->second);
  }
  void Add(const std::string& format, const std::string& content) {
    if (!content.empty()) formats.try_emplace(format, content);
  }
};

}  // namespace

X11Drop::X11Drop(std::shared_ptr<X11Connection> x, IGraphics& graphics, xcb_window_t window)
    : mX(std::move(x)), mGraphics(graphics), mWindow(window) {}

X11Drop::~X11Drop() {
  if (mSource) Reply(X11Atom::XdndFinished, false);
  if (mArea) mArea->Remove(*this);
}

void X11Drop::Accept() {
  mArea = X11DropArea::Of(mX, FindTopLevel(*mX, mWindow));
  mArea->Add(*this);
}

bool X11Drop::TakeEvent(const xcb_generic_event_t& event) {
  const int type = event.response_type & 0x7F;
  if (type == XCB_SELECTION_NOTIFY) {
    TakeAnswer(reinterpret_cast<const xcb_selection_notify_event_t&>(event));
    return true;
  }
  if (type == XCB_PROPERTY_NOTIFY) {
    const auto& changed = reinterpret_cast<const xcb_property_notify_event_t&>(event);
    const bool isPart = mComesInParts && changed.state == XCB_PROPERTY_NEW_VALUE &&
                        changed.atom == mX->Atom(X11Atom::DropData);
    if (isPart) TakePart();
    return true;
  }
  if (type != XCB_CLIENT_MESSAGE) return false;
  const auto& message = reinterpret_cast<const xcb_client_message_event_t&>(event);
  const uint32_t* data = message.data.data32;
  const auto is = [&](X11Atom atom) { return message.type == mX->Atom(atom); };
  if (is(X11Atom::XdndEnter)) {
    Enter(message);
  } else if (is(X11Atom::XdndPosition)) {
    if (data[0] == mSource) Over(data);
  } else if (is(X11Atom::XdndLeave)) {
    if (data[0] == mSource && mAsked.empty()) Leave();
  } else if (is(X11Atom::XdndDrop)) {
    if (data[0] == mSource && mAsked.empty()) Begin(data);
  } else {
    return false;
  }
  return true;
}

void X11Drop::Enter(const xcb_client_message_event_t& message) {
  if (mSource) Leave();  // the last one has gone without a word
  const uint32_t* data = message.data.data32;
  mSource = data[0];
  mTarget = message.window;
  const bool hasList = data[1] & 1;  // more than fit into the message
  mTypes = hasList ? mX->Property(mSource, mX->Atom(X11Atom::XdndTypeList), XCB_ATOM_ATOM)
                   : std::vector<xcb_atom_t>(data + 2, data + 5);
  mGraphics.GetDropTarget().DragEnter();
}

void X11Drop::Over(const uint32_t* data) {
  mPointer = PlaceOfDrag(data);
  const bool usable = std::any_of(std::begin(kUsable), std::end(kUsable), [this](X11Atom type) {
    return std::find(mTypes.begin(), mTypes.end(), mX->Atom(type)) != mTypes.end();
  });
  Reply(X11Atom::XdndStatus, usable);
  mGraphics.GetDropTarget().DragOver();
}

void X11Drop::Leave() {
  mPatience.Stop();
  mSource = 0;
  mAsked.clear();
  mComesInParts = false;
  mGraphics.GetDropTarget().DragLeave();
}

// ---- The drop ----

void X11Drop::Begin(const uint32_t* data) {
  mTime = data[2];
  mAnswers.clear();
  for (const X11Atom type : kUsable) {
    if (std::find(mTypes.begin(), mTypes.end(), mX->Atom(type)) != mTypes.end()) {
      mAsked.push_back(mX->Atom(type));
    }
  }
  mPatience.Start(kLongestSilence, [this] {
    Reply(X11Atom::XdndFinished, false);
    Leave();
  });
  AskForNext();
}

void X11Drop::AskForNext() {
  mComesInParts = false;
  if (mAsked.empty()) return Finish();
  xcb_convert_selection(mX->Xcb(), mWindow, mX->Atom(X11Atom::XdndSelection), mAsked.front(),
                        mX->Atom(X11Atom::DropData), mTime);
  xcb_flush(mX->Xcb());
}

void X11Drop::TakeAnswer(const xcb_selection_notify_event_t& event) {
  if (mAsked.empty() || event.target != mAsked.front()) return;
  if (event.property == XCB_NONE) return KeepAnswer("");
  xcb_atom_t type = XCB_NONE;
  const std::string bytes = TakeProperty(type);
  if (type != mX->Atom(X11Atom::INCR)) return KeepAnswer(bytes);
  mComesInParts = true;  // each one when the last has been taken
  mParts.clear();
}

void X11Drop::TakePart() {
  xcb_atom_t type = XCB_NONE;
  const std::string part = TakeProperty(type);
  mParts += part;
  if (part.empty()) KeepAnswer(mParts);
}

// Taking it tells the source that it may go on.
std::string X11Drop::TakeProperty(xcb_atom_t& type) {
  const xcb_atom_t name = mX->Atom(X11Atom::DropData);
  std::string bytes;
  for (;;) {
    const auto part = mX->Ask(xcb_get_property_reply,
                              xcb_get_property(mX->Xcb(), 0, mWindow, name, XCB_ATOM_ANY,
                                               uint32_t(bytes.size() / 4), kWordsPerRequest));
    if (!part) break;
    type = part->type;
    bytes.append(static_cast<const char*>(xcb_get_property_value(part.get())),
                 size_t(xcb_get_property_value_length(part.get())));
    if (part->bytes_after == 0) break;
  }
  xcb_delete_property(mX->Xcb(), mWindow, name);
  xcb_flush(mX->Xcb());
  return bytes;
}

void X11Drop::KeepAnswer(const std::string& bytes) {
  mAnswers[mAsked.front()] = bytes;
  mAsked.erase(mAsked.begin());
  AskForNext();
}

void X11Drop::Finish() {
  Offer offer;
  const auto answer = [this](X11Atom type) -> const std::string& {
    return mAnswers[mX->Atom(type)];
  };
  offer.Add("files", FilesOfList(answer(X11Atom::TextUriList)));
  offer.Add("UniformResourceLocator", WebAddressesOfList(answer(X11Atom::TextUriList)));
  offer.Add("UniformResourceLocatorW", answer(X11Atom::TextMozUrl));  // UTF-16 already
  offer.Add("HTML Format", TextOfBytes(answer(X11Atom::TextHtml)));
  for (const X11Atom type : {X11Atom::TextUtf8, X11Atom::UTF8_STRING, X11Atom::TextPlain}) {
    offer.Add("text", TextOfBytes(answer(type)));
  }
  mAnswers.clear();

  Reply(X11Atom::XdndFinished, true);
  mPatience.Stop();
  mSource = 0;
  const auto place = FindPlace(*mX, mWindow);
  if (!place) return mGraphics.GetDropTarget().DragLeave();
  const float scale = mGraphics.TotalScale();
  mGraphics.GetDropTarget().Drop(offer, (mPointer.x - float(place->left)) / scale,
                                 (mPointer.y - float(place->top)) / scale);
}

void X11Drop::Reply(X11Atom message, bool accepted) {
  const uint32_t moves = message == X11Atom::XdndStatus ? kTellAllMoves : 0;
  ReplyToDrag(*mX, mSource, mTarget, message, moves | (accepted ? kDropAccepted : 0),
              accepted ? mX->Atom(X11Atom::XdndActionCopy) : xcb_atom_t(XCB_NONE));
}

PixelPoint PlaceOfDrag(const uint32_t* data) {
  return {float(int16_t(data[2] >> 16)), float(int16_t(data[2] & 0xFFFF))};
}

void ReplyToDrag(X11Connection& x, xcb_window_t source, xcb_window_t target, X11Atom message,
                 uint32_t flags, xcb_atom_t action) {
  xcb_client_message_event_t event{};
  event.response_type = XCB_CLIENT_MESSAGE;
  event.format = 32;
  event.window = source;
  event.type = x.Atom(message);
  event.data.data32[0] = target;
  event.data.data32[1] = flags;
  event.data.data32[message == X11Atom::XdndFinished ? 2 : 4] = action;
  xcb_send_event(x.Xcb(), 0, source, 0, reinterpret_cast<const char*>(&event));
  xcb_flush(x.Xcb());
}

}  // namespace iplug::igraphics
