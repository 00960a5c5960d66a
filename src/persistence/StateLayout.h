#pragma once

#include <utility>

#include "dsp/ScaleSnap.h"
#include "persistence/StateChunk.h"
#include "persistence/StateStreams.h"

namespace zarvine {

// What stands in each section of a saved state and in which order, for both directions: `Io` is a
// StateWriter or a StateReader. The order of sources differs between sections; that is as stored
// states have it.

constexpr int kMostShapePoints = 2048;
constexpr int kMostChordNotes = 128;

constexpr SharedModSource kPerformanceOfSlots[] = {
    kSharedModWheel, kSharedPitchBend, kSharedVelocity, kSharedAftertouch, kSharedKeytrack};
constexpr SharedModSource kPerformanceOfGlobals[] = {
    kSharedPitchBend, kSharedModWheel, kSharedVelocity, kSharedAftertouch, kSharedKeytrack};
constexpr OwnModSource kArpSources[] = {kOwnArpLength, kOwnArpNote, kOwnArpVelocity};

template <typename Io, typename State>
class StateLayout {
 public:
  StateLayout(Io& io, State& state) : io(io), state(state) {}

  // All after the marker.
  void Go(StateSection section) {
    switch (section) {
      case kSectionHeader:
      case kSectionParams:
      case kSectionOscillatorsEnd:
      case kSectionProject:
      case kStateSections:
        break;  // not of this kind
      case kSectionOscillators:
        return Oscillators();
      case kSectionPages:
        return ForEach([&](auto& o) {
          if (io.AtEnd()) return;
          io.Flag(o.showsFxPage);
          io.Flag(o.showsVocoderPage);
        });
      case kSectionPerformanceLinks:
        return ForEach([&](auto& o) {
          io.Slots([&](int slot) {
            for (int source : kPerformanceOfSlots) io.Number(o.links.shared[source][slot]);
          });
        });
      case kSectionMacroNames:
        for (auto& name : state.macroNames) io.Text(name);
        break;
      case kSectionGlobalLfoLinks:
        return GlobalLfoLinks();
      case kSectionGlobalMacroLinks:
        for (int m = 0; m < kMacros; ++m) GlobalLinks(kSharedMacro + m);
        break;
      case kSectionGlobalPerformanceLinks:
        return io.Globals([&](int param) {
          for (int source : kPerformanceOfGlobals)
            io.Number(state.links.shared.depth[source][param]);
        });
      case kSectionStages:
        return Stages();
      case kSectionShapeCurves:
        return ForEach([&](auto& o) {
          for (auto& shape : o.shapes) Curves(shape.points);
        });
      case kSectionGlobalArpLinks:
        for (int source : kArpSources) OscSourceLinkSlots(source);
        break;
      case kSectionPresetPath:
        return io.Text(state.presetPath);
      case kSectionArpRandom:
        for (int o = 0; o < kOscillators; ++o) {
          io.ExtraSlots([&](int slot) {
            io.Param(state.params[size_t(ParamIndex::PerOscArpRandom(o, slot - kBlockSlots))]);
          });
        }
        break;
      case kSectionExtraSlots:
        return ForEach([&](auto& o) { ExtraSlots(o.links); });
      case kSectionArpLink:
        return ForEach([&](auto& o) { io.Oscillator(o.arpLink); });
      case kSectionNoteHighlight:
        return ForEach([&](auto& o) { io.Flag(o.noteHighlight); });
      case kSectionFlipFlopLinks:
        return LinksOf(kSharedFlipFlop);
      case kSectionTune:
        return io.Param(state.params[kParamTune]);
      case kSectionSamplePaths:
        return SamplePaths();
      case kSectionMirrors:
        return ForEach([&](auto& o) {
          for (auto& shape : o.shapes) io.Flag(shape.mirror);
        });
      case kSectionLfoNoiseSeeds:
        return ForEach([&](auto& o) {
          for (auto& seed : o.lfoNoiseSeed) io.Flag(seed);
        });
      case kSectionRoutingSums:
        for (auto& sum : state.sums) io.Flag(sum);
        break;
      case kSectionSpectralBlends:
        for (int o = 0; o < kOscillators; ++o) {
          io.Param(state.params[size_t(ParamIndex::PerOscSpectralBlend(o))]);
        }
        break;
      case kSectionVideos:
        return ForEach([&](auto& o) {
          io.Text(o.media.videoPath);
          io.Number(o.media.videoTrimStart);
          io.Number(o.media.videoTrimEnd);
        });
      case kSectionImages:
        return ForEach([&](auto& o) { io.Text(o.media.imagePath); });
      case kSectionSwing:
        return io.Param(state.params[kParamMasterSwing]);
      case kSectionBreathLinks:
        return LinksOf(kSharedBreath);
      case kSectionOscLinks:
        ForEach([&](auto& o) {
          for (int s = 0; s < kOscillators; ++s) SlotLinks(o.links.shared[kSharedOsc + s]);
        });
        for (int s = 0; s < kOscillators; ++s) GlobalLinks(kSharedOsc + s);
        break;
      case kSectionScaleAndChord:
        return ScaleAndChord();
      case kSectionWaveformGains:
        for (auto& speed : state.oscillatorSpeed) io.Gain(speed);
        for (auto& speed : state.trackSpeed) io.Gain(speed);
        break;
      case kSectionArpStepLinks:
        for (auto& link : state.links.owned.macros[kOwnArpStep]) Owned(link);
        for (auto& link : state.links.owned.params[kOwnArpStep]) Owned(link);
        return ForEach([&](auto& o) {
          for (auto& depth : o.links.own[kOwnArpStep]) io.Number(depth);
        });
      case kSectionOneKeyFlip:
        return io.Flag(state.oneKeyFlip);
      case kSectionFurtherLinks:
        return ForEach([&](auto& o) { FurtherLinks(o.links); });
      case kSectionModified:
        return io.Flag(state.modified);
    }
  }

