#include "sequencer/view/SeqLayout.h"

#include <cmath>

#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

constexpr float kTolerance = 0.001f;  // beats

// The one on top.
template <typename Target>
const Target* TopmostAt(const std::vector<Target>& targets, float x, float y) {
  for (auto target = targets.rbegin(); target != targets.rend(); ++target) {
    if (target->body.Contains(x, y)) return &*target;
  }
  return nullptr;
}

template <typename Target>
const Target* ButtonAt(const std::vector<Target>& targets, float x, float y) {
  const auto found = std::find_if(targets.begin(), targets.end(),
                                  [&](const Target& target) { return target.rect.Contains(x, y); });
  return found == targets.end() ? nullptr : &*found;
}

float SquaredDistance(float x1, float y1, float x2, float y2) {
  return (x1 - x2) * (x1 - x2) + (y1 - y2) * (y1 - y2);
}

}  // namespace

float TrackLevel(const ArrangementEditor& edit, int track) {
  if (!edit.IsTrack(track)) return 1;
  if (edit.IsAudioTrack(track)) return edit.tracks[size_t(track)].gain / 2;
  return edit.ParamPosition(track == kGlobalTrack ? int(kParamMasterVolume)
                                                  : ParamIndex::Block(track, kSlotVolume));
}

void SeqLayout::RebuildHitTargets(const IRECT& area, const SeqFeedback& feedback) {
  LayoutAreas(area);
  Clear();
  if (mEdit.noteEditorOpen) {
    LayoutNoteEditorTargets();
    return;
  }
  LayoutDeletePoints();
  LayoutLoopButtons(feedback);
  for (int track : DisplayTrackOrder()) LayoutTrack(track, feedback.hoverLeftEdge);
  const float top = AudioHeaderTop() + ScaleUI(4), left = TimelineLeft() + ScaleUI(10);
  addAudioTrackRect = Seen({left, top, left + ScaleUI(140), top + ScaleUI(20)});
}

void SeqLayout::Clear() {
  headerButtonTargets.clear();
  levelTargets.clear();
  itemTargets.clear();
  coveredTargets.clear();
  switchOnTargets.clear();
  pointTargets.clear();
  curveHandleTargets.clear();
  linkFooterTargets.clear();
  noteTargets.clear();
  for (IRECT* r : {&linkButtonRect, &addAudioTrackRect, &deletePointsRect, &addRegionButtonRect,
                   &removeLoopButtonRect, &lengthHandleRect, &stretchHandleRect, &splitButtonRect,
                   &slideButtonRect, &resampleButtonRect, &reverseButtonRect, &deleteButtonRect,
                   &unlinkItemsButtonRect}) {
    *r = {};
  }
}

// ---- On the ruler

SeqRange SeqLayout::ShownLoop(const SeqFeedback& feedback) const {
  return feedback.drag.loop.value_or(SeqRange{mEdit.loopStart, mEdit.loopEnd});
}

// In the middle of what is seen of the loop.
void SeqLayout::LayoutLoopButtons(const SeqFeedback& feedback) {
  const SeqRange loop = ShownLoop(feedback);
  if (loop.start >= loop.end) return;
  const float x1 = BeatToX(loop.start), x2 = BeatToX(loop.end);
  if (x2 < TimelineLeft() || x1 > TimelineRight()) return;
  const float left = std::max(x1, TimelineLeft()), right = std::min(x2, TimelineRight());
  const float top = rulerRect.T + ScaleUI(30), band = rulerRect.B - top;
  const float height = std::min(ScaleUI(24), band - 2), y = top + (band - height) / 2;
  const float gap = ScaleUI(4), remove = ScaleUI(28);
  float add = ScaleUI(84);
  if (right - left < ScaleUI(8) + add + gap + remove) {
    add = std::max(right - left - remove - gap - ScaleUI(4), ScaleUI(36));
  }
  const float all = add + gap + remove;
  const float x = std::max(left + 2, std::min((left + right - all) / 2, right - all - 2));
  addRegionButtonRect = {x, y, x + add, y + height};
  removeLoopButtonRect = {x + add + gap, y, x + all, y + height};
}

