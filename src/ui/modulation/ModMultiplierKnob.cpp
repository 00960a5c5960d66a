#include "ui/modulation/ModMultiplierKnob.h"

#include <algorithm>
#include <cmath>

#include "plugin/GlobalLinks.h"
#include "plugin/Zarvine.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/modulation/ModIntensityOverlay.h"
#include "ui/oscillator/BlendModeButton.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/oscillator/ModulatorGainFader.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kAnchorHeight = 40, kBlendAnchorHeight = 36;
constexpr float kClosedRow = 25, kOpenRow = 37.5f;

// Sources of the player come first, then macros, then those of the oscillator.
int RankOf(const ModLinkEntry& link) {
  if (link.source == kSourceOscillators) return kSharedOsc + kOscillators;
  const ModSource source = FindModSource(link.source);
  if (source.IsOwn()) return 200 + source.row;
  return source.row >= 0 && source.row < kMacros ? 100 + source.row : source.row;
}

}  // namespace

ModMultiplierKnob::ModMultiplierKnob(const IRECT& r, int param, bool opensLeft)
    : IControl(r), mParam(param), mOpensLeft(opensLeft) {
  mDblAsSingleClick = true;
  mPaintedOnly = true;
}

void ModMultiplierKnob::OnAttached() {
  EditorOf(*this).multiplierKnobs.push_back(this);
  mOnBlendButton = dynamic_cast<BlendModeButton*>(target) != nullptr;
  mFader = dynamic_cast<ModulatorGainFader*>(target);
  isLinked = GetLinkMask(PluginOf(*this), mParam) != 0;
}

void ModMultiplierKnob::Changed() const { EditorOf(*this).modIntensityOverlay->SetDirty(false); }

// ---- What it lists ----

bool ModMultiplierKnob::IsPending() const {
  const LinkModeState& mode = EditorOf(*this).linkMode;
  return mode.hoveredTarget == mParam &&
         (mode.source == kSourceOscillators || CanAddLink(PluginOf(*this), mode.source, mParam));
}

std::vector<ModLinkEntry> ModMultiplierKnob::CollectLinks() const {
  std::vector<ModLinkEntry> links = GetLinks(PluginOf(*this), mParam);
  const int coming = IsPending() ? EditorOf(*this).linkMode.source : int(kNoSource);
  const auto isListed = [coming](const ModLinkEntry& link) {
    const bool isOscillator =
        link.source >= kSourceOscillator && link.source < kSourceOscillator + kOscillators;
    return link.source == coming || (coming == kSourceOscillators && isOscillator);
  };
  if (coming >= 0 && std::none_of(links.begin(), links.end(), isListed)) {
    links.push_back({coming, 0});
  }
  std::stable_sort(links.begin(), links.end(), [](const ModLinkEntry& a, const ModLinkEntry& b) {
    return RankOf(a) < RankOf(b);
  });
  return links;
}

// ---- Place ----

void ModMultiplierKnob::PlaceNearTarget() {
  if (!target) return;
  const IRECT& r = target->mRECT;
  IRECT place;
  if (IsMarker()) {
    const IRECT handle = LinkAreaOf(*target);
    const float width = kOpenRow * float(std::max<size_t>(CollectLinks().size(), 1));
    const float left =
        std::clamp(handle.CentreX() - width / 2, r.L + 2, std::max(r.R - width - 2, r.L + 2));
    place = {left, handle.B - 14, left + width, handle.B - 14 + kAnchorHeight};
  } else if (mOnBlendButton) {
    // Open it ends where the button begins, and beside it the recording button stays free.
    const float s = std::max(r.Height() / 21, 1.0f), top = r.T - 54 * s;
    place = {r.CentreX(), top, r.CentreX() + 190 * s, top + kBlendAnchorHeight * s};
  } else if (target->IsArpGrid()) {
    mOpensLeft = true;
    const float s = std::max(r.Height() / 124, 1.0f);
    place = {r.L - 2 * s, r.T + 50 * s, r.L + 188 * s, r.T + 90 * s};
  } else {
    // Beside the card of a gain, on the side away from the switches where there is room.
    const IRECT card = mFader ? mFader->Card() : r;
    const float s = std::max(card.Height() / 106, 1.0f), room = 66 * s, width = 190 * s;
    const bool prefersRight = mParam % kBlockSlots == kSlotBlendGain;
    mOpensLeft = prefersRight ? card.R + room > float(GetUI()->Width()) - PanelScroll::kBar
                              : card.L - room >= PanelScroll::kBar;
    const float left = mOpensLeft ? card.L - 6 * s : card.R + 6 * s;
    place = {left, card.T + 22 * s, left + width, card.T + (22 + kAnchorHeight) * s};
  }
  if (mRECT != place) SetTargetAndDrawRECTs(place);
}

