/*
 * Decides what a click on a part's button does, with plugin.panels.copied as the only memory
 * between clicks. TakesPaste compares the clicked part with the copied one, and CopyOrPaste then
 * pastes, copies or forgets.
 */
#include "persistence/BlockPart.h"

#include <utility>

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

bool TakesPaste(const Zarvine& plugin, const BlockPart& part) {
  const BlockPart& copied = plugin.panels.copied;
  return copied.kind == part.kind && copied != part;
}

void CopyOrPaste(Zarvine& plugin, const BlockPart& part) {
  BlockPart& copied = plugin.panels.copied;
  if (TakesPaste(plugin, part)) {
    // Taken out before the paste, so one copy serves for one paste; `from` keeps the value for the
    // lambda.
    const BlockPart from = std::exchange(copied, {});
    plugin.RecordCompoundEdit([&] { Paste(plugin, from, part); });
  } else {
    // With oscillator 0's filter copied, a click on oscillator 1's arp copies that instead, and a
    // second click on it empties the memory.
    copied = copied == part ? BlockPart{} : part;
  }
  plugin.requests.Ask(kRedrawAll);
}

}  // namespace zarvine
