#include "framework/graphics/IControl.h"

#include <cassert>

#include "framework/core/Clock.h"
#include "framework/core/PluginBase.h"
#include "framework/core/UiLoop.h"
#include "framework/graphics/IGraphics.h"

namespace iplug::igraphics {

IControl::IControl(const IRECT& rect, int param, ActionFunction action)
    : mRECT(rect), mTargetRECT(rect), mParam(param), mAction(std::move(action)) {}

IControl::~IControl() = default;

void IControl::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  if (!GetParam()) return OnMouseDown(x, y, mod);
  SetValueToDefault();
}

void IControl::OnMouseOver(float, float, const IMouseMod&) {
  if (mMouseIsOver) return;
  mMouseIsOver = true;
  SetDirty(false);
}

void IControl::OnMouseOut() {
  if (!mMouseIsOver) return;
  mMouseIsOver = false;
  SetDirty(false);
}

void IControl::OnDropMultiple(const std::vector<std::string>& paths) {
  if (!paths.empty()) OnDrop(paths.front());
}

void IControl::OnPopupMenuSelection(IPopupMenu* menu) {
  const IParam* param = GetParam();
  if (!param || !menu || menu->ChosenIndex() < 0) return;
  SetValueFromUserInput(param->Normalize(menu->ChosenIndex()));
}

void IControl::SetValueFromUserInput(double value) {
  if (GetValue() == value) return;
  SetValue(value);
  SetDirty(true);
}

void IControl::SetValueFromDelegate(double value) {
  if (GetValue() == value) return;
  SetValue(value);
  SetDirty(false);
}

void IControl::SetValueToDefault() {
  if (const IParam* param = GetParam()) SetValueFromUserInput(param->DefaultNormalized());
}

IParam* IControl::GetParam() const { return mDelegate ? mDelegate->GetParam(mParam) : nullptr; }

void IControl::SetDirty(bool triggerAction) {
  mDirty.store(true, std::memory_order_relaxed);
  if (!triggerAction) return;
  assert(IsUiThread());
  if (GetParam()) mDelegate->SendParameterValueFromUI(mParam, GetValue());
  if (const ActionFunction action = mAction) action(this);  // a copy: it may set another one
}

bool IControl::IsDirty() {
  if (!mAnimationFunc) return mDirty.load(std::memory_order_relaxed);
  const ActionFunction step = mAnimationFunc;  // a copy: it may end or replace itself
  step(this);
  return true;
}

void IControl::StartAnimation(ActionFunction step, int milliseconds) {
  mAnimationFunc = std::move(step);
  mAnimationStart = Now();
  mAnimationNs = std::max<int64_t>(int64_t(milliseconds) * 1'000'000, 1);
  if (mGraphics && mHide) ++mGraphics->mVisibilityChanges;  // it runs all the same
}

double IControl::AnimationProgress() const {
  return double(Now() - mAnimationStart) / double(mAnimationNs);
}

void IControl::OnEndAnimation() {
  mAnimationFunc = nullptr;
  SetDirty(false);
}

void IControl::Hide(bool hide) {
  if (mGraphics && hide != mHide) ++mGraphics->mVisibilityChanges;
  mHide = hide;
  SetDirty(false);
}

void IControl::SetTargetAndDrawRECTs(const IRECT& rect) {
  mRECT = mTargetRECT = rect;
  mMouseIsOver = false;
  OnResize();
}

}  // namespace iplug::igraphics