IRECT ModMultiplierKnob::VisiblePart() const {
  const Editor& editor = EditorOf(*this);
  const float width = float(GetUI()->Width());
  const int tag = GetUI()->TagOf(this);
  if (tag >= kTagMacroPanelCompanion && tag < kTagMacroPanelCompanion + kMacros) {
    return {0, 0, width, float(GetUI()->Height()) - editor.Metrics().GetBottomInset()};
  }
  if (IsInBlock()) {  // between the panel's bars
    const IRECT& panel = editor.scrollControl->mRECT;
    // There is too little room for a list between the first button and the top bar.
    const bool rises = mOnBlendButton && IsOpen() && target->mRECT.T >= panel.T;
    return {panel.L, rises ? 0 : panel.T, panel.R - PanelScroll::kBar, panel.B - PanelScroll::kBar};
  }
  if (mParam < kParamMacro + kMacros) return {0, 0, width, editor.Metrics().GetTopPanelHeight()};
  return editor.fxOverlay->CardArea();
}

LinkDials ModMultiplierKnob::Measure() const {
  const float open = mOpenLevel;
  const float full = mOnBlendButton ? kBlendAnchorHeight : kAnchorHeight;
  const float s = std::max(mRECT.Height() / full, 1.0f);
  const float down = mOnBlendButton ? (1 - open) * 18 * s : 0;
  LinkDials dials;
  dials.links = CollectLinks();
  dials.rightToLeft = mOpensLeft;
  dials.scale = s;
  dials.open = open;
  dials.width = (kClosedRow + (kOpenRow - kClosedRow) * open) * s;
  const float width = dials.WholeWidth();
  dials.left = mRECT.L;
  if (IsMarker()) {
    dials.left = mRECT.CentreX() - width / 2;
  } else if (mOpensLeft) {
    dials.left -= width;
  }
  dials.left -= open * std::max(dials.left + width + 2 * s - VisiblePart().R, 0.0f);
  dials.left = std::max(dials.left, 2.0f);
  dials.ringY = mRECT.CentreY() + down;
  dials.crossY = mRECT.B + down + (mOnBlendButton ? 9 : 10) * s * open;
  dials.codeTop = mRECT.T - (mOnBlendButton ? 13 : 18) * s * open;
  dials.codeBottom = mRECT.T;
  if (mOnBlendButton) {
    dials.codeSize = 10;
    dials.radius = 8.5f;
    dials.thickness = 2.5f;
  }
  const float above = (mOnBlendButton ? 14 : 20) * s * open;
  const float below = (mOnBlendButton ? 18 : 20) * s * open;
  // Closed ones may stand close to each other.
  const float aside = (3 * open - 1) * s;
  dials.card = {dials.left - aside, mRECT.T + down - above, dials.left + width + aside,
                mRECT.B + down + below};
  return dials;
}

// ---- Opening ----

bool ModMultiplierKnob::IsInBlock() const { return GetParamSectionId(mParam) >= 0; }

bool ModMultiplierKnob::IsShown() const {
  if (mHide || (target && (target->IsHidden() || target->mRECT.IsEmpty()))) return false;
  if (mFader && !mFader->IsOpen()) return false;
  if (IsMarker()) return mPinned || IsPending() || mMouseIsOver;
  return isLinked || IsPending();
}

bool ModMultiplierKnob::WantsOpen() const {
  if (mDraggedSource >= 0 || mPinned || IsPending()) return true;
  return IsShown() && (mMouseIsOver || mFader || (mOnBlendButton && target->mMouseIsOver));
}

bool ModMultiplierKnob::Step() {
  if (mFader && mFader->IsOpen()) PlaceNearTarget();
  if (mPinned && mDraggedSource < 0) {
    float x = 0, y = 0;
    GetUI()->PointerPosition(x, y);
    const bool moved = std::fabs(x - mPinX) > 0.5f || std::fabs(y - mPinY) > 0.5f;
    if (moved && !IsHit(x, y)) Close();
  }
  return GlideOpen(mOpenLevel, WantsOpen());
}

