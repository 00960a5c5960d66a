// Blocks that take longer than others: of what sounds for the first time, which may take memory
// from the system, and of a song that plays on. Blocks of 256 frames must be done in 5.3 ms.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <numeric>
#include <string>
#include <vector>

#include "SteadyTime.h"
#include "dsp/SampleSlot.h"
#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "engine/fx/PedalBreaks.h"
#include "engine/fx/PedalNames.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/TestHost.h"

using namespace zarvine;

namespace {

constexpr int kFrames = 256, kInstances = 9;

struct Block {
  double seconds;
  long faults;  // pages that the system had to find
  bool operator<(const Block& other) const { return seconds < other.seconds; }
};

class Stage {
 public:
  Stage() : synth(host.Make<Zarvine>()), mChannels(24, std::vector<double>(kFrames)) {
    for (auto& channel : mChannels) mPointers.push_back(channel.data());
  }

  void Set(int param, double value) {
    synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
  }
  void SetAll(int slot, double value) {
    for (int o = 0; o < kOscillators; ++o) Set(ParamIndex::Block(o, slot), value);
  }
  void Chord(int notes, int first = 30) {
    for (int i = 0; i < notes; ++i)
      mMidi.push_back(iplug::IMidiMsg::Make(iplug::IMidiMsg::kNoteOn, 0, first + i, 100));
  }
  void Fill(double level) {  // of the inputs
    for (int c = 0; c < 4; ++c) std::fill(mChannels[c].begin(), mChannels[c].end(), level);
  }

  Block Play() {
    const long faults = Faults();
    const double start = SteadyTime::ThreadSeconds();
    synth.HostBlock(&mPointers[0], &mPointers[4], kFrames, mMidi.data(), int(mMidi.size()),
                    nullptr);
    const Block block{SteadyTime::ThreadSeconds() - start, Faults() - faults};
    mMidi.clear();
    return block;
  }
  void Wait(double seconds) {
    for (int i = 0; i < seconds * 48000 / kFrames; ++i) Play();
  }

  TestHost host;
  Zarvine& synth;

 private:
  static long Faults() {
    rusage usage;
    getrusage(RUSAGE_THREAD, &usage);
    return usage.ru_minflt;
  }