 private:
  template <typename F>
  void ForEach(F&& use) {
    for (auto& oscillator : state.oscillators) use(oscillator);
  }

  template <typename Depths>
  void SlotLinks(Depths& depths) {
    io.Slots([&](int slot) { io.Number(depths[slot]); });
  }
  void GlobalLinks(int source) {
    io.Globals([&](int param) { io.Number(state.links.shared.depth[source][param]); });
  }
  void LinksOf(int source) {
    ForEach([&](auto& o) { SlotLinks(o.links.shared[source]); });
    GlobalLinks(source);
  }
  template <typename Link>
  void Owned(Link& link) {
    io.Number(link.depth);
    io.Oscillator(link.owner);
  }

  void Oscillators() {
    int count = kOscillators;
    io.Whole(count);
    ForEach([&](auto& o) {
      for (auto& shape : o.shapes) Points(shape.points);
      for (int lfo = 0; lfo < kLfos; ++lfo) SlotLinks(o.links.own[kOwnLfo + lfo]);
      if (io.AtEnd()) return;
      for (int m = 0; m < kMacros; ++m) SlotLinks(o.links.shared[kSharedMacro + m]);
    });
  }
  template <typename List>
  void Points(List& points) {
    const int count = io.Count(points.size(), kMostShapePoints, 2 * sizeof(double));
    if constexpr (Io::kReads) points.assign(size_t(count), {});
    for (size_t i = 0; i < size_t(count); ++i) {
      io.Number(points[i].x);
      io.Number(points[i].y);
    }
  }
  // Where an edited state has fewer points, the rest is of no use.
  template <typename List>
  void Curves(List& points) {
    const int count = io.Count(points.size(), kMostShapePoints, io.CurveBytes());
    ShapePoint unused;
    for (size_t i = 0; i < size_t(count); ++i) {
      io.Curve(i < points.size() ? points[i] : unused);
    }
  }

