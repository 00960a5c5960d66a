#include "ui/shell/HintOverlay.h"

#include <algorithm>
#include <utility>

#include "framework/core/Clock.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/HelpRing.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/HintTexts.h"

namespace zarvine {

namespace {

constexpr int64_t kMs = 1'000'000;
constexpr int64_t kRingDelay = 750 * kMs;
constexpr float kNearBox = 24;  // layout units, on the pointer's way into the box

}  // namespace

// ---- The HELP button

class HintOverlay::HelpButton : public IControl {
 public:
  explicit HelpButton(HintOverlay& owner) : IControl({}), mOwner(owner) {
    mDblAsSingleClick = true;
  }

  // Beside the leftmost button of the corner, and only with them.
  void Place() {
    const PanelMetrics metrics = EditorOf(*this).Metrics();
    const IRECT next =
        metrics.CornerButton(metrics.hasFocus ? PanelMetrics::kUnfocus : PanelMetrics::kMidiSeq);
    constexpr float kNextWidth = 85, kFurthest = 70, kGap = 7.5f;
    const float scale = next.Width() / kNextWidth;
    const IRECT place{next.L - kFurthest * scale, next.T, next.L - kGap * scale, next.B};
    if (!mRECT.AlmostEquals(place)) SetTargetAndDrawRECTs(place);
    const bool hide = !IsShown(kTagScaleMenu) || !IsShown(kTagMidiSeq);
    if (hide != mHide) Hide(hide);
  }

  void Draw(IGraphics& g) override {
    const float s = std::max(mRECT.Height() / 22, 0.4f);
    const bool on = mOwner.IsHelpMode();
    g.FillRect(on ? IColor::Opaque(45, 65, 80) : IColor::Opaque(30, 30, 35), mRECT);
    g.DrawRect(on ? IColor{255, 150, 215, 250} : IColor{220, 130, 130, 140}, mRECT, 1.2f * s);
    g.DrawText(Bold(12 * s, kWhite), "HELP", mRECT);
  }
  void OnMouseDown(float, float, const IMouseMod&) override {
    mOwner.SetHelpMode(!mOwner.IsHelpMode());
  }

 private:
  bool IsShown(int tag) const {
    const IControl* control = GetUI()->GetControlWithTag(tag);
    return control && !control->IsHidden() &&
           control->IsHit(control->mRECT.CentreX(), control->mRECT.CentreY());
  }

  HintOverlay& mOwner;
};

// ---- Life

HintOverlay::HintOverlay(Zarvine& plugin) : mPlugin(plugin) {
  mIgnoreMouse = false;  // its box has buttons
  mDblAsSingleClick = true;
}

HintOverlay* HintOverlay::AttachTo(IGraphics& graphics, Zarvine& plugin) {
  auto* overlay = new HintOverlay(plugin);
  overlay->mButton = graphics.AttachControl(new HelpButton(*overlay), kTagHelp);
  overlay->mRing = graphics.AttachControl(new HelpRing);
  overlay->mRing->onMove = [overlay] { overlay->Clear(); };
  overlay->mRing->onClose = [overlay] { overlay->SetHelpMode(false); };
  return graphics.AttachControl(overlay);
}

bool HintOverlay::IsHelpMode() const { return !mRing->IsHidden(); }

void HintOverlay::SetHelpMode(bool on) {
  Clear();
  mRing->Place(GetUI()->Bounds());
  mRing->Hide(!on);
  mButton->SetDirty(false);
}

void HintOverlay::OnIdle() {
  const IRECT window = GetUI()->Bounds();
  if (mRECT != window) {
    SetTargetAndDrawRECTs(window);
    Clear();
  }
  mButton->Place();
  if (IsHelpMode()) {
    mRing->Place(window);
    return FollowRing();
  }
  const Settings& settings = mPlugin.settings;
  if (!settings.legacyHints || !settings.enableHints) return Clear();
  FollowPointer(GetHint, HintLook::Pointer(), int64_t(settings.hintDelay * float(kMs)));
}

// ---- What is explained

void HintOverlay::FollowRing() {
  const IGraphics& graphics = *GetUI();
  if (graphics.IsCaptured(this)) return;
  if (graphics.AnyCapture() && !graphics.IsCaptured(mRing)) return Clear();
  const float x = mRing->X(), y = mRing->Y();
  HintTarget target = FindHintTarget(graphics, x, y, GetHint, {this, mRing, mButton});
  if (target != mTarget) {
    Clear();
    mTarget = std::move(target);
  }
  if (mTarget.text.empty() || mIsWanted) return;
  if (mRestingSince == 0) mRestingSince = Now();
  if (Now() - mRestingSince < kRingDelay) return;
  const HintLook look = HintLook::Help(1 / std::max(graphics.DrawScale(), 0.01f));
  float top = 0, bottom = 0;
  mRing->FindRoom(2 * look.padding + look.lineHeight + look.footer, top, bottom);
  Show(LayOutHint(graphics, look, mTarget.text, x, y, top, bottom), x, y);
  mRing->ShowClose(false);
  mAlpha = 1;
}

// ---- The box

// The pointer may wander from the control into the box, and press there.
bool HintOverlay::KeepsBox(float x, float y) const {
  if (GetUI()->AnyCapture()) return GetUI()->IsCaptured(this);
  const bool onItsWay = IsFarFrom(x, y, mAnchorX, mAnchorY);
  return IsBoxShown() && mBox.rect.Grow(onItsWay ? kNearBox : 0).Contains(x, y);
}

void HintOverlay::Clear() {
  HintBubble::Clear();
  mRing->ShowClose(true);
}

bool HintOverlay::IsHit(float x, float y) const {
  if (!IsBoxShown()) return false;
  if (!IsHelpMode()) return mIsWanted && mBox.rect.Contains(x, y);
  return mBox.hide.Contains(x, y) || mBox.up.Contains(x, y) || mBox.down.Contains(x, y);
}

void HintOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  mScrolledAt = y;
  if (mBox.up.Contains(x, y)) Scroll(-1);
  if (mBox.down.Contains(x, y)) Scroll(1);
  if (!mBox.hide.Contains(x, y)) return;
  if (IsHelpMode()) return SetHelpMode(false);
  mPlugin.settings.enableHints = false;
  mPlugin.WriteSettingsFile();
  Clear();
}

void HintOverlay::OnMouseDrag(float, float y, float, float, const IMouseMod&) {
  if (mBox.IsEmpty()) return;
  const int lines = int((mScrolledAt - y) / mBox.look.lineHeight);
  if (lines == 0) return;
  mScrolledAt = y;
  Scroll(lines);
}

void HintOverlay::OnMouseWheel(float, float, const IMouseMod&, float d) {
  if (const int steps = mWheel.Take(d)) Scroll(-steps);
}

void HintOverlay::Scroll(int lines) {
  if (mBox.ScrollBy(lines)) SetDirty(false);
}

}  // namespace zarvine
