#pragma once

namespace zarvine {

class Zarvine;

// Where an oscillator's sample starts and loops, as its display shows it.
class SampleMarks {
 public:
  SampleMarks(const Zarvine& plugin, int oscillator) : mPlugin(plugin), mOscillator(oscillator) {}

  bool PlaysSample() const;
  bool Loops() const;       // a sample whose loop is on
  bool IsReversed() const;  // a sample that plays backwards, and is drawn so
  double Value(int slot) const;
  // Where "Phase" or an end of the loop stands: 0 is the display's left edge, 1 its right edge. A
  // shifted loop can pass them.
  double PlaceOf(int slot) const;
  // The value of "Phase", 0..1, at which notes begin. Backwards from its first frame a sample would
  // be over at once: what is no loop begins at its last one then.
  double Start() const;
  double LeastStart() const;  // that a hand can move it to

 private:
  const Zarvine& mPlugin;
  const int mOscillator;
};

}  // namespace zarvine
