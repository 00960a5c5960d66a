// The help texts of the window's controls.
#include <algorithm>
#include <iterator>
#include <span>

#include "fxedition/plugin/ZarvineFX.h"

namespace fxedition {

namespace {

struct Hint {
  int first, last;  // what it holds for
  const char* text;
};

// By parameter.
constexpr Hint kGlobalHints[] = {
    {2200, 2200, "Master Volume: Adjusts the overall output level."},
    {2201, 2201, "Master Cutoff: Moves the cutoff of the Filter pedal."},
    {2202, 2202, "Master Resonance: Moves the resonance of the Filter pedal."},
    {2203, 2203, "Macro 1: Custom modulation source 1."},
    {2204, 2204, "Macro 2: Custom modulation source 2."},
    {2205, 2205, "Macro 3: Custom modulation source 3."},
    {2206, 2206, "Macro 4: Custom modulation source 4."},
    {2207, 2207, "Macro 5: Custom modulation source 5."},
    {2208, 2208, "Macro 6: Custom modulation source 6."},
    {2209, 2209, "Macro 7: Custom modulation source 7."},
    {2210, 2210, "Macro 8: Custom modulation source 8."},
    {2211, 2211, "Pitch Bend Range."},
    {2212, 2212, "Mod Wheel Intensity."},
    {2213, 2213, "Polyphony: Click to change maximum number of simultaneous voices (1-128)."},
    {2214, 2214, "FX EQ Slope: Adjusts filter steepness (12-24 dB/oct)."},
    {2215, 2215, "FX EQ Low: Low shelf gain."},
    {2216, 2216, "FX EQ Mid: Peak filter gain."},
    {2217, 2217, "FX EQ High: High shelf gain."},
    {2218, 2218, "FX EQ Mix: Dry/Wet balance."},
    {2219, 2219, "FX Drive: Input saturation gain."},
    {2220, 2220, "FX Bias: Asymmetry/DC offset."},
    {2221, 2221, "FX Dist Type: Clipping algorithm."},
    {2222, 2222, "FX Tone: Filter brightness."},
    {2223, 2223, "FX Volume: Output level."},
    {2224, 2224, "FX Dist Mix: Dry/Wet balance."},
    {2225, 2225, "FX Bit Depth: Quantization resolution."},
    {2226, 2226, "FX Sample Redux: Sample rate reduction."},
    {2227, 2227, "FX Jitter: Timing instability noise."},
    {2228, 2228, "FX Mod: A second jitter, half as strong."},
    {2229, 2229, "FX Crush Mix: Dry/Wet balance."},
    {2230, 2230, "FX Comp Threshold: Level where compression begins."},
    {2231, 2231, "FX Comp Ratio: Intensity of gain reduction."},
    {2232, 2232, "FX Comp Attack: Reaction speed."},
    {2233, 2233, "FX Comp Release: Recovery speed."},
    {2234, 2234, "FX Comp Mix: Parallel compression blend."},
    {2235, 2235, "FX Phaser Rate: Speed of phase sweeping."},
    {2236, 2236, "FX Phaser Depth: Modulation intensity."},
    {2237, 2237, "FX Phaser Feedback: Resonance intensity."},
    {2238, 2238, "FX Phaser Mix: Dry/Wet balance."},
    {2239, 2239, "FX Flanger Rate: Speed of comb-filter sweeping."},
    {2240, 2240, "FX Flanger Depth: Modulation intensity."},
    {2241, 2241, "FX Flanger Feedback: Recirculation intensity."},
    {2242, 2242, "FX Flanger Mix: Dry/Wet balance."},
    {2243, 2243, "FX Chorus Rate: Speed of pitch modulation."},
    {2244, 2244, "FX Chorus Depth: Modulation width."},
    {2245, 2245, "FX Chorus Delay: Initial offset time."},
    {2246, 2246, "FX Chorus Voices: Number of detuned layers."},
    {2247, 2247, "FX Chorus Mix: Dry/Wet balance."},
    {2248, 2248, "FX Filter Cutoff: Center frequency."},
    {2249, 2249, "FX Filter Resonance: Peak emphasis."},
    {2250, 2250, "FX Filter Type: Mode (LP/HP/BP)."},
    {2251, 2251, "FX Filter Style: Algorithm (LDDR/Diode/etc)."},
    {2252, 2252, "FX Filter Mix: Dry/Wet balance."},
    {2253, 2253, "FX Delay Time: Echo interval."},
    {2254, 2254, "FX Delay Time 2: Stereo/Offset interval."},
    {2255, 2255, "FX Delay Feedback: Number of repeats."},
    {2256, 2256, "FX Delay Mix: Dry/Wet balance."},
    {2257, 2257, "FX Delay Sync: Lock time to BPM."},
    {2258, 2258, "FX Delay Mode: Mono, Stereo, Tape, Ping-Pong, or Multi."},
    {2259, 2259, "FX Reverb Decay: Time for echoes to fade."},
    {2260, 2260, "FX Reverb Size: Virtual room dimensions."},
    {2261, 2261, "FX Reverb Mix: Room/Wet balance."},
    {2262, 2262, "FX Reverb Damping: High frequency absorption."},
    {2263, 2263, "FX Reverb Mode: Hall, Room, Plate, Spring, or Shimmer."},
    {2264, 2264, "FX Pre-Delay: Time added to the room's own before its first reflection."},
    {2265, 2265, "FX Reverb Diffusion: Density of reflections."},
    {2266, 2266, "FX Reverb Mod Speed: Variation speed."},
    {2267, 2267, "FX Reverb Mod Depth: Variation intensity."},
    {2268, 2268, "FX Reverb Width: Stereo image spread."},
    {2269, 2269, "FX Reverb Tab: Toggle Basic/Advanced controls."},
    {2270, 2349,
     "Routing Gain: Input level from Oscillator to this Pedal. Drag to adjust, Click to toggle."},
};

// By slot of a block.
constexpr Hint kBlockHints[] = {
    {0, 0, "Oscillator Volume: Output level for this generator."},
    {1, 1, "Waveform: Click to select base waveform."},
    {2, 2, "Coarse Tune: Adjusts pitch in semitones."},
    {3, 3, "Fine Tune: Adjusts pitch in cents."},
    {4, 4, "Octave: Shifts pitch by octaves."},
    {5, 5, "Pulse Width: Adjusts duty cycle or wave shape."},
    {6, 6, "PW Rnd: Randomizes pulse width per note."},
    {7, 7, "Unison Voices: Number of layered voices. Caution! Very demanding."},
    {8, 8, "Unison Width: Stereo spread of unison voices."},
    {9, 9, "Unison Detune: Pitch spread of unison voices."},
    {10, 10, "Amp Attack: Time to reach full volume."},
    {11, 11, "Amp Decay: Time to fall to sustain level."},
    {12, 12, "Amp Sustain: Held volume level."},
    {13, 13, "Amp Release: Time to fade out after release."},
    {14, 14, "Glissando: Glide time between notes."},
    {15, 15, "Always Glide: Forces glide to always be active, even when not gliding."},
    {16, 16, "Panning: Adjusts stereo positioning."},
    {17, 17, "Phase: Drag the marker on the waveform to set the starting position."},
    {18, 18, "Oscillator On/Off."},
    {19, 19, "Retrigger: Resets phase on new notes."},
    {20, 20, "Velocity Sens: How much velocity affects volume."},
    {21, 21, "Legato: Play mono-style without retriggering envelopes on overlapping notes."},
    {22, 22, "FM: If send activated, enables Frequency Modulation with this waveform."},
    {23, 23, "AM: If send activated, enables Amplitude Modulation with this waveform."},
    {24, 24, "Sidechain FM: Use external (input 3/4) signal for frequency modulation."},
    {25, 25, "Sidechain AM: Use external (input 3/4) signal for amplitude modulation."},
    {26, 26, "Enable/Disable Vocoder."},
    {27, 27, "Key Trigger: Force all notes to play at C4 (good for drums/FX)."},
    {28, 28, "Send: Route output as FM and/or AM to another/multiple OSC."},
    {29, 29, "Solo: Mute other oscillators."},
    {30, 30,
     "Blend: Audio blend mode (Multiply=Ring Mod, Screen=Dense, Overlay=Punch, "
     "Difference=Wavefold, AND/OR/XOR=Bitwise)."},
    {31, 31, "Voc Low: Low frequency gain."},
    {32, 32, "Voc Mid: Mid frequency gain."},
    {33, 33, "Voc High: High frequency gain."},
    {34, 34, "Voc Bands: Number of frequency bands."},
    {35, 35, "Voc Sibilance: High-freq passthrough for clarity."},
    {36, 36, "Voc Attack: Fine-tunes envelope attack speed (Attack trim)."},
    {37, 37, "Voc Release: Fine-tunes envelope release speed (Release trim)."},
    {38, 38, "Voc Smooth: Secondary smoothing to remove audio-rate ripple/crunch."},
    {39, 39, "Voc Track: Scales modulator frequency bands to follow MIDI notes."},
    {40, 40, "VCF Type: Filter mode (Lowpass, Highpass, etc)."},
    {41, 41, "Cutoff: Filter frequency."},
    {42, 42, "Resonance: Filter peak emphasis."},
    {43, 43, "Env Amt: Depth of filter envelope."},
    {44, 44, "Filter Vel: Velocity modulation of cutoff."},
    {45, 45, "Key Track: Keyboard modulation of cutoff."},
    {47, 47, "Filter Attack: Time to reach peak cutoff."},
    {48, 48, "Filter Decay: Time to fall to sustain cutoff."},
    {49, 49, "Filter Sustain: Held cutoff level."},
    {50, 50, "Filter Release: Time to return to base cutoff."},
    {51, 51, "Note Filter: Click keys to enable/disable specific notes."},
    {92, 92, "Seq On: Enable Sequencer/Arpeggiator."},
    {93, 93, "Seq Rate: Speed of sequencer/arpeggiator."},
    {94, 94, "Sync: Sync sequencer to host tempo."},
    {95, 95, "Seq Retrig: Reset sequence on key press."},
    {96, 96, "Seq Steps: Number of steps in the sequence."},
    {97, 97, "Swing: Adds groove/swing to timing."},
    {98, 98, "Seq Type: Arp direction or sequencer mode."},
    {99, 99, "KeyStep: Advance sequencer step by playing notes."},
    {100, 115, "Step Length: 0 = Skip, >0 = Note Length (Tie)."},
    {116, 131, "Pitch/Tune: Transposition for this step (+/- 24 semitones)."},
    {132, 147, "Velocity: Note velocity for this step."},
    {148, 163, "Joint: Toggle legato tie (Join/Split) to next step."},
    {164, 164, "Enable/Disable FX."},
    {165, 165, "FX Drive: Input gain / saturation amount."},
    {166, 166, "FX Bias: DC offset before distortion."},
    {167, 167, "FX Type: Clipping algorithm (Soft, Hard, Fold)."},
    {168, 168, "FX Tone: Post-distortion EQ."},
    {169, 169, "FX Mix: Dry/Wet balance."},
    {170, 170,
     "Bit Depth: Reduces audio resolution (32-bit to 2-bit), creating digital "
     "distortion/fuzziness."},
    {171, 171,
     "Sample Rate: Reduces effective sample rate, introducing metallic aliasing artifacts."},
    {172, 172, "Jitter: Adds random timing errors to the clock, creating glitchy/noisy textures."},
    {173, 173, "AA Filter: Post-crush lowpass filter to tame harsh high frequencies."},
    {174, 174,
     "Gate Threshold: Silences audio below this level. Useful for cleaning up noisy tails."},
    {175, 175, "Split: Limit this oscillator to a specific key range."},
    {178, 189, "Microtuning: Fine tune specific notes in the scale."},
    {190, 193,
     "LFO Start Phase: Sets the starting point or sync offset. Drag the arrow on the waveform."},
    {194, 197,
     "Hold: LFO completes exactly one cycle (per note) and then stays at the final value."},
    {198, 198,
     "Smart Glide: Actively routes polyphonic slides matching low notes to low notes, high to "
     "high."},
    {199, 199, "Snap Tune: Overrides pitch modulation to snap to the nearest semitone."},
    {200, 200, "Snap Octave: Overrides octave modulation to snap to the nearest octave."},
};

// By slot of the first LFO.
constexpr Hint kLfoHints[] = {
    {52, 52, "LFO Rate: Speed of modulation."},
    {53, 53, "LFO Gain: Depth of modulation."},
    {54, 54, "Hz/Sync: Toggle between Hz and Tempo Sync."},
    {55, 55, "Retrig: Restart LFO on key press."},
    {56, 56, "LFO Wave: Select LFO shape."},
    {57, 57, "LFO Env Amt: Depth of LFO Envelope."},
    {58, 58, "LFO Attack."},
    {59, 59, "LFO Decay."},
    {60, 60, "LFO Sustain."},
    {61, 61, "LFO Release."},
};

// By element of the window: the amounts of links, and the wave editor.
constexpr Hint kElementHints[] = {
    {5000, 5007, "Macro Mod Amount: Drag up/down to adjust intensity."},
    {5008, 5008, "Pitch Bend Amount: Drag up/down to adjust intensity."},
    {5009, 5009, "Mod Wheel Amount: Drag up/down to adjust intensity."},
    {50000, 50000, "Pencil Tool: Freehand draw points. Drag on the plot to shape the wave."},
    {50001, 50001, "Line Tool: Click and drag to create straight line segments."},
    {50002, 50002, "Bezier Tool: Add points and adjust curvatures (Bezier curves)."},
    {50003, 50003, "Noise Toggle: Enable or disable additive noise on the waveform."},
    {50004, 50004, "Noise Amplitude: Drag up/down to adjust the intensity of the noise."},
    {50005, 50005, "Done: Apply changes and return to the main editor."},
    {50006, 50006, "Reset: Revert the waveform to a soft triangle."},
    {50007, 50007,
     "Control Point: Drag to move, Right-Click to delete. Use Mouse Wheel to adjust curve."},
    {50008, 50008,
     "Curve Handle: Drag up/down or use Mouse Wheel to change the curvature of this segment."},
    {50009, 50009,
     "Waveform Editor: Use the tools above to design your custom oscillator or LFO shape."},
};

// By control tag.
constexpr Hint kTagHints[] = {
    {1, 1, "Virtual Keyboard: Click to play notes."},
    {2, 2, "Pitch Bend / Mod Wheel: Performance controls."},
    {4, 4, "Preset: Click to open preset menu."},
    {5, 5, "Save: Overwrite current preset."},
    {6, 6, "Save As: Save as new preset."},
    {7, 7, "Rename: Change preset name."},
    {8, 8, "Load: Load a preset from file."},
    {9, 9, "Delete: Delete current preset."},
    {10, 10, "Init: Reset to default settings."},
    {11, 11, "Transport: Toggle Host Sync."},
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
    {9991, 9991, "Keytrack Link: Drag to link Note Pitch to control knobs."},
    {9992, 9992, "Aftertouch Link: Drag to link Aftertouch to control knobs."},
    {9993, 9993, "Velocity Link: Drag to link Note Velocity to control knobs."},
    {9994, 9994, "Mod Wheel: Modulation intensity control."},
    {9995, 9995, "Pitch Bend: Bend pitch up or down."},
    {9996, 9996, "Mod Wheel Link: Drag to link Mod Wheel to control knobs."},
    {9997, 9997, "Pitch Bend Link: Drag to link Pitch Bend to control knobs."},
    {9998, 9998, "UI Scale: Click to change GUI scaling interactively."},
    {9999, 9999, "Resize Handle: Drag to resize the window."},
};

// The filter buttons of each block.
constexpr const char* kFilterStyleHints[] = {
    "Transistor Ladder: Creamy, smooth (Classic Bass & Leads)",
    "Diode Ladder: Rubbery, squelchy (Acid & Techno)",
    "State Variable Notch: Extremely Aggressive (Bass & FX)",
    "90DEG: Brick-wall slope. Resonance adds notch at cutoff edge.",
};
constexpr int kFirstFilterButton = 1450;

const char* Find(std::span<const Hint> hints, int key) {
  const auto found = std::find_if(hints.begin(), hints.end(), [&](const Hint& hint) {
    return key >= hint.first && key <= hint.last;
  });
  return found == hints.end() ? nullptr : found->text;
}

const char* FindParamHint(int param) {
  if (!FxParamLayout::IsBlockParam(param)) return Find(kGlobalHints, param);
  const int slot = param % kBlockSlots;
  const bool isLfo = slot >= kSlotLfo && slot < kSlotArpOn;
  return isLfo ? Find(kLfoHints, kSlotLfo + (slot - kSlotLfo) % kLfoFields)
               : Find(kBlockHints, slot);
}

}  // namespace

std::string ZarvineFX::GetHint(int id, int tag) {
  if (const char* text = FindParamHint(id)) return text;
  if (const char* text = Find(kElementHints, id)) return text;
  const int button = tag - kFirstFilterButton;
  if (button >= 0 && button < 4 * kBlocks) return kFilterStyleHints[button % 4];
  const char* text = Find(kTagHints, tag);
  return text ? text : "";
}

}  // namespace fxedition
