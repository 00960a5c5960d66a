#include "ui/main/KeySplitOverlay.h"

#include <algorithm>

#include "plugin/Zarvine.h"
#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/shell/Editor.h"

namespace zarvine {

KeySplitOverlay::KeySplitOverlay(const IRECT& r) : IControl(r) { mDblAsSingleClick = true; }

bool KeySplitOverlay::IsActive() const {
  const Editor& editor = EditorOf(*this);
  return !IsHidden() && !editor.keyboardControl->IsHidden() && !editor.IsBlockingOverlayVisible();
}

std::vector<KeySplitBars::Bar> KeySplitOverlay::FindBars() const {
  if (!IsActive()) return {};
  const ForwardingKeyboardControl& keyboard = *EditorOf(*this).keyboardControl;
  const int low = keyboard.LowKey(), high = keyboard.HighKey();
  const float width = mRECT.Width() / float(high - low + 1);
  return mBars.Find(PluginOf(*this),
                    {mRECT.T + 2, mRECT.Height() - 4, 12, 22, 1, low, high,
                     [=, this](int key) { return mRECT.L + width * float(key - low); }});
}

int KeySplitOverlay::KeyAt(float x) const {
  const ForwardingKeyboardControl& keyboard = *EditorOf(*this).keyboardControl;
  const int low = keyboard.LowKey(), high = keyboard.HighKey();
  const float width = std::max(mRECT.Width() / float(high - low + 1), 1e-4f);
  return std::clamp(low + int((x - mRECT.L) / width), low, high);
}

bool KeySplitOverlay::IsHit(float x, float y) const {
  return mBars.IsDragging() || (mRECT.Contains(x, y) && KeySplitBars::At(FindBars(), x, y));
}

void KeySplitOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  const std::vector<KeySplitBars::Bar> bars = FindBars();
  const KeySplitBars::Bar* bar = KeySplitBars::At(bars, x, y);
  if (bar) mBars.Begin(PluginOf(*this), *bar, KeySplitBars::PartAt(*bar, x), KeyAt(x));
  SetDirty(false);
}

void KeySplitOverlay::OnMouseDrag(float x, float, float, float, const IMouseMod&) {
  mBars.Move(PluginOf(*this), KeyAt(x));
  SetDirty(false);
}

void KeySplitOverlay::OnMouseUp(float, float, const IMouseMod&) {
  mBars.End(PluginOf(*this));
  SetDirty(false);
}

void KeySplitOverlay::OnMouseOver(float x, float y, const IMouseMod&) {
  mBars.PointAt(*this, FindBars(), x, y);
}

void KeySplitOverlay::OnMouseOut() { mBars.Leave(*this); }

void KeySplitOverlay::Draw(IGraphics& g) {
  const std::vector<KeySplitBars::Bar> bars = FindBars();
  if (bars.empty()) return;
  g.FillRect({40, 0, 0, 0}, mRECT);
  mBars.Draw(g, bars);
}

}  // namespace zarvine
