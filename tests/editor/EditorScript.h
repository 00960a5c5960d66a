#pragma once

#include <functional>
#include <istream>
#include <vector>

#include "render/RenderScript.h"

class EditorSession;

// What a script asks for, read whole before the editor opens.
struct EditorScript {
  RenderScript settings;  // rate, block and channels hold for the whole session
  bool keepsSound = false;
  struct Step {
    int line;
    bool looks = false;  // leaves an open message box alone
    std::function<void(EditorSession&)> run;
  };
  std::vector<Step> steps;
};

// One command a line; empty lines and those that begin with # are skipped. Throws ScriptError.
//
//   edition effects                    the first line: the window of the effects edition
//   board off | on                     shows what is under its pedals' board, ends that
//   size WIDTH HEIGHT [SCALE]          the window, in layout units
//   press X Y [KEYS], move X Y, release
//   click X Y [KEYS], double X Y [KEYS]
//   drag X1 Y1 X2 Y2 [KEYS]            press, moves, release
//   wheel X Y NOTCHES [KEYS]           up is positive
//   touch ID down|move|up X Y          a finger; they count from 1
//   key NAME [KEYS]                    a key down and up: Z, 7, Esc, Enter, Up, PageDown, Space ...
//   down NAME [KEYS], up NAME          holds it
//   type TEXT                          into an open entry
//   drop X Y FILE                      a file from the desktop
//   answer TEXT                        the next message box (ok, cancel, yes, no) or file dialog (a
//                                      path, cancel). Answers queue. What no answer waits for is
//                                      printed and cancelled, a box before the next line that acts
//   wait MS                            clock and idle ticks run, the engine plays; no other line
//                                      moves the clock
//   set PARAM VALUE, get PARAM         in the parameter's own unit. Prints its number, value, 0..1
//                                      value and text
//   controls [FILE]                    every control: its class, tag, parameter, rectangle ...
//   menu                               every entry of the open menus: text, checked, disabled, and
//                                      where it can be pressed unless it is scrolled away
//   choose TEXT > TEXT                 an entry of the open menu, through its sub-menus
//   texts X Y, hint X Y                what is written there; the help text of what is there
//   shot FILE                          the window as PNG
//   out FILE                           all that sounded so far, as WAV
//
// KEYS are shift, ctrl, alt and right (the button). In the place of X Y may stand @TAG (the middle
// of the control with this tag), #PARAM (what sets this parameter), "CLASS" (the first shown
// control of a class) or 'TEXT' (where this is written), each with +DX,DY behind it: drag #2200
// #2200+0,-40.
//
// Without `wait` no time passes between lines: two clicks in a row are a double click, and a menu
// doesn't open right after another one closed.
//
// The other lines of the render tool act here too, but for `frames`: their frames count from the
// line, `load` and `save` act at once, arrangement lines add to what plays.
//
// Output is tab-separated. The tool uses the files that the program has under $HOME: a second run
// is a restart, and HOME=$(mktemp -d) a first start. It is always noon of 1 January 2026.
EditorScript ReadEditorScript(std::istream& text);
