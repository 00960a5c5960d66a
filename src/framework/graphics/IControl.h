#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "framework/core/EditorLink.h"
#include "framework/graphics/Types.h"

namespace iplug {
class IParam;
class PluginBase;
}  // namespace iplug

namespace iplug::igraphics {

class IControl;
class IPopupMenu;
struct ControlDrawing;

using ActionFunction = std::function<void(IControl*)>;

// Everything in an editor is a control: it draws into its rectangle, takes the pointer there, and
// may hold the value of a parameter. A new one needs Draw and whatever it reacts to:
//
//   class Lamp : public IControl {
//    public:
//     Lamp(const IRECT& r, int param) : IControl(r, param) {}
//     void Draw(IGraphics& g) override {  // the drawing calls are in Canvas.h
//       g.FillCircle(GetValue() > 0.5 ? kLit : kDark, mRECT.CentreX(), mRECT.CentreY(), 4);
//     }
//     void OnMouseDown(float, float, const IMouseMod&) override {
//       SetValueFromUserInput(1 - GetValue());  // redraws, tells the host and the other controls
//     }
//   };
//   ...
//   graphics.AttachControl(new Lamp(bounds, kParamMute), kTagMuteLamp);  // in the layout function
//
// Positions are layout units, y down, whatever the scale. Values are 0..1. Handlers may do anything
// but delete controls: the context owns them until the editor closes. UI thread only, except
// SetDirty(false), which any thread may call.
class IControl {
 public:
  explicit IControl(const IRECT& rect, int param = -1, ActionFunction action = nullptr);
  virtual ~IControl();
  IControl(const IControl&) = delete;
  IControl& operator=(const IControl&) = delete;

  // ---- Drawing ----
  // Called when something here or beneath changed, never while hidden. Calls on `g` are only
  // recorded: draw everything each time and don't optimise. Drawing outside mRECT is fine.
  virtual void Draw(IGraphics& g) = 0;

  // ---- Pointer ----
  // A press captures the pointer: drags and the release come here wherever it goes.
  virtual void OnMouseDown(float /*x*/, float /*y*/, const IMouseMod& /*mod*/) {}
  virtual void OnMouseUp(float /*x*/, float /*y*/, const IMouseMod& /*mod*/) {}
  virtual void OnMouseDrag(float /*x*/, float /*y*/, float /*dX*/, float /*dY*/,
                           const IMouseMod& /*mod*/) {}
  // Comes instead of the second OnMouseDown; drags and OnMouseUp follow as after that. Default: the
  // parameter's default value, and without a parameter a press like the first.
  virtual void OnMouseDblClick(float x, float y, const IMouseMod& mod);
  // One notch is 1, away from the user is positive, fractions occur.
  virtual void OnMouseWheel(float /*x*/, float /*y*/, const IMouseMod& /*mod*/, float /*d*/) {}
  // The pointer moves over the control with no button held; leaves it. Both keep mMouseIsOver and
  // redraw when it changes, so that Draw can read it.
  virtual void OnMouseOver(float x, float y, const IMouseMod& mod);
  virtual void OnMouseOut();
  // The press ended without a release: the editor closes, the system took the finger away.
  virtual void OnTouchCancelled(float /*x*/, float /*y*/, const IMouseMod& /*mod*/) {}
  virtual bool IsHit(float x, float y) const { return !mHide && mTargetRECT.Contains(x, y); }
  // Who gets the pointer there: a layer that draws parts of other controls in front of everything
  // names the control whose part it is.
  virtual IControl* TakerAt(float /*x*/, float /*y*/) { return this; }
  // There the pointer reaches what lies beneath.
  virtual bool IgnoresMouseAt(float /*x*/, float /*y*/) const { return mIgnoreMouse; }

  // ---- Keys, gestures, drops: true = handled ----
  virtual bool OnKeyDown(float /*x*/, float /*y*/, const IKeyPress& /*key*/) { return false; }
  virtual bool OnKeyUp(float /*x*/, float /*y*/, const IKeyPress& /*key*/) { return false; }
  virtual bool GetWantsGestures() const { return false; }
  virtual bool OnGesture(const IGestureInfo& /*info*/) { return false; }
  virtual void OnDrop(const std::string& /*path*/) {}
  virtual void OnDropMultiple(const std::vector<std::string>& paths);  // default: the first one

  // ---- Life ----
  // While being attached: OnInit, OnResize, OnRescale, and OnAttached once it stands in the list.
  virtual void OnInit() {}
  virtual void OnAttached() {}
  virtual void OnResize() {}   // mRECT or mTargetRECT changed
  virtual void OnRescale() {}  // window size or scale changed

