// What the user does, step by step, so that it can be undone.
#include "persistence/History.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "engine/ZarvineDSP.h"
#include "framework/core/Clock.h"
#include "media/OscillatorMedia.h"
#include "persistence/PanelState.h"
#include "persistence/ProjectEdit.h"
#include "plugin/GlobalLinks.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

namespace {

constexpr int64_t kMergeTime = 400'000'000;  // ns; slower changes are steps of their own

bool IsSame(double a, double b) { return std::abs(a - b) < 1e-12; }

bool IsSame(const std::vector<ShapePoint>& a, const std::vector<ShapePoint>& b) {
  const auto near = [](double x, double y) { return std::abs(x - y) < 1e-9; };
  return std::equal(
      a.begin(), a.end(), b.begin(), b.end(), [&](const ShapePoint& p, const ShapePoint& q) {
        return near(p.x, q.x) && near(p.y, q.y) && near(p.curve, q.curve) && p.sCurve == q.sCurve;
      });
}

// What an edit of any kind can have changed, apart from the arrangement.
struct EditableState {
  struct Shape {
    std::vector<ShapePoint> points;
    bool mirror;
  };
  std::vector<double> params;
  std::array<std::array<Shape, 1 + kLfos>, kOscillators> shapes;  // the wave, then the LFOs'
  std::array<std::string, kOscillators> samplePaths;
  std::array<SectionExtras, kOscillators> extras;
  std::map<std::pair<int, int>, double> links;  // depths by source and parameter

  explicit EditableState(Zarvine& synth) {
    for (const iplug::IParam& param : synth.Params()) params.push_back(param.Value());
    for (size_t o = 0; o < kOscillators; ++o) {
      for (int lfo = -1; lfo < kLfos; ++lfo) {
        shapes[o][size_t(lfo + 1)] = {synth.engines[o].Shape(lfo).points,
                                      synth.engines[o].Mirror(lfo)};
      }
      samplePaths[o] = synth.media[o].Get()->samplePath;
      extras[o] = GetSectionExtras(synth, int(o));
    }
    for (const ModLink& link : GetAllLinks(synth)) links[{link.source, link.param}] = link.depth;
  }
};

HistoryEntry Difference(const EditableState& before, EditableState after) {
  HistoryEntry entry;
  for (size_t i = 0; i < before.params.size(); ++i) {
    if (IsSame(before.params[i], after.params[i])) continue;
    entry.params.push_back({int(i), before.params[i], after.params[i]});
  }
  for (size_t o = 0; o < kOscillators; ++o) {
    for (int lfo = -1; lfo < kLfos; ++lfo) {
      const EditableState::Shape& old = before.shapes[o][size_t(lfo + 1)];
      EditableState::Shape& now = after.shapes[o][size_t(lfo + 1)];
      if (IsSame(old.points, now.points) && old.mirror == now.mirror) continue;
      entry.shapes.push_back(
          {int(o), lfo, old.points, std::move(now.points), old.mirror, now.mirror});
    }
    if (before.samplePaths[o] != after.samplePaths[o]) {
      entry.samplePaths.push_back({int(o), before.samplePaths[o], after.samplePaths[o]});
    }
    if (before.extras[o] != after.extras[o]) {
      entry.extras.push_back({int(o), before.extras[o], after.extras[o]});
    }
  }
  const auto depth = [](const EditableState& state, const std::pair<int, int>& link) {
    const auto found = state.links.find(link);
    return found == state.links.end() ? 0 : found->second;
  };
  std::map<std::pair<int, int>, double> links = before.links;
  links.insert(after.links.begin(), after.links.end());
  for (const auto& [link, _] : links) {
    const double old = depth(before, link), now = depth(after, link);
    if (old != now) entry.links.push_back({link.first, link.second, old, now});
  }
  return entry;
}

}  // namespace

SectionExtras GetSectionExtras(const Zarvine& synth, int oscillator) {
  const size_t o = size_t(oscillator);
  SectionExtras extras{.noteHighlight = synth.panels.noteHighlight[o],
                       .waveformGain = synth.waveforms.oscillatorGain[o]};
  for (size_t l = 0; l < kLfos; ++l) {
    extras.perNoteRandom[l] = synth.engines[o].lfos[l].perNoteRandom;
  }
  return extras;
}