// ---- Tracks

void SeqLayout::LayoutTrack(int track, bool hoverLeftEdge) {
  const IRECT header = HeaderRect(track);
  for (int kind = kHeaderMute; kind <= kHeaderArm; ++kind) {
    headerButtonTargets.push_back(
        {track, SeqHeaderButtonKind(kind), Seen(TrackButtonRect(header, kind)), -1});
  }
  const float level = TrackLevel(mEdit, track);
  levelTargets.push_back(
      {track, Seen(TrackLevelSliderRect(header, level)), Seen(TrackMeterRect(header))});
  if (Seen({header.L, header.T, TimelineRight(), header.T + TrackHeight(track)}).IsEmpty()) return;
  LayoutItems(track, hoverLeftEdge);
  if (mEdit.IsOscOff(track)) {
    const float left = TimelineLeft() + ScaleUI(36), top = header.T + ScaleUI(6);
    const IRECT button{left, top, left + ScaleUI(160), top + ScaleUI(26)};
    if (!Seen(button).IsEmpty()) switchOnTargets.push_back({track, button});
  }
  if (mEdit.tracks[size_t(track)].lanesShown) LayoutLaneHeaders(track);
  LayoutLinkButtons(track);
}

void SeqLayout::LayoutItems(int track, bool hoverLeftEdge) {
  const float top = TrackTop(track), bottom = top + TrackBaseHeight();
  const IRECT row = Seen({TimelineLeft(), top, TimelineRight(), bottom});
  if (row.IsEmpty()) return;
  const size_t firstTarget = itemTargets.size();
  for (const int i : ItemsFromBottom(track)) {
    const SeqItem& item = mEdit.tracks[size_t(track)].items[size_t(i)];
    const IRECT body{BeatToX(item.start), top + ScaleUI(5), BeatToX(item.start + item.length),
                     bottom - ScaleUI(5)};
    if (!body.Intersects(row)) continue;
    const bool isActive = track == mEdit.activeTrack && i == mEdit.activeItem;
    const bool atLeft = isActive && hoverLeftEdge;
    const float width = std::min(0.35f * body.Width(), 20.0f);
    IRECT edge = body;
    (atLeft ? edge.R : edge.L) = atLeft ? body.L + width : body.R - width;
    itemTargets.push_back({track, i, body.Intersect(row), edge.Intersect(row)});
    if (isActive) LayoutItemTools(body, atLeft);
  }
  LayoutCoveredItems(firstTarget);
}

void SeqLayout::LayoutLinkButtons(int track) {
  const IRECT header = HeaderRect(track);
  const float width = ScaleUI(110), height = ScaleUI(20), row = ScaleUI(26);
  float top = header.B + LanesHeight(track);
  const auto button = [&] {
    const float x = header.CentreX() - width / 2, y = top + (row - height) / 2;
    return Seen({x, y, x + width, y + height});
  };
  if (IsLastOfLinkGroup(track)) {
    if (const IRECT r = button(); !r.IsEmpty()) {
      linkFooterTargets.push_back({mEdit.tracks[size_t(track)].linkGroup, track, r});
    }
    top += row;
  }
  if (IsLinkPromptTrack(track)) linkButtonRect = button();
}

// ---- Lanes

void SeqLayout::LayoutLaneHeaders(int track) {
  const int count = int(mEdit.tracks[size_t(track)].lanes.size());
  for (int lane = 0; lane < std::max(count, 1); ++lane) {
    const IRECT row = LaneRect(track, lane);
    if (Seen(row).IsEmpty()) continue;
    const IRECT header{contentRect.L, row.T, TimelineLeft(), row.B};
    const auto add = [&](SeqHeaderButtonKind kind, const IRECT& r, int itsLane) {
      headerButtonTargets.push_back({track, kind, Seen(r), itsLane});
    };
    if (count == 0) {
      const float y = header.CentreY();
      add(kLaneAdd,
          {header.R - ScaleUI(28), y - ScaleUI(11), header.R - ScaleUI(2), y + ScaleUI(11)}, -1);
      continue;
    }
    const IRECT close = TrackCloseButtonRect(header);
    add(kLaneSelect, {header.L + ScaleUI(8), close.T, header.R - ScaleUI(58), close.B}, lane);
    add(kLaneAdd, close.Move(-ScaleUI(28), 0), lane);
    add(kLaneDelete, close, lane);
    add(kLaneDraw, LaneButtonRect(header, true), lane);
    add(kLaneCurve, LaneButtonRect(header, false), lane);
    LayoutLanePoints(track, lane);
  }
}

