// The oscillator's own section: header with switches, main knobs or one of two pages, display.
#include <algorithm>

#include "plugin/Capture.h"
#include "plugin/Zarvine.h"
#include "ui/kit/DimmedOverlayControl.h"
#include "ui/kit/LevelMeter.h"
#include "ui/layout/BlockBuilder.h"
#include "ui/main/MultiTargetMenuControl.h"
#include "ui/oscillator/BlendModeButton.h"
#include "ui/oscillator/BlockBackgroundControl.h"
#include "ui/oscillator/CenteredSnapButton.h"
#include "ui/oscillator/CopyButton.h"
#include "ui/oscillator/ForwardingTextControl.h"
#include "ui/oscillator/ForwardingToggleControl.h"
#include "ui/oscillator/ImageWaveformTab.h"
#include "ui/oscillator/LoopFadeFader.h"
#include "ui/oscillator/LoopMarkerControl.h"
#include "ui/oscillator/LoopRegionControl.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/oscillator/ModulatorGainFader.h"
#include "ui/oscillator/OscillatorDisplay.h"
#include "ui/oscillator/ParamRecordButton.h"
#include "ui/oscillator/SamplerSlicerButton.h"
#include "ui/oscillator/SamplerToggleButton.h"
#include "ui/oscillator/SoloButton.h"
#include "ui/oscillator/TriangularAGButton.h"
#include "ui/oscillator/VideoWaveformTab.h"
#include "ui/oscillator/WaveformMarkerControl.h"
#include "ui/oscillator/WaveformMenu.h"
#include "ui/oscillator/WaveformMirrorButton.h"
#include "ui/oscillator/WaveformPencilButton.h"
#include "ui/oscillator/WaveformPreviewControl.h"

namespace zarvine {

namespace {

// Builds an oscillator's main section in a fixed order: header, main page, vocoder page, effects
// page, envelope knobs, display. The builders share one BlockBuilder, whose page applies to the
// controls added after it is set, so a builder that changes it leaves it changed for the next. The
// two effect pages lay a dark overlay over the area of the main page, while header and envelope
// belong to the always-shown page. Vertical places are mostly absolute figures; the ends of the
// areas come from kSectionTops.
constexpr float kTop = 150, kPageTop = 210;
// The rows are 113 apart. Switches, snap buttons and display below use fixed figures chosen to fit
// them, so a moved row means changing those too.
constexpr float kRows[] = {225, 338, 451, 564};  // of knobs

using Row = BlockBuilder::KnobRow;
const Row kPitch[] = {{kSlotTune, "Tune", 0, kPinkColour},
                      {kSlotOctave, "Oct", 1, kPinkColour},
                      {kSlotFine, "Fine", 2, kPinkColour}};
const Row kGlide = {kSlotGlissando, "Gliss", 3, kOrangeColour};
const Row kSound[] = {{kSlotPan, "Pan", 0, kVioletColour},
                      {kSlotVolume, "Vol", 1, kVioletColour},
                      {kSlotPhase, "Phase", 2, kVioletColour},
                      {kSlotPulseWidth, "PW", 3, kVioletColour},
                      {kSlotPulseWidthRandom, "PW Rnd", 4, kVioletColour}};
// Stops at column 2, because the display takes columns 3 and 4 beside this row.
const Row kUnison[] = {{kSlotUnison, "Unison", 0, kOrangeColour},
                       {kSlotWidth, "Width", 1, kOrangeColour},
                       {kSlotDetune, "Detune", 2, kOrangeColour}};
const Row kEnvelope[] = {{kSlotVelSens, "Vel Sens", 0, kVioletColour},
                         {kSlotAttack, "A", 1, kPinkColour},
                         {kSlotDecay, "D", 2, kPinkColour},
                         {kSlotSustain, "S", 3, kPinkColour},
                         {kSlotRelease, "R", 4, kPinkColour}};

const Row kVocoderTone[] = {{kSlotVocLow, "Low EQ", 0, kBlueColour},
                            {kSlotVocMid, "Mid EQ", 1, kBlueColour},
                            {kSlotVocHigh, "High EQ", 2, kBlueColour},
                            {kSlotVocAttack, "Atk", 3, kBlueColour},
                            {kSlotVocRelease, "Rel", 4, kBlueColour}};
const Row kVocoderBands[] = {{kSlotVocSmooth, "Smooth", 0, kBlueColour},
                             {kSlotVocTrack, "Track", 1, kBlueColour},
                             {kSlotVocBands, "Bands", 2, kBlueColour},
                             {kSlotVocSibilance, "Sib", 3, kBlueColour}};

const Row kCrusher[] = {{kSlotBitDepth, "Bits", 0, kBlueColour},
                        {kSlotRateReduction, "Rate", 1, kBlueColour},
                        {kSlotJitter, "Jitter", 2, kBlueColour},
                        {kSlotAntiAlias, "Filter", 3, kBlueColour},
                        {kSlotCrushMix, "Mix", 4, kBlueColour}};
const Row kDistortion[] = {{kSlotFxDrive, "Drive", 0, kOrangeColour},
                           {kSlotFxBias, "Bias", 1, kOrangeColour},
                           {kSlotFxType, "Type", 2, kOrangeColour},
                           {kSlotFxTone, "Tone", 3, kOrangeColour},
                           {kSlotFxMix, "Mix", 4, kOrangeColour}};

// ---- Header ----

// A fader that opens below its switch, for how strongly that modulation acts.
template <typename Anchor>
void AddGainFader(BlockBuilder& block, Anchor* anchor, int gainSlot, int switchSlot,
                  ModulatorGainFader::Kind kind) {
  auto* fader = new ModulatorGainFader(block.Param(gainSlot), block.Param(switchSlot), kind);
  // Fader and switch get to know each other before the fader is added. The template serves both
  // the switches from AddSwitch and the BlendModeButton; an anchor type only needs a suitable
  // gainFader member.
  fader->anchor = anchor;
  anchor->gainFader = fader;
  block.Add(fader, kNoTag, BlockBuilder::kFaders);
  block.AddCompanion(*fader, block.Param(gainSlot));
}

// Places for switches with their lamps, from the right end of a row to the left.
class SwitchPlaces {
 public:
  SwitchPlaces(const BlockBuilder& block, float top) : mLeft(block.right), mTop(top) {}
  IRECT Next() {
    constexpr float kPitch = 72, kWidth = 52, kHeight = 26;
    // Moves first and then returns, so Left() is the edge of the last place given. With the right
    // edge at 500 the places are 428 to 480, then 356 to 408; the 20 left over from each step of
    // 72 is room for the lamp.
    mLeft -= kPitch;
    return {mLeft, mTop, mLeft + kWidth, mTop + kHeight};
  }
  float Left() const { return mLeft; }  // of all up to now