void SetSectionExtras(Zarvine& synth, int oscillator, const SectionExtras& extras) {
  const size_t o = size_t(oscillator);
  synth.panels.noteHighlight[o] = extras.noteHighlight;
  synth.waveforms.oscillatorGain[o] = extras.waveformGain;
  for (size_t l = 0; l < kLfos; ++l) {
    synth.engines[o].lfos[l].perNoteRandom = extras.perNoteRandom[l];
  }
  synth.requests.Ask(kRedrawNoteMasks);
}

bool HistoryEntry::IsEmpty() const {
  return params.empty() && shapes.empty() && samplePaths.empty() && links.empty() &&
         extras.empty() && (!project || project->IsEmpty());
}

void HistoryEntry::Append(HistoryEntry later) {
  for (const ParamEdit& edit : later.params) {
    const auto known = std::find_if(params.begin(), params.end(),
                                    [&](const ParamEdit& p) { return p.param == edit.param; });
    if (known == params.end()) {
      params.push_back(edit);
    } else {
      known->after = edit.after;
    }
  }
  std::erase_if(params, [](const ParamEdit& edit) { return IsSame(edit.before, edit.after); });
  std::move(later.shapes.begin(), later.shapes.end(), std::back_inserter(shapes));
  std::move(later.samplePaths.begin(), later.samplePaths.end(), std::back_inserter(samplePaths));
  links.insert(links.end(), later.links.begin(), later.links.end());
  extras.insert(extras.end(), later.extras.begin(), later.extras.end());
  if (project && later.project) {
    project = std::make_shared<ProjectEdit>(ProjectEdit{project->before, later.project->after});
  } else if (later.project) {
    project = std::move(later.project);
  }
}

bool Zarvine::RecordsHistory() const { return !history.applyingHistory && !bulkUpdateActive; }
bool Zarvine::RecordsSteps() const { return RecordsHistory() && !history.compoundOpen; }

void Zarvine::ResetHistory() {
  CommitParamGroup();
  history = {};
  history.noteRuns = std::make_shared<NoteRuns>();
  for (const iplug::IParam& param : Params()) history.paramBaseline.push_back(param.Value());
}

void Zarvine::OnPressBegins() { FollowPress(true); }
void Zarvine::OnPressEnds() { FollowPress(false); }

void Zarvine::FollowPress(bool open) {
  history.pressOpen = open;
  history.pressHasStep = false;
  history.pendingIsOlder = open && history.pendingProjectEdit;
  history.lastRecordParam = -1;
}

void Zarvine::PushHistoryEntry(HistoryEntry entry) {
  if (history.pressHasStep && !history.undoStack.empty()) {
    HistoryEntry& step = history.undoStack.back();
    step.Append(std::move(entry));
    if (step.IsEmpty()) {
      history.undoStack.pop_back();
      history.pressHasStep = false;
    }
    requests.Ask(kRedrawHistory);
    return;
  }
  history.pressHasStep = history.pressOpen;
  history.undoStack.push_back(std::move(entry));
  if (history.undoStack.size() > History::kMostSteps) {
    history.undoStack.erase(history.undoStack.begin());
  }
  history.redoStack.clear();
  history.lastRecordParam = -1;
  requests.Ask(kRedrawHistory);
}

// ---- Parameters

void Zarvine::RecordParamChange(int param, int source) {
  if (!GetParam(param)) return;
  double& baseline = history.paramBaseline[size_t(param)];
  const double before = baseline, now = ParamValue(param);
  if (source != iplug::kUI || !RecordsSteps()) {
    baseline = now;
    return;
  }
  if (IsSame(before, now)) return;
  if (history.paramGroupOpen) {
    history.paramGroupStart.emplace(param, before);
    return;
  }
  CommitPendingProjectEdit();
  baseline = now;
  const int64_t time = iplug::Now(), pause = time - std::exchange(history.lastRecordTime, time);
  if (history.pressOpen || history.lastRecordParam != param || pause >= kMergeTime) {
    PushHistoryEntry({.params = {{param, before, now}}});
    history.lastRecordParam = param;
    return;
  }
  ParamEdit& edit = history.undoStack.back().params.front();
  edit.after = now;
  if (IsSame(edit.before, now)) {
    history.undoStack.pop_back();
    history.lastRecordParam = -1;
    requests.Ask(kRedrawHistory);
  }
}

