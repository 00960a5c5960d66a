#include "framework/graphics/FrameRecorder.h"

#include <algorithm>

#include "framework/graphics/IControl.h"
#include "framework/graphics/IGraphics.h"

namespace iplug::igraphics {

namespace {

// Smaller opaque areas hide too little to be worth a test against every control.
constexpr int64_t kSmallestCover = 128 * 128;  // pixels

}  // namespace

bool FrameRecorder::Record(IGraphics& graphics,
                           const std::vector<std::unique_ptr<IControl>>& controls,
                           std::span<IControl* const> above) {
  mVisible.clear();
  mChanged.clear();
  // By index: a control may attach further ones when it is asked.
  for (size_t i = 0; i < controls.size(); ++i) Visit(*controls[i]);
  for (IControl* control : above) {
    if (control) Visit(*control);
  }
  const auto changed = [](const Visible& visible) { return visible.changed; };
  if (mChanged.empty() && std::none_of(mVisible.begin(), mVisible.end(), changed)) return false;

  for (Visible& visible : mVisible) {
    visible.box =
        visible.changed ? BoxOf(graphics, *visible.control) : visible.control->mDrawing->box;
  }
  FindCovered();
  for (Visible& visible : mVisible) {
    if (!visible.changed) continue;
    if (visible.covered) {
      IControl& control = *visible.control;
      control.mDrawing->owed = true;
      control.mDrawing->rect = control.mRECT;
      control.mWasShown = true;
      control.SetClean();
    } else {
      mChanged.push_back(visible.box);
    }
  }
  if (mChanged.empty()) return false;

  for (Visible& visible : mVisible) {
    if (visible.covered) continue;
    const auto meets = [&](const PixelRect& box) { return box.Intersects(visible.box); };
    if (visible.changed || std::any_of(mChanged.begin(), mChanged.end(), meets)) {
      Draw(graphics, visible);
    }
  }
  mInvalid = false;
  // Then what is owed: its cover went away, or has drawn itself smaller or transparent.
  for (bool uncovered = true; uncovered;) {
    uncovered = false;
    FindCovered();
    for (Visible& visible : mVisible) {
      if (visible.covered || !visible.control->mDrawing->owed) continue;
      Draw(graphics, visible);
      uncovered = true;
    }
  }
  mLists.clear();
  for (const Visible& visible : mVisible) {
    if (!visible.covered) mLists.push_back(&visible.control->mDrawing->list);
  }
  return true;
}

void FrameRecorder::Visit(IControl& control) {
  // Nothing is called on hidden controls, and of thousands of them only one cache line is read.
  const bool asked = !control.mHide || control.mAnimationFunc;
  const bool dirty = asked && control.IsDirty();
  if (control.mHide) {
    if (control.mWasShown) mChanged.push_back(control.mDrawing->box);
    control.mWasShown = false;
    return;
  }
  if (!control.mDrawing) control.mDrawing = std::make_unique<ControlDrawing>();
  const bool changed =
      dirty || mInvalid || !control.mWasShown || control.mDrawing->rect != control.mRECT;
  mVisible.push_back({.control = &control, .box = {}, .changed = changed, .covered = false});
}

PixelRect FrameRecorder::BoxOf(const IGraphics& graphics, const IControl& control) const {
  const ControlDrawing& drawing = *control.mDrawing;
  const PixelRect& painted = drawing.list.Bounds();
  return control.mPaintedOnly ? painted : graphics.ToPixels(control.mRECT).Union(painted);
}

void FrameRecorder::FindCovered() {
  mCovers.clear();
  for (size_t i = mVisible.size(); i-- > 0;) {
    Visible& visible = mVisible[i];
    const ControlDrawing& drawing = *visible.control->mDrawing;
    // Where the last drawing painted doesn't tell where the next one will.
    const bool unknown = visible.changed && visible.control->mPaintedOnly;
    const bool drawn = drawing.drawCalls > 0 && !mInvalid && !unknown;
    visible.covered = drawn && std::any_of(mCovers.begin(), mCovers.end(), [&](const PixelRect& c) {
                        return c.Contains(visible.box);
                      });
    const PixelRect& opaque = drawing.list.Opaque();
    if (drawn && !visible.covered && opaque.Area() >= kSmallestCover) mCovers.push_back(opaque);
  }
}

void FrameRecorder::Draw(IGraphics& graphics, Visible& visible) {
  IControl& control = *visible.control;
  ControlDrawing& drawing = *control.mDrawing;
  control.SetClean();  // before: a control that marks itself while it draws comes again
  drawing.rect = control.mRECT;
  drawing.owed = false;
  drawing.drawCalls++;
  control.mWasShown = true;
  graphics.BeginList(drawing.list);
  control.Draw(graphics);
  graphics.EndList();
  visible.box = BoxOf(graphics, control);
  drawing.box = visible.box;
}

}  // namespace iplug::igraphics
