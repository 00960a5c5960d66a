#include "sequencer/view/SeqGeometry.h"

#include <cmath>

namespace zarvine {

namespace {

constexpr float kMinLaneZoom = 0.75f, kMaxZoomX = 128;
constexpr float kPitches = 128;

// The upper bound gives way where both don't fit.
float Within(float value, float low, float high) { return std::max(low, std::min(value, high)); }

}  // namespace

// ---- Time

float SeqGeometry::PixelsPerBeat() const {
  return std::max(TimelineRight() - TimelineLeft(), 1.0f) /
         std::max(mEdit.VisibleBeatSpan(), 1e-4f);
}

float SeqGeometry::BeatToX(float beat) const {
  return TimelineLeft() + PixelsPerBeat() * (beat - mEdit.zoom.scrollBeat);
}

float SeqGeometry::XToBeat(float x) const {
  return (x - TimelineLeft()) / PixelsPerBeat() + mEdit.zoom.scrollBeat;
}

int SeqGeometry::RegionAtX(float x, float y) const {
  if (y < rulerRect.T || y > rulerRect.T + ScaleUI(30) || !IsOnTimeline(x)) return -1;
  const float beat = XToBeat(x);
  for (int i = int(mEdit.regions.size()) - 1; i >= 0; --i) {
    const SeqRegion& region = mEdit.regions[size_t(i)];
    if (region.start <= beat && beat <= region.end) return i;
  }
  return -1;
}

// ---- Tracks

IRECT SeqGeometry::ContentRectBelowRuler() const {
  return {contentRect.L, contentRect.T + kRulerHeight, contentRect.R, contentRect.B};
}

float SeqGeometry::TrackBaseHeight() const {
  return ScaleUI(66) * std::max(mEdit.zoom.laneZoom, 1.0f);
}

float SeqGeometry::LaneHeight() const { return ScaleUI(80) * std::max(mEdit.zoom.laneZoom, 1.0f); }

float SeqGeometry::LanesHeight(int track) const {
  if (!mEdit.IsTrack(track) || !mEdit.tracks[size_t(track)].lanesShown) return 0;
  return float(std::max<size_t>(mEdit.tracks[size_t(track)].lanes.size(), 1)) * LaneHeight();
}

float SeqGeometry::TrackHeight(int track) const {
  return TrackBaseHeight() + LanesHeight(track) + LinkFooterHeight(track) +
         (IsLinkPromptTrack(track) ? ScaleUI(26) : 0);
}

float SeqGeometry::TracksContentHeight() const {
  float height = AudioHeaderHeight();
  for (int track : mOrder) height += TrackHeight(track);
  return height;
}

// Linked tracks stand together.
void SeqGeometry::OrderTracks() {
  mOrder.clear();
  const int count = int(mEdit.tracks.size()), oscillators = std::min(count, int(kGlobalTrack));
  const auto groupOf = [this](int track) { return mEdit.tracks[size_t(track)].linkGroup; };
  for (int track = 0; track < oscillators; ++track) {
    if (std::find(mOrder.begin(), mOrder.end(), track) != mOrder.end()) continue;
    mOrder.push_back(track);
    for (int other = track + 1; other < oscillators && groupOf(track) != 0; ++other) {
      if (groupOf(other) == groupOf(track)) mOrder.push_back(other);
    }
  }
  for (int track = kGlobalTrack; track < count; ++track) mOrder.push_back(track);

  mTops.assign(size_t(count), 0);
  float top = 0;
  for (int track : mOrder) {
    mTops[size_t(track)] = top;
    top += TrackHeight(track);
    if (track != kGlobalTrack) continue;
    mAudioHeaderTop = top;
    top += AudioHeaderHeight();
  }
}

float SeqGeometry::TrackTop(int track) const {
  return ScrolledTop() + (track >= 0 && track < int(mTops.size()) ? mTops[size_t(track)] : 0);
}

float SeqGeometry::TracksBottom() const { return ScrolledTop() + TracksContentHeight(); }

int SeqGeometry::TrackAtY(float y) const {
  for (int track : mOrder) {
    if (y >= TrackTop(track) && y < TrackTop(track) + TrackHeight(track)) return track;
  }
  const float header = AudioHeaderTop();
  return y >= header && y < header + AudioHeaderHeight() ? kAudioHeader : -1;
}

bool SeqGeometry::IsLastOfLinkGroup(int track) const {
  if (!mEdit.IsTrack(track) || !SeqModel::IsOscTrack(track)) return false;
  const int group = mEdit.tracks[size_t(track)].linkGroup;
  for (int other = track + 1; other < kGlobalTrack && mEdit.IsTrack(other); ++other) {
    if (mEdit.tracks[size_t(other)].linkGroup == group) return false;
  }
  return group != 0;
}

bool SeqGeometry::IsLinkPromptTrack(int track) const {
  const bool offers = !mEdit.noteEditorOpen && mEdit.editTool != kToolSelect &&
                      mEdit.selectedItems.empty() && mEdit.activeItem < 0 &&
                      mEdit.SelectedOscTrackCount() > 1;
  if (!offers || !SeqModel::IsOscTrack(track)) return false;
  const auto isChosen = [this](int other) {
    return SeqModel::IsOscTrack(other) && mEdit.IsTrack(other) &&
           (mEdit.selectedTrackMask >> other & 1) != 0;
  };
  int last = -1, group = -1;
  bool linked = true;
  for (int other = 0; other < kGlobalTrack; ++other) {
    if (!isChosen(other)) continue;
    const int itsGroup = mEdit.tracks[size_t(other)].linkGroup;
    linked = linked && itsGroup != 0 && (group < 0 || itsGroup == group);
    group = itsGroup;
    last = other;
  }
  if (linked) return false;
  if (isChosen(mEdit.lastTouchedTrack)) return track == mEdit.lastTouchedTrack;
  return track == (isChosen(mEdit.activeTrack) ? mEdit.activeTrack : last);
}

// ---- Headers

IRECT SeqGeometry::HeaderRect(int track) const {
  const float top = TrackTop(track);
  return {contentRect.L, top, TimelineLeft(), top + TrackBaseHeight()};
}

// Two by two, clockwise from the top left.
IRECT SeqGeometry::TrackButtonRect(const IRECT& header, int kind) const {
  const float size = ScaleUI(29), step = ScaleUI(32);
  const bool right = kind == 1 || kind == 2, lower = kind >= 2;
  const float x = header.R - ScaleUI(4) - size - (right ? 0 : step);
  const float y = header.CentreY() - size - ScaleUI(1.5f) + (lower ? step : 0);
  return {x, y, x + size, y + size};
}

IRECT SeqGeometry::TrackMeterRect(const IRECT& header) const {
  return {header.L + ScaleUI(65), header.T + ScaleUI(7), header.L + ScaleUI(74),
          header.B - ScaleUI(7)};
}

IRECT SeqGeometry::TrackLevelKnobRect(const IRECT& header, float level) const {
  const IRECT meter = TrackMeterRect(header);
  const float y = meter.B - meter.Height() * std::clamp(level, 0.0f, 1.0f);
  return {header.L + ScaleUI(76.5f), y - ScaleUI(5.5f), header.L + ScaleUI(100.5f),
          y + ScaleUI(5.5f)};
}

IRECT SeqGeometry::TrackLevelSliderRect(const IRECT& header, float level) const {
  return {header.L + ScaleUI(61), header.T, TrackLevelKnobRect(header, level).R + ScaleUI(4),
          header.B};
}

IRECT SeqGeometry::TrackCloseButtonRect(const IRECT& header) const {
  return {header.R - ScaleUI(28), header.T + ScaleUI(3), header.R - ScaleUI(2),
          header.T + ScaleUI(23)};
}

IRECT SeqGeometry::LaneButtonRect(const IRECT& header, bool left) const {
  const float top = header.B - ScaleUI(27), bottom = header.B - ScaleUI(4);
  if (left) return {header.L + ScaleUI(6), top, header.CentreX() - ScaleUI(2), bottom};
  return {header.CentreX() + ScaleUI(2), top, header.R - ScaleUI(4), bottom};
}

// ---- Lanes

IRECT SeqGeometry::LaneRect(int track, int lane) const {
  if (!mEdit.IsTrack(track)) return {};
  if (lane < 0) lane = std::max(mEdit.tracks[size_t(track)].selectedLane, 0);
  const float top = TrackTop(track) + TrackBaseHeight() + float(lane) * LaneHeight();
  return {TimelineLeft(), top, TimelineRight(), top + LaneHeight()};
}

float SeqGeometry::LaneValueToY(const IRECT& lane, float value) const {
  const float height = std::max(lane.Height() - ScaleUI(8), 1.0f);
  return lane.B - ScaleUI(4) - height * std::clamp(value, 0.0f, 1.0f);
}

float SeqGeometry::LaneYToValue(const IRECT& lane, float y) const {
  const float height = std::max(lane.Height() - ScaleUI(8), 1.0f);
  return std::clamp((lane.B - ScaleUI(4) - y) / height, 0.0f, 1.0f);
}

SeqGeometry::PointRange SeqGeometry::LaneVisibleRange(const AutomationLane& lane) const {
  const float margin = ScaleUIAtLeast(24, 24);
  const float from = XToBeat(TimelineLeft() - margin), to = XToBeat(TimelineRight() + margin);
  const auto begin = lane.points.begin(), end = lane.points.end();
  const auto first =
      std::partition_point(begin, end, [&](const AutomationPoint& p) { return p.beat < from; });
  const auto last =
      std::partition_point(first, end, [&](const AutomationPoint& p) { return p.beat <= to; });
  return {std::max(int(first - begin) - 1, 0),
          std::min(int(last - begin) + 1, int(lane.points.size()))};
}

bool SeqGeometry::IsLanePointVisible(int track, int lane, int point) const {
  if (!mEdit.IsTrack(track) || lane < 0 || point < 0) return false;
  const std::vector<AutomationLane>& lanes = mEdit.tracks[size_t(track)].lanes;
  if (lane >= int(lanes.size()) || point >= int(lanes[size_t(lane)].points.size())) return false;
  const AutomationPoint& at = lanes[size_t(lane)].points[size_t(point)];
  const IRECT r = LaneRect(track, lane), seen = r.Intersect(ContentRectBelowRuler());
  const float y = LaneValueToY(r, at.value);
  return !seen.IsEmpty() && IsOnTimeline(BeatToX(at.beat)) && y >= seen.T && y <= seen.B;
}

// ---- Pitches

float SeqGeometry::PitchTop(int pitch) const {
  return ScrolledTop() + NoteRowHeight() * float(127 - pitch);
}

int SeqGeometry::PitchAtY(float y) const {
  return std::clamp(127 - int(std::floor((y - ScrolledTop()) / NoteRowHeight())), 0, 127);
}

float SeqGeometry::NoteCursorBeat() const {
  const SeqItem* item = mEdit.ActiveItem();
  return mEdit.noteCursor >= 0 || !item ? mEdit.noteCursor : mEdit.cursorBeat - item->start;
}

// ---- Scroll and zoom

void SeqGeometry::ZoomAroundX(float zoom, float x) {
  x = Within(x, TimelineLeft(), TimelineRight());
  const float beat = XToBeat(x);
  mEdit.zoom.zoomX = std::clamp(zoom, 1.0f, kMaxZoomX);
  mEdit.zoom.scrollBeat = beat - (x - TimelineLeft()) / PixelsPerBeat();
  ClampHorizontalScroll();
}

// Some room stays behind the end while an item is edited, so that its tools find a place.
void SeqGeometry::ClampHorizontalScroll() {
  const float span = mEdit.VisibleBeatSpan();
  const float margin = mEdit.activeItem >= 0 ? std::min(ScaleUI(92) / PixelsPerBeat(), span) : 0.0f;
  mEdit.zoom.scrollBeat = Within(mEdit.zoom.scrollBeat, 0, mEdit.ShownLength() - span + margin);
}

void SeqGeometry::SetLaneZoom(float zoom, float y) {
  SeqZoom& view = mEdit.zoom;
  const float before = view.laneZoom, top = contentRect.T + kRulerHeight;
  view.laneZoom = std::clamp(zoom, kMinLaneZoom, MaxLaneZoom());
  laneZoomTouched = true;
  const float ratio = view.laneZoom / before;
  const float held = y > top && y < contentRect.B ? y - top : 0;
  view.scrollY = (held + view.scrollY) * ratio - held;
  LayoutAreas(areaRect);
}

void SeqGeometry::FitTracksToHeight() {
  if (mEdit.noteEditorOpen || laneZoomTouched) return;
  const float room = contentRect.Height() - 70 - ScaleUI(34);
  if (room <= 50) return;
  mEdit.zoom.laneZoom = 1;
  float rows = 0;
  for (int track : mOrder) rows += TrackBaseHeight() + LanesHeight(track);
  mEdit.zoom.laneZoom = std::clamp((room - AudioHeaderHeight()) / std::max(rows, ScaleUI(66)),
                                   kMinLaneZoom, MaxLaneZoom());
  mEdit.zoom.scrollY = 0;
  LayoutAreas(areaRect);
}

void SeqGeometry::ScrollToActiveItem() {
  if (!mEdit.noteEditorOpen && mEdit.ActiveItem()) ScrollToTrack(mEdit.activeTrack);
}

void SeqGeometry::ScrollToTrack(int track) {
  const float bottom = TrackTop(track) + TrackBaseHeight() + ScaleUI(28);
  mEdit.zoom.scrollY += std::max(bottom - contentRect.B, 0.0f);
  LayoutAreas(areaRect);
}

void SeqGeometry::ScrollToNotes() {
  const SeqItem* item = mEdit.ActiveItem();
  if (!mEdit.noteEditorOpen || !item) return;
  int highest = -1;
  for (const SeqNote& note : item->notes) highest = std::max(highest, int(note.pitch));
  mEdit.zoom.scrollY = NoteRowHeight() * float(124 - (highest < 0 ? 60 : highest));
  LayoutAreas(areaRect);
}

// ---- Areas

void SeqGeometry::LayoutAreas(const IRECT& area) {
  areaRect = area;
  const float width = area.Width();
  mScale = std::clamp(width > 0 && width < 700 ? width / 820 : 1.0f, 0.7f, 1.25f);
  LayoutToolbar();
  LayoutBottomBar();

  OrderTracks();
  contentHeight = mEdit.noteEditorOpen ? NoteRowHeight() * kPitches + kRulerHeight
                                       : TracksContentHeight() + 70 + ScaleUI(34);
  contentRect = {area.L + 8, area.T + 50, area.R - 8, area.B - 52};
  vScrollTrackRect = {};
  scrollYMax = 0;
  if (contentHeight >= contentRect.Height() + 0.5f) {
    vScrollTrackRect = {area.R - 20, contentRect.T, area.R - 8, contentRect.B};
    scrollYMax = contentHeight - contentRect.Height();
    contentRect.R = area.R - 24;
  }
  rulerRect = {TimelineLeft(), contentRect.T, TimelineRight(), contentRect.T + kRulerHeight};
  ClampHorizontalScroll();
  mEdit.zoom.scrollY = Within(mEdit.zoom.scrollY, 0, scrollYMax);
  LayoutScrollBars();
}

void SeqGeometry::LayoutToolbar() {
  const IRECT& r = areaRect;
  const float room = r.Width() - std::min(0.3f * r.Width(), 170.0f) - 40;
  const float width = std::min(room / 7, ScaleUI(72));
  float right = r.R - 8;
  for (IRECT* button : {&doneButtonRect, &playButtonRect, &lengthButtonRect, &clearButtonRect,
                        &recButtonRect, &stepButtonRect, &mirrorButtonRect}) {
    *button = {right - width, r.T + 7, right, r.T + 39};
    right -= width + 4;
  }
  velocityStripRect = recButtonRect.Union(clearButtonRect);
  titleRect = {r.L + 8, r.T + 7, mirrorButtonRect.L - 8, r.T + 39};
}

void SeqGeometry::LayoutBottomBar() {
  const float left = areaRect.L + 8, right = areaRect.R - 8, unit = ScaleUI(68);
  bottomBarRect = {left, areaRect.B - 30, right, areaRect.B - 2};
  const auto place = [this](IRECT& button, float from, float to) {
    button = {from, bottomBarRect.T, to, bottomBarRect.B};
  };
  if (right - left < 3 * unit + 320) {
    const float width = (right - left - 18) / 7;
    float x = left;
    for (IRECT* button : {&selectButtonRect, &eraseButtonRect, &copyButtonRect, &pasteButtonRect,
                          &joinButtonRect, &importButtonRect, &renderButtonRect}) {
      place(*button, x, x + width);
      x += width + 3;
    }
    return;
  }
  const float tools = left + 2 * unit;
  place(selectButtonRect, left, left + unit);
  place(eraseButtonRect, left + unit + 4, tools + 4);
  place(copyButtonRect, tools + 12, tools + 68);
  place(pasteButtonRect, tools + 72, tools + 140);
  place(joinButtonRect, tools + 144, tools + unit + 162);
  place(renderButtonRect, right - unit - 32, right);
  place(importButtonRect, renderButtonRect.L - unit - 21, renderButtonRect.L - 3);
}

void SeqGeometry::LayoutScrollBars() {
  const float left = TimelineLeft(), top = areaRect.B - 46;
  hScrollTrackRect = {left, top, contentRect.R, top + 12};
  const float width = hScrollTrackRect.Width(), thumb = width / mEdit.zoom.zoomX;
  const float offset = width * mEdit.zoom.scrollBeat / std::max(mEdit.ShownLength(), 1e-4f);
  const float x = left + std::min(offset, width - thumb);
  hScrollThumbRect = {x, top, x + thumb, top + 12};

  vScrollThumbRect = {};
  const float height = vScrollTrackRect.Height();
  if (scrollYMax <= 0 || height <= 0) return;
  const float share = contentRect.Height() / std::max(contentHeight, 1.0f);
  const float size = std::min(std::max(share * height, 24.0f), height);
  const float y = vScrollTrackRect.T + (height - size) * mEdit.zoom.scrollY / scrollYMax;
  vScrollThumbRect = {vScrollTrackRect.L, y, vScrollTrackRect.R, y + size};
}

}  // namespace zarvine
