/*
 * Handles a click on an oscillator's part: OscillatorPart::Click decides with the copied part
 * whether there is something to paste, and Paste hands it to the plugin's matching copy method.
 */
#include "persistence/CopyOrPaste.h"

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

void Paste(Zarvine& plugin, const OscillatorPart& from, const OscillatorPart& to) {
  switch (from.kind) {
    case OscillatorPart::kOscillator:
      return plugin.CopyOscillatorParams(from.oscillator, to.oscillator);
    case OscillatorPart::kFilter:
      return plugin.CopyFilter(from.oscillator, to.oscillator);
    case OscillatorPart::kLfos:
      // Only LFOs and shapes need `lfo` as well; for the other kinds the oscillators are enough.
      return plugin.CopyLfo(from.oscillator, from.lfo, to.oscillator, to.lfo);
    case OscillatorPart::kArp:
      return plugin.CopyArpSettings(from.oscillator, to.oscillator);
    case OscillatorPart::kNoteMask:
      return plugin.CopyNoteMask(from.oscillator, to.oscillator);
    case OscillatorPart::kShape:
      return plugin.CopyCustomShape(from.oscillator, from.lfo, to.oscillator, to.lfo);
    case OscillatorPart::kNoteTunings:
      return plugin.CopyNoteTunings(from.oscillator, to.oscillator);
    case OscillatorPart::kWholeOscillator:
      return plugin.CopyWholeOscillator(from.oscillator, to.oscillator);
    default:
      return;
  }
}

}  // namespace

void CopyOrPaste(Zarvine& plugin, const OscillatorPart& part) {
  // A result that tests as false means no paste. `from` is a value of its own, so it doesn't
  // depend on what panels.copied holds by then.
  if (const OscillatorPart from = part.Click(plugin.panels.copied)) {
    plugin.RecordCompoundEdit([&] { Paste(plugin, from, part); });
  }
  // Asked for after each click, also when nothing was pasted.
  plugin.requests.Ask(kRedrawAll);
}

}  // namespace zarvine
