#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "dsp/CustomShape.h"
#include "engine/ParamIndex.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

class Zarvine;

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
  float waveformGain = 1;  // of its live waveform

  bool operator==(const SectionExtras&) const = default;
};
SectionExtras GetSectionExtras(const Zarvine& synth, int oscillator);
void SetSectionExtras(Zarvine& synth, int oscillator, const SectionExtras& extras);

struct ExtrasEdit {
  int oscillator = 0;
  SectionExtras before, after;
};

struct ProjectEdit;  // ProjectEdit.h
class NoteRuns;      // StoredProject.h

// One step of undo.
struct HistoryEntry {
  std::vector<ParamEdit> params = {};
  std::vector<ShapeEdit> shapes = {};
  std::vector<SamplePathEdit> samplePaths = {};
  std::vector<LinkEdit> links = {};
  std::vector<ExtrasEdit> extras = {};
  std::shared_ptr<const ProjectEdit> project = {};

  bool IsEmpty() const;
  void Append(HistoryEntry later);  // as if both had been one step
};

// What the user did and can take back. Only changes from the editor become steps; those of hosts,
// automation and loaded states are what the next step starts from. UI thread.
struct History {
  static constexpr size_t kMostSteps = 256;

  std::vector<HistoryEntry> undoStack, redoStack;  // the newest last
  std::vector<double> paramBaseline;               // each parameter before the next step
  bool applyingHistory = false;
  bool compoundOpen = false;  // whatever changes belongs to one step

  // A gesture, such as the drag of a knob, is one step with all that changes meanwhile.
  bool paramGroupOpen = false;
  int paramGroupIndex = -1;               // the parameter that the gesture is about
  std::map<int, double> paramGroupStart;  // values before it

  // From the press of a button to its release all changes are one step.
  bool pressOpen = false;
  bool pressHasStep = false;    // the newest one
  bool pendingIsOlder = false;  // the arrangement's open edit began before the press

  // Changes without a gesture, such as turns of the wheel, become one step while they come fast.
  int lastRecordParam = -1;
  int64_t lastRecordTime = 0;  // iplug::Now

  // Edits of the arrangement that are not finished, outside a gesture and in one.
  std::shared_ptr<ProjectEdit> pendingProjectEdit, groupProjectEdit;
  std::shared_ptr<NoteRuns> noteRuns;  // that the steps share
};

}  // namespace zarvine