void ModMultiplierKnob::Close() {
  if (!std::exchange(mPinned, false)) return;
  Highlight(kNoSource);
}

void ModMultiplierKnob::PinOpen() {
  PlaceNearTarget();
  GetUI()->PointerPosition(mPinX, mPinY);
  mPinned = true;
  Changed();
}

void ModMultiplierKnob::Toggle(float, float) {
  if (mPinned) {
    Close();
  } else if (isLinked) {
    PinOpen();
  }
}

// ---- Pointer ----

bool ModMultiplierKnob::IsHit(float x, float y) const {
  if (!IsShown() || !VisiblePart().Contains(x, y)) return false;
  const Editor& editor = EditorOf(*this);
  if (editor.IsBlockingOverlayVisible()) return false;
  if (IsInBlock() && editor.IsAnyOverlayOpen()) return false;
  return Measure().card.Contains(x, y);
}

// Lines lead from the source of a row to all else that it moves.
void ModMultiplierKnob::Highlight(int source) {
  Editor& editor = EditorOf(*this);
  LinkModeState& mode = editor.linkMode;
  if (mode.IsLinking() || mode.highlightedSource == source) return;
  mode.highlightedSource = source;
  mode.linkAnchor = {};
  editor.RedrawAll();
}

void ModMultiplierKnob::OnMouseOver(float x, float y, const IMouseMod& mod) {
  IControl::OnMouseOver(x, y, mod);
  if (mFader) mFader->HoverCompanion(true);
  Highlight(Measure().SourceAt(x, y));
}

void ModMultiplierKnob::OnMouseOut() {
  IControl::OnMouseOut();
  if (mFader) mFader->HoverCompanion(false);
  if (mDraggedSource < 0) Highlight(kNoSource);
  Changed();
}

void ModMultiplierKnob::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (TakeLinkPress(*this, mParam, x, y)) return;
  constexpr float kOpen = 0.75f;
  if (mOpenLevel < kOpen) {
    // A finger doesn't hover: its first touch opens the list.
    PinOpen();
    mPinX = x;
    mPinY = y;
    return;
  }
  bool onCross = false;
  const int source = Measure().SourceAt(x, y, &onCross);
  if (source < 0 || source == kSourceOscillators) return;
  Zarvine& plugin = PluginOf(*this);
  if (onCross) {
    SetLinkDepth(plugin, source, mParam, 0);
    return Changed();
  }
  if (mod.R) SetLinkDepth(plugin, source, mParam, 1);
  mDraggedSource = source;
  mDragDepth = GetLinkDepth(plugin, source, mParam);
  if (mod.touch == 0) GetUI()->HideMouseCursor(true, true);
  Changed();
}

void ModMultiplierKnob::OnMouseDrag(float, float, float dX, float dY, const IMouseMod& mod) {
  if (mDraggedSource < 0 || (dX == 0 && dY == 0)) return;
  const double depth = DragLinkDepth(mDragDepth, dX - dY, mod.S);
  Zarvine& plugin = PluginOf(*this);
  SetLinkDepth(plugin, mDraggedSource, mParam, depth);
  if (mod.A) {
    for (const ModLinkEntry& link : GetLinks(plugin, mParam)) {
      SetLinkDepth(plugin, link.source, mParam, depth);
    }
  }
  Changed();
}

void ModMultiplierKnob::OnMouseUp(float, float, const IMouseMod&) {
  if (std::exchange(mDraggedSource, int(kNoSource)) < 0) return;
  GetUI()->HideMouseCursor(false);
  Highlight(kNoSource);
  Changed();
}

void ModMultiplierKnob::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  ForwardMouseWheelToScroll(*this, x, y, mod, notches);
}

std::optional<int> ModMultiplierKnob::HintIdAt(float x, float y) const {
  constexpr int kLinkHints = 5000;
  const int source = Measure().SourceAt(x, y);
  return source < 0 ? mParam : kLinkHints + 100 * mParam + source;
}

// ---- Drawing, called by ModIntensityOverlay ----

void ModMultiplierKnob::DrawCard(IGraphics& g) const { Measure().DrawCard(g); }

void ModMultiplierKnob::DrawLinks(IGraphics& g) const {
  Measure().Draw(g, mMouseIsOver ? EditorOf(*this).linkMode.highlightedSource : int(kNoSource));
}

}  // namespace zarvine
