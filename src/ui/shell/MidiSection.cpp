// The section that says which keys reach the oscillator, and how they are tuned.
#include "ui/main/MiniKeyboardControl.h"
#include "ui/main/NoteHighlightButton.h"
#include "ui/oscillator/CopyButton.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/shell/BlockBuilder.h"

namespace zarvine {

// Builds the section for block.oscillator between block.left and block.right, which must be set
// before. Heights count from the section's top, and the keyboard's lower edge at top + 102 has to
// stay above the arpeggiator's section, 112 below that top.
void BuildMidiSection(BlockBuilder& block) {
  block.section = kSectionMidi;
  // The section stays while the FX or the vocoder page replaces the main controls.
  block.page = PanelPage::kAlways;
  const float left = block.left, right = block.right, top = kSectionTops[kSectionMidi];
  const int o = block.oscillator;
  block.AddPanel({left, top, right, top + 30}, kMidiColour);
  const IRECT title{left + 5, top + 5, left + 135, top + 25};
  block.AddTitle(title, "MIDI Rerouting " + std::to_string(o + 1), InkOn(kMidiColour));
  block.Add(new CopyButton({left + 140, top + 6, left + 158, top + 24}, o, CopyButton::kNoteMask))
      ->mTooltip = "Copy Keys: Copy this selection of keys to another block.";

  const IRECT keyboard{left + 10, top + 62, right - 10, top + 102};
  // The tags, one per oscillator, are how RedrawNoteMask finds this keyboard and the button after
  // it.
  block.Add(new MiniKeyboardControl(keyboard, block.Param(kSlotMidiMap)), kTagNoteMask + o);
  block.Add(new NoteHighlightButton({right - 70, top + 4, right, top + 36}, o),
            kTagNoteHighlight + o);

  // One above each key of the octave, in widths of a white key.
  constexpr float kKeyCentres[] = {0.3f, 0.8f, 1.3f, 1.8f, 2.3f, 3.3f,
                                   3.8f, 4.3f, 4.8f, 5.3f, 5.8f, 6.3f};
  IVStyle style = KnobStyle(IColor::Opaque(60, 200, 160));
  style.highlight = IColor::Opaque(100, 255, 200);
  style.shadowOffset = 2;
  style.showLabel = false;
  int note = 0;
  for (const float centre : kKeyCentres) {
    // Half the knob's width of 32 is taken off to centre it. On a keyboard 500 wide a white key
    // takes 71.4, so the second knob's centre lies 57.1 from the left edge.
    const float x = keyboard.L + keyboard.Width() / 7 * centre - 16;
    // The centres run in semitones, so their order must match that of the tuning slots.
    block.Add(new ModulatableKnob({x, top + 41, x + 32, top + 73},
                                  block.Param(kSlotNoteTuning + note++), "", style));
  }
  block.EndSection(title, {left, top, right, kSectionTops[kSectionArp]});
}

}  // namespace zarvine
