/*
 * Starts an Xvfb server as a child process and drives it through XCB: it fakes mouse and keyboard
 * input, makes and finds windows, reads their properties and takes pictures. The constructor forks
 * the server, waits for its display number on a pipe, puts that into DISPLAY and connects.
 * Requests that have no reply are followed by Sync(), so the server has handled them when the
 * method returns. KeysOf() and DragsOver() empty the same event queue, so each discards what the
 * other would have reported.
 */
#include "support/TestDisplay.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>
#include <xcb/xcb.h>
#include <xcb/xtest.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <stdexcept>
#include <vector>

namespace {

// XCB allocates replies and events with malloc and leaves them to the caller to free; a null reply
// stays null and frees nothing.
template <typename Reply>
std::unique_ptr<Reply, decltype(&free)> Own(Reply* reply) {
  return {reply, &free};
}

// Stops at the newline or when nothing more can be read, so a writer that closes the pipe without
// a word gives an empty string.
std::string ReadLine(int file) {
  std::string line;
  for (char c; read(file, &c, 1) == 1 && c != '\n';) line += c;
  return line;
}

}  // namespace

TestDisplay::TestDisplay(const Options& options) {
  int number[2];
  if (pipe(number) != 0) throw std::runtime_error("no pipe");
  mServer = fork();
  if (mServer == 0) {
    close(number[0]);
    const int nothing = open("/dev/null", O_RDWR);
    dup2(nothing, STDERR_FILENO);
    const std::string screen =
        std::to_string(options.width) + "x" + std::to_string(options.height) + "x24";
    const std::string pipeEnd = std::to_string(number[1]);
    const std::string dpi = std::to_string(options.dpi);
    // These pointers lead into the strings above, which must live until execvp. With -displayfd
    // the server picks a free display number and writes it to the pipe once it is ready; -noreset
    // keeps its state when the last client leaves.
    std::vector<const char*> arguments = {"Xvfb",          "-dpi",    dpi.c_str(), "-displayfd",
                                          pipeEnd.c_str(), "-screen", "0",         screen.c_str(),
                                          "-nolisten",     "tcp",     "-ardelay",  "100",
                                          "-arinterval",   "20",      "-noreset"};
    if (!options.sharedMemory) arguments.insert(arguments.end(), {"-extension", "MIT-SHM"});
    arguments.push_back(nullptr);
    execvp("Xvfb", const_cast<char**>(arguments.data()));
    // Reached only if execvp fails. _exit skips the exit handlers and stream buffers copied from
    // the parent; the pipe then closes and the parent reads an empty line.
    _exit(127);
  }
  // The parent must give up its own writing end first, or ReadLine() would wait forever for a
  // server that died without a line.
  close(number[1]);
  const std::string display = ReadLine(number[0]);
  close(number[0]);
  if (display.empty()) throw std::runtime_error("Xvfb doesn't start");
  // Must come before xcb_connect, which takes the display from this variable when its name is
  // null.
  setenv("DISPLAY", (":" + display).c_str(), 1);
  mX = xcb_connect(nullptr, nullptr);
  if (xcb_connection_has_error(mX)) throw std::runtime_error("Xvfb doesn't answer");
  mRoot = xcb_setup_roots_iterator(xcb_get_setup(mX)).data->root;
}

TestDisplay::~TestDisplay() {
  if (mX) xcb_disconnect(mX);
  unsetenv("DISPLAY");
  // Only a real child may be signalled, as kill with 0 or -1 reaches many processes. waitpid then
  // reaps the server, so no zombie stays behind.
  if (mServer > 0) {
    kill(mServer, SIGTERM);
    waitpid(mServer, nullptr, 0);
  }
}

// The server answers requests in order, so this reply proves that all earlier ones were handled,
// and the events they caused for us were read before it. The focus itself is of no interest.
void TestDisplay::Sync() { Own(xcb_get_input_focus_reply(mX, xcb_get_input_focus(mX), nullptr)); }

