#pragma once

namespace zarvine {

// The arrangement: tracks, items, notes, automation and audio clips.
struct ProjectSnapshot {
  float length = 16;   // beats
  double tempo = 120;  // BPM
  int numerator = 4, denominator = 4;

  // Leaves out what undo does not restore, such as the tempo.
  bool HasSameContent(const ProjectSnapshot& other) const { return length == other.length; }
  // What an undo step installs: `target` with the tempo that the user has now.
  static ProjectSnapshot MergeForUndo(const ProjectSnapshot& current,
                                      const ProjectSnapshot& target) {
    return {target.length, current.tempo, current.numerator, current.denominator};
  }
};

}  // namespace zarvine
