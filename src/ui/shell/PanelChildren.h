#pragma once

#include <vector>

#include "dsp/Slots.h"
#include "framework/graphics/Types.h"

namespace iplug::igraphics {
class IControl;
}

namespace zarvine {

// The five sections of an oscillator's block, from its top to its bottom. With the oscillator they
// make the number by which the panel zooms into one: oscillator * kBlockSections + section.
enum BlockSection : int { kSectionOsc = 0, kSectionVcf, kSectionLfo, kSectionMidi, kSectionArp };
constexpr int kBlockSections = 5;

// When a control of a block is there. The FX page and the vocoder page take the place of the
// oscillator's main controls; its display with markers stays.
enum class PanelPage {
  kAlways,
  kMain,             // while neither page is shown
  kVocoder,          //
  kFx,               //
  kSampler,          // while neither page is shown and the oscillator plays a sample
  kSamplerAllPages,  // while it plays a sample
  kLfo1,             // while that LFO's tab is chosen; three more follow
};
constexpr PanelPage LfoPage(int lfo) { return PanelPage(int(PanelPage::kLfo1) + lfo); }

// A control on the strip of the oscillators' blocks, which the panel moves, clips and zooms.
struct PanelChild {
  iplug::igraphics::IControl* control;
  int section;                    // see BlockSection
  iplug::igraphics::IRECT place;  // on the strip
  PanelPage page;

  int Oscillator() const { return section / kBlockSections; }
};

// The strip: eight blocks side by side, in layout units.
constexpr float kBlockPitch = 540, kBlockWidth = 520, kBlockMargin = 20;
constexpr float kStripWidth = kBlockMargin + kOscillators * kBlockPitch;
constexpr float kStripTop = 130, kStripBottom = 1799;
constexpr float kSectionTops[kBlockSections + 1] = {150, 677, 943, 1211, 1323, 1717};

constexpr float BlockLeft(int oscillator) { return kBlockMargin + kBlockPitch * float(oscillator); }

}  // namespace zarvine
