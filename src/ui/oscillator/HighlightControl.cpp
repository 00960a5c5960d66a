#include "ui/oscillator/HighlightControl.h"

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/kit/BlockButtons.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

// By BlockSection.
constexpr int kParts[kBlockSections] = {BlockPart::kOscillator, BlockPart::kFilter,
                                        BlockPart::kLfos, BlockPart::kNoteMask, BlockPart::kArp};

}  // namespace

HighlightControl::HighlightControl(const IRECT& r, int oscillator, int blockSection)
    : IControl(r), mOscillator(oscillator), mBlockSection(blockSection) {
  mIgnoreMouse = true;
  mPaintedOnly = true;
}

void HighlightControl::Draw(IGraphics& g) {
  const BlockPart& copied = PluginOf(*this).panels.copied;
  if (copied.kind != BlockPart::kWholeBlock && copied.kind != kParts[mBlockSection]) return;
  // An LFO can go to another one of the same oscillator.
  if (copied.oscillator == mOscillator && mBlockSection != kSectionLfo) return;
  DrawPasteHint(g, mRECT, 100);
}

}  // namespace zarvine