void Zarvine::OpenParamGroup(int param) {
  if (history.paramGroupOpen && history.paramGroupIndex != param) CommitParamGroup();
  if (!history.paramGroupOpen) CommitPendingProjectEdit();
  history.paramGroupOpen = true;
  history.paramGroupIndex = param;
  touchedParam = param;
  RecordParamAutomation(param);
  // The arrangement moves "Solo" too, and tells nobody here.
  const bool isSolo = param < kOscillators * kBlockSlots && param % kBlockSlots == kSlotSolo;
  history.paramGroupStart.emplace(
      param, isSolo ? ParamValue(param) : history.paramBaseline[size_t(param)]);
}

void Zarvine::CommitParamGroup() {
  if (!history.paramGroupOpen) return;
  const int touched = std::exchange(history.paramGroupIndex, -1);
  RecordParamAutomation(touched);
  ThinRecordedAutomation(touched);  // the lane belongs to the same step
  history.paramGroupOpen = false;
  touchedParam = -1;

  const auto starts = std::exchange(history.paramGroupStart, {});
  HistoryEntry entry;
  entry.project = std::exchange(history.groupProjectEdit, nullptr);
  if (!RecordsHistory()) return;
  for (const auto& [param, before] : starts) {
    const double now = ParamValue(param);
    if (IsSame(before, now)) continue;
    entry.params.push_back({param, before, now});
    history.paramBaseline[size_t(param)] = now;
  }
  if (!entry.IsEmpty()) PushHistoryEntry(std::move(entry));
}

// ---- The arrangement

void Zarvine::RecordProjectEdit(const ProjectSnapshot& before, const ProjectSnapshot& after,
                                bool defer) {
  if (!RecordsHistory() || before.HasSameContent(after)) return;
  std::shared_ptr<ProjectEdit>& edit =
      history.paramGroupOpen ? history.groupProjectEdit : history.pendingProjectEdit;
  NoteRuns& runs = *history.noteRuns;
  if (edit) {
    edit->after = StoredProject(after, runs);
  } else {
    edit = std::make_shared<ProjectEdit>(
        ProjectEdit{StoredProject(before, runs), StoredProject(after, runs)});
  }
  if (!defer && !history.paramGroupOpen) CommitPendingProjectEdit();
  requests.Ask(kRedrawHistory);
}

void Zarvine::CommitPendingProjectEdit() {
  const auto edit = std::exchange(history.pendingProjectEdit, nullptr);
  if (edit && !edit->IsEmpty() && RecordsHistory()) PushHistoryEntry({.project = edit});
  if (std::exchange(history.pendingIsOlder, false)) history.pressHasStep = false;
}

// ---- Everything else

void Zarvine::CommitOpenEdits() {
  CommitParamGroup();
  CommitPendingProjectEdit();
}

void Zarvine::RecordShapeEdit(int oscillator, int lfo, const std::vector<ShapePoint>& before,
                              const std::vector<ShapePoint>& after, bool mirrorBefore,
                              bool mirrorAfter) {
  if (!RecordsSteps() || (IsSame(before, after) && mirrorBefore == mirrorAfter)) return;
  CommitOpenEdits();
  PushHistoryEntry({.shapes = {{oscillator, lfo, before, after, mirrorBefore, mirrorAfter}}});
  stateModified = true;
}

void Zarvine::RecordSamplePathEdit(int oscillator, const std::string& before,
                                   const std::string& after) {
  if (!RecordsSteps() || before == after) return;
  CommitOpenEdits();
  PushHistoryEntry({.samplePaths = {{oscillator, before, after}}});
  stateModified = true;
}

void Zarvine::RecordCompoundEdit(const std::function<void()>& action) {
  if (!RecordsSteps()) return action();
  CommitOpenEdits();
  const EditableState before(*this);
  history.compoundOpen = true;
  action();
  history.compoundOpen = false;
  HistoryEntry entry = Difference(before, EditableState(*this));
  for (const ParamEdit& edit : entry.params) history.paramBaseline[size_t(edit.param)] = edit.after;
  if (entry.IsEmpty()) return;
  PushHistoryEntry(std::move(entry));
  stateModified = true;
}

}  // namespace zarvine
