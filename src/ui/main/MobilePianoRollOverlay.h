#pragma once

#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/main/KeySplitBars.h"

namespace zarvine {

// Large keys over the oscillators' blocks, for playing by touch: a row that scrolls, with strips
// for pitch bend and modulation, and a header that chooses scale, chord, octave and size.
class MobilePianoRollOverlay : public ForwardingKeyboardControl {
 public:
  MobilePianoRollOverlay(const IRECT& r, Zarvine& plugin);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnPopupMenuSelection(IPopupMenu* menu) override;
  void ReleaseHeldKeys() override;
  void Hide(bool hide) override;
  IRECT KeysRECT() const override;
  int KeyAtPoint(float x, float y) const override;
  // An open menu leaves its keys alone, not the buttons that refill it.
  bool IsKeyboardControl() const override { return false; }
  void Draw(IGraphics& g) override;

  void SetStartOctave(int octave);  // 0..8, at the left edge

 protected:
  void SendNoteOn(int key, int velocity) override;
  void SendNoteOff(int key) override;

 private:
  enum Part { kClose, kScale, kChord, kOctave, kSize, kView, kPitch, kMod, kParts };

  IRECT PartRECT(int part) const;  // absent when there is no room for it
  IRECT KeysArea() const;          // what is seen of the row
  IControl& ModWheel() const;      // the small one, which stands where the strip does
  float MostScroll() const;
  void ScrollTo(float x);
  int KeyAtX(float x) const;
  void Press(int part, float x, float y, const IMouseMod& mod);
  void Turn(int part, float x, float y);  // what a drag sets
  void SendEndedNotes();                  // whose time has come
  std::vector<KeySplitBars::Bar> FindBars() const;
  void DrawHeader(IGraphics& g);
  void DrawButton(IGraphics& g, int part, const std::string& text, const IColor& fill,
                  bool hasDot = false) const;
  void DrawSlider(IGraphics& g, int part, const std::string& text, float at) const;
  void DrawStrip(IGraphics& g, int part, const char* text, float from, float to) const;

  Zarvine& mPlugin;
  int mStartOctave = 4;
  float mKeyWidth = 60, mScroll = 7 * 4 * 60;  // seven white keys an octave
  float mPitch = 0;                            // -1..1
  std::map<int, int> mDragged;                 // part by touch
  float mSizeCentre = 0;  // in keys, stays in the middle while the size changes
  KeySplitBars mBars;
  int mBarTouch = -1;
  std::map<int, int64_t> mEnding;  // keys that sound a little longer, and until when
  IPopupMenu mMenu;
};

}  // namespace zarvine
