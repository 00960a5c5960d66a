/*
 * Fills an instrument with random settings that a seed repeats. UseEverything writes two sound
 * files, lets a User set parameters, shapes, links and an arrangement, loads a sample and pedals
 * in between, and ends with Panic. One generator, seeded once, serves all the random choices in a
 * fixed order, so a draw that is added, removed or moved changes the ones after it for the same
 * seed.
 */
#include "support/UsedInstrument.h"

#include <cmath>
#include <random>

#include "dsp/CustomShape.h"
#include "dsp/ModulationLinks.h"
#include "engine/ZarvineDSP.h"
#include "framework/media/WavFile.h"
#include "persistence/PanelState.h"
#include "plugin/GlobalLinks.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/arrangement/AutomationLane.h"
#include "plugin/arrangement/ProjectSnapshot.h"

using namespace zarvine;

namespace {

// Writes a quarter of a second, 12000 samples at 48000 Hz, in mono with a peak of 0.5. At 300 Hz
// that is 75 whole cycles and at 500 Hz 125, so the end of the sound meets its start without a
// jump.
void WriteSound(const std::string& path, double hz) {
  std::vector<float> samples(12000);
  for (size_t i = 0; i < samples.size(); ++i) {
    samples[i] = float(0.5 * std::sin(2 * M_PI * hz * double(i) / 48000));
  }
  iplug::WavWriter file(path, 48000, 1, iplug::WavWriter::Format::Float32);
  file.Write(samples.data(), samples.size());
  file.Close();
}

// Keeps a reference to the instrument, which has to outlive it, and the generator behind the
// random choices.
class User {
 public:
  User(Zarvine& instrument, unsigned seed) : synth(instrument), mRandom(seed) {}

  // Both ends can occur, since the generator gives 0 up to its maximum. The scaling is done by
  // hand: the standard fixes the numbers of mt19937, but not those of its distributions, which
  // differ between libraries.
  double Any(double low, double high) {
    return low + (high - low) * double(mRandom()) / double(std::mt19937::max());
  }
  // Gives 0 to end - 1. `end` must be above 0, because it is the divisor.
  int Below(int end) { return int(mRandom() % unsigned(end)); }
  // Takes a plain value in the parameter's own units, not 0 to 1. The parameter gets it first, so
  // that it is already in place when the instrument hears of the change.
  void Set(int param, double value) {
    synth.GetParam(param)->Set(value);
    synth.OnParamChange(param);
  }

  // Random values come first and the fixed ones after them, as the later call wins. The other way
  // round, a random volume or switch could silence an oscillator.
  void TurnKnobs() {
    for (int param = 0; param < kParameters; ++param) {
      if (param >= kOscillators * kBlockSlots && param < kFirstGlobalParam) continue;  // unused
      const iplug::IParam& known = *synth.GetParam(param);
      Set(param, known.Plain(Any(0, 1)));
    }
    // What can be heard at once, and by everybody.
    const int waves[] = {kWaveSine,   kWaveTriangle, kWaveSawUp, kWaveCustom,
                         kWaveSquare, kWaveSample,   kWaveNoise, kWaveRandomSquare};
    // `waves` has eight entries, one for each oscillator, so kOscillators must not go above 8.
    for (int o = 0; o < kOscillators; ++o) {
      // Some values depend on the oscillator: the arpeggiator is on for 3 and 5 only, and the send
      // is 16, 32 and 64 for oscillators 0, 1 and 2 and 0 for the rest.
      const std::pair<int, double> settings[] = {{kSlotWaveform, waves[o]},
                                                 {kSlotOscOn, 1},
                                                 {kSlotVolume, 50},
                                                 {kSlotSolo, 0},
                                                 {kSlotAttack, 5},
                                                 {kSlotRetrigger, 1},
                                                 {kSlotSidechainAm, 0},
                                                 {kSlotVocoder, 0},
                                                 {kSlotFilterType, 0},
                                                 {kSlotMidiMap, 4095},
                                                 {kSlotSplitOn, 0},
                                                 {kSlotArpOn, o == 3 || o == 5},
                                                 {kSlotSendTo, o < 3 ? 16 << o : 0}};
      for (const auto& [slot, value] : settings) Set(ParamIndex::Block(o, slot), value);
    }
    Set(kParamMasterVolume, 0.5);
    Set(kParamPolyphony, 12);
  }

  // Each shape has six points, at 0, 0.2, 0.4, 0.6, 0.8 and 1, with the flag set at 0 and 0.6. The
  // loop starts at -1, so SetShape runs kLfos + 1 times per oscillator. Braces evaluate from left
  // to right, which keeps the order of the draws fixed.
  void Draw() {
    for (int o = 0; o < kOscillators; ++o) {
      for (int lfo = -1; lfo < kLfos; ++lfo) {
        std::vector<ShapePoint> points{{0, Any(-1, 1), Any(-1, 1), true}};
        for (int i = 1; i < 5; ++i) points.push_back({i / 5.0, Any(-1, 1), Any(-1, 1), i == 3});
        points.push_back({1, Any(-1, 1)});
        synth.SetShape(o, lfo, points, Below(2));
      }
      synth.engines[size_t(o)].lfos[o % kLfos].perNoteRandom = true;
    }
  }

