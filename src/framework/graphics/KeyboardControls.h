#pragma once

#include <map>
#include <vector>

#include "framework/core/IMidiMsg.h"
#include "framework/graphics/IControl.h"
#include "framework/graphics/IGraphics.h"

namespace iplug::igraphics {

// A piano keyboard that plays: one key for each finger and one for the mouse. Keys that only sound
// are lit from outside with SetKeyPressed. Derived keyboards change what a key sends.
class IVKeyboardControl : public IControl {
 public:
  IVKeyboardControl(const IRECT& r, int lowKey, int highKey);

  void SetNoteRange(int lowKey, int highKey);  // the white keys always share the whole width
  int LowKey() const { return mLow; }
  int HighKey() const { return mHigh; }

  void SetKeyPressed(int key, bool pressed);  // lit or not; nothing is sent
  bool IsKeyPressed(int key) const;

  static bool IsBlackKey(int key) { return 0x54A >> (key % 12) & 1; }
  // Where the keys are; a keyboard that scrolls has more of them than it shows.
  virtual IRECT KeysRECT() const { return mRECT; }
  float WhiteKeyWidth() const;
  float BlackWidthRatio() const { return 0.6f; }
  float BlackHeightRatio() const { return 0.6f; }
  float KeyX(int key) const;                       // left edge
  virtual int KeyAtPoint(float x, float y) const;  // -1: none

  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void ReleaseHeldKeys() override;
  bool IsKeyboardControl() const override { return true; }
  bool IsKeyAt(float x, float y) const override { return !mHide && KeyAtPoint(x, y) >= 0; }

 protected:
  struct HeldKey {
    int key = -1;  // -1 while the finger is beside the keys
    int velocity = 100;
  };

  virtual int VelocityAt(int key, float y) const;  // 1..127, louder towards the front
  virtual void SendNoteOn(int key, int velocity);
  virtual void SendNoteOff(int key);
  bool IsHeldByOtherTouch(int key, int touch) const;
  void HoldKey(int touch, int key);  // ends the finger's last key and plays this one

  std::map<int, HeldKey> mTouchKeys;  // by touch

 private:
  int mLow, mHigh;
  std::vector<bool> mPressedKeys;  // by key, 0..127
};

// A pitch or modulation wheel.
class IWheelControl : public IControl {
 public:
  static constexpr int kPitchBend = -1;
  explicit IWheelControl(const IRECT& r, int controller = kPitchBend);

  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }

 private:
  void Turn(double value);

  int mController;
};

}  // namespace iplug::igraphics
