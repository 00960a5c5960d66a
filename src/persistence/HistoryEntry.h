#pragma once

#include <array>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "dsp/CustomShape.h"
#include "dsp/Slots.h"
#include "engine/fx/FxNodes.h"

namespace zarvine {

// Smaller differences come from the way through 0..1.
inline bool IsSameValue(double a, double b) { return std::abs(a - b) < 1e-12; }

struct ParamEdit {
  int param = 0;
  double before = 0, after = 0;  // in the parameter's own unit
};

struct ShapeEdit {
  int oscillator = 0;
  int lfo = -1;  // -1: the oscillator's wave
  std::vector<ShapePoint> before, after;
  bool mirrorBefore = false, mirrorAfter = false;
};

struct SamplePathEdit {
  int oscillator = 0;
  std::string before, after;  // "" for none
};

struct LinkEdit {
  int source = 0, param = 0;  // see ModLinks.h
  double before = 0, after = 0;
};

// What belongs to an oscillator's sections and is no parameter.
struct SectionExtras {
  std::array<bool, kLfos> perNoteRandom{};
  bool noteHighlight = false;
  float waveformSpeed = 1;  // of its live waveform
  int arpLink = -1;         // the oscillator whose arpeggiator it follows; -1 its own

  bool operator==(const SectionExtras&) const = default;
};

struct ExtrasEdit {
  int oscillator = 0;
  SectionExtras before, after;
};

struct SongTempo {
  double bpm = 120;
  int numerator = 4, denominator = 4;

  bool operator==(const SongTempo&) const = default;
};
inline bool IsSameValue(const SongTempo& a, const SongTempo& b) { return a == b; }

struct TempoEdit {
  SongTempo before, after;
};

// What no parameter says of the pedals' order and of how keys play.
struct Setup {
  FxChainStages stages;
  std::array<bool, 10> sums{};  // of the routing rows whose switches are no parameters
  std::vector<int> chord;
  bool chordPlayback = false, oneKeyFlip = false;
  int scaleRoot = 0, scale = 0;

  bool operator==(const Setup&) const = default;
};
inline bool IsSameValue(const Setup& a, const Setup& b) { return a == b; }

struct SetupEdit {
  Setup before, after;
};

struct MacroNameEdit {
  int macro = 0;
  std::string before, after;
};

struct ProjectEdit;  // ProjectEdit.h

// One step of undo.
struct HistoryEntry {
  std::vector<ParamEdit> params = {};
  std::vector<ShapeEdit> shapes = {};
  std::vector<SamplePathEdit> samplePaths = {};
  std::vector<LinkEdit> links = {};
  std::vector<ExtrasEdit> extras = {};
  std::vector<SetupEdit> setups = {};
  std::vector<TempoEdit> tempos = {};
  std::vector<MacroNameEdit> macroNames = {};
  std::shared_ptr<const ProjectEdit> project = {};

  bool IsEmpty() const;
  void Append(HistoryEntry later);  // as if both had been one step
};

}  // namespace zarvine
