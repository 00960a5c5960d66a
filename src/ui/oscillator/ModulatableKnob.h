#pragma once

#include "ui/kit/EditorKnob.h"
#include "ui/modulation/LinkTarget.h"

namespace zarvine {

// The knob of every parameter that can be modulated. Dragging up or right raises the value, Shift
// or Ctrl turns finely, Alt turns the same knob of all oscillators; a second click restores the
// default, and dragging on from there does so for each knob on the way. A ring for every link shows
// how far its source reaches and where it is.
class ModulatableKnob : public EditorKnob, public LinkTarget {
 public:
  ModulatableKnob(const IRECT& r, int param, const std::string& label = "",
                  const IVStyle& style = {}, Layout layout = kPlain);

  void UpdateLinkMask();  // after a change of links to its parameter

  uint32_t linkMask = 0;  // the kinds of sources that move it, see LinkBits

  int LinkedParam() const override { return GetParamIdx(); }
  IRECT LinkArea() const override { return mWidgetRECT; }

  void OnAttached() override;
  bool IsHit(float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;

 private:
  struct Release {
    int64_t time = 0;  // 0: there was none, or it ended a drag
    float x = 0, y = 0;
  };

  bool IsSecondClick(float x, float y) const;
  void Reset(const IMouseMod& mod);
  void ResetOthersAt(float x, float y, const IMouseMod& mod);
  void HighlightMacro(bool on, float x = -1, float y = -1);  // if it is a macro's

  void DrawLinks(IGraphics& g, const KnobFace& face) const override;
  void DrawLinkMode(IGraphics& g, const KnobFace& face) const;
  void DrawRings(IGraphics& g, const KnobFace& face) const;

  double mDragValue = 0;  // where the hand is, between the steps of the parameter
  float mTravel = 0;      // of this press
  Release mLastRelease;
  const ModulatableKnob* mLastReset = nullptr;  // while a double click is held
};

}  // namespace zarvine
