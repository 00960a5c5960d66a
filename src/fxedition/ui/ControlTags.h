#pragma once

namespace fxedition {

// Numbers by which controls are found and explained, see ZarvineFX::GetHint.
enum ControlTag : int {
  kTagPresetDisplay = 4,
  kTagSave,
  kTagSaveAs,
  kTagRename,
  kTagLoad,
  kTagDelete,
  kTagDefault,
  kTagNews = 12,
  kTagUpdate,
  kTagBlockCopy = 1000,  // + block, as those below
  kTagSolo = 1100,
  kTagLevelMeter = 1200,
  kTagShapeCopy = 1300,
  kTagFilterCopy = 1400,
  kTagFilterStyle = 1450,  // + 4 x block + style
  kTagLfoCopy = 1500,
  kTagLfoTabs = 1600,
  kTagArpCopy = 1700,
  kTagLfoShapeCopy = 1800,  // + 4 x block + LFO, as the next
  kTagLfoLed = 2000,
  kTagMacroLink = 3000,  // + macro, as the next
  kTagMacroLabel = 3100,
  kTagVocoderView = 3200,  // + block, as the next
  kTagDriveCrushView = 3300,
  kTagMacroKnob = 3400,   // + macro
  kTagSendTarget = 4000,  // + block
  kTagScaleMenu = 9998,
  kTagCornerResizer,
};

}  // namespace fxedition
