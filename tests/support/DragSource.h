#pragma once

#include <cstdint>
#include <map>
#include <string>

struct xcb_connection_t;
struct xcb_selection_request_event_t;

// Another program from which something is dragged, as desktops and browsers do it. The window that
// takes it belongs to this process: its loop runs meanwhile.
class DragSource {
 public:
  // By MIME type, the bytes as that program would send them.
  using Offers = std::map<std::string, std::string>;
  explicit DragSource(Offers offers);
  ~DragSource();
  DragSource(const DragSource&) = delete;
  DragSource& operator=(const DragSource&) = delete;

  // A place of the display, in pixels. False: nobody there takes it, or nobody says that he did.
  bool DropAt(int x, int y, int patience = 5000);  // ms

 private:
  uint32_t Atom(const std::string& name);
  std::string NameOf(uint32_t atom);
  uint32_t Property(uint32_t window, const char* name);  // its first value, 0 without one
  void Tell(const char* message, uint32_t first, uint32_t second, uint32_t third, uint32_t fourth);
  bool WaitFor(const char* message, uint32_t& flags, int patience);
  void Answer(const xcb_selection_request_event_t& request);
  void SendPart(uint32_t window, uint32_t property);

  const Offers mOffers;
  xcb_connection_t* const mX;
  uint32_t mRoot = 0, mWindow = 0;
  uint32_t mTarget = 0, mReceiver = 0;  // the window dragged over, and the one that is told
  std::string mRest;                    // of an answer that goes in parts
  uint32_t mRestType = 0;
};