  std::vector<std::vector<double>> mChannels;  // inputs, then outputs
  std::vector<double*> mPointers;
  std::vector<iplug::IMidiMsg> mMidi;
};

using Step = std::function<void(Stage&)>;

// `start` happens between two blocks. Each instance is kept, or its memory would serve the next.
void Starts(benchmark::State& state, const Step& prepare, const Step& start) {
  std::vector<std::unique_ptr<Stage>> stages;
  std::vector<Block> longest;
  std::vector<double> later;
  for (auto _ : state) {
    for (int i = 0; i < kInstances; ++i) {
      stages.push_back(std::make_unique<Stage>());
      Stage& stage = *stages.back();
      prepare(stage);
      start(stage);
      std::vector<Block> blocks;
      for (int b = 0; b < 60; ++b) blocks.push_back(stage.Play());
      longest.push_back(*std::max_element(blocks.begin(), blocks.begin() + 20));
      std::nth_element(blocks.begin() + 20, blocks.begin() + 40, blocks.end());
      later.push_back(blocks[40].seconds);
    }
    const auto median = longest.begin() + kInstances / 2;
    std::nth_element(longest.begin(), median, longest.end());
    std::nth_element(later.begin(), later.begin() + kInstances / 2, later.end());
    state.SetIterationTime(median->seconds);
    state.counters["faults"] = double(median->faults);
    state.counters["later_us"] = 1e6 * later[kInstances / 2];
  }
}

// The same seconds again and again: what the machine adds to a block it adds to another one each
// time. `change` happens before every 100th block.
void GoesOn(benchmark::State& state, const Step& prepare, const Step& change) {
  constexpr int kBlocks = 1500, kRuns = 5;
  std::vector<double> blocks(kBlocks, 1);
  for (auto _ : state) {
    for (int run = 0; run < kRuns; ++run) {
      Stage stage;
      prepare(stage);
      stage.Wait(0.5);
      stage.synth.SetSequencerPlaying(true, 0);
      for (int b = 0; b < kBlocks; ++b) {
        if (b % 100 == 50) change(stage);
        blocks[size_t(b)] = std::min(blocks[size_t(b)], stage.Play().seconds);
      }
    }
    const auto longest = std::max_element(blocks.begin(), blocks.end());
    state.SetIterationTime(*longest);
    state.counters["block"] = double(longest - blocks.begin());
    state.counters["mean_us"] = 1e6 * std::accumulate(blocks.begin(), blocks.end(), 0.0) / kBlocks;
  }
}

using Measure = void (*)(benchmark::State&, const Step& prepare, const Step& change);

void Add(const std::string& name, const Step& prepare, const Step& change,
         Measure measure = Starts) {
  benchmark::RegisterBenchmark(name.c_str(), measure, prepare, change)
      ->UseManualTime()
      ->Iterations(1)
      ->Unit(benchmark::kMicrosecond);
}

Step Chord(int notes) {
  return [notes](Stage& stage) { stage.Chord(notes); };
}

void EightOscillators(Stage& stage) {
  stage.SetAll(kSlotOscOn, 1);
  stage.SetAll(kSlotWaveform, kWaveSawUp);
  stage.Set(kParamPolyphony, 64);
}

// In eight oscillators, right after their preset was loaded.
void AddLoaded(const std::string& name, int notes, const Step& change) {
  const auto play = [=, preset = std::make_shared<iplug::ByteChunk>()](Stage& stage) {
    if (preset->Size() == 0) {
      Stage saved;
      EightOscillators(saved);
      change(saved);
      saved.Wait(0.1);
      saved.synth.SerializeState(*preset);
    }
    stage.synth.UnserializeState(*preset, 0);
    stage.Chord(notes);
    stage.Fill(0.3);
  };
  Add(
      name + " right after their preset was loaded", [](Stage&) {}, play);
}

std::shared_ptr<const SampleBuffer> Tone() {
  std::vector<float> sound(480000);
  for (size_t i = 0; i < sound.size(); ++i) sound[i] = float(0.3 * std::sin(0.03 * double(i)));
  return std::make_shared<const SampleBuffer>(std::move(sound), 44100);
}

// Eight tracks with `chords` of eight notes in each beat: 4 beats that repeat.
ProjectSnapshot EightTracks(int chords, float length) {
  ProjectSnapshot project;
  project.loopEnd = 4;
  for (int t = 0; t < kOscillators; ++t) {
    SeqItem& item = project.tracks[size_t(t)].items.emplace_back();
    item.length = 4;
    for (int c = 0; c < 4 * chords; ++c)
      for (int n = 0; n < 8; ++n)
        item.notes.push_back(
            {float(c) / float(chords), length / float(chords), 40 + 3 * n + c % 3});
  }
  return project;
}

Step Song(ProjectSnapshot project) {
  return [project = std::move(project)](Stage& stage) {
    EightOscillators(stage);
    stage.synth.SubmitProject(project, 0);
  };
}

const bool registered = [] {
  const auto nothing = [](Stage&) {};
  Add("Silence", nothing, nothing);
  Add("A note", nothing, Chord(1));
  Add(
      "64 notes of one oscillator",
      [](Stage& stage) {
        stage.Set(kParamPolyphony, 64);
        stage.Wait(1);
      },
      Chord(64));
  Add(
      "8 notes in eight oscillators",
      [](Stage& stage) {
        EightOscillators(stage);
        stage.Wait(1);
      },
      Chord(8));
  Add(
      "64 notes in eight oscillators",
      [](Stage& stage) {
        EightOscillators(stage);
        stage.Wait(1);
      },
      Chord(64));
  AddLoaded("64 notes", 64, nothing);
  AddLoaded("8 notes with 16 unison voices", 8,
            [](Stage& stage) { stage.SetAll(kSlotUnison, 16); });
  AddLoaded("8 notes with vocoders", 8, [](Stage& stage) {
    stage.SetAll(kSlotVocoder, 1);
    stage.SetAll(kSlotVocBands, 32);
  });
  AddLoaded("8 notes with spectral blends", 8, [](Stage& stage) {
    for (int o = 0; o < kOscillators; ++o) {
      stage.Set(ParamIndex::Block(o, kSlotSendTo), 1 << (o + 1) % kOscillators);
    }
    stage.SetAll(kSlotBlend, 23);
  });
  Add(
      "8 notes in eight that modulate",
      [](Stage& stage) {
        EightOscillators(stage);
        for (int o = 0; o < 7; ++o) {
          stage.Set(ParamIndex::Block(o, kSlotSendTo), 2 << o);
          stage.Set(ParamIndex::Block(o, kSlotBlend), o < 4 ? 23 : 5);
        }
        stage.Wait(1);
      },
      Chord(8));
  Add(
      "8 samples of 16 unison voices",
      [](Stage& stage) {
        EightOscillators(stage);
        stage.SetAll(kSlotWaveform, kWaveSample);
        stage.SetAll(kSlotUnison, 16);
        const auto tone = Tone();
        for (ZarvineDSP& engine : stage.synth.engines) engine.sample.Set(tone);
        stage.Wait(1);
      },
      Chord(1));
  Add(
      "Vocoder",
      [](Stage& stage) {
        stage.Fill(0.3);
        stage.Set(ParamIndex::Block(0, kSlotVocoder), 1);
        stage.Wait(1);
      },
      Chord(8));
  for (int type = 0; type < kPedalTypes; ++type) {
    Add(
        PedalName(type) + " into the sound",
        [](Stage& stage) {
          stage.Chord(8);
          stage.Wait(1);
        },
        [type](Stage& stage) {
          const FxNodeId node = GetFxNodeId(type, 3);
          FxChainStages stages = stage.synth.pedals.Stages();
          stages.push_back({node});
          stage.synth.ArrangePedals(stages);
          stage.Set(ParamIndex::RoutingMatrixParam(node, 0), 1);
          const int mix = kPedalTypeParams[type] + kPedalMix[type];
          stage.Set(ParamIndex::FxParamForRow(node, mix), 50);
        });
  }
  Add(
      "The arrangement with eight tracks",
      [](Stage& stage) {
        Song(EightTracks(1, 1))(stage);
        stage.Wait(1);
      },
      [](Stage& stage) { stage.synth.SetSequencerPlaying(true, 0); });
  Add(
      "A chord after another rate",
      [](Stage& stage) {
        EightOscillators(stage);
        stage.Chord(8);
        stage.Wait(1);
        stage.synth.HostReset(96000, kFrames, 4, 20);
      },
      Chord(8));

  Add("Song of chords", Song(EightTracks(1, 0.9f)), nothing, GoesOn);
  Add("Song of short notes", Song(EightTracks(16, 0.5f)), nothing, GoesOn);
  ProjectSnapshot automated = EightTracks(1, 0.9f);
  for (int t = 0; t < kOscillators; ++t) {
    for (int slot : {kSlotCutoff, kSlotPan, kSlotVolume, kSlotDetune}) {
      AutomationLane& lane = automated.tracks[size_t(t)].lanes.emplace_back();
      lane.target = ParamIndex::Block(t, slot);
      for (int p = 0; p <= 16; ++p) lane.points.push_back({float(p) / 4, p % 2 ? 0.3f : 0.6f});
    }
  }
  Add("Song with automation", Song(automated), nothing, GoesOn);
  Add(
      "Song with presets that change", Song(EightTracks(1, 0.9f)),
      [](Stage& stage) {
        iplug::ByteChunk preset;
        stage.synth.SerializeState(preset);
        stage.synth.UnserializeState(preset, 0);
        stage.synth.SetSequencerPlaying(true, 0);
      },
      GoesOn);
  return true;
}();

}  // namespace
