#pragma once

#include <sys/types.h>

#include <cstdint>
#include <string>
#include <vector>

#include "support/ImageCompare.h"

struct xcb_connection_t;

// An X server of its own, without a screen, and a hand on its mouse and its keyboard. DISPLAY names
// it as long as it lives. All positions are pixels of the display.
class TestDisplay {
 public:
  struct Options {
    int width = 1280, height = 1024;
    bool sharedMemory = true;
    int dpi = 96;
  };
  TestDisplay() : TestDisplay(Options()) {}
  explicit TestDisplay(const Options& options);
  ~TestDisplay();
  TestDisplay(const TestDisplay&) = delete;
  TestDisplay& operator=(const TestDisplay&) = delete;

  enum Button { kLeft = 1, kRight = 3, kWheelUp = 4, kWheelDown = 5 };
  void MoveTo(int x, int y);
  void MoveBy(int dX, int dY);
  void Press(Button button = kLeft);
  void Release(Button button = kLeft);
  // Keys by their place, as on every PC: kKeyA is left of S.
  enum Key {
    kKeyE = 26,
    kKeyEnter = 36,
    kKeyA = 38,
    kKeyS = 39,
    kKeyQuote = 48,
    kKeyShift = 50,
    kKeyZ = 52
  };
  void KeyDown(int key);
  void KeyUp(int key);

  struct Pointer {
    int x = 0, y = 0;
    bool operator==(const Pointer&) const = default;
  };
  Pointer PointerPlace();

  // Windows of another program, as a plug-in's host has them.
  uint32_t MakeWindow(int x, int y, int width, int height, uint32_t parent = 0);
  void DestroyWindow(uint32_t window);
  void PutInto(uint32_t parent, uint32_t window);
  void ShowWindow(uint32_t window, bool show);
  uint32_t FindWindow(const std::string& title);  // top level; 0: there is none
  std::string ClassOf(uint32_t window);           // of programs
  uint32_t TopWindow();                           // the one above all others
  void AskToClose(uint32_t window);               // as the button in its title bar does
  bool HasFocus(uint32_t window);
  void TakeFocus(uint32_t window);
  // Keys that came to a window of ours since the last question; releases are negative.
  std::vector<int> KeysOf(uint32_t window);
  void TakeDrops(uint32_t window);  // it does so itself
  int DragsOver(uint32_t window);   // how much it was told of them since the last question

  TestImage Picture(uint32_t window);  // empty when it is gone
  TestImage Picture();                 // the whole display

 private:
  void Fake(int type, int detail, int x = 0, int y = 0);
  uint32_t Atom(const char* name);
  void Sync();

  pid_t mServer = 0;
  xcb_connection_t* mX = nullptr;
  uint32_t mRoot = 0;
};