// The meaning of detail depends on type: for motion 0 is an absolute place and 1 a relative step,
// otherwise it is the button or key code, and x and y don't matter.
void TestDisplay::Fake(int type, int detail, int x, int y) {
  xcb_test_fake_input(mX, uint8_t(type), uint8_t(detail), XCB_CURRENT_TIME, XCB_NONE, int16_t(x),
                      int16_t(y), 0);
  Sync();
}

void TestDisplay::MoveTo(int x, int y) { Fake(XCB_MOTION_NOTIFY, false, x, y); }
void TestDisplay::MoveBy(int dX, int dY) { Fake(XCB_MOTION_NOTIFY, true, dX, dY); }
void TestDisplay::Press(Button button) { Fake(XCB_BUTTON_PRESS, button); }
void TestDisplay::Release(Button button) { Fake(XCB_BUTTON_RELEASE, button); }
void TestDisplay::KeyDown(int key) { Fake(XCB_KEY_PRESS, key); }
void TestDisplay::KeyUp(int key) { Fake(XCB_KEY_RELEASE, key); }

TestDisplay::Pointer TestDisplay::PointerPlace() {
  const auto reply = Own(xcb_query_pointer_reply(mX, xcb_query_pointer(mX, mRoot), nullptr));
  return reply ? Pointer{reply->root_x, reply->root_y} : Pointer{};
}

// A parent of 0 stands for the root. The event mask asks for key presses and releases, without
// which KeysOf() would find nothing for this window.
uint32_t TestDisplay::MakeWindow(int x, int y, int width, int height, uint32_t parent) {
  const uint32_t window = xcb_generate_id(mX);
  const uint32_t keys = XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE;
  xcb_create_window(mX, XCB_COPY_FROM_PARENT, window, parent ? parent : mRoot, int16_t(x),
                    int16_t(y), uint16_t(width), uint16_t(height), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                    XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &keys);
  xcb_map_window(mX, window);
  Sync();
  return window;
}

void TestDisplay::ShowWindow(uint32_t window, bool show) {
  show ? xcb_map_window(mX, window) : xcb_unmap_window(mX, window);
  Sync();
}

void TestDisplay::DestroyWindow(uint32_t window) {
  xcb_destroy_window(mX, window);
  Sync();
}

void TestDisplay::PutInto(uint32_t parent, uint32_t window) {
  xcb_reparent_window(mX, window, parent, 0, 0);
  Sync();
}

// The 0 lets the server create an atom that doesn't exist yet. Each call waits for an answer.
uint32_t TestDisplay::Atom(const char* name) {
  const auto reply = Own(xcb_intern_atom_reply(
      mX, xcb_intern_atom(mX, 0, uint16_t(std::strlen(name)), name), nullptr));
  return reply->atom;
}

// Looks only at direct children of the root. At most 100 units of 4 bytes are fetched, so a title
// beyond 400 bytes never matches; a window without the property reads as an empty title.
uint32_t TestDisplay::FindWindow(const std::string& title) {
  const auto tree = Own(xcb_query_tree_reply(mX, xcb_query_tree(mX, mRoot), nullptr));
  const xcb_window_t* windows = xcb_query_tree_children(tree.get());
  for (int i = 0; i < xcb_query_tree_children_length(tree.get()); ++i) {
    const auto name = Own(xcb_get_property_reply(
        mX, xcb_get_property(mX, 0, windows[i], Atom("_NET_WM_NAME"), Atom("UTF8_STRING"), 0, 100),
        nullptr));
    if (!name) continue;
    const auto* text = static_cast<const char*>(xcb_get_property_value(name.get()));
    if (std::string(text, size_t(xcb_get_property_value_length(name.get()))) == title) {
      return windows[i];
    }
  }
  return 0;
}

std::string TestDisplay::ClassOf(uint32_t window) {
  const auto names = Own(xcb_get_property_reply(
      mX, xcb_get_property(mX, 0, window, XCB_ATOM_WM_CLASS, XCB_ATOM_STRING, 0, 100), nullptr));
  if (!names) return "";
  const std::string both(static_cast<const char*>(xcb_get_property_value(names.get())),
                         size_t(xcb_get_property_value_length(names.get())));
  // The property holds two strings, each ended by a null: "a\0B\0" leaves "B\0" after the first
  // null, and c_str() drops the last one. Without a null, find gives npos, npos + 1 is 0 and the
  // whole text is returned.
  return both.substr(both.find('\0') + 1).c_str();
}

