#include "ui/main/PluginScrollControl.h"

#include <algorithm>
#include <cmath>

#include "framework/core/Clock.h"
#include "plugin/Zarvine.h"
#include "ui/modulation/MacroLinkOverlay.h"
#include "ui/modulation/ModIntensityOverlay.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/oscillator/ModulatorGainFader.h"
#include "ui/routing/FXOverlay.h"
#include "ui/routing/OscRoutingOverlay.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

namespace {

constexpr float kNotch = 30;       // layout units of the strip
constexpr float kClickTravel = 4;  // a longer way on a thumb is a drag
constexpr float kShortestThumb = 30;
constexpr int kGlideMs = 60'000;  // it ends when it has arrived

// Part `share` of a track, a thumb of `length` along it.
float ThumbStart(float from, float to, float length, float share) {
  return from + std::clamp(share, 0.0f, 1.0f) * (to - from - length);
}

}  // namespace

PluginScrollControl::PluginScrollControl(const IRECT& r) : IControl(r) {}

void PluginScrollControl::OnResize() {
  mScroll.SetView(mRECT);
  if (GetUI() && EditorOf(*this).scrollControl) UpdateChildLayout(true);
}

// ---- Children ----

void PluginScrollControl::UpdateChildLayout(bool force) {
  Editor& editor = EditorOf(*this);
  const bool covered = !editor.routingMatrixOverlay->IsHidden() ||
                       !editor.midiSeqOverlay->IsHidden() || !editor.fxOverlay->IsHidden();
  const IRECT visible = mScroll.zoom < 0 ? mRECT.Grow(50) : mScroll.Viewport();
  for (const PanelChild& child : editor.panelChildren) {
    IControl* control = child.control;
    // Companions and faders without a place of their own follow what they belong to.
    const bool floats = child.place.IsEmpty();
    const bool inZoom = mScroll.zoom < 0 || mScroll.zoom == child.section;
    const IRECT r = mScroll.Map(child.place);
    const bool shown =
        !covered && inZoom && (floats || visible.Intersects(r)) && editor.IsOnShownPage(child);
    if (control->IsHidden() == shown) control->Hide(!shown);
    if (floats || (!shown && !force)) continue;
    if (!force && control->mRECT == r) continue;
    if (control->mMouseIsOver) control->OnMouseOut();
    control->SetTargetAndDrawRECTs(r);
  }
  for (ModMultiplierKnob* companion : editor.multiplierKnobs) companion->PlaceNearTarget();
}

// ---- Moves ----

void PluginScrollControl::Glide() {
  SetDirty(false);
  if (mAnimationFunc) return;
  StartAnimation(
      [this](IControl*) {
        if (mScroll.Step()) FollowScroll();
        if (!mScroll.IsMoving()) OnEndAnimation();
      },
      kGlideMs);
}

void PluginScrollControl::FollowScroll() {
  Editor& editor = EditorOf(*this);
  UpdateChildLayout();
  editor.CloseTransients();
  for (IControl* layer :
       {static_cast<IControl*>(editor.macroLinkOverlay),
        static_cast<IControl*>(editor.oscRoutingOverlay), editor.scrollBackground,
        static_cast<IControl*>(editor.modIntensityOverlay), static_cast<IControl*>(this)}) {
    layer->SetDirty(false);
  }
}

void PluginScrollControl::ChangeZoom(int zoom) {
  mScroll.ZoomInto(zoom);
  UpdateChildLayout(true);
  EditorOf(*this).RedrawAll();
}

void PluginScrollControl::ToggleZoom(int section) {
  ChangeZoom(mScroll.zoom == section ? -1 : section);
}

void PluginScrollControl::ToggleZoomAt(float x, float y, int section) {
  ToggleZoom(section);
  mZoomX = x;
  mZoomY = y;
  mZoomTime = iplug::Now();
}

bool PluginScrollControl::IsSecondPress(float x, float y) const {
  constexpr float kReach = 12;
  constexpr int64_t kDoubleClick = 500'000'000;  // ns
  return mZoomTime > 0 && iplug::Now() - mZoomTime < kDoubleClick &&
         std::hypot(x - mZoomX, y - mZoomY) < kReach;
}

void PluginScrollControl::ScrollToOscillator(int oscillator) {
  if (oscillator < 0 || oscillator >= kOscillators) return;
  const int section = mScroll.Section();
  mScroll.MoveTo(kBlockPitch * float(oscillator), mScroll.TargetY());
  Glide();
  if (mScroll.zoom >= 0) ChangeZoom(oscillator * kBlockSections + section);
}

void PluginScrollControl::ScrollToSection(int section) {
  if (section < 0 || section >= kBlockSections) return;
  const int oscillator = mScroll.Oscillator();
  mScroll.MoveTo(mScroll.TargetX(), kSectionTops[section] - kStripTop);
  Glide();
  if (mScroll.zoom >= 0) ChangeZoom(oscillator * kBlockSections + section);
}

