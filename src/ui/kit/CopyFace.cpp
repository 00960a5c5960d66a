#include "ui/kit/CopyFace.h"

#include "engine/ModSources.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"

namespace zarvine {

namespace {

IColor ColourOf(const BlockPart& part) {
  if (part.lfo >= 0) return ModSourceColour(kSourceLfo + part.lfo);
  switch (part.kind) {
    case BlockPart::kFilter:
      return kBlueColour;
    case BlockPart::kLfos:
      return kLfoColour;
    case BlockPart::kArp:
      return kArpColour;
    case BlockPart::kNoteMask:
      return kMidiColour;
    case BlockPart::kShape:
      return kAccentColour;
    case BlockPart::kNoteTunings:
      return IColor::Opaque(0, 200, 150);
    case BlockPart::kWholeBlock:
      return IColor::Opaque(255, 200, 50);
    default:
      return kPinkColour;
  }
}

}  // namespace

void DrawCopyFace(IGraphics& g, const IRECT& r, const BlockPart& part, const BlockPart& copied,
                  bool hovered) {
  const bool isCopied = copied == part, whole = part.kind == BlockPart::kWholeBlock;
  const int grey = hovered ? 75 : 45;
  DrawSquareButton(g, r, isCopied ? kWhite : IColor::Opaque(grey, grey, grey),
                   isCopied ? kWhite : ColourOf(part));
  std::string text = part.Takes(copied) ? "P" : "C";
  if (whole) text += "A";
  DrawSquareLabel(g, r, text, isCopied ? kBlack : kWhite, whole ? 10 : 11);
}

void DrawPasteFrame(IGraphics& g, const IRECT& r, const BlockPart& section,
                    const BlockPart& copied) {
  if (copied.kind != BlockPart::kWholeBlock && copied.kind != section.kind) return;
  // An LFO can go to another one of the same block.
  if (copied.oscillator == section.oscillator && section.kind != BlockPart::kLfos) return;
  DrawPasteHint(g, r, 100);
}

}  // namespace zarvine
