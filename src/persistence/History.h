#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "persistence/HistoryEntry.h"

namespace zarvine {

class HistoryTarget;
class NoteRuns;  // StoredProject.h
struct ProjectSnapshot;

// What the user did and can take back. Only changes from the editor become steps; those of hosts,
// automation and loaded states are what the next step starts from. UI thread.
class History {
 public:
  static constexpr size_t kMostSteps = 256;

  explicit History(HistoryTarget& target);
  ~History();

  void Reset();  // what is there now can't be undone

  // ---- The user's hand
  // From the press of a button to its release all changes are one step.
  void BeginPress() { FollowPress(true); }
  void EndPress();
  void ContinueLastPress();  // the second click of a double click: one step with the first
  // A gesture, such as the drag of a knob, is one step with all that changes meanwhile.
  void OpenParamGroup(int param);
  void CommitParamGroup();

  // ---- Changes that were made
  bool RecordsSteps() const;  // apart from those of the arrangement
  // Of the change that is recorded next.
  double ValueBefore(int param) const;
  // Without a gesture, such as by the wheel, changes become one step while they come fast.
  void RecordParamChange(int param, bool byUser);
  // Other parameters that follow a change of `param` belong to its step.
  void RecordFollowers(int param, const std::function<void()>& changes);
  // What the arrangement records of that change belongs to its step.
  void ExtendParamStep(int param, const std::function<void()>& recordAutomation);
  void RecordShapeEdit(ShapeEdit edit);
  void RecordSamplePathEdit(SamplePathEdit edit);
  void RecordMacroNameEdit(MacroNameEdit edit);
  // Of tempo or metre alone. `goesOn`: one step with the tempo before it, as taps find it.
  void RecordTempoEdit(const std::function<void()>& change, bool goesOn = false);
  void RecordCompoundEdit(const std::function<void()>& action);  // all it changes is one step
  // `defer`: more is to come, until CommitPendingProjectEdit.
  void RecordProjectEdit(const ProjectSnapshot& before, const ProjectSnapshot& after, bool defer);
  void CommitPendingProjectEdit();
  void EndStep();  // the arrangement's; what follows is another one, even in the same press

  // ---- Back and forth. False: there was nothing to do
  bool Undo() { return MoveStep(mUndoStack, mRedoStack, false); }
  bool Redo() { return MoveStep(mRedoStack, mUndoStack, true); }
  bool CanUndo() const;
  bool CanRedo() const;
  bool IsApplying() const { return mApplying; }

  // More may come of it: a press or a gesture isn't over.
  bool IsHandDown() const { return mPressOpen || mGroupParam >= 0; }

  const std::vector<HistoryEntry>& UndoStack() const { return mUndoStack; }  // the newest last
  const ProjectEdit* PendingProjectEdit() const { return mPendingProjectEdit.get(); }

 private:
  bool RecordsHistory() const;
  void FollowPress(bool open);
  void Push(HistoryEntry entry);
  void Extend(const std::function<void()>& changes);
  void FinishStep();
  void CommitOpenEdits();
  bool MoveStep(std::vector<HistoryEntry>& from, std::vector<HistoryEntry>& to, bool redo);
  void Apply(const HistoryEntry& entry, bool redo);

  HistoryTarget& mTarget;
  std::vector<HistoryEntry> mUndoStack, mRedoStack;
  std::vector<double> mParamBaseline;  // each parameter before the next step
  bool mApplying = false;
  bool mCompoundOpen = false;  // whatever changes belongs to one step

  int mGroupParam = -1;                    // that the open gesture is about; -1 none is open
  std::map<int, double> mParamGroupStart;  // values before it

  bool mPressOpen = false;
  bool mPressHasStep = false;      // the newest one
  bool mLastPressHasStep = false;  // likewise, of the press before
  bool mPendingIsOlder = false;    // the arrangement's open edit began before the press

  bool mTempoMayGoOn = false;  // the newest step is that of a tempo, which taps may change further

  int mLastParam = -1;  // that changed without a gesture, in the newest step
  bool mExtendsStep = false;
  bool mFollows = false;  // all that changes goes on with the newest step
  int64_t mLastTime = 0;

  // Edits of the arrangement that are not finished; those of a gesture or a change join its step.
  std::shared_ptr<ProjectEdit> mPendingProjectEdit, mGroupProjectEdit;
  std::unique_ptr<NoteRuns> mNoteRuns;  // that the steps share
};

}  // namespace zarvine
