/*
 * Maps the steps of ArpLanes to places on the screen, paints them there and turns presses and
 * drags into edits. StepLeft and RowTop give the places for drawing, and CellAt reverses them for
 * the mouse, so a change to the layout has to keep both in agreement. ArpGridHand carries a
 * gesture from Press through Drag to Release: it remembers the cell, the value at the start and
 * the way since then. The lanes are the caller's, and a returned true tells it to take over their
 * new values.
 */
#include "ui/kit/ArpGridView.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/core/Clock.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

// At scale 1, from the grid's corner.
constexpr float kLabels = 16, kJointRow = 20, kRow = 100.0f / 3;

}  // namespace

// ---- Places ----

float ArpGridView::StepLeft(int step) const {
  // The label column depends on the scale alone; the steps share whatever width remains.
  const float left = r.L + kLabels * scale;
  return left + (r.R - left) / kArpSteps * float(step);
}

// At scale 1 the joint row and three rows make 20 + 3 * 100 / 3 = 120, which is kHeight, so
// RowTop(kRows) is the grid's lower edge.
float ArpGridView::RowTop(int row) const { return r.T + (kJointRow + kRow * float(row)) * scale; }

ArpGridView::Cell ArpGridView::CellAt(float x, float y) const {
  const float place = (x - StepLeft(0)) / (StepLeft(1) - StepLeft(0));
  // Negative places have to go before the cast, which cuts towards zero: -0.5 would become step 0
  // and the labels would react like it.
  if (!r.Contains(x, y) || place < 0) return {};
  if (y < RowTop(0)) {
    // A joint reacts half a step to either side of its border: 2.7 and 3.2 both round to border 3,
    // which is joint 2, behind step 2. The outer halves of the first and last step belong to none.
    const int joint = int(place + 0.5f) - 1;
    return joint >= 0 && joint < kArpSteps - 1 ? Cell{kJoints, joint} : Cell{};
  }
  const int row = int((y - RowTop(0)) / (kRow * scale));
  return row < ArpLanes::kRows && place < kArpSteps ? Cell{row, int(place)} : Cell{};
}

// ---- Drawing ----

void ArpGridView::Draw(IGraphics& g, const ArpLanes& lanes, const Marks& marks) const {
  g.FillRect(IColor::Opaque(20, 20, 30), r);
  DrawJoints(g, lanes, marks);
  const char* const labels[] = {"L", "T", "V"};
  for (int row = 0; row < ArpLanes::kRows; ++row) {
    g.DrawText(Bold(12 * scale, {150, 200, 200, 200}), labels[row],
               {r.L, RowTop(row), StepLeft(0), RowTop(row + 1)});
  }
  for (int step = 0; step < kArpSteps; ++step) DrawStep(g, lanes, step, marks);
}

void ArpGridView::DrawJoints(IGraphics& g, const ArpLanes& lanes, const Marks& marks) const {
  const float s = scale, bottom = RowTop(0);
  g.FillRect({200, 30, 35, 40}, {r.L, r.T, r.R, bottom});
  // A joint needs a played step on both sides, so with 8 steps there are 7.
  for (int step = 0; step + 1 < marks.steps; ++step) {
    const float x = StepLeft(step + 1);
    const IRECT box{x - 12 * s, r.T, x + 12 * s, bottom};
    const bool hovered = marks.hovered == Cell{kJoints, step};
    if (lanes.joined[size_t(step)]) {
      g.FillRoundRect(hovered ? IColor::Opaque(0, 200, 100) : IColor::Opaque(0, 150, 0),
                      box.Grow(-s), 2 * s);
      g.DrawText(Bold(14 * s, kWhite), "<|>", box);
    } else {
      g.FillRoundRect(hovered ? IColor::Opaque(100, 100, 100) : IColor{100, 60, 60, 60},
                      box.Grow(-3 * s), 2 * s);
      g.DrawText({.size = 14 * s, .colour = hovered ? kWhite : IColor{200, 200, 200, 200}}, ">",
                 box);
    }
  }
}

