#pragma once

#include <array>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "persistence/HistoryEntry.h"

namespace zarvine {

struct ProjectSnapshot;

// All that an action can have changed, apart from the arrangement.
struct EditableState {
  struct Shape {
    std::vector<ShapePoint> points;
    bool mirror = false;
  };
  std::vector<double> params;
  std::array<std::array<Shape, 1 + kLfos>, kOscillators> shapes;  // the wave, then the LFOs'
  std::array<std::string, kOscillators> samplePaths;
  std::array<SectionExtras, kOscillators> extras;
  Setup setup;
  std::map<std::pair<int, int>, double> links;  // depths by source and parameter
};

// What the history asks of the instrument, or of a stand-in for it. UI thread.
class HistoryTarget {
 public:
  virtual ~HistoryTarget() = default;

  virtual int ParamCount() const = 0;
  virtual double ParamValue(int param) const = 0;  // in its own unit
  virtual SongTempo Tempo() const = 0;
  virtual EditableState GetEditableState() const = 0;
  virtual bool IsLoading() const = 0;  // what changes now is no edit

  // ---- Undo and redo
  virtual void SetSample(int oscillator, const std::string& path) = 0;  // "" for none
  virtual void SetShape(int oscillator, int lfo, const std::vector<ShapePoint>& points,
                        bool mirror) = 0;
  virtual void SetParam(int param, double value) = 0;  // the host sees it as a gesture
  virtual void SetLink(int source, int param, double depth) = 0;
  virtual void SetExtras(int oscillator, const SectionExtras& extras) = 0;
  virtual void SetSetup(const Setup& setup) = 0;
  virtual void SetTempo(const SongTempo& tempo) = 0;
  virtual void SetMacroName(int macro, const std::string& name) = 0;
  virtual void SetProject(const ProjectSnapshot& project) = 0;  // keeps tempo and view

  // ---- What goes along with the steps
  // The arrangement records how a parameter moves. What it has of a gesture belongs to that step,
  // so it tells the history before OnGestureEnds returns.
  virtual void OnGestureBegins(int param) = 0;
  virtual void OnGestureEnds(int param) = 0;
  virtual void OnGestureSettled(bool changed) = 0;  // after that
  virtual void EndArrangementEdits() = 0;           // drags and recordings; what they did is a step
  // Whatever the arrangement makes of a step belongs to it.
  virtual void OnStepEnds() = 0;
  virtual void OnStepsChanged() = 0;  // there may be something else to undo or redo
  virtual void OnEdited() = 0;        // the sound is no longer that of its preset
  virtual void OnRestored() = 0;      // a step was taken back or made again
};

}  // namespace zarvine
