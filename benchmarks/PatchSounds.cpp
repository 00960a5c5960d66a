// Whether a faster voice still sounds the same. Run it with a new file name before a change to the
// voice and with the same one after it:
//   build/benchmarks/PatchSounds /tmp/before
// Differences above 1e-9 are named and fail the run.
#include <cmath>
#include <cstdio>
#include <functional>
#include <string>
#include <vector>

#include "dsp/ExchangeLanes.h"
#include "support/TestOscillator.h"

using namespace zarvine;

namespace {

// The first oscillator plays the patch; the second one, a saw, may modulate it.
struct Stage {
  // Patches connect the two oscillators by handing both of them the address of the same bus in
  // here.
  ExchangeLanes lanes;
  TestOscillator osc{0}, source{1};
  OscillatorState* all[kOscillators];
  std::vector<double> sidechain[2];

  Stage() {
    lanes.SetCapacity(TestOscillator::kBlock);
    // No entry of the table stays unset: all point at the source, then the first at osc, and both
    // oscillators share the table. It holds addresses within this Stage, as do the sends and
    // inputs, so a Stage must stay where it was built and not be copied.
    for (auto& each : all) each = &source;
    all[0] = &osc;
    osc.others = source.others = all;
    source.params[kSlotWaveform] = kWaveSawUp;
    source.params[kSlotOctave] = -1;
    osc.params[kSlotWaveform] = kWaveSawUp;
    for (int c = 0; c < 2; ++c) {
      sidechain[c].resize(TestOscillator::kBlock);
      // The right channel runs nine samples ahead of the left, 0.9 radians of phase, so a patch
      // that mixes up the two sides changes its sound.
      for (size_t i = 0; i < sidechain[c].size(); ++i)
        sidechain[c][i] = 0.3 * std::sin(0.1 * double(i + 9 * size_t(c)));
    }
  }
  // This is only the sending half. The patch must also give osc the same bus as its input, or
  // nothing of the modulation is heard.
  void SendTo(SendBank bank, LaneBus& bus) { source.sends[bank][0] = &bus; }
  void Sidechain() {
    osc.sidechainLeft = sidechain[0].data();
    osc.sidechainRight = sidechain[1].data();
  }
};

// Its function changes a freshly built Stage, before the first note is played.
struct Patch {
  const char* name;
  std::function<void(Stage&)> set;
};

// The lambda keeps its own copy of the values, as it lives on in kPatches after this call. They
// are applied in order, over the saw that the Stage starts with, which is why "saw" needs none.
Patch Params(const char* name, std::vector<std::pair<int, double>> values) {
  return {name, [values](Stage& stage) {
            for (const auto& [slot, value] : values) stage.osc.params[slot] = value;
          }};
}

// Envelope, key tracking and velocity all act on the cutoff together, so the notes of a chord
// differ in it.
Patch Filter(const char* name, int type, int style) {
  return Params(name, {{kSlotFilterType, type},
                       {kSlotFilterStyle, style},
                       {kSlotCutoff, 900},
                       {kSlotResonance, 0.6},
                       {kSlotFilterEnvAmount, 0.3},
                       {kSlotFilterKeyTrack, 0.5},
                       {kSlotFilterVelocity, 0.4}});
}

// A sine whose level swells slowly, at most 1.3 / 2 = 0.65. Its 9000 samples are short beside the
// 32412 frames of a run, hence the loop.
void PlaySample(Stage& stage) {
  std::vector<float> data(9000);
  for (size_t i = 0; i < data.size(); ++i)
    data[i] = float(std::sin(0.05 * double(i)) * (1 + 0.3 * std::sin(0.001 * double(i))) / 2);
  stage.osc.params[kSlotWaveform] = kWaveSample;
  stage.osc.params[kSlotSampleLoop] = 1;
  // The loop's ends live in two places, the parameters and the oscillator's own fields, and are
  // kept equal here.
  stage.osc.loopStart = stage.osc.params[kSlotLoopStart] = 0.3;
  stage.osc.loopEnd = stage.osc.params[kSlotLoopEnd] = 0.7;
  stage.osc.params[kSlotSampleFadeIn] = stage.osc.params[kSlotSampleFadeOut] = 0.1;
  stage.osc.sample.Set(std::make_shared<const SampleBuffer>(std::move(data), 44100));
}

// The mode goes to the oscillator and to each of its voices, gain and rate to the voices alone.
// Rates differ by LFO, 7, 8, 9 and 10 for the four in use, so that one taken for another shows up.
void RunLfo(Stage& stage, int lfo, int slot, double depth) {
  stage.osc.Link(OwnModSource(lfo), slot, depth);
  stage.osc.lfos[lfo].retrigMode = kLfoRetrig;
  for (Voice& voice : stage.osc.set) {
    voice.lfos[lfo].retrigMode = kLfoRetrig;
    voice.lfos[lfo].gain = 1;
    voice.lfos[lfo].rate = 7 + lfo;
  }
}

// The file holds bare samples in this order, without names or lengths. A patch added, removed or
// moved between the two runs makes the later ones compare with the wrong sound; such a change
// needs a new file.
const std::vector<Patch> kPatches = {
    Params("sine", {{kSlotWaveform, kWaveSine}}),
    Params("triangle", {{kSlotWaveform, kWaveTriangle}, {kSlotPulseWidth, 0.3}}),
    Params("saw", {}),
    Params("saw down", {{kSlotWaveform, kWaveSawDown}, {kSlotPan, 0.4}}),
    Params("square", {{kSlotWaveform, kWaveSquare}, {kSlotPulseWidth, 0.2}, {kSlotVelSens, 0.7}}),
    Params("exp ramps", {{kSlotWaveform, kWaveExpRampUp}, {kSlotRetrigger, 1}}),
    Params("drawn", {{kSlotWaveform, kWaveCustom}, {kSlotPhase, 0.3}}),
    Params("noise", {{kSlotWaveform, kWaveNoise}, {kSlotRetrigger, 1}}),
    Params("unison", {{kSlotUnison, 7}, {kSlotDetune, 0.6}, {kSlotWidth, 0.8}}),
    Params("unison sines", {{kSlotWaveform, kWaveSine}, {kSlotUnison, 16}, {kSlotDetune, 0.6}}),
    Params("glide", {{kSlotAlwaysGlide, 1}, {kSlotGlissando, 40}}),
    Params("effects", {{kSlotFxOn, 1},
                       {kSlotFxDrive, 0.5},
                       {kSlotFxMix, 0.8},
                       {kSlotFxTone, 0.7},
                       {kSlotCrushMix, 60},
                       {kSlotRateReduction, 4},
                       {kSlotBitDepth, 7}}),
    Filter("ladder", 1, 0),
    Filter("ladder band", 2, 0),
    Filter("ladder high", 3, 0),
    Filter("diode", 1, 1),
    Filter("state variable", 2, 2),
    Filter("90 degrees", 1, 3),
    Filter("90 degrees band", 2, 3),
    Params("steep sine", {{kSlotWaveform, kWaveSine},
                          {kSlotFilterType, 1},
                          {kSlotFilterStyle, 3},
                          {kSlotCutoff, 300},
                          {kSlotResonance, 0.5}}),
    {"phase modulation",
     [](Stage& s) {
       // Both ends get the same bus: the source adds to it, osc reads it as phase modulation.
       s.osc.dfmInput = &s.lanes.targets[0].dfm;
       s.SendTo(kSendDfm, s.lanes.targets[0].dfm);
     }},
    {"frequency and amplitude modulation",
     [](Stage& s) {
       s.osc.afmInput = &s.lanes.targets[0].afm;
       s.osc.amInput = &s.lanes.targets[0].am;
       s.SendTo(kSendAfm, s.lanes.targets[0].afm);
       s.SendTo(kSendAm, s.lanes.targets[0].am);
     }},
    {"blend",
     [](Stage& s) {
       s.osc.blendInputs[1].lanes = &s.lanes.targets[0].blend[1];
       s.osc.blendInputs[1].value = 5.5;
       s.SendTo(kSendBlend, s.lanes.targets[0].blend[1]);
     }},
    {"spectral blend",
     [](Stage& s) {
       s.osc.blendInputs[1].lanes = &s.lanes.targets[0].blend[1];
       // Apart from this value, 23 instead of 5.5, the patch is the same as "blend".
       s.osc.blendInputs[1].value = 23;
       s.SendTo(kSendBlend, s.lanes.targets[0].blend[1]);
     }},
    {"oscillator as source",
     [](Stage& s) {
       // The source needs its buffer first, because the next line copies the pointer and not what
       // it is set to later.
       s.source.monoMix = &s.lanes.sources[1].monoMix;
       s.osc.oscSources[1] = s.source.monoMix;
       s.osc.routedSource[1] = true;
       s.osc.Link(SharedModSource(kSharedOsc + 1), kSlotPulseWidth, 0.1);
       s.osc.Link(SharedModSource(kSharedOsc + 1), kSlotFine, 0.1);
       s.osc.params[kSlotWaveform] = kWaveSquare;
     }},
    {"saws read four times",
     [](Stage& s) {
       s.osc.oversampling = 4;
       s.osc.params[kSlotUnison] = 3;
     }},
    {"sidechain",
     [](Stage& s) {
       s.Sidechain();
       s.osc.params[kSlotSidechainFm] = s.osc.params[kSlotSidechainAm] = 1;
     }},
    {"vocoder",
     [](Stage& s) {
       s.Sidechain();
       s.osc.params[kSlotVocoder] = 1;
       s.osc.params[kSlotVocSibilance] = 0.3;
       // Resized before it is filled. Every frame of both channels then gets the same envelope in
       // all bands, so the result doesn't hang on an analysis of the sidechain.
       s.osc.vocoderEnvelopes.Resize(TestOscillator::kBlock);
       for (int i = 0; i < TestOscillator::kBlock; ++i)
         for (int c = 0; c < 2; ++c)
           std::fill_n(s.osc.vocoderEnvelopes.At(i, c), kBandGroups, BandLanes() + 0.5);
     }},
    {"lfos",
     [](Stage& s) {
       // Each LFO has a target of its own. The filter is set below because the third one moves its
       // cutoff.
       RunLfo(s, 0, kSlotVolume, 0.3);
       RunLfo(s, 1, kSlotFine, 0.4);
       RunLfo(s, 2, kSlotCutoff, 0.2);
       RunLfo(s, 3, kSlotPan, 0.5);
       s.osc.params[kSlotFilterType] = 1;
       s.osc.params[kSlotCutoff] = 1500;
     }},
    {"sample", PlaySample},
    {"sample at its own pitch",
     [](Stage& s) {
       PlaySample(s);
       // The one difference from "sample", whose whole setup is run first.
       s.osc.resampleSample = false;
     }},
};

// Chords with ends and starts at odd frames, in blocks of several sizes.
std::vector<double> Render(const Patch& patch) {
  // Built anew for each patch, so no voice or setting is carried over from the one before.
  Stage stage;
  patch.set(stage);
  const auto render = [&](int frames) {
    while (frames > 0) {
      // Sizes follow from what is left: 701 frames go as 138, 200, 200 and 163. None exceeds 236,
      // which must fit into kBlock, the size of the lanes and the sidechain.
      const int count = std::min(frames, 37 + frames % 200);
      stage.lanes.BeginBlock(count);
      // The source goes first, since osc reads in the same block what the source has just written
      // to the buses.
      stage.source.Render(count);
      stage.osc.Render(count);
      frames -= count;
    }
  };
  for (int chord = 0; chord < 3; ++chord) {
    for (int i = 0; i < 4; ++i) {
      // Fifths on top of each other, a whole tone higher with each chord: 40, 47, 54, 61, then 42
      // and so on. The highest is 65, so the cast to int8_t below loses nothing.
      const int key = 40 + 7 * i + 2 * chord;
      for (TestOscillator* osc : {&stage.source, &stage.osc}) {
        // Queued before Play, for both oscillators, so that the entry is there when the note
        // starts.
        osc->notes.laneQueue[size_t(key)].Push(int8_t(key));
        osc->Play(key, 0.5 + 0.1 * i, i);
      }
      render(701);
    }
    render(3000);
    // The first chord lets go of all four notes, the second of three, the third of two. Some are
    // thus still held when the next chord or the end comes. The source is never released and goes
    // on modulating the tails.
    for (int i = chord; i < 4; ++i) stage.osc.Release(i);
    render(2000);
  }
  render(9000);
  std::vector<double> sound;
  // The modulator's own sound is kept too, after that of osc, so a change in it is noticed even
  // where the patch doesn't use it.
  for (const auto* each : {&stage.osc, &stage.source})
    for (const auto& channel : each->sound.channels)
      sound.insert(sound.end(), channel.begin(), channel.end());
  return sound;
}

}  // namespace