void ArpGridView::DrawStep(IGraphics& g, const ArpLanes& lanes, int step,
                           const Marks& marks) const {
  const float s = scale;
  const bool active = step < marks.steps;
  const IRECT column{StepLeft(step), RowTop(0), StepLeft(step + 1), RowTop(ArpLanes::kRows)};
  if (!active) g.FillRect({150, 0, 0, 0}, column);
  g.DrawRect(active ? IColor::Opaque(60, 60, 80) : IColor::Opaque(30, 30, 40), column, s);

  const bool joined = step < kArpSteps - 1 && lanes.joined[size_t(step)];
  const bool joinedBefore = lanes.IsJoinedToPrevious(step);
  const auto cell = [&](int row) {
    // The gap of 2 around a cell is taken back on joined sides, so that a group looks like one
    // long cell.
    IRECT at = IRECT{column.L, RowTop(row), column.R, RowTop(row + 1)}.Grow(-2 * s);
    if (joined) at.R += 2 * s;
    if (joinedBefore) at.L -= 2 * s;
    return at;
  };
  const auto value = [&](int row) { return float(lanes.values[size_t(row)][size_t(step)]); };
  const auto shade = [active](const IColor& lit, const IColor& resting) {
    return active ? lit : resting.WithAlpha(102);
  };

  const IRECT length = cell(ArpLanes::kLength);
  const float sounding = value(ArpLanes::kLength);
  if (sounding > 0.001f) {
    // A joined step that is all but full is drawn full, as 0.995 would leave a gap inside the
    // group.
    const float share = joined && sounding > 0.99f ? 1 : sounding;
    g.FillRect(shade(IColor::Opaque(100, 255, 100), IColor::Opaque(70, 200, 70)),
               {length.L, length.T, length.L + length.Width() * share, length.B});
  }

  const IRECT note = cell(ArpLanes::kNote);
  const float semitones = value(ArpLanes::kNote), middle = note.CentreY();
  g.DrawLine(active ? IColor{100, 255, 255, 255} : IColor{50, 150, 150, 100}, note.L, middle,
             note.R, middle, s);
  // Half the row stands for 24 semitones, so +12 fills a quarter of its height above the middle
  // and -12 a quarter below.
  const float end = middle - note.Height() / 2 * semitones / 24;
  g.FillRect(shade(IColor::Opaque(100, 200, 255), IColor::Opaque(60, 160, 240)),
             {note.L, std::min(middle, end), note.R, std::max(middle, end)});
  // Joined steps share their note, so only the first of a group shows the number.
  if (active && semitones != 0 && !joinedBefore) {
    char text[16];
    std::snprintf(text, sizeof text, "%+d", int(semitones));
    g.DrawText(Bold(14 * s, kWhite), text, note);
  }

  const IRECT velocity = cell(ArpLanes::kVelocity);
  if (value(ArpLanes::kVelocity) > 0.001f) {
    const float top = velocity.B - velocity.Height() * value(ArpLanes::kVelocity);
    g.FillRect(shade(IColor::Opaque(255, 180, 50), IColor::Opaque(240, 160, 40)),
               {velocity.L, top, velocity.R, velocity.B});
  }
  // These frames come last, or the bars would cover them.
  if (step == marks.playing) g.DrawRect(IColor::Opaque(255, 230, 50), column.Grow(-s), 2 * s);
  if (marks.hovered.step == step && marks.hovered.row != kJoints) {
    g.DrawRect({250, 255, 255, 255}, cell(marks.hovered.row), 2 * s);
  }
}

// ---- Hand ----

bool ArpGridHand::Restore(const ArpGridView::Cell& cell, ArpLanes& lanes, bool forAllSteps) {
  // Joints have no default: kJoints equals kRows and would read past the end of kDefaults.
  if (!cell || cell.row == ArpGridView::kJoints) return false;
  const double value = ArpLanes::kDefaults[cell.row];
  if (forAllSteps) {
    lanes.SetAll(cell.row, value);
  } else {
    lanes.SetGroup(cell.row, lanes.GroupOf(cell.step), value);
  }
  return true;
}

bool ArpGridHand::Press(const ArpGridView& view, ArpLanes& lanes, const Point& at) {
  constexpr int64_t kSecondClick = 250'000'000;  // ns from the last release
  constexpr float kSecondClickReach = 35;
  // Cleared before any return, so that a drag after a press beside the cells or on a joint changes
  // nothing.
  mDrag.row = mDrag.step = -1;
  mRestoring = false;
  const ArpGridView::Cell cell = view.CellAt(at.x, at.y);
  if (!cell) return false;
  if (cell.row == ArpGridView::kJoints) {
    lanes.ToggleJoint(cell.step);
    return true;
  }
  // Taking the time out uses it up. The release of a second click stores 0 as well, so a third
  // click counts as a first one again.
  const int64_t released = std::exchange(mReleased, 0);
  mRestoring = !at.right && released > 0 && iplug::Now() - released < kSecondClick &&
               std::hypot(at.x - mPressX, at.y - mPressY) <= kSecondClickReach;
  mPressX = at.x;
  mPressY = at.y;
  if (mRestoring) return Restore(cell, lanes, at.forAllSteps);
  const ArpLanes::Group group = lanes.GroupOf(cell.step);
  const bool isLength = cell.row == ArpLanes::kLength;
  // A length is dragged as the group's sum: joined steps of 1, 1 and 0.5 start at 2.5.
  const double start =
      isLength ? lanes.GetTotalLength(group) : lanes.values[size_t(cell.row)][size_t(group.first)];
  mDrag = {cell.row, cell.step, start};
  mWay = 0;
  // With the right button a click is enough to give all steps this one's value.
  return at.right && Drag(view, lanes, at, 0);
}

bool ArpGridHand::Drag(const ArpGridView& view, ArpLanes& lanes, const Point& at, float dY) {
  if (mRestoring) return Restore(view.CellAt(at.x, at.y), lanes, at.forAllSteps);
  if (mDrag.step < 0) return false;
  // dY grows downwards, the way upwards. Apply gets the whole way from the start, not the last
  // move; otherwise small moves would be lost when notes are rounded to semitones.
  mWay -= double(dY);
  mDrag.Apply(lanes, mWay, at.fine, at.forAllSteps);
  return true;
}

void ArpGridHand::Release() {
  // Only a press that began a drag leaves mDrag.step at 0 or above, so only such a press can be
  // followed by a second click.
  mReleased = mDrag.step >= 0 ? iplug::Now() : 0;
  mDrag.row = mDrag.step = -1;
  mRestoring = false;
}

void ArpGridHand::Cancel() {
  // Release may store the current time, so it has to be cleared afterwards.
  Release();
  mReleased = 0;
}

}  // namespace zarvine