bool PluginScrollControl::AutoScrollNearEdges(float x, float y, float fromX, float fromY) {
  if (mScroll.zoom >= 0) {
    const float offset = mScroll.ZoomOffset(), most = mScroll.ZoomOverflow();
    const EdgeScroll::Motion motion =
        mEdges.Follow(mScroll.Viewport(), x, y, fromX, fromY,
                      {offset > 0.5f, offset < most - 0.5f, false, false});
    if (motion.speed == 0 || !mScroll.SetZoomOffset(offset + motion.y * motion.speed)) return false;
    FollowScroll();
    return true;
  }
  const EdgeScroll::Motion motion =
      mEdges.Follow(mRECT, x, y, fromX, fromY,
                    {mScroll.TargetY() > 0.5f, mScroll.TargetY() < mScroll.MostY() - 0.5f,
                     mScroll.TargetX() > 0.5f, mScroll.TargetX() < mScroll.MostX() - 0.5f});
  if (motion.speed == 0) return false;
  mScroll.MoveTo(mScroll.TargetX() + motion.x * motion.speed,
                 mScroll.TargetY() + motion.y * motion.speed);
  Glide();
  return true;
}

// ---- Parts ----

IRECT PluginScrollControl::OscillatorBar() const {
  if (mScroll.MostX() <= 0 && mScroll.zoom < 0) return {};
  return {mRECT.L, mRECT.B - PanelScroll::kBar, mRECT.R, mRECT.B};
}

IRECT PluginScrollControl::SectionBar() const {
  if (mScroll.MostY() <= 0 && mScroll.zoom < 0) return {};
  const IRECT below = OscillatorBar();
  return {mRECT.R - PanelScroll::kBar, mRECT.T, mRECT.R, below.IsAbsent() ? mRECT.B : below.T};
}

IRECT PluginScrollControl::OscillatorTab(int oscillator) const {
  const IRECT bar = OscillatorBar();
  const float width = bar.Width() / kOscillators, left = bar.L + width * float(oscillator);
  return {left + 1.5f, bar.T, left + width - 1.5f, bar.B - 1};
}

IRECT PluginScrollControl::SectionTab(int section) const {
  const IRECT bar = SectionBar();
  const float height = bar.Height() / kBlockSections, top = bar.T + height * float(section);
  return {bar.L + 1, top + 1.5f, bar.R - 1, top + height - 1.5f};
}

IRECT PluginScrollControl::OscillatorThumb() const {
  const IRECT bar = OscillatorBar();
  if (bar.IsAbsent() || mScroll.zoom >= 0) return {};
  const float length = std::max(kShortestThumb, bar.Width() * mRECT.Width() / kStripWidth);
  const float left = ThumbStart(bar.L, bar.R, length, mScroll.X() / mScroll.MostX());
  return {left, bar.T, left + length, bar.B - 2};
}

IRECT PluginScrollControl::SectionThumb() const {
  const IRECT bar = SectionBar();
  if (bar.IsAbsent() || mScroll.zoom >= 0) return {};
  const float length =
      std::max(kShortestThumb, bar.Height() * mRECT.Height() / PanelScroll::kContentHeight);
  const float top = ThumbStart(bar.T, bar.B, length, mScroll.Y() / mScroll.MostY());
  return {bar.L, top, bar.R - 2, top + length};
}

IRECT PluginScrollControl::ZoomThumb() const {
  const float overflow = mScroll.ZoomOverflow();
  if (overflow <= 0.01f) return {};
  const IRECT port = mScroll.Viewport();
  const float length =
      std::max(kShortestThumb, port.Height() * port.Height() / (port.Height() + overflow));
  const float top = ThumbStart(port.T, port.B, length, mScroll.ZoomOffset() / overflow);
  return {port.R - PanelScroll::kBar, top, port.R - 2, top + length};
}

IRECT PluginScrollControl::CloseButton() const {
  if (mScroll.zoom < 0) return {};
  const IRECT port = mScroll.Viewport();
  return {port.L + 8, port.T + 8, port.L + 38, port.T + 38};
}

int PluginScrollControl::OscillatorTabAt(float x, float y) const {
  const IRECT bar = OscillatorBar();
  if (!bar.Contains(x, y)) return -1;
  return std::clamp(int((x - bar.L) / (bar.Width() / kOscillators)), 0, kOscillators - 1);
}

int PluginScrollControl::SectionTabAt(float x, float y) const {
  const IRECT bar = SectionBar();
  if (!bar.Contains(x, y)) return -1;
  return std::clamp(int((y - bar.T) / (bar.Height() / kBlockSections)), 0, kBlockSections - 1);
}

std::optional<int> PluginScrollControl::HintIdAt(float x, float y) const {
  constexpr int kOscillatorHints = 50120, kSectionHints = 50130;
  if (const int tab = OscillatorTabAt(x, y); tab >= 0) return kOscillatorHints + tab;
  if (const int tab = SectionTabAt(x, y); tab >= 0) return kSectionHints + tab;
  return std::nullopt;
}

// ---- Pointer ----