  void GlobalLfoLinks() {
    auto& owned = state.links.owned;
    for (int lfo = 0; lfo < kLfos; ++lfo) {
      for (auto& link : owned.macros[kOwnLfo + lfo]) Owned(link);
    }
    if (io.AtEnd()) return;
    for (int lfo = 0; lfo < kLfos; ++lfo) {
      io.Globals([&](int param) { Owned(owned.params[kOwnLfo + lfo][param]); });
    }
  }

  // What an arpeggiator's output moves beyond its oscillator.
  void OscSourceLinkSlots(int source) {
    auto& macros = state.links.owned.macros[source];
    auto& params = state.links.owned.params[source];
    for (auto& link : macros) io.Number(link.depth);
    for (auto& link : macros) io.Oscillator(link.owner);
    io.Globals([&](int param) { io.Number(params[param].depth); });
    io.Globals([&](int param) { io.Oscillator(params[param].owner); });
  }

  template <typename Links>
  void ExtraSlots(Links& links) {
    io.ExtraSlots([&](int slot) {
      for (int lfo = 0; lfo < kLfos; ++lfo) io.Number(links.own[kOwnLfo + lfo][slot]);
      for (int m = 0; m < kMacros; ++m) io.Number(links.shared[kSharedMacro + m][slot]);
      for (int source : kPerformanceOfSlots) io.Number(links.shared[source][slot]);
    });
    for (int source : kArpSources) {
      io.ExtraSlots([&](int slot) { io.Number(links.own[source][slot]); });
    }
  }

  // Links that no other section has room for.
  template <typename Links>
  void FurtherLinks(Links& links) {
    for (int source : kArpSources) SlotLinks(links.own[source]);
    for (int source = kSharedFlipFlop; source < kSharedModSources; ++source) {
      io.ExtraSlots([&](int slot) { io.Number(links.shared[source][slot]); });
    }
  }

  void SamplePaths() {
    for (int o = 0; o < kOscillators; ++o) {
      auto& path = state.oscillators[size_t(o)].media.samplePath;
      if constexpr (Io::kReads) {
        io.Text(path);
      } else {
        io.Text(state.PlaysSample(o) ? path : std::string());
      }
    }
  }

  void Stages() {
    if constexpr (Io::kReads) {
      const int stages = io.template Get<int32_t>();
      if (stages < 0 || stages > kFxNodes) return io.Fail();
      bool taken[kFxNodes] = {};
      for (int s = 0; s < stages && io.Ok(); ++s) {
        const int64_t nodes = io.template Get<int32_t>();
        if (nodes < 0 || nodes * int64_t(sizeof(int32_t)) > io.Left()) return io.Fail();
        auto& stage = state.stages.emplace_back();
        for (int64_t n = 0; n < nodes; ++n) {
          const int32_t node = io.template Get<int32_t>();
          if (IsFxNode(node) && !std::exchange(taken[node], true)) stage.push_back(node);
        }
      }
    } else {
      io.Whole(int(state.stages.size()));
      for (const auto& stage : state.stages) {
        io.Whole(int(stage.size()));
        for (FxNodeId node : stage) io.Whole(node);
      }
    }
  }

  void ScaleAndChord() {
    io.Whole(state.scaleRoot);
    io.Whole(state.scale);
    io.Flag(state.chordPlayback);
    if constexpr (Io::kReads) {
      const int count = io.template Get<int32_t>();
      if (count > kMostChordNotes) return io.Fail();
      for (int i = 0; i < count; ++i) {
        const int note = io.template Get<int32_t>();
        if (note >= -kKeys && note <= kKeys) state.chord.push_back(note);
      }
      state.scale = std::clamp(state.scale, 0, kScales - 1);
      state.scaleRoot = (state.scaleRoot % 12 + 12) % 12;
    } else {
      io.Count(state.chord.size(), kMostChordNotes, 0);
      for (int note : state.chord) io.Whole(note);
    }
  }

  Io& io;
  State& state;
};

}  // namespace zarvine
