#include "ui/oscillator/HighlightControl.h"

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/kit/CopyFace.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

// By BlockSection.
constexpr int kParts[kBlockSections] = {OscillatorPart::kOscillator, OscillatorPart::kFilter,
                                        OscillatorPart::kLfos, OscillatorPart::kNoteMask,
                                        OscillatorPart::kArp};

}  // namespace

HighlightControl::HighlightControl(const IRECT& r, int oscillator, int blockSection)
    : IControl(r), mOscillator(oscillator), mBlockSection(blockSection) {
  mIgnoreMouse = true;
  mPaintedOnly = true;
}

void HighlightControl::Draw(IGraphics& g) {
  DrawPasteFrame(g, mRECT, {kParts[mBlockSection], mOscillator, -1}, PluginOf(*this).panels.copied);
}

}  // namespace zarvine
