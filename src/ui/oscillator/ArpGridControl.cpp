/*
 * Connects the steps of one oscillator's arpeggiator with the pointer and the screen. The
 * parameters hold the steps: a press or drag reads them into lanes, lets mHand change that copy
 * and writes back what differs. Draw notes the playing step and trigger place it showed, and the
 * idle tick repaints once the engine has moved on from them. While another oscillator leads, its
 * number replaces the grid and presses edit no steps, but links can still be dropped.
 */
#include "ui/oscillator/ArpGridControl.h"

#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kLinkStrip = 122;  // below the control's corner, at scale 1

}  // namespace

ArpGridControl::ArpGridControl(const IRECT& r, int oscillator)
    : BlockWidget(r), mOscillator(oscillator) {
  mDblAsSingleClick = true;  // it judges by itself, for fingers too
}

// Without joining the listeners OnIdleTick wouldn't be called, and the playing step would move on
// screen only when something else caused a repaint.
void ArpGridControl::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }
int ArpGridControl::LinkedParam() const { return ParamIndex::PerOscStepTrigger(mOscillator); }

ArpGridView ArpGridControl::View() const {
  constexpr float kHeight = ArpGridView::kHeight + 4;  // with the links below
  // Only the height sets the scale. The view is made anew for each call, so drawing and hit
  // testing agree after a resize.
  return {mRECT, mRECT.Height() / kHeight};
}

std::optional<int> ArpGridControl::HintIdAt(float x, float y) const {
  const ArpGridView::Cell cell = View().CellAt(x, y);
  if (!cell) return std::nullopt;
  return ParamIndex::Block(mOscillator, ArpLanes::SlotOf(cell.row, cell.step));
}

// ---- Values ----

ArpLanes ArpGridControl::ReadLanes() const {
  return ArpLanes::Read([&plugin = PluginOf(*this), this](int slot) {
    return plugin.ParamValue(ParamIndex::Block(mOscillator, slot));
  });
}

void ArpGridControl::WriteLanes(const ArpLanes& lanes) {
  Zarvine& plugin = PluginOf(*this);
  lanes.Write([&](int slot, double value) {
    const int param = ParamIndex::Block(mOscillator, slot);
    // Skipping equal values keeps an edit of one step from sending the parameters of all the
    // others. The lanes hold plain values, which are normalized on their way out.
    if (std::abs(plugin.ParamValue(param) - value) < 1e-9) return;
    plugin.SendParameterValueFromUI(param, plugin.GetParam(param)->Normalize(value));
  });
  // With false this is only a repaint, as the values have been sent above.
  SetDirty(false);
}

int ArpGridControl::Leader() const {
  const int leader = PluginOf(*this).arpLink[size_t(mOscillator)];
  // An oscillator that is linked to itself plays its own steps, so it counts as having no leader.
  return leader == mOscillator ? -1 : leader;
}

int ArpGridControl::PlayingStep() const {
  return PluginOf(*this).engines[size_t(mOscillator)].arpeggiator.currentStep;
}

double ArpGridControl::TriggerPlace() const {
  const Arpeggiator& arpeggiator = PluginOf(*this).engines[size_t(mOscillator)].arpeggiator;
  // The clamp below keeps real places within 0 to 1, so -1 can't be mistaken for one.
  if (!arpeggiator.stepTriggerLinked) return -1;
  return std::clamp(double(arpeggiator.stepTriggerValue), 0.0, 1.0);
}

void ArpGridControl::OnIdleTick() {
  // The comparison is with what was last drawn, not with the last tick, so slow movement adds up:
  // at 0.00004 a tick, the third tick repaints.
  if (mHide || (PlayingStep() == mShownStep && std::abs(TriggerPlace() - mShownTrigger) <= 1e-4)) {
    return;
  }
  SetDirty(false);
}

// ---- Pointer ----

ArpGridHand::Point ArpGridControl::PointAt(float x, float y, const IMouseMod& mod) const {
  return {x, y, mod.R, mod.S, IsForAllOscillators(*this, mod)};  // here: for all steps
}

void ArpGridControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  // The link press is tried before the leader is checked; the other way round, a grid that follows
  // another oscillator couldn't take links.
  if (TakeLinkPress(*this, LinkedParam(), x, y) || Leader() >= 0) return;
  ArpLanes lanes = ReadLanes();
  if (mHand.Press(View(), lanes, PointAt(x, y, mod))) WriteLanes(lanes);
}

void ArpGridControl::OnMouseDrag(float x, float y, float, float dY, const IMouseMod& mod) {
  // Read again with every move, so the drag works on the parameters as they are now and not as
  // they were at the press.
  ArpLanes lanes = ReadLanes();
  if (mHand.Drag(View(), lanes, PointAt(x, y, mod), dY)) WriteLanes(lanes);
}

void ArpGridControl::OnMouseUp(float, float, const IMouseMod&) { mHand.Release(); }
void ArpGridControl::OnTouchCancelled(float, float, const IMouseMod&) { mHand.Cancel(); }

void ArpGridControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  BlockWidget::OnMouseOver(x, y, mod);
  HoverLinkTarget(*this, LinkedParam(), true);
  const ArpGridView::Cell cell = View().CellAt(x, y);
  // Moving within one cell changes nothing on screen, so it costs no repaint.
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
  // Both are noted before the early return below. Otherwise a grid with a leader would differ from
  // its noted state at every tick and be repainted each time.
  mShownStep = PlayingStep();
  mShownTrigger = TriggerPlace();
  const ArpGridView view = View();
  if (Leader() >= 0) {
    g.FillRect(IColor::Opaque(6, 6, 9), mRECT);
    const IColor colour = IColor::Opaque(200, 180, 50);
    return g.DrawText(Bold(16 * view.scale, colour), "Linked to OSC" + std::to_string(Leader() + 1),
                      mRECT);
  }
  const int steps = int(PluginOf(*this).ParamValue(ParamIndex::Block(mOscillator, kSlotArpSteps)));
  view.Draw(g, ReadLanes(), {steps, mShownStep, mHovered});
  DrawLinks(g);
}

void ArpGridControl::DrawLinks(IGraphics& g) const {
  const float s = View().scale, left = View().StepLeft(0), right = mRECT.R;
  const float y = mRECT.T + kLinkStrip * s, middle = (left + right) / 2;
  g.DrawLine({90, 45, 50, 60}, left, y, right, y, 2.5f * s);
  g.DrawLine({160, 160, 170, 180}, middle, y - 1.5f * s, middle, y + 1.5f * s, 1.5f * s);
  const auto bar = [&](const IColor& colour, double depth) {
    // Bars grow from the middle to both sides by the size of the depth, whatever its sign: 0.5 and
    // -0.5 both cover the middle half of the strip, and anything beyond 1 just fills it.
    const float half = float(std::min(std::abs(depth), 1.0)) * (right - left) / 2;
    g.DrawLine(colour, middle - half, y, middle + half, y, 2.5f * s);
  };
  for (const ModLinkEntry& link : GetLinks(PluginOf(*this), LinkedParam())) {
    bar(ModSourceColour(link.source).WithAlpha(229), link.depth);
  }
  const LinkModeState& mode = EditorOf(*this).linkMode;
  const bool aimed = mode.IsLinking() && mode.hoveredTarget == LinkedParam();
  // The depth of a link that isn't made yet is unknown, so its preview fills the strip, at half
  // the opacity.
  if (aimed) bar(ModSourceColour(mode.source).WithAlpha(127), 1);
  // Drawn after the bars so that they don't cover it. A place of 0.25 stands a quarter of the way
  // from the left end of the strip.
  if (mShownTrigger >= 0) {
    const float x = left + (right - left) * float(mShownTrigger);
    g.DrawLine(kWhite, x, y - 2.5f * s, x, y + 2.5f * s, 2 * s);
    g.FillCircle({220, 255, 255, 255}, x, y, 2 * s);
  }
  if (aimed) g.DrawRect(ModSourceColour(mode.source), mRECT, 2.5f * s);
}

}  // namespace zarvine
