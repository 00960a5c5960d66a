#pragma once

namespace zarvine {

// Tags of the editor's controls, by which others find them. They are also the ids of their hints.
enum ControlTag : int {
  kTagKeyboard = 1,

  kTagUndo = 9,
  kTagRedo,
  kTagCompactUndo = 24,
  kTagCompactRedo,
  kTagPresetDisplay = 32,

  // And one for each further oscillator.
  kTagNoteMask = 4100,
  kTagNoteHighlight = 4300,
  kTagWaveform = 4600,

  kTagMoreOctaves = 9969,
  kTagFewerOctaves,
  kTagOctaveUp = 9974,
  kTagOctaveDown,

  kTagBottomPanel = 9981,
  kTagSourceRow,
  kTagWheelRatioCaption,
  kTagBendRangeCaption,

  kTagModWheel = 9994,
  kTagPitchWheel,
};

}  // namespace zarvine
