#include "framework/graphics/FrameRecorder.h"

#include <algorithm>
#include <utility>

#include "framework/graphics/IControl.h"
#include "framework/graphics/IGraphics.h"

namespace iplug::igraphics {

namespace {

// Smaller opaque areas hide too little to be worth a test against every control.
constexpr int64_t kSmallestCover = 128 * 128;  // pixels

}  // namespace

bool FrameRecorder::Record(IGraphics& graphics, std::span<IControl* const> controls,
                           std::span<IControl* const> above) {
  const int changes = graphics.VisibilityChanges();
  if (std::exchange(mVisibilityChanges, changes) != changes) {
    for (Entry& entry : mEntries) entry.drawing->place = entry.place;
    mEntries.clear();
    Enter(controls);
    Enter(above);
  }
  mChanged.clear();
  for (Entry& entry : mEntries) Visit(entry);
  const auto changed = [](const Entry& entry) { return entry.changed; };
  if (mChanged.empty() && std::none_of(mEntries.begin(), mEntries.end(), changed)) return false;

  for (Entry& entry : mEntries) {
    if (entry.changed) entry.place.box = BoxOf(graphics, entry);
  }
  FindCovered();
  bool paints = !mChanged.empty();
  for (Entry& entry : mEntries) {
    if (!entry.changed) continue;
    if (entry.covered) {
      IControl& control = *entry.control;
      entry.place.owed = true;
      entry.place.rect = control.mRECT;
      control.mWasShown = true;
      control.SetClean();
    } else {
      paints = true;
      if (!entry.control->mMovesAlone || !entry.place.drawn) mChanged.push_back(entry.place.box);
    }
  }
  if (!paints) return false;

  for (Entry& entry : mEntries) {
    if (!entry.visible || entry.covered) continue;
    const auto meets = [&](const PixelRect& box) { return box.Intersects(entry.place.box); };
    if (entry.changed || std::any_of(mChanged.begin(), mChanged.end(), meets)) {
      Draw(graphics, entry);
    }
  }
  mInvalid = false;
  // Then what is owed: its cover went away, or has drawn itself smaller or transparent.
  for (bool uncovered = true; uncovered;) {
    uncovered = false;
    FindCovered();
    for (Entry& entry : mEntries) {
      if (!entry.visible || entry.covered || !entry.place.owed) continue;
      Draw(graphics, entry);
      uncovered = true;
    }
  }
  mLists.clear();
  for (const Entry& entry : mEntries) {
    if (entry.visible && !entry.covered) mLists.push_back(&entry.drawing->list);
  }
  return true;
}

void FrameRecorder::Enter(std::span<IControl* const> controls) {
  for (IControl* control : controls) {
    if (!control) continue;
    if (!control->mDrawing) control->mDrawing = std::make_unique<ControlDrawing>();
    ControlDrawing& drawing = *control->mDrawing;
    mEntries.push_back({.control = control, .drawing = &drawing, .place = drawing.place});
  }
}

void FrameRecorder::Visit(Entry& entry) {
  IControl& control = *entry.control;
  // Nothing but its animation is called on a hidden control.
  const bool asked = !control.mHide || control.mAnimationFunc;
  const bool dirty = asked && control.IsDirty();
  entry.visible = !control.mHide;
  entry.changed = entry.visible &&
                  (dirty || mInvalid || !control.mWasShown || entry.place.rect != control.mRECT);
  if (entry.visible) return;
  if (control.mWasShown) mChanged.push_back(entry.place.box);
  control.mWasShown = false;
}

PixelRect FrameRecorder::BoxOf(const IGraphics& graphics, const Entry& entry) const {
  const PixelRect& painted = entry.drawing->list.Bounds();
  const IControl& control = *entry.control;
  return control.mPaintedOnly ? painted : graphics.ToPixels(control.mRECT).Union(painted);
}

void FrameRecorder::FindCovered() {
  mCovers.clear();
  for (size_t i = mEntries.size(); i-- > 0;) {
    Entry& entry = mEntries[i];
    if (!entry.visible) continue;
    // Where the last drawing painted doesn't tell where the next one will.
    const bool unknown = entry.changed && entry.control->mPaintedOnly;
    const bool drawn = entry.place.drawn && !mInvalid && !unknown;
    entry.covered = drawn && std::any_of(mCovers.begin(), mCovers.end(), [&](const PixelRect& c) {
                      return c.Contains(entry.place.box);
                    });
    const PixelRect& opaque = entry.place.opaque;
    if (drawn && !entry.covered && opaque.Area() >= kSmallestCover) mCovers.push_back(opaque);
  }
}

void FrameRecorder::Draw(IGraphics& graphics, Entry& entry) {
  IControl& control = *entry.control;
  ControlDrawing& drawing = *entry.drawing;
  control.SetClean();  // before: a control that marks itself while it draws comes again
  const IRECT rect = control.mRECT;
  drawing.drawCalls++;
  control.mWasShown = true;
  graphics.BeginList(drawing.list);
  control.Draw(graphics);
  graphics.EndList();
  entry.place = {.rect = rect,
                 .box = BoxOf(graphics, entry),
                 .opaque = drawing.list.Opaque(),
                 .drawn = true,
                 .owed = false};
}

}  // namespace iplug::igraphics
