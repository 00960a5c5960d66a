// The section that says which keys reach the oscillator, and how they are tuned.
#include "ui/kit/OctaveKeys.h"
#include "ui/layout/BlockBuilder.h"
#include "ui/main/MiniKeyboardControl.h"
#include "ui/main/NoteHighlightButton.h"
#include "ui/oscillator/CopyButton.h"
#include "ui/oscillator/ModulatableKnob.h"

namespace zarvine {

// Lays out the choice of keys and their tuning for one oscillator, on the always-shown page: a
// header panel 30 high, a keyboard strip 40 high below it, and a tuning knob for each of the
// twelve notes. NoteKnobPlace works from the keyboard's rectangle, so the knobs follow when that
// is moved.
void BuildMidiSection(BlockBuilder& block) {
  block.section = kSectionMidi;
  block.page = PanelPage::kAlways;
  const float left = block.left, right = block.right, top = kSectionTops[kSectionMidi];
  const int o = block.oscillator;
  block.AddPanel({left, top, right, top + 30}, kMidiColour);
  const IRECT title{left + 5, top + 5, left + 135, top + 25};
  block.AddTitle(title, "MIDI Rerouting " + std::to_string(o + 1), InkOn(kMidiColour));
  block.Add(new CopyButton({left + 140, top + 6, left + 158, top + 24}, o, CopyButton::kNoteMask))
      ->mTooltip = "Copy Keys: Copy this selection of keys to another block.";

  const IRECT keyboard{left + 10, top + 62, right - 10, top + 102};
  block.Add(new MiniKeyboardControl(keyboard, block.Param(kSlotMidiMap)), kTagNoteMask + o);
  block.Add(new NoteHighlightButton({right - 70, top + 4, right, top + 36}, o),
            kTagNoteHighlight + o);

  // The twelve tuning slots have to be consecutive, since the note is added to the first: note 9
  // uses kSlotNoteTuning + 9.
  for (int note = 0; note < 12; ++note) {
    block.Add(new ModulatableKnob(NoteKnobPlace(keyboard, note),
                                  block.Param(kSlotNoteTuning + note), "", NoteKnobStyle()));
  }
  block.EndSection(title, {left, top, right, kSectionTops[kSectionArp]});
}

}  // namespace zarvine
