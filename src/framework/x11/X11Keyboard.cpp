/*
 * Reads the keyboard layout from the X server through xkbcommon and turns key events into a code,
 * a place and text. Each Translate first loads the event's own modifiers and layout into mState,
 * which CodeOf and Type then read, so nothing depends on having seen earlier modifier keys. What
 * does last from key to key is mAccents, the accent sequence under way. TakeEvent reads the layout
 * anew when the server reports a change.
 */
#include "framework/x11/X11Keyboard.h"

// The header is written for C and has a field with this name.
#define explicit explicit_
#include <xcb/xkb.h>
#undef explicit
#include <xkbcommon/xkbcommon-compose.h>
#include <xkbcommon/xkbcommon-keysyms.h>
#include <xkbcommon/xkbcommon-x11.h>
#include <xkbcommon/xkbcommon.h>

#include <cstdlib>
#include <string_view>

namespace iplug::igraphics {

namespace {

constexpr uint16_t kLayoutEvents =
    XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY | XCB_XKB_EVENT_TYPE_MAP_NOTIFY;
constexpr uint16_t kAllMapParts = 0xFF;
constexpr uint16_t kModifierBits = 0xFF;  // of an event's state
constexpr int kLayoutShift = 13;          // where the state tells which of the layouts is on

// Symbols up to here are those of Latin-1, with the same numbers.
constexpr xkb_keysym_t kLastLatinSymbol = 0xFF;

// Letters by their place.
struct KeyRow {
  xcb_keycode_t first;
  std::string_view letters;
};
// Key codes of the usual PC numbering, where each row runs without gaps: 26 is the third key from
// 24, so E.
constexpr KeyRow kRows[] = {{24, "QWERTYUIOP"}, {38, "ASDFGHJKL"}, {52, "ZXCVBNM"}};

int LetterAt(xcb_keycode_t key) {
  for (const KeyRow& row : kRows) {
    if (key >= row.first && key < row.first + row.letters.size()) {
      return row.letters[size_t(key - row.first)];
    }
  }
  return 0;
}

// Goes by the symbol, so keys that the user has swapped follow the layout. Keypad keys share the
// code of their twins; 0 means that the symbol is none of these.
int SpecialCode(xkb_keysym_t symbol) {
  switch (symbol) {
    case XKB_KEY_BackSpace:
      return IKeyPress::kBackspace;
    case XKB_KEY_Tab:
    case XKB_KEY_ISO_Left_Tab:
      return IKeyPress::kTab;
    case XKB_KEY_Return:
    case XKB_KEY_KP_Enter:
      return IKeyPress::kEnter;
    case XKB_KEY_Escape:
      return IKeyPress::kEscape;
    case XKB_KEY_space:
      return IKeyPress::kSpace;
    case XKB_KEY_Page_Up:
    case XKB_KEY_KP_Page_Up:
      return IKeyPress::kPageUp;
    case XKB_KEY_Page_Down:
    case XKB_KEY_KP_Page_Down:
      return IKeyPress::kPageDown;
    case XKB_KEY_End:
    case XKB_KEY_KP_End:
      return IKeyPress::kEnd;
    case XKB_KEY_Home:
    case XKB_KEY_KP_Home:
      return IKeyPress::kHome;
    case XKB_KEY_Left:
    case XKB_KEY_KP_Left:
      return IKeyPress::kLeft;
    case XKB_KEY_Up:
    case XKB_KEY_KP_Up:
      return IKeyPress::kUp;
    case XKB_KEY_Right:
    case XKB_KEY_KP_Right:
      return IKeyPress::kRight;
    case XKB_KEY_Down:
    case XKB_KEY_KP_Down:
      return IKeyPress::kDown;
    case XKB_KEY_Delete:
    case XKB_KEY_KP_Delete:
      return IKeyPress::kDelete;
    default:
      return 0;
  }
}

// Letters come out as capitals and keypad digits as plain ones, so a and A both give 'A' and KP_3
// gives '3'. 0 means neither.
int LetterOrDigit(xkb_keysym_t symbol) {
  if (symbol >= XKB_KEY_a && symbol <= XKB_KEY_z) return int(symbol - XKB_KEY_a) + 'A';
  if (symbol >= XKB_KEY_A && symbol <= XKB_KEY_Z) return int(symbol);
  if (symbol >= XKB_KEY_0 && symbol <= XKB_KEY_9) return int(symbol);
  if (symbol >= XKB_KEY_KP_0 && symbol <= XKB_KEY_KP_9) return int(symbol - XKB_KEY_KP_0) + '0';
  return 0;
}

// The first variable that is set and not empty wins, in the order in which the C library looks up
// the locale for characters.
const char* Locale() {
  for (const char* name : {"LC_ALL", "LC_CTYPE", "LANG"}) {
    if (const char* locale = std::getenv(name); locale && *locale) return locale;
  }
  return "C";
}

}  // namespace

void X11Keyboard::Free::operator()(xkb_context* context) const { xkb_context_unref(context); }
void X11Keyboard::Free::operator()(xkb_keymap* layout) const { xkb_keymap_unref(layout); }
void X11Keyboard::Free::operator()(xkb_state* state) const { xkb_state_unref(state); }
void X11Keyboard::Free::operator()(xkb_compose_state* state) const {
  xkb_compose_state_unref(state);
}

X11Keyboard::X11Keyboard(xcb_connection_t* xcb)
    : mXcb(xcb), mContext(xkb_context_new(XKB_CONTEXT_NO_FLAGS)) {
  uint8_t firstEvent = 0;
  if (xkb_x11_setup_xkb_extension(xcb, XKB_X11_MIN_MAJOR_XKB_VERSION, XKB_X11_MIN_MINOR_XKB_VERSION,
                                  XKB_X11_SETUP_XKB_EXTENSION_NO_FLAGS, nullptr, nullptr,
                                  &firstEvent, nullptr)) {
    // Stays at -1 without the extension, so that TakeEvent claims nothing and ReadLayout uses the
    // default layout.
    mFirstEvent = firstEvent;
    mDevice = xkb_x11_get_core_keyboard_device_id(xcb);
    xcb_xkb_per_client_flags(xcb, XCB_XKB_ID_USE_CORE_KBD,
                             XCB_XKB_PER_CLIENT_FLAG_DETECTABLE_AUTO_REPEAT,
                             XCB_XKB_PER_CLIENT_FLAG_DETECTABLE_AUTO_REPEAT, 0, 0, 0);
    xcb_xkb_select_events(xcb, XCB_XKB_ID_USE_CORE_KBD, kLayoutEvents, 0, kLayoutEvents,
                          kAllMapParts, kAllMapParts, nullptr);
  }
  ReadLayout();
  if (!mContext) return;
  if (xkb_compose_table* table = xkb_compose_table_new_from_locale(mContext.get(), Locale(),
                                                                   XKB_COMPOSE_COMPILE_NO_FLAGS)) {
    mAccents.reset(xkb_compose_state_new(table, XKB_COMPOSE_STATE_NO_FLAGS));
    xkb_compose_table_unref(table);  // the state keeps it
  }
}

void X11Keyboard::ReadLayout() {
  if (!mContext) return;
  if (mDevice >= 0) {
    mLayout.reset(
        xkb_x11_keymap_new_from_device(mContext.get(), mXcb, mDevice, XKB_KEYMAP_COMPILE_NO_FLAGS));
  }
  if (!mLayout) {
    // Without names xkbcommon takes its defaults, so keys still work when the device can't be
    // read.
    mLayout.reset(xkb_keymap_new_from_names(mContext.get(), nullptr, XKB_KEYMAP_COMPILE_NO_FLAGS));
  }
  // A state belongs to one layout and has to be made again with it. It starts without modifiers,
  // which Translate sets anyway.
  mState.reset(mLayout ? xkb_state_new(mLayout.get()) : nullptr);
}

bool X11Keyboard::TakeEvent(const xcb_generic_event_t& event) {
  // All events of the extension share one number, and the top bit only marks those sent by a
  // client.
  if (mFirstEvent < 0 || (event.response_type & 0x7F) != mFirstEvent) return false;
  ReadLayout();
  return true;
}

// What the key types in one of its layouts, at level 0 alone and at level 1 with Shift.
xkb_keysym_t X11Keyboard::SymbolOf(xcb_keycode_t key, uint32_t layout, uint32_t level) const {
  const xkb_keysym_t* symbols = nullptr;
  const int count = xkb_keymap_key_get_syms_by_level(mLayout.get(), key, layout, level, &symbols);
  // A key that makes several symbols at once counts as making none.
  return count == 1 ? symbols[0] : XKB_KEY_NoSymbol;
}

int X11Keyboard::CodeOf(xcb_keycode_t key) const {
  // Asked with the modifiers on, so that Num Lock decides whether a keypad key is Home or 7.
  if (const int special = SpecialCode(xkb_state_key_get_one_sym(mState.get(), key))) return special;
  // The letter or digit on the key, whatever Ctrl or Alt make of it.
  const xkb_layout_index_t layout = xkb_state_key_get_layout(mState.get(), key);
  const xkb_keysym_t symbol = SymbolOf(key, layout, 0);
  if (const int code = LetterOrDigit(symbol)) return code;
  // On a French layout the digits need Shift: level 0 gives &, level 1 gives 1. Keypad digits are
  // found here too.
  if (const int code = LetterOrDigit(SymbolOf(key, layout, 1))) return code;
  // A Russian layout types a Cyrillic letter on key 24, which becomes 'Q', so shortcuts keep
  // working. A French comma on key 58 stays 0 instead of becoming 'M', because that layout has its
  // M elsewhere.
  return symbol > kLastLatinSymbol ? LetterAt(key) : 0;  // it types Cyrillic, Greek or the like
}

std::string X11Keyboard::Type(xcb_keycode_t key) {
  char text[64] = "";
  int length = xkb_state_key_get_utf8(mState.get(), key, text, sizeof text);
  const xkb_keysym_t symbol = xkb_state_key_get_one_sym(mState.get(), key);
  // Modifier keys are ignored by the sequence, so Shift between an accent and its letter doesn't
  // end it. A dead acute returns nothing, then e returns é.
  if (mAccents && xkb_compose_state_feed(mAccents.get(), symbol) == XKB_COMPOSE_FEED_ACCEPTED) {
    const xkb_compose_status status = xkb_compose_state_get_status(mAccents.get());
    if (status == XKB_COMPOSE_COMPOSED) {
      length = xkb_compose_state_get_utf8(mAccents.get(), text, sizeof text);
    } else if (status != XKB_COMPOSE_NOTHING) {
      return "";  // more keys follow, or these make no character
    }
  }
  // Ctrl+A comes as the byte 1, and Enter or Backspace as control characters as well. They are
  // told by their code, not as text.
  const bool isControl = length == 1 && (uint8_t(text[0]) < 0x20 || text[0] == 0x7F);
  // The length is what the whole text needs, so 64 or more means that it was cut off.
  return length > 0 && length < int(sizeof text) && !isControl ? text : "";
}

IKeyPress X11Keyboard::Translate(xcb_keycode_t key, uint16_t modifiers, bool isPress) {
  IKeyPress press;
  press.S = modifiers & XCB_MOD_MASK_SHIFT;
  press.C = modifiers & XCB_MOD_MASK_CONTROL;
  press.A = modifiers & XCB_MOD_MASK_1;
  if (!mState) return press;
  // Only the low eight bits are modifiers; mouse buttons lie above them. A state of 0x2001 means
  // Shift in layout 1. This has to come before CodeOf and Type.
  xkb_state_update_mask(mState.get(), modifiers & kModifierBits, 0, 0, 0, 0,
                        xkb_layout_index_t(modifiers >> kLayoutShift & 3));
  press.code = CodeOf(key);
  const bool isLetter = press.code >= 'A' && press.code <= 'Z';
  const int letter = LetterAt(key);
  // On a French layout key 24 has code 'A' but place 'Q'. Its M lies outside the rows and gets
  // place 0, so that it isn't taken for the key where M usually is. Other keys use their code.
  press.place = letter != 0 || isLetter ? letter : press.code;
  // A release would feed the accent sequence a second time.
  if (isPress) press.text = Type(key);
  return press;
}

}  // namespace iplug::igraphics
