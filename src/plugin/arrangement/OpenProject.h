#pragma once

namespace zarvine {

// The arrangement while it is open in an editor, which keeps a working copy: what the instrument
// tells it. UI thread.
class OpenProject {
 public:
  virtual ~OpenProject() = default;
  // Into its track's lane, while that records: moved by a hand, or at once without a gesture.
  virtual void RecordParamAutomation(int param) = 0;
  virtual void RecordParamLeap(int param, double before) = 0;
  virtual void ThinRecordedAutomation(int param) = 0;  // after a gesture
  virtual void FollowConnections() = 0;                // oscillators that modulate share notes
  virtual void StopRecording() = 0;                    // and drags; what was done is one step
  virtual void LeaveWindow() = 0;                      // nobody sees it any more
  virtual void ShowRestoredProject() = 0;              // after undo and redo
};

}  // namespace zarvine
