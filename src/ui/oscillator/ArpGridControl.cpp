#include "ui/oscillator/ArpGridControl.h"

#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "framework/core/Clock.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "ui/kit/SourceColours.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

// At scale 1, from the control's corner.
constexpr float kHeight = 124, kLabels = 16, kJointRow = 20, kRow = 100.0f / 3, kLinkStrip = 122;

constexpr int64_t kSecondClick = 250'000'000;  // ns from the last release
constexpr float kSecondClickReach = 35;

const IColor kWhite = IColor::Opaque(255, 255, 255);

IText Bold(float size, const IColor& colour) {
  return {.size = size, .colour = colour, .font = "Roboto-Bold"};
}

}  // namespace

ArpGridControl::ArpGridControl(const IRECT& r, int oscillator)
    : BlockWidget(r), mOscillator(oscillator) {
  mDblAsSingleClick = true;  // it judges by itself, for fingers too
}

void ArpGridControl::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }
int ArpGridControl::LinkedParam() const { return ParamIndex::PerOscStepTrigger(mOscillator); }

// ---- Places ----

float ArpGridControl::Scale() const { return mRECT.Height() / kHeight; }

float ArpGridControl::StepLeft(int step) const {
  const float left = mRECT.L + kLabels * Scale();
  return left + (mRECT.R - left) / kArpSteps * float(step);
}

float ArpGridControl::RowTop(int row) const {
  return mRECT.T + (kJointRow + kRow * float(row)) * Scale();
}

ArpGridControl::Cell ArpGridControl::CellAt(float x, float y) const {
  const float place = (x - StepLeft(0)) / (StepLeft(1) - StepLeft(0));
  if (!mRECT.Contains(x, y) || place < 0) return {};
  if (y < RowTop(0)) {
    const int joint = int(place + 0.5f) - 1;
    return joint >= 0 && joint < kArpSteps - 1 ? Cell{kJoints, joint} : Cell{};
  }
  const int row = int((y - RowTop(0)) / (kRow * Scale()));
  return row < ArpLanes::kRows && place < kArpSteps ? Cell{row, int(place)} : Cell{};
}

std::optional<int> ArpGridControl::HintIdAt(float x, float y) const {
  const Cell cell = CellAt(x, y);
  return cell ? std::optional(ParamOf(cell)) : std::nullopt;
}

// ---- Values ----

int ArpGridControl::ParamOf(const Cell& cell) const {
  return ParamIndex::Block(mOscillator, kSlotStepGate + cell.row * kArpSteps + cell.step);
}

ArpLanes ArpGridControl::ReadLanes() const {
  const Zarvine& plugin = PluginOf(*this);
  ArpLanes lanes;
  for (int step = 0; step < kArpSteps; ++step) {
    for (int row = 0; row < ArpLanes::kRows; ++row) {
      lanes.values[size_t(row)][size_t(step)] = plugin.ParamValue(ParamOf({row, step}));
    }
    lanes.joined[size_t(step)] = plugin.ParamValue(ParamOf({kJoints, step})) > 0.5;
  }
  return lanes;
}

void ArpGridControl::WriteLanes(const ArpLanes& lanes) {
  Zarvine& plugin = PluginOf(*this);
  const auto write = [&](const Cell& cell, double value) {
    const int param = ParamOf(cell);
    if (std::abs(plugin.ParamValue(param) - value) < 1e-9) return;
    plugin.SendParameterValueFromUI(param, plugin.GetParam(param)->Normalize(value));
  };
  for (int step = 0; step < kArpSteps; ++step) {
    for (int row = 0; row < ArpLanes::kRows; ++row) {
      write({row, step}, lanes.values[size_t(row)][size_t(step)]);
    }
    write({kJoints, step}, lanes.joined[size_t(step)]);
  }
  SetDirty(false);
}

void ArpGridControl::Restore(const Cell& cell, const IMouseMod& mod) {
  if (!cell || cell.row == kJoints) return;
  ArpLanes lanes = ReadLanes();
  const double value = ArpLanes::kDefaults[cell.row];
  if (IsForAllOscillators(*this, mod)) {  // here: for all steps
    lanes.SetAll(cell.row, value);
  } else {
    lanes.SetGroup(cell.row, lanes.GroupOf(cell.step), value);
  }
  WriteLanes(lanes);
}

int ArpGridControl::Leader() const {
  const int leader = PluginOf(*this).arpLink[size_t(mOscillator)];
  return leader == mOscillator ? -1 : leader;
}

