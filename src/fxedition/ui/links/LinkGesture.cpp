#include "fxedition/ui/links/LinkGesture.h"

#include <cmath>
#include <utility>

#include "fxedition/ui/Editor.h"
#include "fxedition/ui/links/Links.h"

namespace fxedition {

namespace {

constexpr float kLeastTravel = 5;  // less is a click

}  // namespace

void LinkGesture::Press(const IControl& handle, int source, const IRECT& grip, float x, float y) {
  Links& links = *EditorOf(handle).links;
  mHandle = &handle;
  mPressX = x;
  mPressY = y;
  mWasPicked = links.mode.source == source;
  links.EndLinkDrag();
  links.mode.source = source;
  links.mode.linkAnchor = {grip.CentreX(), grip.CentreY()};
  links.mode.pointer = {x, y};
}

void LinkGesture::Drag(float x, float y) {
  if (!IsActive()) return;
  Links& links = *EditorOf(*mHandle).links;
  links.mode.isDragged |= std::hypot(x - mPressX, y - mPressY) > kLeastTravel;
  if (links.mode.isDragged) links.PointAt(x, y);
}

void LinkGesture::Release(float x, float y) {
  if (!IsActive()) return;
  Links& links = *EditorOf(*std::exchange(mHandle, nullptr)).links;
  const bool dragged = links.mode.isDragged;
  if (dragged) links.DropLinkAt(x, y);
  if (dragged || mWasPicked) links.EndLinkDrag();
}

void LinkGesture::Cancel() {
  if (IsActive()) EditorOf(*std::exchange(mHandle, nullptr)).links->EndLinkDrag();
}

}  // namespace fxedition
