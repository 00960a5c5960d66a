#pragma once

#include "dsp/Slots.h"

namespace zarvine {

// Tags of the editor's controls, by which others find them; they are also the ids of their hints.
// One control a tag. Where a tag is followed by a comment, further ones follow it.
enum ControlTag : int {
  kNoTag = -1,
  kTagKeyboard = 1,
  kTagPianoRoll,
  kTagScrollPanel = 4,
  kTagOscRouting,
  kTagNews = 7,
  kTagUpdate,
  kTagUndo,
  kTagRedo,
  kTagTopBarLine = 13,
  kTagSynthLogo,
  kTagBigKeys,
  kTagTempo,
  kTagHideBottomPanel = 18,

  // The one-row top bar.
  kTagShowTopPanel = 20,
  kTagCompactSettings,
  kTagCompactHideKeys,
  kTagCompactBigKeys,
  kTagCompactUndo,
  kTagCompactRedo,
  kTagCompactSpectrum,
  kTagCompactPanic,
  kTagCompactFx,
  kTagCompactMacros,
  kTagCompactPresetMenu,
  kTagCompactAlt,

  kTagPresetDisplay,
  kTagPresetSave,
  kTagPresetSaveAs,
  kTagPresetRename,
  kTagPresetLoad,
  kTagPresetDelete,
  kTagPresetReset,
  kTagSpectrum = 40,
  kTagVideo = 42,
  kTagImageSample,

  // One for each oscillator.
  kTagCopyOscillator = 1000,
  kTagSolo = 1100,
  kTagLevelMeter = 1200,
  kTagCopyWave = 1300,
  kTagCopyFilter = 1400,
  kTagFilterStyle = 1450,  // 4 for each
  kTagCopyLfos = 1500,
  kTagLfoTabs = 1600,
  kTagCopyArp = 1700,
  kTagCopyLfoWave = 1800,  // 4 for each
  kTagCopyBlock = 1900,
  kTagArpLinks = 1910,
  kTagRecordArm = 1920,
  kTagLfoSyncLed = 2000,    // 4 for each
  kTagLfoNoiseSeed = 2100,  // 4 for each

  kTagMacroLink = 3000,  // 8, like the next ones
  kTagMacroLabel = 3100,
  kTagVocoderPage = 3200,  // for each oscillator
  kTagFxPage = 3300,       // for each oscillator
  kTagMacroKnob = 3400,
  kTagMacroCompanion = 3500,
  kTagMacroPanelKnob = 3600,
  kTagMacroPanelLink = 3700,
  kTagMacroPanelLabel = 3800,
  kTagMacroPanelCompanion = 3900,
  kTagPerformanceSource = 3950,  // 8

  // One for each oscillator.
  kTagSendTo = 4000,
  kTagNoteMask = 4100,
  kTagArpSource = 4200,  // 4 for each
  kTagNoteHighlight = 4300,
  kTagWavePencil = 4400,
  kTagSampleSlicer = 4650,
  kTagWaveMirror = 4700,
  kTagLfoMirror = 4800,  // 4 for each
  kTagLfoPencil = 4900,  // 4 for each
  kTagVideoTab = 4940,
  kTagImageTab = 4950,

  kTagVideoSynth = 9957,
  kTagHelp,
  kTagUnfocus,
  kTagMidiSeq,
  kTagSequencer,
  kTagSourceOscillators,
  kTagRoutingMatrix,
  kTagLinkMatrix,
  kTagPerformanceLinkMatrix,
  kTagLinkMatrixButton,
  kTagSourceBreath,
  kTagSwing,
  kTagMoreOctaves,
  kTagFewerOctaves,
  kTagPerformancePanel,
  kTagPerformanceLink,
  kTagMacroPanel,
  kTagOctaveUp,
  kTagOctaveDown,
  kTagWheelRatioSetting,
  kTagBendRangeSetting,
  kTagWheelSettings,
  kTagHold = 9980,
  kTagBottomPanel,
  kTagSourceRow,
  kTagWheelRatioCaption,
  kTagBendRangeCaption,
  kTagWheelRatio,
  kTagBendRange,
  kTagExport,
  kTagPolyphony,
  kTagTune,
  kTagSourceFlipFlop,
  kTagSourceKeytrack,
  kTagSourceAftertouch,
  kTagSourceVelocity,
  kTagModWheel,
  kTagPitchWheel,
  kTagSourceModWheel,
  kTagSourcePitchBend,
  kTagScaleMenu,
  kTagCornerResizer,
};
static_assert(kTagCompactAlt == 31 && kTagPresetReset == 38 && kTagLinkMatrixButton == 9966);
static_assert(kTagWheelSettings == 9978 && kTagTune == 9989 && kTagCornerResizer == 9999);

constexpr int LfoTag(ControlTag first, int oscillator, int lfo) {
  return first + oscillator * kLfos + lfo;
}

}  // namespace zarvine