int ArpGridControl::PlayingStep() const {
  return PluginOf(*this).engines[size_t(mOscillator)].arpeggiator.currentStep;
}

double ArpGridControl::TriggerPlace() const {
  const Arpeggiator& arpeggiator = PluginOf(*this).engines[size_t(mOscillator)].arpeggiator;
  if (!arpeggiator.stepTriggerLinked) return -1;
  return std::clamp(double(arpeggiator.stepTriggerValue), 0.0, 1.0);
}

void ArpGridControl::OnIdleTick() {
  if (mHide || (PlayingStep() == mShownStep && std::abs(TriggerPlace() - mShownTrigger) <= 1e-4)) {
    return;
  }
  SetDirty(false);
}

// ---- Pointer ----

void ArpGridControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  mDrag.row = mDrag.step = -1;
  mRestoring = false;
  if (TakeLinkPress(*this, LinkedParam(), x, y)) return;
  const Cell cell = CellAt(x, y);
  if (!cell || Leader() >= 0) return;
  ArpLanes lanes = ReadLanes();
  if (cell.row == kJoints) {
    lanes.ToggleJoint(cell.step);
    return WriteLanes(lanes);
  }
  const bool again = !mod.R && mReleased > 0 && Now() - mReleased < kSecondClick &&
                     std::hypot(x - mPressX, y - mPressY) <= kSecondClickReach;
  mReleased = 0;
  mPressX = x;
  mPressY = y;
  if (again) {
    mRestoring = true;
    return Restore(cell, mod);
  }
  const ArpLanes::Group group = lanes.GroupOf(cell.step);
  const bool isLength = cell.row == ArpLanes::kLength;
  const double start =
      isLength ? lanes.GetTotalLength(group) : lanes.values[size_t(cell.row)][size_t(group.first)];
  mDrag = {cell.row, cell.step, start};
  mWay = 0;
  // With the right button a click is enough to give all steps this one's value.
  if (mod.R) OnMouseDrag(x, y, 0, 0, mod);
}

void ArpGridControl::OnMouseDrag(float x, float y, float, float dY, const IMouseMod& mod) {
  if (mRestoring) return Restore(CellAt(x, y), mod);
  if (mDrag.step < 0) return;
  mWay -= double(dY);
  ArpLanes lanes = ReadLanes();
  mDrag.Apply(lanes, mWay, mod.S, IsForAllOscillators(*this, mod));
  WriteLanes(lanes);
}

void ArpGridControl::OnMouseUp(float, float, const IMouseMod&) {
  mReleased = mDrag.step >= 0 ? Now() : 0;
  mDrag.row = mDrag.step = -1;
  mRestoring = false;
}

void ArpGridControl::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  OnMouseUp(x, y, mod);
  mReleased = 0;
}

void ArpGridControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  BlockWidget::OnMouseOver(x, y, mod);
  HoverLinkTarget(*this, LinkedParam(), true);
  const Cell cell = CellAt(x, y);
  if (cell == mHovered) return;
  mHovered = cell;
  SetDirty(false);
}

void ArpGridControl::OnMouseOut() {
  BlockWidget::OnMouseOut();
  HoverLinkTarget(*this, LinkedParam(), false);
  mHovered = {};
}

// ---- Drawing ----

void ArpGridControl::Draw(IGraphics& g) {
  const float s = Scale();
  mShownStep = PlayingStep();
  mShownTrigger = TriggerPlace();
  g.FillRect(IColor::Opaque(20, 20, 30), mRECT);
  if (Leader() >= 0) {
    g.FillRect({180, 0, 0, 0}, mRECT);
    return g.DrawText(Bold(16 * s, IColor::Opaque(200, 180, 50)),
                      "Linked to OSC" + std::to_string(Leader() + 1), mRECT);
  }
  const ArpLanes lanes = ReadLanes();
  const int steps = int(PluginOf(*this).ParamValue(ParamIndex::Block(mOscillator, kSlotArpSteps)));
  DrawJoints(g, lanes, steps);
  const char* const labels[] = {"L", "T", "V"};
  for (int row = 0; row < ArpLanes::kRows; ++row) {
    g.DrawText(Bold(12 * s, {150, 200, 200, 200}), labels[row],
               {mRECT.L, RowTop(row), StepLeft(0), RowTop(row + 1)});
  }
  for (int step = 0; step < kArpSteps; ++step) DrawStep(g, lanes, step, step < steps);
  DrawLinks(g);
}

