#include "ui/oscillator/CopyButton.h"

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

IColor ColourOf(const BlockPart& part) {
  if (part.lfo >= 0) return ModSourceColour(kSourceLfo + part.lfo);
  switch (part.kind) {
    case BlockPart::kFilter:
      return kBlueColour;
    case BlockPart::kLfos:
      return IColor::Opaque(220, 180, 60);
    case BlockPart::kArp:
      return IColor::Opaque(80, 50, 160);
    case BlockPart::kNoteMask:
      return IColor::Opaque(50, 160, 80);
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

CopyButton::CopyButton(const IRECT& r, int oscillator, BlockPart::Kind kind, int lfo)
    : BlockWidget(r), mPart{kind, oscillator, lfo} {
  mDblAsSingleClick = true;
}

void CopyButton::OnMouseDown(float, float, const IMouseMod&) {
  CopyOrPaste(PluginOf(*this), mPart);
}

void CopyButton::Draw(IGraphics& g) {
  const Zarvine& plugin = PluginOf(*this);
  const IColor white = IColor::Opaque(255, 255, 255);
  const bool copied = plugin.panels.copied == mPart, whole = mPart.kind == kWholeBlock;
  const int grey = mMouseIsOver ? 75 : 45;
  DrawSquareButton(g, mRECT, copied ? white : IColor::Opaque(grey, grey, grey),
                   copied ? white : ColourOf(mPart));
  std::string text = TakesPaste(plugin, mPart) ? "P" : "C";
  if (whole) text += "A";
  DrawSquareLabel(g, mRECT, text, copied ? IColor::Opaque(0, 0, 0) : white, whole ? 10 : 11);
  if (mPart.kind != kShape) return;
  const IColor shade = GetOscillatorDimAlpha(plugin, mPart.oscillator);
  if (shade.A > 0) g.FillRoundRect(shade, mRECT, 2);
}

}  // namespace zarvine
