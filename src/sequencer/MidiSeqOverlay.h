#pragma once

#include "ui/shell/SequencerView.h"

namespace zarvine {

// The arrangement: tracks, items, notes, automation, clips and regions.
class MidiSeqOverlay : public SequencerView {
 public:
  explicit MidiSeqOverlay(const IRECT& r);

  void IdleTick() override {}
  bool TakeKey(const IKeyPress&) override { return false; }
  void ImportMidiFile(const std::string&) override {}
  int HitTestElement(float, float) const override { return -1; }
  bool TracksLinked(int, int) const override { return false; }
  int LinkGroup(int) const override { return 0; }
  void ApplyTrackLinks() override {}
  void RestartTrackRecording(int) override {}
  void UpdateRecordingState() override {}
  void RecordAutomationValue(int, int, double) override {}

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
