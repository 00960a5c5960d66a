#include "sequencer/gestures/SeqPinch.h"

#include <algorithm>
#include <cmath>

#include "sequencer/MidiSeqOverlay.h"

namespace zarvine {

namespace {

constexpr float kRowsFrom = 40, kTimeUpTo = 50;  // degrees between the fingers
constexpr float kRowStep = 1.25f;                // rows grow in steps

}  // namespace

bool SeqPinch::Take(const IGestureInfo& info) {
  const SeqLayout& layout = mView.Layout();
  if (mView.IsHidden() || mView.importDialog.IsOpen()) return false;
  if (info.state == IGestureInfo::State::Began) {
    const bool isOnButton = layout.linkButtonRect.Contains(info.x, info.y) ||
                            layout.IsPointInLinkFooter(info.x, info.y);
    if (isOnButton || !layout.contentRect.Contains(info.x, info.y)) return false;
    Begin(info);
  } else if (info.state == IGestureInfo::State::InProgress) {
    if (mIsActive) Zoom(info);
  } else {
    mIsActive = false;
  }
  return true;
}

void SeqPinch::Begin(const IGestureInfo& info) {
  mView.pointer.Cancel();
  mView.edit.preview.Release();
  const SeqLayout& layout = mView.Layout();
  mIsActive = true;
  mZoomX = mView.edit.zoom.zoomX;
  mLaneZoom = mView.edit.zoom.laneZoom;
  mBeat = layout.XToBeat(std::clamp(info.x, layout.TimelineLeft(), layout.TimelineRight()));
}

// Over the headers only the rows, over the ruler only the time.
void SeqPinch::Zoom(const IGestureInfo& info) {
  SeqLayout& layout = mView.Layout();
  const bool isOnHeaders = info.x < layout.TimelineLeft();
  const bool isOnRuler = !isOnHeaders && info.y < layout.contentRect.T + kRulerHeight;
  const bool zoomsRows = isOnHeaders || (!isOnRuler && (info.angle < 0 || info.angle >= kRowsFrom));
  const bool zoomsTime = isOnRuler || (!isOnHeaders && info.angle <= kTimeUpTo);
  const float scale = std::max(info.scale, 0.01f);
  if (zoomsTime) {
    const float x = std::clamp(info.x, layout.TimelineLeft(), layout.TimelineRight());
    layout.ZoomAroundX(mZoomX * scale, x);
    mView.edit.zoom.scrollBeat = mBeat - (x - layout.TimelineLeft()) / layout.PixelsPerBeat();
  }
  if (zoomsRows) {
    const float steps = std::round(std::log(scale) / std::log(kRowStep));
    const float zoom = mLaneZoom * std::pow(kRowStep, steps);
    if (std::fabs(zoom - mView.edit.zoom.laneZoom) > 0.005f) layout.SetLaneZoom(zoom, info.y);
  }
  mView.edit.TellWindow();
}

}  // namespace zarvine
