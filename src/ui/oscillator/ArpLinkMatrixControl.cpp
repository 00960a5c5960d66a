#include "ui/oscillator/ArpLinkMatrixControl.h"

#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/shell/Editor.h"

namespace zarvine {

ArpLinkMatrixControl::ArpLinkMatrixControl(const IRECT& r, int oscillator)
    : BlockWidget(r), mOscillator(oscillator), mHeight(r.Height()) {
  mDblAsSingleClick = true;
}

int ArpLinkMatrixControl::LeaderOf(int oscillator) const {
  const int leader = PluginOf(*this).arpLink[size_t(oscillator)];
  return leader < 0 ? oscillator : leader;
}

// Two rows of four below the title.
IRECT ArpLinkMatrixControl::CellOf(int oscillator) const {
  constexpr float kTitle = 30, kPitch = 32, kHeight = 26;
  const float s = Scale(), width = mRECT.Width() / 4 - s;
  const float left = mRECT.L + width * float(oscillator % 4);
  const float top = mRECT.T + (kTitle + 3 + kPitch * float(oscillator / 4)) * s;
  return {left + 2 * s, top, left + width - 2 * s, top + kHeight * s};
}

int ArpLinkMatrixControl::CellAt(float x, float y) const {
  if (LeaderOf(mOscillator) != mOscillator) return -1;
  for (int o = 0; o < kOscillators; ++o) {
    if (CellOf(o).Grow(2 * Scale()).Contains(x, y)) return o;
  }
  return -1;
}

void ArpLinkMatrixControl::OnMouseDown(float x, float y, const IMouseMod&) {
  const int chosen = CellAt(x, y);
  if (chosen < 0) return;
  Zarvine& plugin = PluginOf(*this);
  const bool follows = chosen != mOscillator && LeaderOf(chosen) != mOscillator;
  plugin.RecordCompoundEdit([&] {
    plugin.arpLink[size_t(chosen)] = follows ? mOscillator : -1;
    if (follows) plugin.PasteParam(ParamIndex::Block(chosen, kSlotArpOn), 1);
    plugin.ApplyArpLinkChange();
  });
  plugin.requests.Ask(kRedrawPresetName | kRedrawAll);
}

void ArpLinkMatrixControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  BlockWidget::OnMouseOver(x, y, mod);
  const int cell = CellAt(x, y);
  if (cell == mHovered) return;
  mHovered = cell;
  SetDirty(false);
}

void ArpLinkMatrixControl::OnMouseOut() {
  BlockWidget::OnMouseOut();
  mHovered = -1;
}

void ArpLinkMatrixControl::Draw(IGraphics& g) {
  const float s = Scale();
  g.DrawText(Bold(18 * s, IColor::Opaque(200, 200, 200)), "ARP Link",
             {mRECT.L, mRECT.T, mRECT.R, mRECT.T + 25 * s});
  for (int o = 0; o < kOscillators; ++o) {
    const IRECT cell = CellOf(o);
    const bool lit = o == mOscillator || LeaderOf(o) == mOscillator || LeaderOf(mOscillator) == o;
    const bool hovered = o == mHovered;
    const IColor off = hovered ? IColor::Opaque(140, 140, 150) : kGreyColour;
    g.FillRect({100, 0, 0, 0}, cell.Move(2 * s, 2 * s));
    g.FillRect(lit ? kWhite : off, cell);
    if (hovered) g.FillRect({40, 255, 255, 255}, cell);
    g.DrawRect({60, 200, 200, 200}, cell, s);
    g.DrawText(Bold(14 * s, kBlack), std::to_string(o + 1), cell);
  }
}

}  // namespace zarvine
