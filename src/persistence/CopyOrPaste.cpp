#include "persistence/CopyOrPaste.h"

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

void Paste(Zarvine& plugin, const BlockPart& from, const BlockPart& to) {
  switch (from.kind) {
    case BlockPart::kOscillator:
      return plugin.CopyOscillatorParams(from.oscillator, to.oscillator);
    case BlockPart::kFilter:
      return plugin.CopyFilter(from.oscillator, to.oscillator);
    case BlockPart::kLfos:
      return plugin.CopyLfo(from.oscillator, from.lfo, to.oscillator, to.lfo);
    case BlockPart::kArp:
      return plugin.CopyArpSettings(from.oscillator, to.oscillator);
    case BlockPart::kNoteMask:
      return plugin.CopyNoteMask(from.oscillator, to.oscillator);
    case BlockPart::kShape:
      return plugin.CopyCustomShape(from.oscillator, from.lfo, to.oscillator, to.lfo);
    case BlockPart::kNoteTunings:
      return plugin.CopyNoteTunings(from.oscillator, to.oscillator);
    case BlockPart::kWholeBlock:
      return plugin.CopyWholeOscillator(from.oscillator, to.oscillator);
    default:
      return;
  }
}

}  // namespace

void CopyOrPaste(Zarvine& plugin, const BlockPart& part) {
  if (const BlockPart from = part.Click(plugin.panels.copied)) {
    plugin.RecordCompoundEdit([&] { Paste(plugin, from, part); });
  }
  plugin.requests.Ask(kRedrawAll);
}

}  // namespace zarvine