 private:
  float mLeft;
  const float mTop;
};

// Its name, what copies, solos and records it, how loud it is, and whether it plays.
void BuildUpperRow(BlockBuilder& block) {
  const float left = block.left;
  const int o = block.oscillator;
  const std::string title = "OSC" + std::to_string(o + 1);
  block.Add(new BlockHeaderText({left + 5, 155, left + 45, 176}, o, title, 16));

  float x = left + 50;
  // Gives a button 18 wide and steps on by 21. After the four calls below x is left + 134, where
  // the level meter begins, so a further button would narrow the meter.
  const auto next = [&x] {
    const IRECT r{x, 155, x + 18, 173};
    x += 21;
    return r;
  };
  block.Add(new CopyButton(next(), o, CopyButton::kOscillator), kTagCopyOscillator + o);
  block.Add(new SoloButton(next(), o), kTagSolo + o);
  block.Add(new CopyButton(next(), o, CopyButton::kWholeOscillator), kTagCopyBlock + o);
  block.Add(new ParamRecordButton(next(), o), kTagRecordArm + o);

  const struct {
    int slot;
    const char *off, *on;
  } switches[] = {{kSlotOscOn, "Off", "On"},
                  {kSlotSplitOn, "SPLIT", "SPLIT"},
                  {kSlotKeyTrackPitch, "KT", "KT"}};
  SwitchPlaces places(block, 153);
  for (const auto& row : switches) {
    const auto* control = block.AddSwitch(places.Next(), row.slot, row.off, row.on);
    block.AddLamp(*control, block.Param(row.slot));
  }
  // This refers to the object inside plugin.capture, not to a local copy, so the meter's getter
  // can run after this function has returned and reads the levels anew at each call. The plugin
  // must outlive the meter.
  const auto& level = block.editor.plugin.capture.oscillatorLevels[size_t(o)];
  // Three switches have moved Left() to right - 216, so the meter ends at right - 218. It has to
  // come after the loop that moves that edge.
  block.Add(new LevelMeterControl({x, 153, places.Left() - 2, 173},
                                  [&level] {
                                    return StereoLevel{level.left, level.right};
                                  }),
            kTagLevelMeter + o);
}

// How it modulates others, and the switches of its two further pages.
void BuildLowerRow(BlockBuilder& block) {
  const float left = block.left;
  const int o = block.oscillator;
  // Both loops draw from this one object, so the page switches take the right end and the
  // modulations go on to the left. Five places reach right - 360 and the blend button ends at left
  // + 158, so the block must be at least 518 wide to keep them apart.
  SwitchPlaces places(block, 181);
  const struct {
    const char* label;
    int tag, slot;
    Editor::SectionPage page;
  } pages[] = {{"FX", kTagFxPage, kSlotFxOn, Editor::SectionPage::kFx},
               {"VOC", kTagVocoderPage, kSlotVocoder, Editor::SectionPage::kVocoder}};
  for (const auto& row : pages) {
    // With -1 for its parameter, this toggle only shows or hides a page and does not turn the
    // effect on. The lamp follows the effect's own parameter, so it can differ from the toggle.
    auto* control = block.Add(
        new ForwardingToggleControl(places.Next(), -1, ToggleStyle(), row.label, row.label),
        row.tag + o);
    // The action runs after this function has returned, so it copies the oscillator and page and
    // refers to the editor directly, not through block.
    control->SetAction([&editor = block.editor, o, page = row.page](IControl* c) {
      editor.ShowSectionPage(o, page, c->GetValue() >= 0.5);
    });
    block.AddLamp(*control, block.Param(row.slot));
  }
  const struct {
    const char* label;
    int slot, gain;
    ModulatorGainFader::Kind kind;
  } modulations[] = {{"AM", kSlotAm, kSlotAmGain, ModulatorGainFader::kAm},
                     {"AFM", kSlotAfm, kSlotAfmGain, ModulatorGainFader::kAfm},
                     {"DFM", kSlotDfm, kSlotDfmGain, ModulatorGainFader::kDfm}};
  for (const auto& row : modulations) {
    auto* control = block.AddSwitch(places.Next(), row.slot, row.label, row.label);
    AddGainFader(block, control, row.gain, row.slot, row.kind);
    block.AddLamp(*control, block.Param(row.slot));
  }

  block.Add(new BlockHeaderText({left + 6, 181, left + 50, 202}, o, "SEND:", 14));
  block.Add(new MultiTargetMenuControl({left + 50, 181, left + 101, 202}, block.Param(kSlotSendTo)),
            kTagSendTo + o);
  auto* blend =
      block.Add(new BlendModeButton({left + 107, 181, left + 158, 202}, block.Param(kSlotBlend)));
  AddGainFader(block, blend, kSlotBlendGain, kSlotBlend, ModulatorGainFader::kBlend);
  block.AddCompanion(*blend, block.Param(kSlotBlend));
}

void BuildHeader(BlockBuilder& block) {
  const float left = block.left, right = block.right;
  block.Add(new BlockBackgroundControl({left, kTop, right, kSectionTops[kBlockSections]},
                                       block.oscillator, kPanelColour, IColor::Opaque(42, 38, 48)));
  block.Add(new BlockHeaderControl({left, kTop, right, kPageTop}, block.oscillator, kPinkColour,
                                   IColor::Opaque(215, 120, 35)));
  BuildUpperRow(block);
  BuildLowerRow(block);
}

// ---- Pages ----

void BuildMainPage(BlockBuilder& block) {
  block.page = PanelPage::kMain;
  const float glide = block.Column(3);
  const IRECT glideCell{glide, kRows[0], glide + BlockBuilder::kKnob,
                        kRows[0] + BlockBuilder::kKnob};
  // The button shares the cell of the Gliss knob but is added before it, so its anchorKnob can
  // only be set once AddKnob has returned the knob. That is why kGlide is not a row of kPitch.
  auto* always = block.Add(new TriangularAGButton(glideCell, block.Param(kSlotAlwaysGlide)));
  block.AddKnobs(kPitch, kRows[0]);
  always->anchorKnob = block.AddKnob(kGlide, kRows[0]);

  const struct {
    int slot, column;
    const char* label;
  } snaps[] = {{kSlotSmartGlide, 3, "SG"}, {kSlotSnapTune, 0, "SN"}, {kSlotSnapOctave, 1, "SN"}};
  // The column ties each button to a knob: 3 is Gliss, 0 is Tune and 1 is Oct. If a knob changes
  // its column in the tables above, change it here too.
  for (const auto& row : snaps) {
    const float x = block.Column(row.column);
    block.Add(new CenteredSnapButton({x, kRows[0], x + BlockBuilder::kKnob, 283},
                                     block.Param(row.slot), row.label));
  }

  const struct {
    int slot;
    const char* label;
  } switches[] = {{kSlotLegato, "Legato"},
                  {kSlotRetrigger, "Retrig"},
                  {kSlotSidechainFm, "SC FM"},
                  {kSlotSidechainAm, "SC AM"}};
  // Four switches, 22 high at steps of 24, fill 227 to 321, short of the next knobs at 338. A
  // fifth would end at 345 and run into them.
  float y = 227;
  for (const auto& row : switches) {
    const float x = block.Column(4) - 2;
    const IControl* control =
        block.AddSwitch({x, y, x + 62, y + 22}, row.slot, row.label, row.label);
    block.AddLamp(*control, block.Param(row.slot), 10);
    y += 24;
  }
  block.AddKnobs(kSound, kRows[1]);
  block.AddKnobs(kUnison, kRows[2]);
}

// Both pages cover the main controls and end with the switch of their effect.
void BeginPage(BlockBuilder& block, PanelPage page) {
  block.page = page;
  // Added before the page's own knobs, so that they come after the overlay. The colour starts with
  // alpha, 240, and the integer divisions give 10, 9 and 12, about a quarter of the block
  // background's 42, 38 and 48.
  block.Add(new DimmedOverlayControl({block.left, kPageTop, block.right, kSectionTops[kSectionVcf]},
                                     {240, 42 / 4, 38 / 4, 48 / 4}));
}

void AddPageSwitch(BlockBuilder& block, int slot) {
  block.AddSwitch({block.left + 18, 446, block.left + 78, 496}, slot, "OFF", "ON");
}

void BuildVocoderPage(BlockBuilder& block) {
  BeginPage(block, PanelPage::kVocoder);
  block.AddKnobs(kVocoderTone, kRows[0]);
  block.AddKnobs(kVocoderBands, kRows[1]);
  AddPageSwitch(block, kSlotVocoder);
  // It ends before the display, which stays.
  block.Add(new ForwardingTextControl(
      {block.Column(1) - 5, 456, block.Column(3) - 15, 486}, "Requires Sidechain Input",
      {.size = 15, .colour = {220, 0, 229, 255}, .align = Align::Left}));
}

void BuildFxPage(BlockBuilder& block) {
  BeginPage(block, PanelPage::kFx);
  block.AddKnobs(kCrusher, kRows[0]);
  block.AddKnobs(kDistortion, kRows[1]);
  // The lamp beside the FX switch in the header follows this same parameter, so it shows the
  // effect's state while the page is closed.
  AddPageSwitch(block, kSlotFxOn);
}

// ---- Display ----

void BuildDisplay(BlockBuilder& block) {
  const int o = block.oscillator, wave = block.Param(kSlotWaveform);
  // Display, menu, markers, fades and preview share this rectangle, and buttons and tabs are
  // placed from it, so the group moves as one.
  const IRECT r{block.Column(3) - 10, 451, block.Column(4) + 68, 555};
  Editor& editor = block.editor;
  block.page = PanelPage::kAlways;
  auto* display = block.Add(new OscillatorDisplay(r, o));
  // The editor keeps the same display in two places, so replacing it means updating both.
  editor.oscillatorDisplays[size_t(o)] = display;
  editor.envelopePreviews.oscillatorDisplays[size_t(o)] = display;
  editor.waveformMenus[size_t(o)] = block.Add(new WaveformMenu(r, wave));

  const auto button = [&r](int place) { return BlockBuilder::DisplayButton(r, place); };
  constexpr auto kButtons = BlockBuilder::kButtons;
  block.Add(new CopyButton(button(0), o, CopyButton::kShape), kTagCopyWave + o, kButtons);
  // The main and sampler pages both use the button places from 1 on, which works because the two
  // groups belong to different pages. Place 0 is kept for the copy button above.
  block.page = PanelPage::kMain;
  block.Add(new WaveformMirrorButton(button(1), o), kTagWaveMirror + o, kButtons);
  // The -1 stands where the LFO section passes the number of an LFO, as this pencil draws the
  // oscillator's own wave.
  block.Add(new WaveformPencilButton(button(2), o, -1, WaveformPencilButton::kDrawWave),
            kTagWavePencil + o, kButtons);
  block.page = PanelPage::kSampler;
  const int samplerSwitches[] = {kSlotZeroCrossSnap, kSlotSampleLoop, kSlotPingPong,
                                 kSlotSampleReverse};
  // The toggles take places 1 to 4, the pencil 5 and the slicer 6. Another toggle in the list
  // would push the last two along.
  int place = 1;
  for (const int slot : samplerSwitches) {
    block.Add(new SamplerToggleButton(button(place++), block.Param(slot)), kNoTag, kButtons);
  }
  block.Add(new WaveformPencilButton(button(place++), o, -1, WaveformPencilButton::kEditSample),
            kNoTag, kButtons);
  block.Add(new SamplerSlicerButton(button(place), o), kTagSampleSlicer + o, kButtons);
  // The display is 104 high, and 104 - 28 = 76 exceeds the cap of 62, so half is 31 and the tab
  // runs from 472 to 534 around the middle at 503. Both tabs get this same rectangle, just outside
  // the display's right edge.
  const float half = std::min(r.Height() - 28, 62.0f) / 2, middle = r.CentreY();
  const IRECT tab{r.R + 3, middle - half, r.R + 21, middle + half};
  block.Add(new VideoWaveformTab(tab, o), kTagVideoTab + o, kButtons);
  block.Add(new ImageWaveformTab(tab, o), kTagImageTab + o, kButtons);

  constexpr auto kMarkers = BlockBuilder::kMarkers;
  const IColor green = IColor::Opaque(90, 230, 110), red = IColor::Opaque(230, 90, 90);
  block.page = PanelPage::kAlways;
  block.Add(new WaveformMarkerControl(r, block.Param(kSlotPhase), kAccentColour), kNoTag, kMarkers);
  block.page = PanelPage::kSamplerAllPages;
  // Taking the base type lets loop markers and the loop region share this step. The companion uses
  // the parameter the marker itself reports, so the two cannot disagree.
  const auto addLoopMarker = [&block](WaveformMarkerControl* marker) {
    block.Add(marker, kNoTag, kMarkers);
    block.AddCompanion(*marker, marker->GetParamIdx());
  };
  addLoopMarker(new LoopMarkerControl(r, block.Param(kSlotLoopStart), green));
  addLoopMarker(new LoopMarkerControl(r, block.Param(kSlotLoopEnd), red));
  addLoopMarker(new LoopRegionControl(r, block.Param(kSlotLoopShift)));
  block.Add(new LoopFadeFader(r, block.Param(kSlotSampleFadeIn), green), kNoTag, kMarkers);
  block.Add(new LoopFadeFader(r, block.Param(kSlotSampleFadeOut), red), kNoTag, kMarkers);
  block.Add(new LoopFadeFader(r, block.Param(kSlotStartRandom), kAccentColour), kNoTag, kMarkers);
  // Without this the preview would belong to the sampler pages set for the loop markers.
  block.page = PanelPage::kAlways;
  block.Add(new WaveformPreviewControl(r, o), kNoTag, BlockBuilder::kPreviews);
}

}  // namespace

void BuildOscSection(BlockBuilder& block) {
  block.section = kSectionOsc;
  block.page = PanelPage::kAlways;
  BuildHeader(block);
  BuildMainPage(block);
  BuildVocoderPage(block);
  BuildFxPage(block);
  // BuildFxPage leaves the page at kFx, so without this the envelope knobs would show only with
  // the effects. Knobs and display also come after both overlays.
  block.page = PanelPage::kAlways;
  block.AddKnobs(kEnvelope, kRows[3]);
  BuildDisplay(block);
  const float left = block.left;
  // The first rectangle repeats that of the title in BuildUpperRow and must change with it. The
  // second starts at kPageTop, so it leaves the header out.
  block.EndSection({left + 5, 155, left + 45, 176},
                   {left, kPageTop, block.right, kSectionTops[kSectionVcf]});
}

}  // namespace zarvine
