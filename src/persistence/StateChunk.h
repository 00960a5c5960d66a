#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "dsp/CustomShape.h"
#include "dsp/ModulationLinks.h"
#include "engine/fx/FxNodes.h"
#include "framework/core/ByteChunk.h"
#include "media/OscillatorMedia.h"
#include "persistence/StateChunkHeader.h"
#include "plugin/GlobalLinks.h"
#include "plugin/LinkTables.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/PluginInfo.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// The saved state of an instrument as plain data, and as bytes: what hosts keep, the body of a
// preset file and most of the autosave. Nothing here knows a running instrument.

struct SavedShape {
  std::vector<ShapePoint> points;
  bool mirror = false;
};

struct SavedOscillator {
  std::array<SavedShape, 1 + kLfos> shapes;  // the drawn wave, then those of the LFOs
  std::array<bool, kLfos> lfoNoiseSeed{};    // each note draws its own random LFO
  bool showsFxPage = false, showsVocoderPage = false, noteHighlight = false;
  int arpLink = -1;       // oscillator whose arpeggiator it follows, -1 its own
  OscillatorMedia media;  // a sample's path is saved only while the oscillator plays it
  OscLinkDepths links;
};

// Over a megabyte: it belongs on the heap.
struct SavedState {
  std::array<double, kParameters> params;  // plain values; NaN: the parameter's default
  std::array<SavedOscillator, kOscillators> oscillators;
  GlobalLinks links;
  std::array<std::string, kMacros> macroNames;
  FxChainStages stages;
  std::array<bool, 10> sums{};  // of the routing rows whose switches are no parameters
  std::string presetPath;       // for display: it comes from whoever made the file
  int scaleRoot = 0, scale = 0;
  std::vector<int> chord;
  bool chordPlayback = false, oneKeyFlip = false;
  ProjectSnapshot project;
  std::array<float, kOscillators> oscillatorSpeed;  // of the live waveforms
  std::array<float, kWaveformTracks> trackSpeed;
  bool modified = false;  // the sound is no longer that of its preset

  SavedState();
  bool PlaysSample(int oscillator) const;  // its waveform is "Sample"
  LinkTables LinksByParam();
};

// The stretches of a saved state, in their order. Those up to kSectionStages are always there and
// nothing marks them; each later one begins with a number of its own and may be missing.
enum StateSection : int {
  kSectionHeader = 1,
  kSectionParams,
  kSectionOscillators,  // shapes, and links of LFOs and macros
  kSectionOscillatorsEnd,
  kSectionPages,
  kSectionPerformanceLinks,
  kSectionMacroNames,
  kSectionGlobalLfoLinks,
  kSectionGlobalMacroLinks,
  kSectionGlobalPerformanceLinks,
  kSectionStages,
  kSectionShapeCurves,
  kSectionGlobalArpLinks,
  kSectionPresetPath,
  kSectionArpRandom,
  kSectionExtraSlots,
  kSectionArpLink,
  kSectionNoteHighlight,
  kSectionFlipFlopLinks,
  kSectionTune,
  kSectionSamplePaths,
  kSectionMirrors,
  kSectionLfoNoiseSeeds,
  kSectionRoutingSums,
  kSectionSpectralBlends,
  kSectionVideos,
  kSectionImages,
  kSectionSwing,
  kSectionBreathLinks,
  kSectionOscLinks,
  kSectionScaleAndChord,
  kSectionProject,
  kSectionWaveformGains,
  kSectionArpStepLinks,
  kSectionOneKeyFlip,
  kSectionFurtherLinks,
  kSectionModified,  // only of a sound that is
  kStateSections
};

struct SectionSpan {
  int begin = -1, end = -1;  // from its marker on; -1: not there

  bool Exists() const { return begin >= 0; }
};
using StateSections = std::array<SectionSpan, kStateSections>;

// Appends the whole state.
void EncodeState(const SavedState& state, iplug::ByteChunk& chunk);
// Appends one section, as EncodeState does: to put it in the place of another.
void EncodeSection(StateSection section, const SavedState& state, iplug::ByteChunk& chunk);

enum class StateVerdict {
  kLoadable,
  kNewer,         // loadable, but made by a newer version: something may be missing
  kDamaged,       // or no state at all
  kIncompatible,  // made by a version that is too new
};

struct DecodedState {
  StateVerdict verdict = StateVerdict::kDamaged;
  StateChunkHeaderRecord header;
  StateSections sections;
  int end = -1;      // position after the last section that was understood
  SavedState state;  // when it is loadable

  bool IsLoadable() const { return verdict <= StateVerdict::kNewer; }
};

// Reads a state that may come from anywhere, without any effect. Never null.
std::unique_ptr<DecodedState> DecodeState(const iplug::ByteChunk& chunk, int position = 0);

}  // namespace zarvine
