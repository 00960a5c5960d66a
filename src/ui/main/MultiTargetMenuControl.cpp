#include "ui/main/MultiTargetMenuControl.h"

#include <cmath>

#include "plugin/Zarvine.h"
#include "ui/kit/BlockButtons.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace {

constexpr int kRoutingMatrix = 100;  // tag of that entry; the others are oscillators

}  // namespace

MultiTargetMenuControl::MultiTargetMenuControl(const IRECT& r, int param)
    : BlockWidget(r, param), mOscillator(param / kBlockSlots) {
  mDblAsSingleClick = true;
}

int MultiTargetMenuControl::Targets() const {
  return int(std::lround(GetParam()->Plain(GetValue()))) & 0xFF;
}

void MultiTargetMenuControl::OnMouseDown(float, float, const IMouseMod&) {
  mMenu.Clear();
  mMenu.AddItem("Select Targets...", -1, IPopupMenu::kTitle);
  for (int o = 0; o < kOscillators; ++o) {
    const bool own = o == mOscillator, checked = Targets() >> o & 1;
    mMenu.AddItem("OSC " + std::to_string(o + 1), o,
                  own       ? IPopupMenu::kDisabled
                  : checked ? IPopupMenu::kChecked
                            : IPopupMenu::kNone);
  }
  mMenu.AddSeparator();
  mMenu.AddItem("Routing Matrix", kRoutingMatrix);
  EditorOf(*this).CloseTransients();
  ShowPopupMenuForControl(*this, mMenu, mRECT);
}

void MultiTargetMenuControl::OnPopupMenuSelection(IPopupMenu* menu) {
  const IPopupMenu::Item* chosen = menu ? menu->ChosenItem() : nullptr;
  if (!chosen || chosen->tag < 0) return;
  if (chosen->tag == kRoutingMatrix) return EditorOf(*this).ShowRoutingMatrix(mOscillator);
  SetValueFromUserInput(GetParam()->Normalize(Targets() ^ 1 << chosen->tag));
}

// Other switches decide whether what is sent is heard.
bool MultiTargetMenuControl::IsDirty() {
  return BlockWidget::IsDirty() || PluginOf(*this).IsOscillatorRouted(mOscillator) != mShownRouted;
}

void MultiTargetMenuControl::Draw(IGraphics& g) {
  mShownRouted = PluginOf(*this).IsOscillatorRouted(mOscillator);
  DrawSendFace(g, mRECT, unsigned(Targets()), mShownRouted);
}

}  // namespace zarvine
