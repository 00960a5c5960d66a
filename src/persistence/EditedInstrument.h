#pragma once

#include "persistence/HistoryTarget.h"

namespace zarvine {

class Zarvine;

// What can be undone of the instrument.
class EditedInstrument : public HistoryTarget {
 public:
  explicit EditedInstrument(Zarvine& plugin) : mPlugin(plugin) {}

  int ParamCount() const override;
  double ParamValue(int param) const override;
  SongTempo Tempo() const override;
  EditableState GetEditableState() const override;
  bool IsLoading() const override;

  void SetSample(int oscillator, const std::string& path) override;
  void SetShape(int oscillator, int lfo, const std::vector<ShapePoint>& points,
                bool mirror) override;
  void SetParam(int param, double value) override;
  void SetLink(int source, int param, double depth) override;
  void SetExtras(int oscillator, const SectionExtras& extras) override;
  void SetSetup(const Setup& setup) override;
  void SetTempo(const SongTempo& tempo) override;
  void SetMacroName(int macro, const std::string& name) override;
  void SetProject(const ProjectSnapshot& target) override;

  void OnGestureBegins(int param) override;
  void OnGestureEnds(int param) override;
  void OnGestureSettled(bool changed) override;
  void EndArrangementEdits() override;
  void OnStepEnds() override;
  void OnStepsChanged() override;
  void OnEdited() override;
  void OnRestored() override;

 private:
  Zarvine& mPlugin;
};

}  // namespace zarvine
