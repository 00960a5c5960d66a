#pragma once

namespace zarvine {

// Tags of the editor's controls, by which others find them. They are also the ids of their hints.
enum ControlTag : int {
  kTagKeyboard = 1,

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
