// Takes steps of the history back and makes them again.
#include <algorithm>

#include "persistence/History.h"
#include "persistence/ProjectEdit.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

// Redo goes through the edits as they were made, undo from the last to the first.
template <typename Edit, typename Use>
void Walk(const std::vector<Edit>& edits, bool redo, Use&& use) {
  if (redo) {
    std::for_each(edits.begin(), edits.end(), use);
  } else {
    // The order counts when a step changes one thing twice. After 1 to 2 and 2 to 3, going
    // backwards sets 2 and then 1; going forwards would end at 2.
    std::for_each(edits.rbegin(), edits.rend(), use);
  }
}

}  // namespace

bool Zarvine::Undo() { return MoveStep(history.undoStack, history.redoStack, false); }
bool Zarvine::Redo() { return MoveStep(history.redoStack, history.undoStack, true); }

// Undo and redo differ in which stack gives the step and which one takes it, and in the side of
// each edit that is applied. False means that there was no step to move.
bool Zarvine::MoveStep(std::vector<HistoryEntry>& from, std::vector<HistoryEntry>& to, bool redo) {
  StopArrangementRecording();
  // An open edit counts as a step in CanUndo, so it is committed before the stack is looked at.
  CommitOpenEdits();
  if (from.empty()) return false;
  // The step leaves its stack before it is applied and reaches the other one afterwards, so
  // neither holds it in between.
  HistoryEntry step = std::move(from.back());
  from.pop_back();
  history.pressHasStep = false;  // what follows in this press is new
  ApplyHistoryEntry(step, redo);
  to.push_back(std::move(step));
  requests.Ask(kRedrawHistory);
  return true;
}

bool Zarvine::CanUndo() const {
  return !history.undoStack.empty() ||
         (history.pendingProjectEdit && !history.pendingProjectEdit->IsEmpty());
}

// An edit that is still open will end what could be made again.
bool Zarvine::CanRedo() const {
  return !history.redoStack.empty() &&
         (!history.pendingProjectEdit || history.pendingProjectEdit->IsEmpty());
}

// The kinds of edits go in the same order for undo and redo; Walk turns the order round only
// within a kind.
void Zarvine::ApplyHistoryEntry(const HistoryEntry& entry, bool redo) {
  // The flag covers every setter below. Don't return before it is cleared at the end, or later
  // edits would still find it set.
  history.applyingHistory = true;
  Walk(entry.samplePaths, redo, [&](const SamplePathEdit& edit) {
    LoadOscillatorSample(edit.oscillator, redo ? edit.after : edit.before);
  });
  Walk(entry.shapes, redo, [&](const ShapeEdit& edit) {
    SetShape(edit.oscillator, edit.lfo, redo ? edit.after : edit.before,
             redo ? edit.mirrorAfter : edit.mirrorBefore);
  });
  Walk(entry.params, redo, [&](const ParamEdit& edit) {
    iplug::IParam& param = *GetParam(edit.param);
    const double value = param.Constrain(redo ? edit.after : edit.before);
    // The host gets one complete gesture for each parameter: begin, value, end.
    BeginInformHostOfParamChangeFromUI(edit.param);
    SetParameterValue(edit.param, param.Normalize(value));
    EndInformHostOfParamChangeFromUI(edit.param);
    param.Set(value);  // the way through 0..1 costs the last digits
    history.paramBaseline[size_t(edit.param)] = value;
  });
  Walk(entry.links, redo, [&](const LinkEdit& edit) {
    RestoreLinkDepth(*this, edit.source, edit.param, redo ? edit.after : edit.before);
  });
  Walk(entry.extras, redo, [&](const ExtrasEdit& edit) {
    SetSectionExtras(*this, edit.oscillator, redo ? edit.after : edit.before);
  });
  if (entry.project && !entry.project->IsEmpty()) {
    const ProjectSnapshot target = (redo ? entry.project->after : entry.project->before).Load();
    ProjectSnapshot current;
    {
      // The lock is held just for the copy. Merging and submitting work on that copy after it is
      // released.
      std::lock_guard lock(projectMutex);
      current = project;
    }
    SubmitProject(ProjectSnapshot::MergeForUndo(current, target), 0);
    ShowRestoredProject();
    stateModified = true;
  }
  history.applyingHistory = false;
  history.lastRecordParam = -1;
  if (!entry.samplePaths.empty()) requests.Ask(kRedrawWaveforms);
  requests.Ask(kRedrawAll);
}

}  // namespace zarvine
