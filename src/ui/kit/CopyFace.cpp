#include "ui/kit/CopyFace.h"

#include "engine/ModSources.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"

namespace zarvine {

namespace {

IColor ColourOf(const OscillatorPart& part) {
  if (part.lfo >= 0) return ModSourceColour(kSourceLfo + part.lfo);
  switch (part.kind) {
    case OscillatorPart::kFilter:
      return kBlueColour;
    case OscillatorPart::kLfos:
      return kLfoColour;
    case OscillatorPart::kArp:
      return kArpColour;
    case OscillatorPart::kNoteMask:
      return kMidiColour;
    case OscillatorPart::kShape:
      return kAccentColour;
    case OscillatorPart::kNoteTunings:
      return IColor::Opaque(0, 200, 150);
    case OscillatorPart::kWholeOscillator:
      return IColor::Opaque(255, 200, 50);
    default:
      return kPinkColour;
  }
}

}  // namespace

void DrawCopyFace(IGraphics& g, const IRECT& r, const OscillatorPart& part,
                  const OscillatorPart& copied, bool hovered) {
  const bool isCopied = copied == part, whole = part.kind == OscillatorPart::kWholeOscillator;
  const int grey = hovered ? 75 : 45;
  DrawSquareButton(g, r, isCopied ? kWhite : IColor::Opaque(grey, grey, grey),
                   isCopied ? kWhite : ColourOf(part));
  std::string text = part.Takes(copied) ? "P" : "C";
  if (whole) text += "A";
  DrawSquareLabel(g, r, text, isCopied ? kBlack : kWhite, whole ? 10 : 11);
}

void DrawPasteFrame(IGraphics& g, const IRECT& r, const OscillatorPart& section,
                    const OscillatorPart& copied) {
  if (copied.kind != OscillatorPart::kWholeOscillator && copied.kind != section.kind) return;
  // An LFO can go to another one of the same block.
  if (copied.oscillator == section.oscillator && section.kind != OscillatorPart::kLfos) return;
  DrawPasteHint(g, r, 100);
}

}  // namespace zarvine
