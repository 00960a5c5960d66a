/*
 * Turns presses on a source handle into links. Press starts a gesture, Drag moves it on, and
 * Release or Cancel ends it; the calls between do nothing without a pressed handle. The state that
 * the window shows is the editor's linkMode, which Show rewrites for this gesture's source.
 */
#include "ui/modulation/LinkGesture.h"

#include <cmath>
#include <utility>

#include "ui/modulation/MacroLinkOverlay.h"
#include "ui/modulation/ModIntensityOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kLeastTravel = 4;  // less is a click

}  // namespace

void LinkGesture::Press(const IControl& handle, int source, const IRECT& grip, float x, float y) {
  Editor& editor = EditorOf(handle);
  // Has to be read before CancelLinkMode below ends the picking.
  mWasPicked = editor.linkMode.IsPicking() && editor.linkMode.source == source;
  mHandle = &handle;
  mSource = source;
  mGrip = grip;
  mPressX = x;
  mPressY = y;
  mDragged = false;
  editor.CancelLinkMode();
  Show(x, y);
}

void LinkGesture::Show(float x, float y) const {
  LinkModeState& mode = EditorOf(*mHandle).linkMode;
  if (mode.source != mSource) mode = {};
  mode.source = mode.highlightedSource = mSource;
  mode.isDragged = mDragged;
  mode.linkAnchor = {mGrip.CentreX(), mGrip.CentreY()};
  mode.pointer = {x, y};
}

void LinkGesture::Drag(float x, float y) {
  if (!IsActive()) return;
  // Once set it stays set, so a drag that returns to its start isn't taken for a click. Moving 3
  // across and 3 down is about 4.24 and already counts.
  mDragged = mDragged || std::hypot(x - mPressX, y - mPressY) > kLeastTravel;
  if (!mDragged) return;
  Show(x, y);
  Editor& editor = EditorOf(*mHandle);
  editor.UpdateLinkDragPointer(x, y);
  editor.UpdateLinkDragHover(x, y, mHandle);
}

void LinkGesture::Release(float x, float y) {
  if (!IsActive()) return;
  Show(x, y);
  Editor& editor = EditorOf(*std::exchange(mHandle, nullptr));
  if (mDragged) editor.DropLinkAt(x, y);
  // A first click released on its grip leaves the mode on, ready for clicks on parameters.
  if (mDragged || mWasPicked || !mGrip.Contains(x, y)) editor.CancelLinkMode();
}

void LinkGesture::Cancel() {
  if (IsActive()) EditorOf(*std::exchange(mHandle, nullptr)).CancelLinkMode();
}

void HighlightSource(const IControl& handle, int source, const IRECT& grip, bool over) {
  Editor& editor = EditorOf(handle);
  LinkModeState& mode = editor.linkMode;
  if (mode.IsLinking() || (!over && mode.highlightedSource != source)) return;
  if (over && mode.highlightedSource == source) return;
  mode.highlightedSource = over ? source : int(kNoSource);
  mode.linkAnchor = {grip.CentreX(), grip.CentreY()};
  editor.macroLinkOverlay->SetDirty(false);
  editor.modIntensityOverlay->SetDirty(false);
}

}  // namespace zarvine
