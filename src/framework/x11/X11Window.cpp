#include "framework/x11/X11Window.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "framework/graphics/IGraphics.h"
#include "framework/x11/X11Connection.h"
#include "framework/x11/X11Desktop.h"
#include "framework/x11/X11Drop.h"
#include "framework/x11/X11HeldKeys.h"
#include "framework/x11/X11PointerLock.h"
#include "framework/x11/X11Surface.h"

namespace iplug::igraphics {

namespace {

constexpr uint32_t kEvents =
    XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE | XCB_EVENT_MASK_BUTTON_PRESS |
    XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION | XCB_EVENT_MASK_ENTER_WINDOW |
    XCB_EVENT_MASK_LEAVE_WINDOW | XCB_EVENT_MASK_FOCUS_CHANGE | XCB_EVENT_MASK_EXPOSURE |
    XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_PROPERTY_CHANGE;

enum Button { kLeft = 1, kRight = 3 };

// Whether the window itself has got the focus, not one inside it or one that the pointer is in.
bool IsOwnFocus(uint8_t detail) {
  return detail == XCB_NOTIFY_DETAIL_ANCESTOR || detail == XCB_NOTIFY_DETAIL_INFERIOR ||
         detail == XCB_NOTIFY_DETAIL_NONLINEAR;
}

bool IsOlder(uint32_t sequence, uint32_t than) { return int32_t(sequence - than) < 0; }

}  // namespace

class X11Window : public PlatformWindow, private X11Events {
 public:
  explicit X11Window(IGraphics& graphics) : mGraphics(graphics), mX(X11Connection::Get()) {}
  ~X11Window() override;

  bool Open(void* parent, int width, int height, const std::string& title) override;
  void Show() override;
  void SetOwner(void* topLevel) override;
  void SetIcon(std::span<const uint32_t> pictures) override;
  float ScreenScale() const override { return mX ? mX->ScreenScale() : 1; }
  void SetSize(int width, int height) override;
  void Move(int x, int y) override;
  void SetSizeLimits(const PixelRect& smallest, const PixelRect& largest) override;
  uint32_t* FrameMemory(int width, int height) override {
    return mSurface ? mSurface->FrameMemory(width, height) : nullptr;
  }
  void Present(const PixelView& frame, std::span<const PixelRect> changed) override;
  bool IsSeen() const override { return !mSurface || mSurface->IsSeen(); }
  bool IsHiddenByHost() const override { return mWindow && IsWithdrawn(*mX, mWindow); }
  void SetCursor(Cursor cursor) override;
  void HidePointer(bool hide, bool lock) override;
  void FocusKeyboard() override;
  void Raise() override;
  void* NativeId() const override { return reinterpret_cast<void*>(uintptr_t(mWindow)); }
  std::optional<WindowGeometry> Geometry() const override;
  bool SetFullScreen(bool on, int& width, int& height) override;
  bool IsFullScreen() const override { return mFullScreen.IsOn(); }
  void SetLetterbox(bool on) override;

 private:
  void OnEvent(const xcb_generic_event_t& event) override;
  void OnEventsDone() override;
  void OnServerLost() override;
  void OnHidden() override;

  void OfferToEmbed();
  void ShowCursor();
  IMouseMod Modifiers(uint16_t state) const;
  void OnPointer(X11PointerEvent event);
  void TellMoves();
  void Tell(const X11PointerEvent& event);
  void TellFinger(X11PointerEvent::Kind kind, uint32_t finger, float x, float y, IMouseMod mod);
  void OnCrossing(const xcb_enter_notify_event_t& event, bool leaves);
  void OnKey(const xcb_key_press_event_t& event, bool down);
  void ReturnKey(xcb_key_press_event_t event, bool down);
  void Forget();

  IGraphics& mGraphics;
  const std::shared_ptr<X11Connection> mX;  // null without a display
  xcb_window_t mWindow = 0;                 // 0: not open, or destroyed by its host
  xcb_window_t mHost = 0;                   // around it; 0: it is a top-level window
  std::optional<X11Surface> mSurface;
  std::optional<X11PointerLock> mLock;
  std::optional<X11Drop> mDrop;
  X11FullScreen mFullScreen;

