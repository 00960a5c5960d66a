#include "framework/graphics/IControl.h"

#include <cassert>

#include "framework/core/Clock.h"
#include "framework/core/PluginBase.h"
#include "framework/core/UiLoop.h"
#include "framework/graphics/IGraphics.h"

namespace iplug::igraphics {

IControl::IControl(const IRECT& rect, int param, ActionFunction action)
    : mRECT(rect), mTargetRECT(rect), mSlots(1), mAction(std::move(action)) {
  mSlots[0].param = param;
}

IControl::~IControl() = default;

void IControl::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const int valIdx = GetValIdxForPos(x, y);
  if (valIdx < 0 || !GetParam(valIdx)) return OnMouseDown(x, y, mod);
  SetValueToDefault(valIdx);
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

void IControl::OnPopupMenuSelection(IPopupMenu* menu, int valIdx) {
  if (!menu || menu->ChosenIndex() < 0 || valIdx < 0 || valIdx >= SlotCount()) return;
  if (const IParam* param = GetParam(valIdx)) {
    SetValueFromUserInput(param->Normalize(menu->ChosenIndex()), valIdx);
  }
}

void IControl::SetValueFromUserInput(double value, int valIdx) {
  if (GetValue(valIdx) == value) return;
  SetValue(value, valIdx);
  SetDirty(true, valIdx);
}

void IControl::SetValueFromDelegate(double value, int valIdx) {
  if (GetValue(valIdx) == value) return;
  SetValue(value, valIdx);
  SetDirty(false);
}

void IControl::SetValueToDefault(int valIdx) {
  for (int i = 0; i < SlotCount(); ++i) {
    if (valIdx != -1 && valIdx != i) continue;
    if (const IParam* param = GetParam(i)) SetValueFromUserInput(param->DefaultNormalized(), i);
  }
}

void IControl::SetParamIdx(int param, int valIdx) {
  ValueSlot& slot = mSlots[size_t(valIdx)];
  if (slot.param == param) return;
  if (mGraphics) mGraphics->UnbindParameter(this, valIdx);
  slot.param = param;
  if (mGraphics) mGraphics->BindParameter(this, valIdx);
}

IParam* IControl::GetParam(int valIdx) const {
  return mDelegate ? mDelegate->GetParam(GetParamIdx(valIdx)) : nullptr;
}

void IControl::SetDirty(bool triggerAction, int valIdx) {
  mDirty.store(true, std::memory_order_relaxed);
  if (!triggerAction) return;
  assert(IsUiThread());
  for (int i = 0; i < SlotCount(); ++i) {
    if ((valIdx == -1 || valIdx == i) && GetParam(i)) {
      mDelegate->SendParameterValueFromUI(GetParamIdx(i), GetValue(i));
    }
  }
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
