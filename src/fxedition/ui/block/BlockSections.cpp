// What a block consists of: one table for each kind of control. Places count from the block's left
// edge, and down from the window's top while nothing is scrolled.
#include "framework/graphics/VectorControls.h"
#include "fxedition/ui/ControlTags.h"
#include "fxedition/ui/block/BlockBuilder.h"
#include "fxedition/ui/block/BlockDisplays.h"
#include "fxedition/ui/block/BlockKeys.h"
#include "fxedition/ui/block/BlockMenus.h"
#include "fxedition/ui/block/BlockSwitches.h"
#include "fxedition/ui/block/LFOTabSelector.h"
#include "fxedition/ui/links/MacroLinkButton.h"
#include "fxedition/ui/links/ModulatableKnob.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/LEDIndicator.h"
#include "ui/kit/LevelMeter.h"
#include "ui/kit/OctaveKeys.h"

namespace fxedition {

namespace {

// The sections follow each other without gaps: each row's bottom in kSections is the next one's
// top, from 135 to 1584. The head of a block takes 135 to 195, and the pages of vocoder and drive
// begin right below it.
constexpr float kTop = 135, kPages = 195, kBottom = 1584;
// Rows are 113 apart. The filter's rows (702, 815) and the LFOs' (968, 1081) keep the same
// distance, so a change of the knobs' height concerns them too.
constexpr float kRows[] = {210, 323, 436, 549};  // of the oscillator's knobs
// Has to stay below the distance of two rows: the oscillator's wave goes from 436 to 540, and the
// next knobs begin at 549.
constexpr float kDisplayHeight = 104;
// White is also a mark: AddGrounds puts a shadow only under titles whose ink equals kWhite.
const IColor kWhite = IColor::Opaque(255, 255, 255), kBlack = IColor::Opaque(0, 0, 0);

// ---- Sections ----

const struct SectionRow {
  int page;
  const char* title;  // the block's number follows
  // The coloured title bar reaches from `top` to `knobs`, the frame of the section on to `bottom`.
  float top, knobs, bottom;
  IColor colour, ink;
  // What the copy button and the frame of this section stand for.
  OscillatorPart::Kind part;
  // copyX counts from the block's left edge, but copyY from the window's top and not from the
  // section's.
  float copyX, copyY;
  // The tag for block 0, to which the block's number is added; -1: the button gets no tag.
  int copyTag;
} kSections[] = {{kPageAlways, "OSC", kTop, kPages, 662, kPinkColour, kWhite,
                  OscillatorPart::kOscillator, 50, 140, kTagBlockCopy},
                 {kPageAlways, "VCF", 662, 692, 928, kBlueColour, kWhite, OscillatorPart::kFilter,
                  55, 668, kTagFilterCopy},
                 {kPageAlways, "LFO", 928, 958, 1196, kLfoColour, kBlack, OscillatorPart::kLfos, 57,
                  934, kTagLfoCopy},
                 {kPageMain, "MIDI Rerouting ", 1196, 1226, 1308, kMidiColour, kWhite,
                  OscillatorPart::kNoteMask, 140, 1202, -1},
                 {kPageMain, "ARP / SEQ ", 1308, 1338, kBottom, kArpColour, kWhite,
                  OscillatorPart::kArp, 105, 1314, kTagArpCopy}};

// Takes x from the block's left edge and adds that edge itself, so callers must not. The tag is
// used as it comes and must already contain the block's number. The page is the one that was set
// last.
void AddCopyButton(BlockBuilder& block, float x, float y, const OscillatorPart& part, int tag) {
  constexpr float kSide = 18;
  x += block.left;
  block.Add(new CopyButton({x, y, x + kSide, y + kSide}, part), tag);
}

// Comes before all other controls of the block, so that these lie on the panels.
void AddGrounds(BlockBuilder& block) {
  block.AddPanel(block.Across(kTop, kBottom), kPanelColour);
  for (const SectionRow& row : kSections) {
    // The page is a state of the builder: whatever is added from here on belongs to it until it is
    // set again.
    block.page = row.page;
    block.AddPanel(block.Across(row.top, row.knobs), row.colour);
    // Blocks count from 0, titles from 1: block 0 shows "OSC1".
    const std::string title = row.title + std::to_string(block.block + 1);
    const IRECT place{block.left + 5, row.top + 5, block.left + 140, row.top + 25};
    // The shadow is the same text one unit to the right and down, added first so that the title
    // covers it.
    if (row.ink == kWhite) block.AddText(place.Move(1, 1), title, 16, kTextShadowColour);
    block.AddText(place, title, 16, row.ink);
    // The -1 has to be kept apart from the sum: for block 1 it would otherwise turn into tag 0.
    AddCopyButton(block, row.copyX, row.copyY, {row.part, block.block, -1},
                  row.copyTag < 0 ? -1 : row.copyTag + block.block);
  }
  // Both pages cover the oscillator's section below the head, 195 to 662. The fourth row of knobs
  // lies there too, but is on every page and is added later, so it stays visible.
  for (const int page : {kPageVocoder, kPageDrive}) {
    block.page = page;
    block.AddPanel(block.Across(kPages, 662), {240, 230 / 4, 80 / 4, 120 / 4});
  }
}

// Called at the end of BuildBlock, so that the frames and the overlay lie above the controls they
// surround.
void AddFrames(BlockBuilder& block) {
  for (const SectionRow& row : kSections) {
    block.page = row.page;
    // The oscillator's title bar also holds the head with its buttons, so its frame starts below
    // that, at 195. The other frames include their title bars.
    const float top = row.part == OscillatorPart::kOscillator ? kPages : row.top;
    block.Add(new HighlightControl(block.Across(top, row.bottom), {row.part, block.block, -1}));
  }
  // The overlay belongs to the main page, which IsPageShown turns off as soon as the vocoder or
  // the drive is open. It spans all sections from 195 to the end.
  block.page = kPageMain;
  block.Add(new DimmingOverlay(block.Across(kPages, kBottom), block.block));
}

// ---- Knobs ----

struct KnobRow {
  int page;
  float top;
  struct {
    int slot;
    const char* caption;
    IColor colour;
  } knobs[5];  // from the left; those without a caption aren't there
};

// Rows of different pages may have the same top, since main, vocoder and drive are never shown
// together: kRows[0] is used by all three. In the main page's third row only three knobs are set,
// as the wave takes the space from 325 on.
const KnobRow kKnobs[] = {{kPageMain,
                           kRows[0],
                           {{kSlotTune, "Tune", kPinkColour},
                            {kSlotOctave, "Oct", kPinkColour},
                            {kSlotFine, "Fine", kPinkColour},
                            {kSlotGlissando, "Gliss", kOrangeColour}}},
                          {kPageMain,
                           kRows[1],
                           {{kSlotPan, "Pan", kVioletColour},
                            {kSlotVolume, "Vol", kVioletColour},
                            {kSlotPhase, "Phase", kVioletColour},
                            {kSlotPulseWidth, "PW", kVioletColour},
                            {kSlotPulseWidthRandom, "PW Rnd", kVioletColour}}},
                          {kPageMain,
                           kRows[2],
                           {{kSlotUnison, "Unison", kOrangeColour},
                            {kSlotWidth, "Width", kOrangeColour},
                            {kSlotDetune, "Detune", kOrangeColour}}},
                          {kPageVocoder,
                           kRows[0],
                           {{kSlotVocLow, "Low EQ", kBlueColour},
                            {kSlotVocMid, "Mid EQ", kBlueColour},
                            {kSlotVocHigh, "High EQ", kBlueColour},
                            {kSlotVocAttack, "Atk", kBlueColour},
                            {kSlotVocRelease, "Rel", kBlueColour}}},
                          {kPageVocoder,
                           kRows[1],
                           {{kSlotVocSmooth, "Smooth", kBlueColour},
                            {kSlotVocTrack, "Track", kBlueColour},
                            {kSlotVocBands, "Bands", kBlueColour},
                            {kSlotVocSibilance, "Sib", kBlueColour}}},
                          {kPageDrive,
                           kRows[0],
                           {{kSlotBitDepth, "Bits", kBlueColour},
                            {kSlotRateReduction, "Rate", kBlueColour},
                            {kSlotJitter, "Jitter", kBlueColour},
                            {kSlotAntiAlias, "Filter", kBlueColour},
                            {kSlotGate, "Gate", kBlueColour}}},
                          {kPageDrive,
                           kRows[1],
                           {{kSlotFxDrive, "Drive", kOrangeColour},
                            {kSlotFxBias, "Bias", kOrangeColour},
                            {kSlotFxType, "Type", kOrangeColour},
                            {kSlotFxTone, "Tone", kOrangeColour},
                            {kSlotFxMix, "Mix", kOrangeColour}}},
                          {kPageAlways,
                           kRows[3],
                           {{kSlotVelSens, "Vel Sens", kVioletColour},
                            {kSlotAttack, "A", kPinkColour},
                            {kSlotDecay, "D", kPinkColour},
                            {kSlotSustain, "S", kPinkColour},
                            {kSlotRelease, "R", kPinkColour}}},
                          {kPageAlways,
                           702,
                           {{kSlotFilterType, "Type", kBlueColour},
                            {kSlotCutoff, "Cut", kBlueColour},
                            {kSlotResonance, "Reso", kBlueColour},
                            {kSlotFilterVelocity, "Vel", kVioletColour},
                            {kSlotFilterKeyTrack, "Keyt", kVioletColour}}},
                          {kPageAlways,
                           815,
                           {{kSlotFilterEnvAmount, "Env", kBlueColour},
                            {kSlotFilterAttack, "A", kBlueColour},
                            {kSlotFilterDecay, "D", kBlueColour},
                            {kSlotFilterSustain, "S", kBlueColour},
                            {kSlotFilterRelease, "R", kBlueColour}}},
                          {kPageMain,
                           1348,
                           {{kSlotArpRate, "Rate", kVioletColour},
                            {kSlotArpSteps, "Steps", kVioletColour},
                            {kSlotArpSwing, "Swing", kVioletColour},
                            {kSlotArpType, "Type", kVioletColour}}}};

// The knobs of the first LFO; those of the others stand in the same places.
const KnobRow kLfoKnobs[] = {{kPageLfo,
                              968,
                              {{LfoSlot(0, kLfoGain), "Gain", kOrangeColour},
                               {LfoSlot(0, kLfoRate), "Rate", kOrangeColour}}},
                             {kPageLfo,
                              1081,
                              {{LfoSlot(0, kLfoEnvAmount), "Env", kBlueColour},
                               {LfoSlot(0, kLfoAttack), "A", kPinkColour},
                               {LfoSlot(0, kLfoDecay), "D", kPinkColour},
                               {LfoSlot(0, kLfoSustain), "S", kPinkColour},
                               {LfoSlot(0, kLfoRelease), "R", kPinkColour}}}};

// The table for the first LFO serves the others by shifting: LFO 2 gets page kPageLfo + 2 and each
// slot plus 2 * kLfoFields. This needs the fields of the LFOs to lie one group after another in
// the same order. With `lfo` 0 a table is used as it stands.
template <size_t rows>
void AddKnobs(BlockBuilder& block, const KnobRow (&table)[rows], int lfo = 0) {
  for (const KnobRow& row : table) {
    block.page = row.page + lfo;
    int column = 0;
    for (const auto& knob : row.knobs) {
      // Entries left out of a table are zero, so their caption is null. The first of them ends the
      // row, which means that a row can't have a gap in the middle.
      if (!knob.caption) break;
      block.AddKnob(block.Param(knob.slot + lfo * kLfoFields), knob.caption, column++, row.top,
                    knob.colour);
    }
  }
}

// Their parameters begin with A.
void AddNoteKnobs(BlockBuilder& block, const IRECT& keyboard) {
  for (int note = 0; note < 12; ++note) {
    // `note` counts from C, the parameters from A: C (0) takes the fourth one, and A (9) gives (9
    // + 3) % 12 = 0, the first.
    const int param = block.Param(kSlotNoteTuning + (note + 3) % 12);
    // These don't go through AddKnob, so they are entered by hand in the list from which
    // BlocksPanel::Layout tells each knob its visible part.
    block.panel.knobs.push_back(
        block.Add(new ModulatableKnob(NoteKnobPlace(keyboard, note), param, "", NoteKnobStyle())));
  }
}

// ---- Switches ----

struct SwitchRow {
  int page;
  // x counts from the block's left edge, `top` from the window's.
  float x, top, width, height;
  int slot;
  // Both are the same where only the look of the switch tells its state.
  const char *off, *on;
  float lamp;  // its size; 0: none
};

// The large switches of vocoder and drive share one place, as only one of their pages is open at a
// time. They have no lamp, since their text already changes.
const SwitchRow kSwitches[] = {
    {kPageAlways, 450.5f, 138, 49.5f, 26, kSlotOscOn, "Off", "On", 12},
    {kPageAlways, 381, 138, 49.5f, 26, kSlotSplitOn, "SPLIT", "SPLIT", 12},
    {kPageAlways, 311.5f, 138, 49.5f, 26, kSlotKeyTrackPitch, "KT", "KT", 12},
    {kPageAlways, 311.5f, 167, 49.5f, 26, kSlotAm, "AM", "AM", 12},
    {kPageAlways, 242, 167, 49.5f, 26, kSlotFm, "FM", "FM", 12},
    {kPageMain, 437, 212, 62, 22, kSlotLegato, "Legato", "Legato", 10},
    {kPageMain, 437, 236, 62, 22, kSlotRetrigger, "Retrig", "Retrig", 10},
    {kPageMain, 437, 260, 62, 22, kSlotSidechainFm, "SC FM", "SC FM", 10},
    {kPageMain, 437, 284, 62, 22, kSlotSidechainAm, "SC AM", "SC AM", 10},
    {kPageVocoder, 18, 431, 60, 50, kSlotVocoder, "OFF", "ON", 0},
    {kPageDrive, 18, 431, 60, 50, kSlotFxOn, "OFF", "ON", 0},
    {kPageMain, 450.5f, 1312, 49.5f, 28, kSlotArpOn, "Off", "On", 12},
    {kPageMain, 437, 1353, 62, 28, kSlotArpSync, "Hz", "Sync", 10},
    {kPageMain, 437, 1384, 62, 28, kSlotArpRetrigger, "Transp", "Note", 10},
    {kPageMain, 437, 1415, 62, 28, kSlotArpKeyStep, "KeySt", "KeySt", 10}};

struct Switch {
  IControl* control;
  IRECT lamp;  // beside it
};
// Adds the switch but no lamp, and returns where one fits, because callers use different kinds. A
// `param` of -1 makes a switch without a parameter, which then needs an action. The row's page
// stays set in the builder afterwards.
Switch AddToggle(BlockBuilder& block, const SwitchRow& row, int param, int tag = -1) {
  const float left = block.left + row.x, right = left + row.width,
              middle = row.top + row.height / 2;
  block.page = row.page;
  IControl* control =
      block.Add(new BlockWidget<IVToggleControl>(IRECT{left, row.top, right, row.top + row.height},
                                                 param, "", ToggleStyle(), row.off, row.on),
                tag);
  // The lamp stands to the right of the switch, a little above its middle. For "On" the right edge
  // is 500, so x = 500 + 3 + 6 = 509 and y = 151 - 3 = 148; the place then reaches 6 + 5 = 11 to
  // each side, which leaves a margin of 5 around the lamp.
  const float x = right + (row.width > 60 ? 2 : 3) + row.lamp / 2, y = middle - 3;
  return {control, IRECT{x, y, x, y}.Grow(row.lamp / 2 + 5)};
}

// Switch and lamp get the same parameter, so the lamp follows it however it is changed.
void AddSwitch(BlockBuilder& block, const SwitchRow& row) {
  const int param = block.Param(row.slot);
  const Switch added = AddToggle(block, row, param);
  if (row.lamp > 0) block.Add(new LEDIndicator(added.lamp, param));
}

// They show the pages of the vocoder and of the drive.
void AddPageButtons(BlockBuilder& block) {
  // The slot in these rows is meant for the lamp alone. The switch itself says whether the page is
  // open, which is no parameter, while the lamp says whether the effect is on; the two can differ.
  const struct {
    SwitchRow row;
    int tag;
    void (BlocksPanel::*show)(int block, bool show);
  } buttons[] = {{{kPageAlways, 450.5f, 167, 49.5f, 26, kSlotFxOn, "FX", "FX", 12},
                  kTagDriveCrushView,
                  &BlocksPanel::ShowDrive},
                 {{kPageAlways, 381, 167, 49.5f, 26, kSlotVocoder, "VOC", "VOC", 12},
                  kTagVocoderView,
                  &BlocksPanel::ShowVocoder}};
  for (const auto& [row, tag, show] : buttons) {
    // BlocksPanel::SyncBlockViews finds the button by this tag to set it when the pages change
    // elsewhere.
    const Switch button = AddToggle(block, row, -1, tag + block.block);
    // Runs long after the builder is gone, so it keeps the block's number by value and refers only
    // to the panel. `show` is copied by name because it is a structured binding.
    button.control->SetAction([&panel = block.panel, b = block.block, show = show](IControl* c) {
      (panel.*show)(b, c->GetValue() >= 0.5);
    });
    block.Add(new LEDIndicator(button.lamp, block.Param(row.slot)));
  }
}

// The columns must match the first row of kKnobs: "SN" sits on Tune (0) and Oct (1), "SG" on Gliss
// (3). They get the knob's whole cell and find its middle themselves, and have to be added after
// the knobs to lie on top.
void AddSnapButtons(BlockBuilder& block) {
  const struct {
    int slot, column;
    const char* label;
  } rows[] = {{kSlotSmartGlide, 3, "SG"}, {kSlotSnapTune, 0, "SN"}, {kSlotSnapOctave, 1, "SN"}};
  block.page = kPageMain;
  for (const auto& row : rows) {
    const IRECT knob = block.KnobCell(row.column, kRows[0]);
    block.Add(new CenteredSnapButton(knob, block.Param(row.slot), row.label));
  }
}

void AddFilterStyles(BlockBuilder& block) {
  block.page = kPageAlways;
  int style = 0;
  // The order of the labels is the order of the parameter's values: all four buttons share one
  // parameter, and each stands for its index. They start at 225 and then every 75, so the last one
  // ends at 520.
  for (const char* label : {"LDDR", "DIODE", "SVAR", "90DEG"}) {
    const float x = block.left + 225 + 75 * float(style);
    // Four tags for each block: style 3 of block 2 gets kTagFilterStyle + 11.
    block.Add(
        new VCFStyleButton({x, 666, x + 70, 698}, block.Param(kSlotFilterStyle), style, label),
        kTagFilterStyle + 4 * block.block + style);
    ++style;
  }
}

// ---- Displays and menus ----

void AddHeader(BlockBuilder& block) {
  const float left = block.left;
  const int b = block.block;
  block.page = kPageAlways;
  block.Add(new SoloButton({left + 71, 140, left + 89, 158}, b), kTagSolo + b);
  // Asked again by the meter while it lives, so the number is held by value. It translates the
  // plugin's type of level into the meter's own.
  const auto level = [&effects = block.panel.Effects(), b] {
    const ZarvineFX::StereoLevel& now = effects.BlockLevel(b);
    return StereoLevel{now.left, now.right};
  };
  block.Add(new LevelMeterControl({left + 130.5f, 138, left + 307.5f, 158}, level),
            kTagLevelMeter + b);
  block.AddText({left + 5, 167, left + 50, 188}, "SEND:", 14, kBlack);
  block.Add(new MultiTargetMenuControl({left + 50, 167, left + 98, 188}, b), kTagSendTarget + b);
  block.Add(new BlendModeButton({left + 103, 167, left + 151, 188}, b));
}

// A wave with the marker of its phase; `lfo` -1 is the oscillator's.
void AddWave(BlockBuilder& block, float top, int lfo, int phaseSlot, const IColor& colour,
             int copyTag) {
  // Menu and marker share this rectangle; the copy button lies in its upper right corner, from 487
  // to 505 of 507. No page is set here, so the caller must have done it.
  const IRECT r{block.left + 325, top, block.left + 507, top + kDisplayHeight};
  block.Add(new WaveformMenu(r, block.block, lfo));
  AddCopyButton(block, 487, top + 2, {OscillatorPart::kShape, block.block, lfo}, copyTag);
  block.Add(new WaveformMarkerControl(r, block.Param(phaseSlot), colour));
}

void AddLfos(BlockBuilder& block) {
  const int b = block.block;
  block.page = kPageAlways;
  // The ground and the tabs are on every page and come before the LFOs' controls.
  block.Add(new LFOContainer(block.Across(958, 1196), b));
  block.Add(new LFOTabSelector({block.left + 90, 928, block.right, 958}, b), kTagLfoTabs + b);
  for (int lfo = 0; lfo < kLfos; ++lfo) {
    // The factor of 4 leaves room for four LFOs in a block: LFO 2 of block 1 has number 6. A fifth
    // would take the number of the next block's first.
    const int page = kPageLfo + lfo, tag = 4 * b + lfo;
    AddKnobs(block, kLfoKnobs, lfo);
    const int sync = LfoSlot(lfo, kLfoSync);
    // Uses AddToggle, not AddSwitch, because the lamp here belongs to the LFO and not to the sync
    // parameter.
    const Switch free =
        AddToggle(block, {page, 229, 968, 62, 28, sync, "Hz", "Sync", 12}, block.Param(sync));
    block.Add(new LfoLamp(free.lamp, b, lfo), kTagLfoLed + tag);
    AddSwitch(block,
              {page, 229, 1001, 62, 28, LfoSlot(lfo, kLfoRetrigger), "Retrig", "Retrig", 12});
    // Hold and start phase lie outside the LFO's group of fields, one slot for each LFO, hence +
    // lfo and not LfoSlot.
    AddSwitch(block, {page, 229, 1034, 62, 28, kSlotLfoHold + lfo, "Hold", "Hold", 12});
    // Takes over the page that the switch above has set.
    AddWave(block, 968, lfo, kSlotLfoStartPhase + lfo, kLfoColour, kTagLfoShapeCopy + tag);
  }
}

void AddKeysAndSteps(BlockBuilder& block) {
  const float left = block.left;
  block.page = kPageMain;
  // The knobs of the notes are placed from the same rectangle as the keys, so both move together.
  const IRECT keyboard{left + 10, 1258, left + 510, 1298};
  block.Add(new MiniKeyboardControl(keyboard, block.Param(kSlotMidiMap)));
  AddNoteKnobs(block, keyboard);

  // `x` is where the label may begin, `handle` the left edge of its button; the text is set flush
  // right and ends 4 before it.
  const struct {
    const char* label;
    float x, handle;
  } sources[] = {{"LENGTH", 129, 181}, {"NOTE", 205, 242}, {"VELOCITY", 266, 326}};
  // The sources are numbered block by block, and within a block in the order of the table above,
  // so reordering its rows would link the buttons to other sources.
  int source = kSourceArp + kArpSources * block.block;
  for (const auto& row : sources) {
    const float x = left + row.handle;
    block.AddText({left + row.x, 1308, x - 4, 1338}, row.label, 12, kWhite, Align::Right);
    block.Add(new MacroLinkButton({x, 1314, x + 18, 1332}, source++));
  }
  block.Add(new ArpGridControl({left + 5, 1461, left + 515, 1581}, block.block));
}

}  // namespace

// The order decides what covers what: grounds first, frames last, and knobs before the small
// buttons that sit on them.
void BuildBlock(BlockBuilder& block) {
  AddGrounds(block);
  AddHeader(block);
  AddPageButtons(block);
  block.page = kPageMain;
  // Lies behind the glide knob in column 3 and so has to come before the knobs.
  block.Add(new TriangularAGButton(block.KnobCell(3, kRows[0]), block.Param(kSlotAlwaysGlide)));
  AddKnobs(block, kKnobs);
  AddSnapButtons(block);
  AddFilterStyles(block);
  for (const SwitchRow& row : kSwitches) AddSwitch(block, row);
  // The switches leave the page of their table's last row set; the wave must not depend on that.
  block.page = kPageMain;
  AddWave(block, kRows[2], -1, kSlotPhase, kAccentColour, kTagShapeCopy + block.block);
  AddLfos(block);
  AddKeysAndSteps(block);
  AddFrames(block);
}

}  // namespace fxedition