  Cursor mCursor = Cursor::Arrow;
  bool mPointerHidden = false, mIsPressed = false;
  // The pointer at its last event, in pixels: within the window, and the window on the screen.
  PixelPoint mPointer, mOrigin;
  std::vector<X11PointerEvent> mMoves;            // not told yet, the newest of each finger
  std::vector<std::optional<uint32_t>> mFingers;  // that are down, by our number less one
  xcb_timestamp_t mTime = XCB_CURRENT_TIME;       // of the last press
  X11HeldKeys mKeys{mGraphics, mX};

  // Several sizes may be on their way; only the last one counts, and none from before our own.
  PixelSize mSize;
  std::optional<PixelSize> mNewSize;
  uint32_t mSizeRequest = 0;
};

std::unique_ptr<PlatformWindow> MakeX11Window(IGraphics& graphics) {
  return std::make_unique<X11Window>(graphics);
}

X11Window::~X11Window() {
  if (!mWindow) return;
  mFullScreen.SetLetterbox(*mX, mWindow, false);
  if (mLock) mLock->End();
  mDrop.reset();
  mSurface.reset();
  xcb_destroy_window(mX->Xcb(), mWindow);
  xcb_flush(mX->Xcb());
  mX->Remove(mWindow);
}

// ---- Life ----

bool X11Window::Open(void* parent, int width, int height, const std::string& title) {
  if (!mX || !mX->Visual()) return false;
  const bool isTopLevel = !parent;
  const xcb_window_t outer =
      isTopLevel ? mX->Screen().root : xcb_window_t(reinterpret_cast<uintptr_t>(parent));
  mWindow = xcb_generate_id(mX->Xcb());
  // A host's window may have another depth than ours: then border and colours can't be copied.
  const uint32_t values[] = {0, 0, XCB_GRAVITY_NORTH_WEST, kEvents, mX->Colours()};
  const bool made = mX->Succeeds(xcb_create_window_checked(
      mX->Xcb(), uint8_t(mX->Depth()), mWindow, outer, 0, 0, uint16_t(std::max(width, 1)),
      uint16_t(std::max(height, 1)), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, mX->Visual(),
      XCB_CW_BACK_PIXEL | XCB_CW_BORDER_PIXEL | XCB_CW_BIT_GRAVITY | XCB_CW_EVENT_MASK |
          XCB_CW_COLORMAP,
      values));
  if (!made) {
    mWindow = 0;
    return false;
  }
  mHost = isTopLevel ? 0 : outer;
  mSize = {width, height};
  mX->Add(mWindow, this);
  mSurface.emplace(mX, mWindow);
  mLock.emplace(mX, mWindow);
  isTopLevel ? NameTopLevel(*mX, mWindow, title) : OfferToEmbed();
  mX->Pointers().Select(mWindow);
  ShowCursor();
  return true;
}

// Some hosts embed only what says so (the XEMBED protocol).
void X11Window::OfferToEmbed() {
  constexpr uint32_t kVersion = 0, kMapped = 1;
  const uint32_t info[] = {kVersion, kMapped};
  const xcb_atom_t name = mX->Atom(X11Atom::XembedInfo);
  xcb_change_property(mX->Xcb(), XCB_PROP_MODE_REPLACE, mWindow, name, name, 32,
                      uint32_t(std::size(info)), info);
}

void X11Window::Show() {
  if (!mWindow) return;
  xcb_map_window(mX->Xcb(), mWindow);
  // The program's own frames around an editor leave what is dropped to it.
  if (mGraphics.GetDelegate() && !mDrop) mDrop.emplace(mX, mGraphics, mWindow).Accept();
  xcb_flush(mX->Xcb());
}

void X11Window::SetOwner(void* topLevel) {
  if (!mWindow) return;
  const uint32_t owner = uint32_t(reinterpret_cast<uintptr_t>(topLevel));
  xcb_change_property(mX->Xcb(), XCB_PROP_MODE_REPLACE, mWindow, XCB_ATOM_WM_TRANSIENT_FOR,
                      XCB_ATOM_WINDOW, 32, 1, &owner);
}

void X11Window::SetIcon(std::span<const uint32_t> pictures) {
  if (!mWindow) return;
  xcb_change_property(mX->Xcb(), XCB_PROP_MODE_REPLACE, mWindow, mX->Atom(X11Atom::_NET_WM_ICON),
                      XCB_ATOM_CARDINAL, 32, uint32_t(pictures.size()), pictures.data());
}

// The window is dead, or nobody can reach it any more.
void X11Window::Forget() {
  if (!mWindow) return;
  mX->Remove(mWindow);
  mDrop.reset();
  mKeys.Release();
  mLock.reset();
  mSurface.reset();
  mWindow = 0;
  mGraphics.WindowClosed();
}

void X11Window::OnServerLost() { Forget(); }

// Whatever is let go now, nobody will tell.
void X11Window::OnHidden() {
  mIsPressed = false;
  mGraphics.CancelPresses();
  mKeys.Release();
}

// ---- What the context asks for ----

void X11Window::SetSize(int width, int height) {
  if (!mWindow) return;
  mSize = {width, height};
  mNewSize.reset();
  const uint32_t values[] = {uint32_t(std::max(width, 1)), uint32_t(std::max(height, 1))};
  mSizeRequest = xcb_configure_window(mX->Xcb(), mWindow,
                                      XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, values)
                     .sequence;
  xcb_flush(mX->Xcb());
}

void X11Window::Move(int x, int y) {
  if (!mWindow) return;
  const uint32_t values[] = {uint32_t(x), uint32_t(y)};
  xcb_configure_window(mX->Xcb(), mWindow, XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y, values);
  xcb_flush(mX->Xcb());
}

void X11Window::SetSizeLimits(const PixelRect& smallest, const PixelRect& largest) {
  if (!mWindow) return;
  constexpr uint32_t kSmallest = 1 << 4, kLargest = 1 << 5;  // which fields count
  const uint32_t hints[18] = {kSmallest | kLargest,
                              0,
                              0,
                              0,
                              0,
                              uint32_t(smallest.Width()),
                              uint32_t(smallest.Height()),
                              uint32_t(largest.Width()),
                              uint32_t(largest.Height())};
  xcb_change_property(mX->Xcb(), XCB_PROP_MODE_REPLACE, mWindow, XCB_ATOM_WM_NORMAL_HINTS,
                      XCB_ATOM_WM_SIZE_HINTS, 32, std::size(hints), hints);
}

void X11Window::Present(const PixelView& frame, std::span<const PixelRect> changed) {
  if (mSurface) mSurface->Show(frame, changed);
}

void X11Window::ShowCursor() {
  const uint32_t cursor = mPointerHidden ? mX->EmptyCursor() : mX->CursorFor(mCursor);
  xcb_change_window_attributes(mX->Xcb(), mWindow, XCB_CW_CURSOR, &cursor);
  xcb_flush(mX->Xcb());
}

void X11Window::SetCursor(Cursor cursor) {
  mCursor = cursor;
  if (mWindow) ShowCursor();
}

void X11Window::HidePointer(bool hide, bool lock) {
  if (!mWindow) return;
  if (hide != mPointerHidden) {
    mPointerHidden = hide;
    ShowCursor();
  }
  if (hide && lock) {
    const xcb_screen_t& screen = mX->Screen();
    const PixelRect onScreen =
        PixelRect{0, 0, screen.width_in_pixels, screen.height_in_pixels}.Move(-int(mOrigin.x),
                                                                              -int(mOrigin.y));
    mLock->Begin(mPointer, onScreen.Intersect({0, 0, mSize.width, mSize.height}));
  } else {
    mLock->End();
  }
}

void X11Window::FocusKeyboard() {
  if (!mWindow || mKeys.HasFocus()) return;
  xcb_set_input_focus(mX->Xcb(), XCB_INPUT_FOCUS_PARENT, mWindow, mTime);
  xcb_flush(mX->Xcb());
}

void X11Window::Raise() {
  if (mWindow) ActivateWindow(*mX, FindTopLevel(*mX, mWindow));
}

std::optional<WindowGeometry> X11Window::Geometry() const {
  return mWindow ? FindGeometry(*mX, mWindow) : std::nullopt;
}

bool X11Window::SetFullScreen(bool on, int& width, int& height) {
  if (!mWindow) return false;
  return on ? mFullScreen.Enter(*mX, mWindow, width, height)
            : mFullScreen.Leave(*mX, mWindow, width, height);
}

void X11Window::SetLetterbox(bool on) {
  if (mWindow) mFullScreen.SetLetterbox(*mX, mWindow, on);
}

// ---- Events ----

void X11Window::OnEvent(const xcb_generic_event_t& event) {
  if (const auto pointer = mX->Pointers().Read(event)) return OnPointer(*pointer);
  TellMoves();
  if (mDrop && mDrop->TakeEvent(event)) return;
  switch (event.response_type & 0x7F) {
    case XCB_ENTER_NOTIFY:
    case XCB_LEAVE_NOTIFY:
      return OnCrossing(reinterpret_cast<const xcb_enter_notify_event_t&>(event),
                        (event.response_type & 0x7F) == XCB_LEAVE_NOTIFY);
    case XCB_KEY_PRESS:
    case XCB_KEY_RELEASE:
      return OnKey(reinterpret_cast<const xcb_key_press_event_t&>(event),
                   (event.response_type & 0x7F) == XCB_KEY_PRESS);
    case XCB_FOCUS_IN:
      return mKeys.FocusIn(IsOwnFocus(reinterpret_cast<const xcb_focus_in_event_t&>(event).detail));
    case XCB_FOCUS_OUT:
      return mKeys.FocusOut();
    case XCB_EXPOSE:
      if (mSurface) mSurface->SetExposed();
      return mGraphics.WindowExposed();
    case XCB_CONFIGURE_NOTIFY: {
      const auto& placed = reinterpret_cast<const xcb_configure_notify_event_t&>(event);
      if (!IsOlder(event.full_sequence, mSizeRequest)) mNewSize = {placed.width, placed.height};
      return;
    }
    case XCB_CLIENT_MESSAGE: {
      const auto& message = reinterpret_cast<const xcb_client_message_event_t&>(event);
      if (message.type == mX->Atom(X11Atom::WM_PROTOCOLS) &&
          message.data.data32[0] == mX->Atom(X11Atom::WM_DELETE_WINDOW)) {
        mGraphics.WindowClosed();
      }
      return;
    }
    case XCB_DESTROY_NOTIFY:
      if (reinterpret_cast<const xcb_destroy_notify_event_t&>(event).window == mWindow) Forget();
      return;
  }
}

void X11Window::OnEventsDone() {
  TellMoves();
  const auto size = std::exchange(mNewSize, std::nullopt);
  if (!size || (size->width == mSize.width && size->height == mSize.height)) return;
  mSize = *size;
  mGraphics.WindowResized(size->width, size->height);
}

IMouseMod X11Window::Modifiers(uint16_t state) const {
  return {.L = bool(state & XCB_BUTTON_MASK_1),
          .R = bool(state & XCB_BUTTON_MASK_3),
          .S = bool(state & XCB_MOD_MASK_SHIFT),
          .C = bool(state & XCB_MOD_MASK_CONTROL),
          .A = bool(state & XCB_MOD_MASK_1)};
}

void X11Window::OnPointer(X11PointerEvent event) {
  using Kind = X11PointerEvent::Kind;
  const bool isMouse = event.kind <= Kind::Wheel;
  if (isMouse) {
    mPointer = event.at;
    mOrigin = event.origin;
    if (mLock->IsOn() || event.kind == Kind::Motion) {
      const bool moved = mLock->Follow(mPointer, event.at);
      if (!moved && event.kind == Kind::Motion) return;
    }
  }
  const bool isMove = event.kind == Kind::Motion || event.kind == Kind::FingerMove ||
                      event.pinchPhase == XCB_INPUT_GESTURE_PINCH_UPDATE;
  if (!isMove) {
    TellMoves();
    mTime = event.time;
    return Tell(event);
  }
  const auto older = std::find_if(mMoves.begin(), mMoves.end(), [&](const X11PointerEvent& move) {
    return move.kind == event.kind && move.finger == event.finger;
  });
  older == mMoves.end() ? mMoves.push_back(event) : void(*older = event);
}

// Mice report up to 8,000 places a second. Only the newest counts; it is told before anything else
// happens.
void X11Window::TellMoves() {
  for (const X11PointerEvent& move : std::exchange(mMoves, {})) Tell(move);
}

void X11Window::Tell(const X11PointerEvent& event) {
  using Kind = X11PointerEvent::Kind;
  const float scale = mGraphics.TotalScale();
  const float x = event.at.x / scale, y = event.at.y / scale;
  IMouseMod mod = Modifiers(event.state);
  if (event.kind == Kind::Press || event.kind == Kind::Release) {
    mod.L = event.button == kLeft;
    mod.R = event.button == kRight;
    if (!mod.L && !mod.R) return;
  }
  switch (event.kind) {
    case Kind::Press:
      mIsPressed = true;
      return mGraphics.PointerDown(x, y, mod);
    case Kind::Release:
      mIsPressed = false;
      return mGraphics.PointerUp(x, y, mod);
    case Kind::Motion:
      // It was let go where the release didn't come here.
      if (!mod.L && !mod.R && std::exchange(mIsPressed, false)) mGraphics.CancelPresses();
      return mGraphics.PointerMove(x, y, mod);
    case Kind::Wheel:
      mod.sideways = event.isSideways;
      mod.S |= event.isSideways;  // as with a wheel that only turns
      if (event.notches != 0) mGraphics.Wheel(x, y, mod, event.notches);
      return;
    case Kind::Pinch: {
      using State = IGestureInfo::State;
      const State state = event.isCancelled                                   ? State::Cancelled
                          : event.pinchPhase == XCB_INPUT_GESTURE_PINCH_BEGIN ? State::Began
                          : event.pinchPhase == XCB_INPUT_GESTURE_PINCH_END   ? State::Ended
                                                                              : State::InProgress;
      mGraphics.Gesture({.state = state, .x = x, .y = y, .scale = event.scale});
      return;
    }
    default:
      return TellFinger(event.kind, event.finger, x, y, mod);
  }
}

// The server counts fingers without end, the context from 1.
void X11Window::TellFinger(X11PointerEvent::Kind kind, uint32_t finger, float x, float y,
                           IMouseMod mod) {
  using Kind = X11PointerEvent::Kind;
  auto place = std::find(mFingers.begin(), mFingers.end(), finger);
  if (place == mFingers.end()) {
    if (kind != Kind::FingerDown) return;
    place = std::find(mFingers.begin(), mFingers.end(), std::nullopt);
    if (place == mFingers.end()) place = mFingers.insert(place, finger);
    *place = finger;
  }
  mod.L = true;
  mod.touch = int(place - mFingers.begin()) + 1;
  if (kind == Kind::FingerUp) *place = std::nullopt;
  if (kind == Kind::FingerDown) {
    mGraphics.PointerDown(x, y, mod);
  } else if (kind == Kind::FingerMove) {
    mGraphics.PointerMove(x, y, mod);
  } else {
    mGraphics.PointerUp(x, y, mod);
  }
}

void X11Window::OnCrossing(const xcb_enter_notify_event_t& event, bool leaves) {
  const bool isPressed = event.state & (XCB_BUTTON_MASK_1 | XCB_BUTTON_MASK_3);
  if (event.mode == XCB_NOTIFY_MODE_GRAB || isPressed || mLock->IsOn()) return;
  if (leaves) {
    mGraphics.PointerLeave();
    // Keys came here only because the pointer was inside.
    if (!mKeys.HasFocus()) mKeys.Release();
  } else {
    mX->Pointers().ReadWheels();
    const float scale = mGraphics.TotalScale();
    mGraphics.PointerMove(float(event.event_x) / scale, float(event.event_y) / scale,
                          Modifiers(event.state));
  }
}

void X11Window::OnKey(const xcb_key_press_event_t& event, bool down) {
  mTime = event.time;
  IKeyPress key = mX->Keyboard().Translate(event.detail, event.state, down);
  if (!mKeys.Take(event.detail, key, down)) return;
  constexpr uint8_t kSent = 0x80;
  const bool isFromHost =
      event.response_type & kSent;  // it has looked at it, and would send it again
  if (!mGraphics.Key(key, !down) && mHost && !isFromHost) ReturnKey(event, down);
}

// The host has shortcuts of its own, such as the space bar that starts its song.
void X11Window::ReturnKey(xcb_key_press_event_t event, bool down) {
  event.event = mHost;
  xcb_send_event(mX->Xcb(), 1, mHost, down ? XCB_EVENT_MASK_KEY_PRESS : XCB_EVENT_MASK_KEY_RELEASE,
                 reinterpret_cast<const char*>(&event));
}

}  // namespace iplug::igraphics
