#pragma once

namespace zarvine {

// The arrangement while it is open in an editor, which keeps a working copy: what the instrument
// tells it. UI thread.
class OpenProject {
 public:
  virtual ~OpenProject() = default;
  // A hand is on a parameter, which goes into its track's lane while that records, until it ends.
  // `before`: the value that it had without the hand.
  virtual void RecordParamAutomation(int param, double before) = 0;
  virtual void EndParamAutomation(int param) = 0;
  virtual void FollowConnections() = 0;    // oscillators that modulate share notes
  virtual void StopRecording() = 0;        // and drags; what was done is one step
  virtual void LeaveWindow() = 0;          // nobody sees it any more
  virtual void ShowRestoredProject() = 0;  // after undo and redo
};

}  // namespace zarvine
