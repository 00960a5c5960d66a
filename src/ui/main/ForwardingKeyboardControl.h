#pragma once

#include <bitset>

#include "framework/graphics/KeyboardControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class Zarvine;

// The piano keyboard at the bottom of the window. Its keys snap to the scale; it shows which of
// them sound, belong to the scale or to a chord, and which letters of the computer keyboard play
// them.
class ForwardingKeyboardControl : public IVKeyboardControl {
 public:
  ForwardingKeyboardControl(const IRECT& r, Zarvine& plugin);

  static constexpr int kMostOctaves = 11;
  int OctaveCount() const;
  bool ShowsAllKeys() const { return LowKey() == 0 && HighKey() == 127; }
  bool CanChangeOctaveCount(int direction) const;

  void UpdateLitKeys();  // from what sounds now

  int KeyAtPoint(float x, float y) const override;  // the key that sounds there, in the scale
  void Draw(IGraphics& g) override;

 protected:
  int VelocityAt(int key, float y) const override;
  void SendNoteOff(int key) override;

 private:
  bool IsLit(int key) const;
  bool IsTouched(int key) const;

  Zarvine& mPlugin;
  std::bitset<128> mChordRoots;  // as shown
};

// The five parts of the strip at the bottom: two buttons at each end and the keyboard between them.
struct KeyboardStrip {
  IRECT leftUpper, leftLower, keyboard, rightUpper, rightLower;
};
KeyboardStrip ComputeKeyboardStripLayout(const IRECT& strip);

}  // namespace zarvine
