#pragma once

#include "ui/kit/HintSource.h"
#include "ui/kit/Overlay.h"

namespace zarvine {

class Zarvine;

// What the rest of the editor knows of the arrangement's window, which stands in a room above.
class SequencerView : public Overlay, public HintSource {
 public:
  using Overlay::Overlay;

  virtual void IdleTick() = 0;  // also while hidden, as long as something plays or records
  virtual void ImportMidiFile(const std::string& path) = 0;

  // ---- Tracks, 0..7 for the oscillators and 8 for global automation
  virtual bool TracksLinked(int a, int b) const = 0;
  virtual int LinkGroup(int track) const = 0;  // 0 none
  virtual void ApplyTrackLinks() = 0;          // after a change of arpeggiator links
  virtual void RestartTrackRecording(int track) = 0;
  virtual void UpdateRecordingState() = 0;  // after tracks were armed
};

// Made by the room of the sequencer (sequencer/MidiSeqOverlay.cpp).
SequencerView* MakeSequencerView(const IRECT& r, Zarvine& plugin);

}  // namespace zarvine
