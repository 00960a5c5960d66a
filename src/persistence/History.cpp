#include "persistence/History.h"

#include <algorithm>
#include <utility>

#include "engine/ParamIndex.h"
#include "framework/core/Clock.h"
#include "persistence/HistoryTarget.h"
#include "persistence/ProjectEdit.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

namespace {

constexpr int64_t kMergeTime = 400'000'000;  // ns; slower changes are steps of their own

bool IsSame(const std::vector<ShapePoint>& a, const std::vector<ShapePoint>& b) {
  const auto near = [](double x, double y) { return std::abs(x - y) < 1e-9; };
  return std::equal(
      a.begin(), a.end(), b.begin(), b.end(), [&](const ShapePoint& p, const ShapePoint& q) {
        return near(p.x, q.x) && near(p.y, q.y) && near(p.curve, q.curve) && p.sCurve == q.sCurve;
      });
}

HistoryEntry Difference(const EditableState& before, EditableState after) {
  HistoryEntry entry;
  for (size_t i = 0; i < before.params.size(); ++i) {
    if (IsSameValue(before.params[i], after.params[i])) continue;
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
  if (before.setup != after.setup) {
    entry.setups.push_back({before.setup, std::move(after.setup)});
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

// The arrangement moves "Solo" too, and tells nobody here.
bool MovesUnseen(int param) {
  return param < kOscillators * kBlockSlots && param % kBlockSlots == kSlotSolo;
}

// Redo goes through the edits as they were made, undo from the last to the first.
template <typename Edit, typename Use>
void Walk(const std::vector<Edit>& edits, bool redo, Use&& use) {
  if (redo) {
    std::for_each(edits.begin(), edits.end(), use);
  } else {
    std::for_each(edits.rbegin(), edits.rend(), use);
  }
}

}  // namespace

History::History(HistoryTarget& target) : mTarget(target) { Reset(); }
History::~History() = default;

bool History::RecordsHistory() const { return !mApplying && !mTarget.IsLoading(); }
bool History::RecordsSteps() const { return RecordsHistory() && !mCompoundOpen; }

void History::Reset() {
  CommitParamGroup();
  mUndoStack.clear();
  mRedoStack.clear();
  mTempoMayGoOn = false;
  mPendingProjectEdit = nullptr;
  mNoteRuns = std::make_unique<NoteRuns>();
  FollowPress(false);
  mParamBaseline.resize(size_t(mTarget.ParamCount()));
  for (size_t i = 0; i < mParamBaseline.size(); ++i) {
    mParamBaseline[i] = mTarget.ParamValue(int(i));
  }
}

void History::FollowPress(bool open) {
  if (!open) mLastPressHasStep = mPressHasStep;
  mPressOpen = open;
  mPressHasStep = false;
  mPendingIsOlder = open && mPendingProjectEdit;
  mLastParam = -1;
}

void History::EndPress() {
  const bool hasStep = std::exchange(mPressOpen, false) && mPressHasStep;
  if (hasStep) FinishStep();
  FollowPress(false);
}

void History::ContinueLastPress() {
  CommitPendingProjectEdit();
  mPressHasStep |= mPressOpen && mLastPressHasStep;
}

void History::Push(HistoryEntry entry) {
  if (mPressHasStep && !mUndoStack.empty()) {
    HistoryEntry& step = mUndoStack.back();
    step.Append(std::move(entry));
    if (step.IsEmpty()) {
      mUndoStack.pop_back();
      mPressHasStep = false;
    }
  } else {
    mPressHasStep = mPressOpen;
    mLastPressHasStep = mTempoMayGoOn = false;
    mUndoStack.push_back(std::move(entry));
    if (mUndoStack.size() > kMostSteps) mUndoStack.erase(mUndoStack.begin());
    mRedoStack.clear();
    mLastParam = -1;
  }
  mTarget.OnStepsChanged();
}

// What the arrangement records meanwhile belongs to the newest step.
void History::Extend(const std::function<void()>& changes) {
  mExtendsStep = true;
  changes();
  mExtendsStep = false;
  if (mGroupProjectEdit) {
    mUndoStack.back().Append({.project = std::exchange(mGroupProjectEdit, nullptr)});
  }
}

// The arrangement follows what is there when the hand has let go.
void History::FinishStep() {
  if (!IsHandDown() && !mUndoStack.empty()) Extend([this] { mTarget.OnStepEnds(); });
}

// ---- Parameters

double History::ValueBefore(int param) const {
  const bool isKnown = param >= 0 && param < int(mParamBaseline.size());
  return isKnown ? mParamBaseline[size_t(param)] : mTarget.ParamValue(param);
}

void History::RecordParamChange(int param, bool byUser) {
  if (param < 0 || param >= int(mParamBaseline.size())) return;
  double& baseline = mParamBaseline[size_t(param)];
  const double before = baseline, now = mTarget.ParamValue(param);
  if (!byUser || !RecordsSteps()) {
    baseline = now;
    return;
  }
  if (IsSameValue(before, now)) return;
  if (mGroupParam >= 0) {
    mParamGroupStart.emplace(param, before);
    return;
  }
  CommitPendingProjectEdit();
  baseline = now;
  const int64_t time = iplug::Now(), pause = time - std::exchange(mLastTime, time);
  const bool goesOn = mFollows ? mLastParam >= 0 : mLastParam == param && pause < kMergeTime;
  if (mPressOpen || !goesOn) {
    Push({.params = {{param, before, now}}});
    mLastParam = param;
    return FinishStep();
  }
  mUndoStack.back().Append({.params = {{param, before, now}}});
  FinishStep();
  if (mUndoStack.back().IsEmpty()) {
    mUndoStack.pop_back();
    mLastParam = -1;
    mTarget.OnStepsChanged();
  }
}

void History::RecordFollowers(int param, const std::function<void()>& changes) {
  if (mLastParam != param || iplug::Now() - mLastTime >= kMergeTime) mLastParam = -1;
  mFollows = true;
  changes();
  mFollows = false;
  if (mLastParam >= 0) mLastParam = param;
}

void History::ExtendParamStep(int param, const std::function<void()>& recordAutomation) {
  if (mLastParam != param || mGroupParam >= 0 || !RecordsSteps()) return recordAutomation();
  Extend(recordAutomation);
}

void History::OpenParamGroup(int param) {
  if (mGroupParam != param) CommitParamGroup();
  if (mGroupParam < 0) CommitPendingProjectEdit();
  mGroupParam = param;
  mTarget.OnGestureBegins(param);
  mParamGroupStart.emplace(
      param, MovesUnseen(param) ? mTarget.ParamValue(param) : mParamBaseline[size_t(param)]);
}

void History::CommitParamGroup() {
  if (mGroupParam < 0) return;
  mTarget.OnGestureEnds(mGroupParam);
  mGroupParam = -1;
  const auto starts = std::exchange(mParamGroupStart, {});
  HistoryEntry entry;
  entry.project = std::exchange(mGroupProjectEdit, nullptr);
  if (!RecordsHistory()) return mTarget.OnGestureSettled(true);
  for (const auto& [param, before] : starts) {
    const double now = mTarget.ParamValue(param);
    if (IsSameValue(before, now)) continue;
    entry.params.push_back({param, before, now});
    mParamBaseline[size_t(param)] = now;
  }
  mTarget.OnGestureSettled(!entry.IsEmpty());
  if (entry.IsEmpty()) return;
  Push(std::move(entry));
  FinishStep();
}

// ---- The arrangement

void History::RecordProjectEdit(const ProjectSnapshot& before, const ProjectSnapshot& after,
                                bool defer) {
  if (!RecordsHistory() || before.HasSameContent(after)) return;
  const bool joins = mGroupParam >= 0 || mExtendsStep;
  std::shared_ptr<ProjectEdit>& edit = joins ? mGroupProjectEdit : mPendingProjectEdit;
  if (edit) {
    edit->after = StoredProject(after, *mNoteRuns);
  } else {
    edit = std::make_shared<ProjectEdit>(
        ProjectEdit{StoredProject(before, *mNoteRuns), StoredProject(after, *mNoteRuns)});
  }
  if (!defer && !joins) CommitPendingProjectEdit();
  mTarget.OnStepsChanged();
}

void History::CommitPendingProjectEdit() {
  const auto edit = std::exchange(mPendingProjectEdit, nullptr);
  if (edit && !edit->IsEmpty() && RecordsHistory()) Push({.project = edit});
  if (std::exchange(mPendingIsOlder, false)) mPressHasStep = false;
}

void History::EndStep() {
  CommitPendingProjectEdit();
  mPressHasStep = false;
}

// ---- Everything else

void History::CommitOpenEdits() {
  CommitParamGroup();
  CommitPendingProjectEdit();
}

void History::RecordShapeEdit(ShapeEdit edit) {
  const bool isSame = IsSame(edit.before, edit.after) && edit.mirrorBefore == edit.mirrorAfter;
  if (!RecordsSteps() || isSame) return;
  CommitOpenEdits();
  Push({.shapes = {std::move(edit)}});
  mTarget.OnEdited();
}

void History::RecordSamplePathEdit(SamplePathEdit edit) {
  if (!RecordsSteps() || edit.before == edit.after) return;
  CommitOpenEdits();
  Push({.samplePaths = {std::move(edit)}});
  mTarget.OnEdited();
}

void History::RecordMacroNameEdit(MacroNameEdit edit) {
  if (!RecordsSteps() || edit.before == edit.after) return;
  CommitOpenEdits();
  Push({.macroNames = {std::move(edit)}});
  mTarget.OnEdited();
}

void History::RecordTempoEdit(const std::function<void()>& change, bool goesOn) {
  const SongTempo before = mTarget.Tempo();
  change();
  const SongTempo after = mTarget.Tempo();
  if (!goesOn) mTempoMayGoOn = false;
  if (!RecordsSteps() || before == after) return;
  CommitOpenEdits();
  mPressHasStep |= mTempoMayGoOn;
  Push({.tempos = {{before, after}}});
  mTempoMayGoOn = mPressHasStep;
  mTarget.OnEdited();
}

void History::RecordCompoundEdit(const std::function<void()>& action) {
  if (!RecordsSteps()) return action();
  CommitOpenEdits();
  const EditableState before = mTarget.GetEditableState();
  mCompoundOpen = true;
  action();
  mCompoundOpen = false;
  HistoryEntry entry = Difference(before, mTarget.GetEditableState());
  for (const ParamEdit& edit : entry.params) mParamBaseline[size_t(edit.param)] = edit.after;
  if (entry.IsEmpty()) return;
  Push(std::move(entry));
  FinishStep();
  mTarget.OnEdited();
}

// ---- Back and forth

bool History::MoveStep(std::vector<HistoryEntry>& from, std::vector<HistoryEntry>& to, bool redo) {
  mTarget.EndArrangementEdits();
  CommitOpenEdits();
  if (from.empty()) return false;
  HistoryEntry step = std::move(from.back());
  from.pop_back();
  mPressHasStep = mLastPressHasStep = mTempoMayGoOn = false;  // what follows in this press is new
  mApplying = true;
  Apply(step, redo);
  mApplying = false;
  mLastParam = -1;
  to.push_back(std::move(step));
  mTarget.OnRestored();
  return true;
}

void History::Apply(const HistoryEntry& entry, bool redo) {
  Walk(entry.samplePaths, redo, [&](const SamplePathEdit& edit) {
    mTarget.SetSample(edit.oscillator, redo ? edit.after : edit.before);
  });
  Walk(entry.shapes, redo, [&](const ShapeEdit& edit) {
    mTarget.SetShape(edit.oscillator, edit.lfo, redo ? edit.after : edit.before,
                     redo ? edit.mirrorAfter : edit.mirrorBefore);
  });
  Walk(entry.params, redo, [&](const ParamEdit& edit) {
    mTarget.SetParam(edit.param, redo ? edit.after : edit.before);
    mParamBaseline[size_t(edit.param)] = mTarget.ParamValue(edit.param);
  });
  Walk(entry.links, redo, [&](const LinkEdit& edit) {
    mTarget.SetLink(edit.source, edit.param, redo ? edit.after : edit.before);
  });
  Walk(entry.extras, redo, [&](const ExtrasEdit& edit) {
    mTarget.SetExtras(edit.oscillator, redo ? edit.after : edit.before);
  });
  Walk(entry.setups, redo,
       [&](const SetupEdit& edit) { mTarget.SetSetup(redo ? edit.after : edit.before); });
  Walk(entry.tempos, redo,
       [&](const TempoEdit& edit) { mTarget.SetTempo(redo ? edit.after : edit.before); });
  Walk(entry.macroNames, redo, [&](const MacroNameEdit& edit) {
    mTarget.SetMacroName(edit.macro, redo ? edit.after : edit.before);
  });
  if (!entry.project || entry.project->IsEmpty()) return;
  const auto& [before, after] = *entry.project;
  ProjectSnapshot project = (redo ? after : before).Load();
  // "Solo" is a parameter, too: what this edit left alone stays as that has it.
  for (size_t o = 0; o < kOscillators; ++o) {
    if (before.IsSoloed(o) != after.IsSoloed(o)) continue;
    project.tracks[o].soloed = mTarget.ParamValue(ParamIndex::Block(int(o), kSlotSolo)) >= 0.5;
  }
  mTarget.SetProject(project);
}

// An edit that is still open can be taken back, and will end what could be made again.
bool History::CanUndo() const {
  return !mUndoStack.empty() || (mPendingProjectEdit && !mPendingProjectEdit->IsEmpty());
}
bool History::CanRedo() const {
  return !mRedoStack.empty() && (!mPendingProjectEdit || mPendingProjectEdit->IsEmpty());
}

}  // namespace zarvine
