#pragma once

#include <string>

#include "songedit/SeqModel.h"

namespace zarvine {

class ArrangementEditor;

// Plays, stops and moves the arrangement, and keeps its loop and its named regions.
class SeqTransport {
 public:
  explicit SeqTransport(ArrangementEditor& edit) : mEdit(edit) {}

  void StartPlayback();
  void StopPlayback();
  void SeekTo(float beat);  // while it plays, with the next bar

  void SetLoop(float start, float end);  // both 0: none
  void AddRegion(float start, float end);
  void PlayRegion(int region);  // while stopped it is only chosen
  void RenameRegion(int region, const std::string& name);
  void RemoveRegion(int region);

  void Locate(float beat);  // at once; only while it is stopped

  // ---- For recordings, which start the transport too
  void Start();  // as it is, from the cursor
  float StartBeat() const;
  void ApplyPlayRange();  // tells the instrument what to play: loop, region or all
  void Follow();          // at every tick: where it is now, and whether it stopped by itself
  bool playsForRecording = false;  // nobody has pressed PLAY

  // ---- Around another working copy, such as by undo
  struct Ranges {
    SeqRange loop, active, queued;  // the regions are empty where there is none
    bool operator==(const Ranges&) const = default;
  };
  Ranges CurrentRanges() const;
  void FollowRanges(const Ranges& before);  // what is still there plays on, or waits for its bar

 private:
  bool LeaveRegion(float beat);
  void RestoreLoop();
  void ReadPosition();
  void FollowRegions();

  ArrangementEditor& mEdit;
};

}  // namespace zarvine
