/*
 * Turns an id and a control's tag into one line of help. Ids from kAmountHints on are looked up as
 * parts of controls and otherwise read as amounts of modulation links; smaller ids go through the
 * parameter tables, and the tag decides where these have nothing. A parameter's text therefore
 * wins over that of its control's tag. The tables are constant and nothing is kept between calls.
 * A miss travels up as a null pointer until GetHint turns it into an empty string.
 */
#include "ui/shell/HintTexts.h"

#include "engine/ParamIndex.h"
#include "ui/shell/ControlTags.h"

namespace zarvine {

namespace {

constexpr const char* kRoutingGain =
    "Routing Gain: Input level from Oscillator to this Pedal. Drag to adjust, Click to toggle.";

// Asked last, and for numbers outside the oscillators' blocks alone. An entry holds the first and
// last number it serves, or a single one.
constexpr HintText kFurtherParameters[] = {
    {2270, 2349, kRoutingGain},
    {kParamTune, "Local master tuning. (Saved in preset, stacked with global tuning)"},
    {kParamMasterSwing,
     "Master Swing: Global transport swing (0-100%) applied additively to Arp, LFO, and Delay."},
    {2401, 2464,
     "Volume: Drag left/right or click to set this oscillator's level. 0% mutes it at this pedal; "
     "100% keeps its level."},
    {2865, 3424, kRoutingGain},
    {3495, 3502,
     "Step Trigger: Advance sequence on rising edge (StepTrig) or direct step position "
     "(Unlocked)."},
};

// Four in turn, again for each oscillator.
struct FourHints {
  int first;
  const char* texts[4];

  // Null outside the run of 4 * kOscillators numbers. Within it the remainder picks the text:
  // first + 5 is the second oscillator's second number and gives texts[1].
  const char* Find(int number) const {
    const bool known = number >= first && number < first + 4 * kOscillators;
    return known ? texts[(number - first) % 4] : nullptr;
  }
};

constexpr FourHints kArpRandom{ParamIndex::PerOscArpRandom(0, 0),
                               {"Rnd Speed: Randomizes step timing for human feel.",
                                "Rnd Note: Randomizes pitch per step; 1.00 is up to an octave.",
                                "Rnd Length: Randomizes gate/note length per step.",
                                "Rnd Velocity: Randomizes velocity per step."}};
// The texts must stand in the order of the tags, four in a row for each oscillator.
constexpr FourHints kFilterStyles{kTagFilterStyle,
                                  {"Transistor Ladder: Creamy, smooth (Classic Bass & Leads)",
                                   "Diode Ladder: Rubbery, squelchy (Acid & Techno)",
                                   "State Variable Notch: Extremely Aggressive (Bass & FX)",
                                   "90DEG: Brick-wall slope. Resonance adds peak at cutoff edge."}};
constexpr FourHints kArpSources{kTagArpSource,
                                {"Length Link: Drag to a knob to modulate it with step length.",
                                 "Note Link: Drag to a knob to modulate it with step pitch.",
                                 "Velocity Link: Drag to a knob to modulate it with step velocity.",
                                 "Step Link: Drag to a knob to modulate it with step trigger "
                                 "gates."}};

// Effect parameters are folded onto the first chain, so that one entry serves its counterparts in
// the other chains.
const char* ParameterHint(int param) {
  if (const char* text = FindHint(kGlobalHints, ParamIndex::FoldOntoChain1(param))) return text;
  // All blocks have the same layout, so the slot alone finds the text. A slot without one ends the
  // search here with null, and the tables below are not asked.
  if (param >= 0 && param < kOscillators * kBlockSlots) {
    return FindSlotHint(param % kBlockSlots);
  }
  if (const char* text = kArpRandom.Find(param)) return text;
  return FindHint(kFurtherParameters, param);
}

const char* TagHint(int tag) {
  // The arrangement's text is kept under its id, so that its tag and its id give the same one.
  if (tag == kTagSequencer) return FindHint(kElementHints, kSequencerHint);
  for (const FourHints* four : {&kFilterStyles, &kArpSources}) {
    if (const char* text = four->Find(tag)) return text;
  }
  return FindHint(kTagHints, tag);
}

// The source of a modulation link, as people call it.
std::string SourceName(int source) {
  constexpr HintText kNames[] = {{0, 7, "Macro Mod"}, {8, "Pitch Bend"},     {9, "Mod Wheel"},
                                 {10, "Velocity"},    {11, "Aftertouch"},    {12, "Keytrack"},
                                 {69, "Flip Flop"},   {70, "Breath Control"}};
  // With eight oscillators the LFOs fill 13 to 44 and the arpeggiators 45 to 68. More oscillators
  // would make these runs overlap unless the first numbers move too.
  constexpr int kFirstLfo = 13, kFirstArp = 45, kFirstOscillator = 71, kFirstStep = 80;
  constexpr const char* kArpValues[] = {"Length", "Note", "Velocity"};
  const auto isIn = [=](int first, int count) { return source >= first && source < first + count; };
  if (const char* name = FindHint(kNames, source)) return name;
  if (isIn(kFirstLfo, 4 * kOscillators)) {
    // Four LFOs per oscillator: source 18 is 5 past the first, hence "LFO 2 (OSC 2)".
    const int lfo = source - kFirstLfo;
    return "LFO " + std::to_string(lfo % 4 + 1) + " (OSC " + std::to_string(lfo / 4 + 1) + ")";
  }
  if (isIn(kFirstArp, 3 * kOscillators)) {
    // Three values per arpeggiator: source 50 is 5 past the first, hence "ARP 2 Velocity".
    const int value = source - kFirstArp;
    return "ARP " + std::to_string(value / 3 + 1) + " " + kArpValues[value % 3];
  }
  if (isIn(kFirstOscillator, kOscillators)) {
    return "OSC " + std::to_string(source - kFirstOscillator + 1);
  }
  if (isIn(kFirstStep, kOscillators)) {
    return "ARP " + std::to_string(source - kFirstStep + 1) + " Step";
  }
  // Numbers between and beyond the runs, such as 79.
  return "Mod";
}

}  // namespace

std::string GetHint(int id, int tag) {
  if (id >= kAmountHints) {
    // Parts come first because their ids lie among those of the amounts: kSequencerHint would
    // otherwise pass for source 76, "OSC 6".
    if (const char* text = FindHint(kElementHints, id)) return text;
    // Undoes AmountHint: 5314 leaves source 14, "LFO 2 (OSC 1)". This holds while sources stay
    // below 100; a larger one would spill into the parameter's digits.
    return SourceName((id - kAmountHints) % 100) + " Amount: Drag up/down to adjust intensity.";
  }
  const char* text = ParameterHint(id);
  if (!text) text = TagHint(tag);
  return text ? text : "";
}

}  // namespace zarvine
