/*
 * Shows the links of one knob as small dials and lets the user set or remove them. CollectLinks
 * gathers the entries, Measure lays them out for the present state of opening, and both hit tests
 * and drawing use that same layout, so what is seen is what is hit. Step moves the opening on
 * while the pointer, a drag or an approaching source needs the list. Depths are written through
 * the shared Links object, which also holds the highlighted source and the link mode.
 */
#include "fxedition/ui/links/ModMultiplierKnob.h"

#include <algorithm>
#include <utility>

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/links/Links.h"
#include "fxedition/ui/links/ModulatableKnob.h"

namespace fxedition {

namespace {

constexpr float kClosedDial = 25, kOpenDial = 37.5f;

}  // namespace

ModMultiplierKnob::ModMultiplierKnob(const IRECT& r, int param, bool left)
    : IControl(r), opensLeft(left), mParam(param) {
  // A quick second press counts as a normal one, so crosses can be clicked and dials grabbed in
  // fast succession.
  mDblAsSingleClick = true;
  mPaintedOnly = true;
}

Links& ModMultiplierKnob::AllLinks() const { return *EditorOf(*this).links; }

void ModMultiplierKnob::OnAttached() {
  AllLinks().companions.push_back(this);
  // Finds the knob among those attached so far. Without a match mKnob stays null and IsShown keeps
  // the control hidden.
  for (ModulatableKnob* knob : AllLinks().knobs) {
    if (knob->GetParamIdx() == mParam) mKnob = knob;
  }
}

// ---- What it lists ----

bool ModMultiplierKnob::IsPending() const {
  const LinkModeState& mode = AllLinks().mode;
  return mode.hoveredTarget == mParam && CanLink(mode.source, mParam);
}

std::vector<ModLinkEntry> ModMultiplierKnob::CollectLinks() const {
  std::vector<ModLinkEntry> links = GetLinks(PluginOf(*this), mParam);
  const int coming = IsPending() ? AllLinks().mode.source : int(kNoSource);
  const auto isComing = [coming](const ModLinkEntry& link) { return link.source == coming; };
  // A source that is already linked keeps its entry and depth. Otherwise it is added at depth 0,
  // for show only: nothing is written to the tables.
  if (coming >= 0 && std::none_of(links.begin(), links.end(), isComing)) {
    links.push_back({coming, 0});
  }
  return links;
}

bool ModMultiplierKnob::IsShown() const {
  // Has to come first, because VisiblePart uses mKnob without a test of its own.
  if (mHide || !mKnob || mKnob->IsHidden()) return false;
  if (FxParamLayout::IsBlockParam(mParam) && EditorOf(*this).IsBoardShown()) return false;
  // The centre of the dial decides, so a knob scrolled more than half out of view loses its
  // companion.
  if (!VisiblePart().Contains(mKnob->Dial().CentreX(), mKnob->Dial().CentreY())) return false;
  return mKnob->LinkedSources().any() || IsPending();
}

// ---- Place ----

IRECT ModMultiplierKnob::VisiblePart() const {
  return mKnob->visiblePart.IsEmpty() ? GetUI()->Bounds() : mKnob->visiblePart;
}

LinkDials ModMultiplierKnob::Measure() const {
  LinkDials dials;
  dials.links = CollectLinks();
  dials.rightToLeft = opensLeft;
  dials.open = mOpen;
  // Grows with the opening: half open, a dial is 25 + 12.5 * 0.5 = 31.25 wide.
  dials.width = kClosedDial + (kOpenDial - kClosedDial) * mOpen;
  // Open, the list stays where it can be seen.
  const float width = dials.WholeWidth();
  const IRECT part = VisiblePart();
  dials.left = opensLeft ? mRECT.L - width : mRECT.L;
  // Shifts the list left by what sticks out on the right, in step with the opening. With left 100,
  // width 80 and the edge at 170, 12 are too many: half open it moves by 6, fully open by 12, to
  // end at 168.
  dials.left -= mOpen * std::max(dials.left + width + 2 - part.R, 0.0f);
  // Comes last, so the left edge wins when the list is wider than the visible part.
  dials.left = std::max(dials.left, part.L + 2);
  dials.ringY = mRECT.CentreY();
  dials.crossY = mRECT.B + 10 * mOpen;
  dials.codeTop = mRECT.T - 18 * mOpen;
  dials.codeBottom = mRECT.T;
  dials.card = {dials.left - 2, mRECT.T - 20 * mOpen, dials.left + width + 2, mRECT.B + 20 * mOpen};
  return dials;
}

// ---- Opening ----

bool ModMultiplierKnob::Step() {
  // The drag counts on its own, since the pointer may leave the card while a depth is being set.
  return GlideOpen(mOpen, (mMouseIsOver || mDraggedSource >= 0 || IsPending()) && IsShown());
}

// ---- Pointer ----

bool ModMultiplierKnob::IsHit(float x, float y) const {
  return IsShown() && VisiblePart().Contains(x, y) && Measure().card.Contains(x, y);
}

void ModMultiplierKnob::OnMouseOver(float x, float y, const IMouseMod& mod) {
  IControl::OnMouseOver(x, y, mod);
  AllLinks().Highlight(Measure().SourceAt(x, y));
}

void ModMultiplierKnob::OnMouseOut() {
  IControl::OnMouseOut();
  // During a drag the highlight stays on its dial; OnMouseUp clears it if the pointer is still
  // outside.
  if (mDraggedSource < 0) AllLinks().Highlight(kNoSource);
}

void ModMultiplierKnob::OnMouseDown(float x, float y, const IMouseMod& mod) {
  Links& links = AllLinks();
  bool onCross = false;
  const int source = Measure().SourceAt(x, y, &onCross);
  if (source < 0) return;
  // The link goes at once and no drag begins, so the cursor stays visible.
  if (onCross) return links.SetDepth(source, mParam, 0);
  if (mod.R) links.SetDepth(source, mParam, 1);
  mDraggedSource = source;
  // Read after the right button has set full depth, so a drag goes on from the new depth.
  mDepth = GetLinkDepth(PluginOf(*this), source, mParam);
  GetUI()->HideMouseCursor();
}

void ModMultiplierKnob::OnMouseDrag(float, float, float, float dY, const IMouseMod& mod) {
  if (mDraggedSource < 0 || dY == 0) return;
  // Window coordinates grow downwards, hence the minus: moving up raises the depth.
  AllLinks().SetDepth(mDraggedSource, mParam, DragLinkDepth(mDepth, -dY, mod.S));
}

void ModMultiplierKnob::OnMouseUp(float, float, const IMouseMod&) {
  // Ends the drag and tells whether there was one. A release after a cross or a miss leaves here,
  // as no cursor was hidden.
  if (std::exchange(mDraggedSource, int(kNoSource)) < 0) return;
  GetUI()->HideMouseCursor(false);
  if (!mMouseIsOver) AllLinks().Highlight(kNoSource);
}

void ModMultiplierKnob::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  EditorOf(*this).ScrollContent(x, y, mod, notches);
}

std::optional<int> ModMultiplierKnob::HintIdAt(float x, float y) const {
  constexpr int kLinkHints = 5000;
  const int source = Measure().SourceAt(x, y);
  return source < 0 ? mParam : kLinkHints + source;
}

// ---- Drawing, called by ModIntensityOverlay ----

void ModMultiplierKnob::DrawCard(IGraphics& g) const { Measure().DrawCard(g); }

void ModMultiplierKnob::DrawLinks(IGraphics& g) const {
  // The highlight is shared by the whole window, so it is shown here only while the pointer is on
  // this control.
  Measure().Draw(g, mMouseIsOver ? AllLinks().mode.highlightedSource : int(kNoSource));
}

}  // namespace fxedition