  // ---- Popup menus (IGraphics::CreatePopupMenu) and text entry (CreateTextEntry) ----
  // `menu` is the one that holds the chosen item, null when it was closed without a choice.
  // Default: the parameter takes the chosen index.
  virtual void OnPopupMenuSelection(IPopupMenu* menu);
  // While the menu is open: the pointer rests on the chosen item. Controls with a parameter show it
  // as if chosen, others only when they ask for it; a menu closed without a choice restores them.
  virtual bool WantsPopupHoverPreview() const { return false; }
  virtual void OnPopupMenuHover(IPopupMenu* menu) { OnPopupMenuSelection(menu); }
  virtual void OnPopupMenuHoverEnd() {}
  virtual void OnTextEntryCompletion(const std::string& /*text*/) {}

  // ---- What kind of control it is, for code that doesn't know the classes ----
  virtual void ReleaseHeldKeys() {}                         // ends every note that it sounds
  virtual bool IsKeyboardControl() const { return false; }  // stays playable beside an open menu
  virtual bool IsKeyAt(float /*x*/, float /*y*/) const { return false; }
  virtual bool IsMarkerControl() const { return false; }
  virtual bool IsScrollHit(float /*x*/, float /*y*/) const { return false; }
  virtual bool IsArpGrid() const { return false; }

  // ---- Value ----
  double GetValue() const { return mValue; }
  virtual void SetValue(double value) { mValue = value; }
  // What a handler calls: on a change it stores, redraws, tells the host and runs the action. Keep
  // the value within 0..1.
  virtual void SetValueFromUserInput(double value);
  virtual void SetValueFromDelegate(double value);  // stores and redraws
  virtual void SetValueToDefault();                 // as from the user
  int GetParamIdx() const { return mParam; }        // -1 without a parameter
  IParam* GetParam() const;                         // null without one

  // ---- Redrawing ----
  // Marks for the next frame. With `triggerAction` the value also goes to its parameter and then
  // the action runs.
  virtual void SetDirty(bool triggerAction = true);
  virtual bool IsDirty();  // asked once a frame; advances a running animation
  void SetClean() { mDirty.store(false, std::memory_order_relaxed); }
  void SetAction(ActionFunction action) { mAction = std::move(action); }

  // Runs `step` on every frame, also while hidden, until it calls OnEndAnimation.
  void StartAnimation(ActionFunction step, int milliseconds);
  double AnimationProgress() const;  // elapsed / duration, may pass 1
  virtual void OnEndAnimation();

  // ---- Place and visibility ----
  virtual void Hide(bool hide);
  bool IsHidden() const { return mHide; }
  virtual void SetIgnoreMouse(bool ignore) { mIgnoreMouse = ignore; }
  void SetTargetAndDrawRECTs(const IRECT& rect);

  PluginBase* GetDelegate() const { return mDelegate; }  // null in an editor without a plug-in
  IGraphics* GetUI() const { return mGraphics; }         // null before it is attached

  // Other code writes these too, mHide only before the control is attached. After a change of a
  // rectangle by hand call OnResize. What every frame reads of all shown controls stands first, in
  // one line of the processor's cache.
  bool mHide = false;
  bool mIgnoreMouse = false;

 private:
  bool mWasShown = false;  // in the last frame
  std::atomic<bool> mDirty{true};

 public:
  bool mMouseIsOver = false;
  bool mDblAsSingleClick = false;  // every press is an OnMouseDown
  int mDblClickMs = 500;           // the longest time between the two presses of a double click
  bool mWantsMultiTouch = false;   // several fingers at once
  // For controls that cover much and paint little, such as overlays of the whole window: only what
  // they painted makes the controls beneath draw again, not their whole rectangle.
  bool mPaintedOnly = false;
  // For pictures that move all the time: the controls around them needn't draw again with them.
  bool mMovesAlone = false;
  IRECT mRECT;                    // where it draws
  ActionFunction mAnimationFunc;  // runs on every frame while set
  IRECT mTargetRECT;              // where it takes the pointer
  int mTextEntryLength = 7;       // characters
  std::string mTooltip;           // for the help, when nothing else explains the control

 private:
  friend class IGraphics;
  friend class FrameRecorder;

  double mValue = 0;
  const int mParam;
  ActionFunction mAction;
  PluginBase* mDelegate = nullptr;
  IGraphics* mGraphics = nullptr;
  int mTag = -1;
  int64_t mAnimationStart = 0, mAnimationNs = 1;
  std::unique_ptr<ControlDrawing> mDrawing;
};

}  // namespace iplug::igraphics
