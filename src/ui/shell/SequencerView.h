#pragma once

#include "ui/kit/HintSource.h"
#include "ui/kit/Overlay.h"

namespace zarvine {

class ArrangementEditor;

// What the rest of the editor knows of the arrangement's window, which stands in a room above.
class SequencerView : public Overlay, public HintSource {
 public:
  using Overlay::Overlay;

  virtual void ImportMidiFile(const std::string& path) = 0;
};

// Made by the room of the sequencer (sequencer/MidiSeqOverlay.cpp).
SequencerView* MakeSequencerView(const IRECT& r, ArrangementEditor& arrangement);

}  // namespace zarvine
