#pragma once

#include "fxedition/ui/links/Links.h"
#include "ui/kit/EditorKnob.h"

namespace fxedition {

// The knob of every parameter that can be modulated. Dragging up raises the value, Shift or Ctrl
// turns finely, Alt turns the same knob of all blocks; a second click restores the default, and
// dragging on from there does so for each knob on the way. A ring for every link shows how far its
// source reaches and where it is.
class ModulatableKnob : public EditorKnob {
 public:
  // `centred`: the arc of its value begins at the top.
  ModulatableKnob(const IRECT& r, int param, const std::string& label = "",
                  const IVStyle& style = {}, Layout layout = kPlain, bool centred = false);

  void UpdateLinkMask();  // after a change of links to its parameter
  const Links::Sources& LinkedSources() const { return mLinked; }
  IRECT Dial() const { return mWidgetRECT; }

  void OnAttached() override;
  bool IsHit(float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;

 protected:
  void DrawLinks(IGraphics& g, const KnobFace& face) const override;

 private:
  void Reset(const IMouseMod& mod);
  void SetOnAllBlocks(const IMouseMod& mod);  // if Alt is held

  Links::Sources mLinked;
  double mDragValue = 0;  // where the hand is, between the steps of the parameter
  float mTravel = 0;      // of this press
  int64_t mReleased = 0;  // ns; 0: the next press is a first click
  const ModulatableKnob* mLastReset = nullptr;  // while a double click is held
};

}  // namespace fxedition