void SeqLayout::LayoutLanePoints(int track, int lane) {
  const AutomationLane& curve = mEdit.tracks[size_t(track)].lanes[size_t(lane)];
  const IRECT row = LaneRect(track, lane), seen = Seen(row);
  const PointRange range = LaneVisibleRange(curve);
  const float handle = ScaleUIAtLeast(22, 20), reach = ScaleUIAtLeast(24, 22);
  constexpr float kGap = 6;  // between a handle and the points beside it
  for (int i = range.first; i < range.end; ++i) {
    const AutomationPoint& point = curve.points[size_t(i)];
    const float x = BeatToX(point.beat), y = LaneValueToY(row, point.value);
    const IRECT r = IRECT{x, y, x, y}.Grow(reach);
    if (r.Intersects(seen)) pointTargets.push_back({track, lane, i, r.Intersect(seen)});

    if (i + 1 >= range.end || point.type == CurveType::Instant) continue;
    const AutomationPoint& next = curve.points[size_t(i) + 1];
    const float nextX = BeatToX(next.beat);
    if (nextX - x < ScaleUI(16)) continue;
    const float middle = (x + nextX) / 2, share = AutomationCurve::Shape(point, 0.5f);
    const float from = std::clamp(point.value, 0.0f, 1.0f), to = std::clamp(next.value, 0.0f, 1.0f);
    const float height = LaneValueToY(row, from + (to - from) * share);
    IRECT grip = IRECT{middle, height, middle, height}.Grow(handle);
    grip.L = std::max(grip.L, x + kGap);
    grip.R = std::min(grip.R, nextX - kGap);
    if (grip.IsEmpty() || !grip.Intersects(seen)) continue;
    curveHandleTargets.push_back({track, lane, i, grip.Intersect(seen), middle, height});
  }
}

void SeqLayout::LayoutDeletePoints() {
  const int track = mEdit.activeLaneTrack, lane = mEdit.activeLaneIndex;
  if (!mEdit.ActiveLane() || !mEdit.tracks[size_t(track)].lanesShown) return;
  const bool any = std::any_of(mEdit.selectedPoints.begin(), mEdit.selectedPoints.end(),
                               [&](int point) { return IsLanePointVisible(track, lane, point); });
  const IRECT seen = Seen(LaneRect(track, lane));
  if (!any || seen.Height() < ScaleUI(47)) return;
  deletePointsRect = {seen.R - ScaleUI(55), seen.T + ScaleUI(2), seen.R - ScaleUI(3),
                      seen.T + ScaleUI(46)};
}

// ---- The note editor