void ArpGridControl::DrawJoints(IGraphics& g, const ArpLanes& lanes, int steps) const {
  const float s = Scale(), bottom = RowTop(0);
  g.FillRect({200, 30, 35, 40}, {mRECT.L, mRECT.T, mRECT.R, bottom});
  for (int step = 0; step + 1 < steps; ++step) {
    const float x = StepLeft(step + 1);
    const IRECT box{x - 12 * s, mRECT.T, x + 12 * s, bottom};
    const bool hovered = mHovered == Cell{kJoints, step};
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

void ArpGridControl::DrawStep(IGraphics& g, const ArpLanes& lanes, int step, bool active) const {
  const float s = Scale();
  const IRECT column{StepLeft(step), RowTop(0), StepLeft(step + 1), RowTop(ArpLanes::kRows)};
  if (!active) g.FillRect({150, 0, 0, 0}, column);
  g.DrawRect(active ? IColor::Opaque(60, 60, 80) : IColor::Opaque(30, 30, 40), column, s);

  const bool joined = step < kArpSteps - 1 && lanes.joined[size_t(step)];
  const bool joinedBefore = lanes.IsJoinedToPrevious(step);
  const auto cell = [&](int row) {
    IRECT r = IRECT{column.L, RowTop(row), column.R, RowTop(row + 1)}.Grow(-2 * s);
    if (joined) r.R += 2 * s;
    if (joinedBefore) r.L -= 2 * s;
    return r;
  };
  const auto value = [&](int row) { return float(lanes.values[size_t(row)][size_t(step)]); };
  const auto shade = [active](const IColor& lit, const IColor& resting) {
    return active ? lit : resting.WithAlpha(102);
  };

  const IRECT length = cell(ArpLanes::kLength);
  const float sounding = value(ArpLanes::kLength);
  if (sounding > 0.001f) {
    const float share = joined && sounding > 0.99f ? 1 : sounding;
    g.FillRect(shade(IColor::Opaque(100, 255, 100), IColor::Opaque(70, 200, 70)),
               {length.L, length.T, length.L + length.Width() * share, length.B});
  }

  const IRECT note = cell(ArpLanes::kNote);
  const float semitones = value(ArpLanes::kNote), middle = note.CentreY();
  g.DrawLine(active ? IColor{100, 255, 255, 255} : IColor{50, 150, 150, 100}, note.L, middle,
             note.R, middle, s);
  const float end = middle - note.Height() / 2 * semitones / 24;
  g.FillRect(shade(IColor::Opaque(100, 200, 255), IColor::Opaque(60, 160, 240)),
             {note.L, std::min(middle, end), note.R, std::max(middle, end)});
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
  if (step == mShownStep) g.DrawRect(IColor::Opaque(255, 230, 50), column.Grow(-s), 2 * s);
  if (mHovered.step == step && mHovered.row != kJoints) {
    g.DrawRect({250, 255, 255, 255}, cell(mHovered.row), 2 * s);
  }
}

void ArpGridControl::DrawLinks(IGraphics& g) const {
  const float s = Scale(), left = StepLeft(0), right = mRECT.R;
  const float y = mRECT.T + kLinkStrip * s, middle = (left + right) / 2;
  g.DrawLine({90, 45, 50, 60}, left, y, right, y, 2.5f * s);
  g.DrawLine({160, 160, 170, 180}, middle, y - 1.5f * s, middle, y + 1.5f * s, 1.5f * s);
  const auto bar = [&](const IColor& colour, double depth) {
    const float half = float(std::min(std::abs(depth), 1.0)) * (right - left) / 2;
    g.DrawLine(colour, middle - half, y, middle + half, y, 2.5f * s);
  };
  for (const ModLinkEntry& link : GetLinks(PluginOf(*this), LinkedParam())) {
    bar(ModSourceColour(link.source).WithAlpha(229), link.depth);
  }
  const LinkModeState& mode = EditorOf(*this).linkMode;
  const bool aimed = mode.IsLinking() && mode.hoveredTarget == LinkedParam();
  if (aimed) bar(ModSourceColour(mode.Source()).WithAlpha(127), 1);
  if (mShownTrigger >= 0) {
    const float x = left + (right - left) * float(mShownTrigger);
    g.DrawLine(kWhite, x, y - 2.5f * s, x, y + 2.5f * s, 2 * s);
    g.FillCircle({220, 255, 255, 255}, x, y, 2 * s);
  }
  if (aimed) g.DrawRect(ModSourceColour(mode.Source()), mRECT, 2.5f * s);
}

}  // namespace zarvine
