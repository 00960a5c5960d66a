#pragma once

namespace zarvine {

// Where a MIDI message for an engine comes from.
struct NoteRoute {
  int sourceKey = -1;        // the played key that made this note, for example that of a chord
  bool sequenced = false;    // played by the arrangement
  bool keepPattern = false;  // the arpeggiator goes on where it is
};

}  // namespace zarvine
