// The help texts of the window's controls, where they are not those of the instrument.
#include "fxedition/plugin/ZarvineFX.h"
#include "ui/kit/HintTable.h"

namespace fxedition {

namespace {

using zarvine::FindHint, zarvine::HintText;

// By parameter, where it does something else than the instrument's.
constexpr HintText kOwnParameters[] = {
    {2201, "Master Cutoff: Moves the cutoff of the Filter pedal."},
    {2202, "Master Resonance: Moves the resonance of the Filter pedal."},
    {2270, 2349,
     "Routing Gain: Input level from Oscillator to this Pedal. Drag to adjust, Click to toggle."},
};

// By slot of a block, likewise.
constexpr HintText kOwnSlots[] = {
    {17, "Phase: Drag the marker on the waveform to set the starting position."},
    {22, "FM: If send activated, enables Frequency Modulation with this waveform."},
    {24, "Sidechain FM: Use external (input 3/4) signal for frequency modulation."},
    {25, "Sidechain AM: Use external (input 3/4) signal for amplitude modulation."},
    {26, "Enable/Disable Vocoder."},
    {27, "Key Trigger: Force all notes to play at C4 (good for drums/FX)."},
    {30,
     "Blend: Audio blend mode (Multiply=Ring Mod, Screen=Dense, Overlay=Punch, "
     "Difference=Wavefold, AND/OR/XOR=Bitwise)."},
    {55, "Retrig: Restart LFO on key press."},
    {95, "Seq Retrig: Reset sequence on key press."},
    {98, "Seq Type: Arp direction or sequencer mode."},
    {99, "KeyStep: Advance sequencer step by playing notes."},
    {174, "Gate Threshold: Silences audio below this level. Useful for cleaning up noisy tails."},
};

// By element of the window: the amounts of links, and the wave editor.
constexpr HintText kElements[] = {
    {5000, 5007, "Macro Mod Amount: Drag up/down to adjust intensity."},
    {5008, "Pitch Bend Amount: Drag up/down to adjust intensity."},
    {5009, "Mod Wheel Amount: Drag up/down to adjust intensity."},
    {50000, "Pencil Tool: Freehand draw points. Drag on the plot to shape the wave."},
    {50001, "Line Tool: Click and drag to create straight line segments."},
    {50002, "Bezier Tool: Add points and adjust curvatures (Bezier curves)."},
    {50003, "Noise Toggle: Enable or disable additive noise on the waveform."},
    {50004, "Noise Amplitude: Drag up/down to adjust the intensity of the noise."},
    {50005, "Done: Apply changes and return to the main editor."},
    {50006, "Reset: Revert the waveform to a soft triangle."},
    {50007, "Control Point: Drag to move, Right-Click to delete. Use Mouse Wheel to adjust curve."},
    {50008,
     "Curve Handle: Drag up/down or use Mouse Wheel to change the curvature of this segment."},
    {50009, "Waveform Editor: Use the tools above to design your custom oscillator or LFO shape."},
};

// By control tag.
constexpr HintText kTags[] = {
    {1, "Virtual Keyboard: Click to play notes."},
    {2, "Pitch Bend / Mod Wheel: Performance controls."},
    {4, "Preset: Click to open preset menu."},
    {5, "Save: Overwrite current preset."},
    {6, "Save As: Save as new preset."},
    {7, "Rename: Change preset name."},
    {8, "Load: Load a preset from file."},
    {9, "Delete: Delete current preset."},
    {10, "Init: Reset to default settings."},
    {11, "Transport: Toggle Host Sync."},
    {1000, 1099, "Copy: Copy settings from this oscillator."},
    {1100, 1199, "Solo: Solo this oscillator."},
    {1200, 1299, "Output Meter: db Level Indication."},
    {1300, 1307, "Copy Waveform: Copy this waveform shape to another block."},
    {1400, 1407, "Copy Filter: Copy these filter settings to another block."},
    {1500, 1599, "Copy LFO: Copy these LFO settings to another block."},
    {1600, 1699, "Link LFO: Link LFO tabs across blocks."},
    {1700, 1799, "Copy Seq: Copy Sequence/Arp settings to another block."},
    {1800, 1999, "Copy LFO Wave: Copy this complex waveform to another LFO."},
    {3000, 3007, "Link Macro: Drag to parameter to assign control."},
    {3100, 3107, "Macro Label: Click to rename."},
    {3200, 3207, "Vocoder: Toggles activation and shows/hides the editor overlay."},
    {3300, 3307,
     "FX: Toggles Distortion/Saturation activation and shows/hides the editor overlay."},
    {9991, "Keytrack Link: Drag to link Note Pitch to control knobs."},
    {9992, "Aftertouch Link: Drag to link Aftertouch to control knobs."},
    {9993, "Velocity Link: Drag to link Note Velocity to control knobs."},
    {9994, "Mod Wheel: Modulation intensity control."},
    {9995, "Pitch Bend: Bend pitch up or down."},
    {9996, "Mod Wheel Link: Drag to link Mod Wheel to control knobs."},
    {9997, "Pitch Bend Link: Drag to link Pitch Bend to control knobs."},
    {9998, "UI Scale: Click to change GUI scaling interactively."},
    {9999, "Resize Handle: Drag to resize the window."},
};

// The filter buttons of each block.
constexpr const char* kFilterStyleHints[] = {
    "Transistor Ladder: Creamy, smooth (Classic Bass & Leads)",
    "Diode Ladder: Rubbery, squelchy (Acid & Techno)",
    "State Variable Notch: Extremely Aggressive (Bass & FX)",
    "90DEG: Brick-wall slope. Resonance adds notch at cutoff edge.",
};
constexpr int kFirstFilterButton = 1450;

const char* FindParamHint(int param) {
  if (!FxParamLayout::IsBlockParam(param)) {
    const char* own = FindHint(kOwnParameters, param);
    return own ? own : FindHint(zarvine::kGlobalHints, param);
  }
  return zarvine::FindSlotHint(param % kBlockSlots, kOwnSlots);
}

}  // namespace

std::string ZarvineFX::GetHint(int id, int tag) {
  if (const char* text = FindParamHint(id)) return text;
  if (const char* text = FindHint(kElements, id)) return text;
  const int button = tag - kFirstFilterButton;
  if (button >= 0 && button < 4 * kBlocks) return kFilterStyleHints[button % 4];
  const char* text = FindHint(kTags, tag);
  return text ? text : "";
}

}  // namespace fxedition