// A file that can be opened for reading is compared with, otherwise it is created and filled.
// Returns 0 if all is the same or was just written, 1 for a difference and 2 if the arguments or
// the file are no good.
int main(int argc, char** argv) {
  if (argc != 2) return std::fputs("Usage: PatchSounds FILE\n", stderr), 2;
  std::FILE* before = std::fopen(argv[1], "rb");
  std::FILE* file = before ? before : std::fopen(argv[1], "wb");
  if (!file) return std::perror(argv[1]), 2;
  bool differs = false;
  for (const Patch& patch : kPatches) {
    const std::vector<double> sound = Render(patch);
    if (!before) {
      std::fwrite(sound.data(), sizeof(double), sound.size(), file);
      continue;
    }
    std::vector<double> old(sound.size());
    // A file that ends early fails this patch and all after it, whatever the difference printed,
    // which is then taken against zeros.
    const bool complete = std::fread(old.data(), sizeof(double), old.size(), file) == old.size();
    double worst = 0, peak = 0;
    for (size_t i = 0; i < sound.size(); ++i) {
      worst = std::max(worst, std::abs(sound[i] - old[i]));
      peak = std::max(peak, std::abs(sound[i]));
    }
    // The limit is absolute, for each sample, and doesn't grow with the peak; that is printed to
    // judge the difference by.
    const bool same = complete && worst <= 1e-9;
    differs |= !same;
    std::printf("%-36s %s  difference %.2g, peak %.2g\n", patch.name, same ? "same  " : "DIFFERS",
                worst, peak);
  }
  std::fclose(file);
  return differs;
}