  // Writes depths straight into the instrument's tables, so what depends on them has to be told by
  // hand: routesDirty for each oscillator, and RefreshLfoSourceLinks for each LFO at the end.
  void Link() {
    for (int o = 0; o < kOscillators; ++o) {
      OscLinkDepths& depths = synth.engines[size_t(o)].modulation.depths;
      const auto link = [&](auto& row) {
        // Three links per row: a fixed slot, a random one and one of the four from kBlockSlots on.
        // If the random slot is the fixed one, its second depth replaces the first.
        for (int slot : {int(kSlotFine), Below(kModulationSlots), kBlockSlots + Below(4)}) {
          row[slot] = Any(-0.1, 0.1);
        }
      };
      for (auto& row : depths.own) link(row);
      for (auto& row : depths.shared) link(row);
      synth.engines[size_t(o)].modulation.routesDirty = true;
      // Oscillator 5 is linked to 3, the two whose arpeggiators TurnKnobs switches on.
      synth.arpLink[size_t(o)] = o == 5 ? 3 : -1;
    }
    const auto anyGlobal = [&] { return size_t(Below(kGlobalParams)); };
    // The right side of an assignment is evaluated first, so the depth is drawn before the index.
    for (auto& row : synth.links.shared.depth) row[anyGlobal()] = Any(-0.1, 0.1);
    for (int source = 0; source < kOwnModSources; ++source) {
      for (OwnedLink* link : {&synth.links.owned.params[source][anyGlobal()],
                              &synth.links.owned.macros[source][Below(kMacros)]}) {
        link->depth = Any(-0.1, 0.1);
        link->owner = Below(kOscillators);
      }
    }
    for (int lfo = 0; lfo < kLfos; ++lfo) synth.RefreshLfoSourceLinks(lfo);
  }

  void Arrange(const std::string& clip) {
    ProjectSnapshot project;
    project.loopEnd = 8;
    for (int t = 0; t < kOscillators; ++t) {
      SeqItem item;
      item.length = 4;
      // Notes differ by track: track 0 has 48 and 60, track 7 would have 55 and 67.
      item.notes = {{0, 1, 48 + t}, {1.5f, 0.5f, 60 + t, 80}};
      project.tracks[size_t(t)].items = {item};
      AutomationLane lane;
      lane.target = ParamIndex::Block(t, kSlotPan);
      lane.points = {{0, 0.2f}, {2, 0.8f, 0.5f, CurveType::Bezier}};
      project.tracks[size_t(t)].lanes = {lane};
    }
    // The name has letters outside ASCII, so the text has more bytes than characters.
    project.regions = {{0, 4, "Größe"}};
    AudioTrackSlot audio;
    audio.name = "Break";
    SeqItem cut;
    cut.length = 2;
    cut.filePath = clip;
    audio.clips = {cut};
    project.audioTracks.push_back(audio);
    synth.SubmitProject(project, 0);
    synth.SetTempo(133);
    synth.SetTimeSignature(7, 8);
  }

  Zarvine& synth;

 private:
  std::mt19937 mRandom;
};

}  // namespace

void UseEverything(Zarvine& synth, const std::string& folder, unsigned seed) {
  WriteSound(folder + "/tone.wav", 300);
  WriteSound(folder + "/clip.wav", 500);
  User user(synth, seed);
  user.TurnKnobs();
  user.Draw();
  user.Link();
  // Oscillator 5 is the one to which TurnKnobs gives kWaveSample. The file has been written above.
  synth.LoadOscillatorSample(5, folder + "/tone.wav");
  synth.ArrangePedals({{kPedalChorus}, {kPedalEq, 18 + kPedalReverb}, {12}});
  for (FxNodeId node = 0; node < 10; ++node) synth.SetRoutingRowSum(node, node % 2);
  user.Arrange(folder + "/clip.wav");

  for (size_t m = 0; m < kMacros; ++m) synth.macroNames[m] = "Höhe " + std::to_string(m);
  synth.SetScale(3, 2);
  synth.RestoreChord({0, 4, 7, -12}, true);
  synth.SetOneKeyFlip(true);
  synth.waveforms.oscillatorSpeed[2] = 2.5f;
  synth.waveforms.trackSpeed[1] = 0.5f;
  synth.panels.noteHighlight[4] = true;
  synth.panels.oscillatorFxPage[1] = synth.panels.oscillatorVocoderPage[2] = true;
  synth.Panic();  // everything takes effect
}
