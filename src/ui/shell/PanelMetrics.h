#pragma once

#include "framework/graphics/Types.h"

namespace zarvine {

// Where the main window's panels begin and end, in unscaled units. Editor::Metrics has those of
// now.
struct PanelMetrics {
  float width = 0, height = 0, scale = 1;  // of the window
  int topForm = 0;                         // of the top bar: full, two small rows, one
  bool hidesKeyboard = false;
  bool hasFocus = false;  // on one oscillator: another button in the corner
  // What is docked to the panels while it is shown: the lower edge of the macros below the top bar,
  // the height of the sources above the keyboard.
  float macroEdge = 0, sourceHeight = 0;

  float GetTopPanelHeight() const;
  float GetTopInset() const;
  float GetBottomPanelHeight() const;
  float GetBottomInset() const;

  // The buttons at the bottom right, from the right to the left.
  enum Corner { kScaleMenu, kVideoSynth, kMidiSeq, kUnfocus };
  iplug::igraphics::IRECT CornerButton(Corner place) const;
};

}  // namespace zarvine