uint32_t TestDisplay::TopWindow() {
  const auto tree = Own(xcb_query_tree_reply(mX, xcb_query_tree(mX, mRoot), nullptr));
  const int count = xcb_query_tree_children_length(tree.get());
  // The server lists children from bottom to top, so the last is the uppermost, whether it is
  // mapped or not.
  return count > 0 ? xcb_query_tree_children(tree.get())[count - 1] : 0;
}

void TestDisplay::AskToClose(uint32_t window) {
  xcb_client_message_event_t event{};
  event.response_type = XCB_CLIENT_MESSAGE;
  event.format = 32;
  event.window = window;
  event.type = Atom("WM_PROTOCOLS");
  event.data.data32[0] = Atom("WM_DELETE_WINDOW");
  // With an empty event mask the message goes to the client that created the window. The time in
  // data32[1] stays 0, which is the current time.
  xcb_send_event(mX, 0, window, 0, reinterpret_cast<const char*>(&event));
  Sync();
}

bool TestDisplay::HasFocus(uint32_t window) {
  const auto reply = Own(xcb_get_input_focus_reply(mX, xcb_get_input_focus(mX), nullptr));
  return reply && reply->focus == window;
}

void TestDisplay::TakeFocus(uint32_t window) {
  xcb_set_input_focus(mX, XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
  Sync();
}

// Empties the event queue: keys of other windows and all other events are lost. Pressing and
// releasing key 38 gives 38, -38. The mask 0x7F removes the flag that marks events sent by a
// client.
std::vector<int> TestDisplay::KeysOf(uint32_t window) {
  Sync();
  std::vector<int> keys;
  while (const auto event = Own(xcb_poll_for_event(mX))) {
    const int type = event->response_type & 0x7F;
    const auto& key = reinterpret_cast<const xcb_key_press_event_t&>(*event);
    if (type != XCB_KEY_PRESS && type != XCB_KEY_RELEASE) continue;
    if (key.event == window) keys.push_back(type == XCB_KEY_PRESS ? key.detail : -key.detail);
  }
  return keys;
}

void TestDisplay::TakeDrops(uint32_t window) {
  const uint32_t version = 5;
  xcb_change_property(mX, XCB_PROP_MODE_REPLACE, window, Atom("XdndAware"), XCB_ATOM_ATOM, 32, 1,
                      &version);
  Sync();
}

// Counts client messages of any type addressed to the window, and drops everything else in the
// queue, keys included.
int TestDisplay::DragsOver(uint32_t window) {
  Sync();
  int told = 0;
  while (const auto event = Own(xcb_poll_for_event(mX))) {
    const auto& message = reinterpret_cast<const xcb_client_message_event_t&>(*event);
    told += (event->response_type & 0x7F) == XCB_CLIENT_MESSAGE && message.window == window;
  }
  return told;
}

TestImage TestDisplay::Picture(uint32_t window) {
  const auto size = Own(xcb_get_geometry_reply(mX, xcb_get_geometry(mX, window), nullptr));
  if (!size) return {0, 0};
  TestImage image(size->width, size->height);
  const auto reply = Own(xcb_get_image_reply(
      mX,
      xcb_get_image(mX, XCB_IMAGE_FORMAT_Z_PIXMAP, window, 0, 0, size->width, size->height, ~0u),
      nullptr));
  // The server refuses a picture of a window that isn't viewable, which also ends as an empty
  // image.
  if (!reply) return {0, 0};
  const auto* pixels = reinterpret_cast<const uint32_t*>(xcb_get_image_data(reply.get()));
  // At depth 24 the top byte of a pixel carries no colour, so it is set to opaque: 0x00123456
  // becomes 0xFF123456.
  std::transform(pixels, pixels + image.pixels.size(), image.pixels.begin(),
                 [](uint32_t pixel) { return pixel | 0xFF000000; });
  return image;
}

TestImage TestDisplay::Picture() { return Picture(mRoot); }
