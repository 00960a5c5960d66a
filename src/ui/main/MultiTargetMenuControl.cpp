#include "ui/main/MultiTargetMenuControl.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace {

constexpr int kRoutingMatrix = 100;  // tag of that entry; the others are oscillators

std::string LabelOf(unsigned targets) {
  const int count = std::popcount(targets);
  if (count > 1) return "MULT";
  return count == 0 ? "None" : "OSC " + std::to_string(std::bit_width(targets));
}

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

void MultiTargetMenuControl::OnPopupMenuSelection(IPopupMenu* menu, int) {
  const IPopupMenu::Item* chosen = menu ? menu->ChosenItem() : nullptr;
  if (!chosen || chosen->tag < 0) return;
  if (chosen->tag == kRoutingMatrix) return EditorOf(*this).ShowRoutingMatrix(mOscillator);
  SetValueFromUserInput(GetParam()->Normalize(Targets() ^ 1 << chosen->tag));
}

void MultiTargetMenuControl::Draw(IGraphics& g) {
  const float s = std::max(mRECT.Height() / 21, 1.0f);
  if (Targets() != 0 && PluginOf(*this).IsOscillatorRouted(mOscillator)) {
    g.FillRoundRect({140, 50, 255, 100}, mRECT, 2 * s);
    g.DrawRoundRect({200, 100, 255, 150}, mRECT, 2 * s, 2 * s);
  } else {
    g.FillRoundRect(IColor::Opaque(30, 30, 35), mRECT, 2 * s);
  }
  g.DrawRoundRect(IColor::Opaque(80, 80, 90), mRECT, 2 * s, s);
  const std::string label = LabelOf(unsigned(Targets()));
  DrawRaisedText(g,
                 {.size = 15 * s, .colour = IColor::Opaque(200, 200, 200), .font = "Roboto-Bold"},
                 label, mRECT, s);
}

}  // namespace zarvine