bool PluginScrollControl::IsHit(float x, float y) const {
  if (IsHidden() || EditorOf(*this).IsAnyOverlayOpen()) return false;
  if (mPress != Press::kNone || IsSecondPress(x, y)) return true;
  return OscillatorTabAt(x, y) >= 0 || SectionTabAt(x, y) >= 0 || CloseButton().Contains(x, y) ||
         (mScroll.ZoomOverflow() > 0.01f && ZoomThumb().L <= x &&
          mScroll.Viewport().Contains(x, y));
}

void PluginScrollControl::BeginPan(float x, float y) {
  mPress = Press::kPan;
  mPressX = x;
  mPressY = y;
  mOffsetX = mScroll.X();
  mOffsetY = mScroll.zoom < 0 ? mScroll.Y() : mScroll.ZoomOffset();
}

void PluginScrollControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (IsSecondPress(x, y)) {
    mZoomTime = 0;
    return;
  }
  EditorOf(*this).CloseTransients();
  BeginPan(x, y);
  mTravel = 0;
  mPressedTab = -1;
  if (mod.A) return;
  mPress = Press::kNone;
  if (CloseButton().Contains(x, y)) return ToggleZoomAt(x, y, mScroll.zoom);
  if (const int tab = OscillatorTabAt(x, y); tab >= 0) {
    if (!OscillatorThumb().Contains(x, y)) return ScrollToOscillator(tab);
    mPress = Press::kOscillatorBar;
    mPressedTab = tab;
  } else if (const int part = SectionTabAt(x, y); part >= 0) {
    if (!SectionThumb().Contains(x, y)) return ScrollToSection(part);
    mPress = Press::kSectionBar;
    mPressedTab = part;
  } else if (mScroll.ZoomOverflow() > 0.01f) {
    mPress = Press::kZoomBar;
  }
}

void PluginScrollControl::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod&) {
  mTravel += std::abs(dX) + std::abs(dY);
  if (mTravel > kClickTravel) mPressedTab = -1;
  // How far the view goes when a thumb moves by a unit; none when the thumb fills its track.
  const auto gearing = [](float track, float thumb, float way) {
    return track > thumb ? way / (track - thumb) : 0;
  };
  const float wayX = x - mPressX, wayY = y - mPressY;
  float toX = mScroll.TargetX(), toY = mScroll.TargetY(), zoomOffset = mScroll.ZoomOffset();
  switch (mPress) {
    case Press::kNone:
      return;
    case Press::kPan:
      toX = mOffsetX - wayX;
      toY = mOffsetY - wayY;
      zoomOffset = mOffsetY - wayY;
      break;
    case Press::kOscillatorBar:
      toX = mOffsetX +
            wayX * gearing(OscillatorBar().Width(), OscillatorThumb().Width(), mScroll.MostX());
      break;
    case Press::kSectionBar:
      toY = mOffsetY +
            wayY * gearing(SectionBar().Height(), SectionThumb().Height(), mScroll.MostY());
      break;
    case Press::kZoomBar:
      zoomOffset = mOffsetY + wayY * gearing(mScroll.Viewport().Height(), ZoomThumb().Height(),
                                             mScroll.ZoomOverflow());
      break;
  }
  if (mScroll.zoom >= 0) {
    if (mScroll.SetZoomOffset(zoomOffset)) FollowScroll();
    return;
  }
  mScroll.MoveTo(toX, toY);
  Glide();
}

void PluginScrollControl::OnMouseUp(float, float, const IMouseMod&) {
  const Press press = std::exchange(mPress, Press::kNone);
  if (mPressedTab >= 0) {
    if (press == Press::kOscillatorBar) ScrollToOscillator(mPressedTab);
    if (press == Press::kSectionBar) ScrollToSection(mPressedTab);
  }
  SetDirty(false);
}

void PluginScrollControl::OnTouchCancelled(float, float, const IMouseMod&) {
  mPress = Press::kNone;  // or it would take the next click, wherever that is
}

void PluginScrollControl::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  Editor& editor = EditorOf(*this);
  if (!editor.fxOverlay->IsHidden()) return editor.fxOverlay->OnMouseWheel(x, y, mod, notches);
  const float way = notches * kNotch;
  if (mScroll.zoom >= 0) {
    if (mScroll.SetZoomOffset(mScroll.ZoomOffset() - way)) FollowScroll();
    return;
  }
  editor.CloseTransients();
  mScroll.MoveTo(mScroll.TargetX() - (mod.S ? way : 0), mScroll.TargetY() - (mod.S ? 0 : way));
  Glide();
}

void PluginScrollControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  const int before = HintIdAt(mPointerX, mPointerY).value_or(-1);
  mPointerX = x;
  mPointerY = y;
  if (HintIdAt(x, y).value_or(-1) != before || CloseButton().Contains(x, y)) SetDirty(false);
  IControl::OnMouseOver(x, y, mod);
}

void PluginScrollControl::OnMouseOut() {
  mPointerX = mPointerY = -1;
  IControl::OnMouseOut();
}

}  // namespace zarvine