void SeqLayout::LayoutNoteEditorTargets() {
  const SeqItem* item = mEdit.ActiveItem();
  if (!item) return;
  const IRECT grid{TimelineLeft(), contentRect.T, TimelineRight(), contentRect.B};
  const float cursor = NoteCursorBeat(), cursorX = BeatToX(cursor), row = NoteRowHeight();
  constexpr float kEdge = 16;
  for (int i = 0; i < int(item->notes.size()); ++i) {
    const SeqNote& note = item->notes[size_t(i)];
    if (note.start >= item->length) continue;
    const float end = std::min(note.start + note.length, item->length), top = PitchTop(note.pitch);
    const IRECT body{BeatToX(note.start), top + 1, BeatToX(end), top + row - 1};
    if (body.IsEmpty() || !body.Intersects(grid)) continue;
    const IRECT edge{body.R - std::min(body.Width() / 2, kEdge), body.T, body.R, body.B};
    noteTargets.push_back({i, body.Intersect(grid), edge.Intersect(grid)});

    if (i != mEdit.activeNote || cursor <= note.start + kTolerance || cursor >= end - kTolerance ||
        !IsOnTimeline(cursorX)) {
      continue;
    }
    const float width = ScaleUI(48), height = ScaleUI(22);
    const float x = OnTimeline(cursorX - width / 2, width, ScaleUI(2));
    float y = body.B + ScaleUI(2);
    if (y + height > contentRect.B) y = body.T - height - ScaleUI(2);
    splitButtonRect = {x, y, x + width, y + height};
  }
}

// ---- What is at a point

const PointTarget* SeqLayout::PointAt(float x, float y) const {
  const PointTarget* nearest = nullptr;
  float distance = 0;
  for (const PointTarget& target : pointTargets) {
    if (!target.rect.Contains(x, y)) continue;
    const AutomationPoint& point =
        mEdit.tracks[size_t(target.track)].lanes[size_t(target.lane)].points[size_t(target.point)];
    const IRECT row = LaneRect(target.track, target.lane);
    const float d = SquaredDistance(x, y, BeatToX(point.beat), LaneValueToY(row, point.value));
    if (nearest && d >= distance) continue;
    nearest = &target;
    distance = d;
  }
  for (const CurveHandleTarget& handle : curveHandleTargets) {
    if (handle.rect.Contains(x, y) && SquaredDistance(x, y, handle.x, handle.y) < distance) {
      return nullptr;
    }
  }
  return nearest;
}

const CurveHandleTarget* SeqLayout::CurveHandleAt(float x, float y) const {
  if (PointAt(x, y)) return nullptr;
  const CurveHandleTarget* nearest = nullptr;
  for (const CurveHandleTarget& handle : curveHandleTargets) {
    if (!handle.rect.Contains(x, y)) continue;
    if (!nearest ||
        SquaredDistance(x, y, handle.x, handle.y) < SquaredDistance(x, y, nearest->x, nearest->y)) {
      nearest = &handle;
    }
  }
  return nearest;
}

const ItemTarget* SeqLayout::ItemAt(float x, float y) const { return TopmostAt(itemTargets, x, y); }

const CoveredTarget* SeqLayout::CoveredItemsAt(float x, float y) const {
  return IsOnHandle(x, y) ? nullptr : ButtonAt(coveredTargets, x, y);
}

const SwitchOnTarget* SeqLayout::SwitchOnAt(float x, float y) const {
  return IsOnHandle(x, y) ? nullptr : ButtonAt(switchOnTargets, x, y);
}

const SeqNoteTarget* SeqLayout::NoteAt(float x, float y) const {
  return TopmostAt(noteTargets, x, y);
}

bool SeqLayout::IsOnHandle(float x, float y) const {
  return lengthHandleRect.Contains(x, y) || stretchHandleRect.Contains(x, y);
}

bool SeqLayout::IsOnItemTool(float x, float y) const {
  for (const IRECT* r :
       {&lengthHandleRect, &stretchHandleRect, &splitButtonRect, &slideButtonRect,
        &resampleButtonRect, &reverseButtonRect, &deleteButtonRect, &unlinkItemsButtonRect}) {
    if (r->Contains(x, y)) return true;
  }
  return false;
}

// While points are edited the tools of items are out of reach.
bool SeqLayout::IsOnAddAudioTrackButton(float x, float y) const {
  return addAudioTrackRect.Contains(x, y) && (mEdit.activeLaneTrack >= 0 || !IsOnItemTool(x, y));
}

bool SeqLayout::IsPointInLinkFooter(float x, float y) const {
  return std::any_of(linkFooterTargets.begin(), linkFooterTargets.end(),
                     [&](const LinkFooterTarget& footer) { return footer.rect.Contains(x, y); });
}

}  // namespace zarvine
