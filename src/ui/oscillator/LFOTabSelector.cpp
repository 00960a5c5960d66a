#include "ui/oscillator/LFOTabSelector.h"

#include <algorithm>

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kHeight = 30, kSelectedShare = 0.34f, kShare = 0.22f;
constexpr float kHandle = 18, kHandleRoom = 45, kCopyButton = 14;

const IColor kWhite = IColor::Opaque(255, 255, 255), kBlack = IColor::Opaque(0, 0, 0);

IRECT SquareAt(float x, float y, float side) { return IRECT{x, y, x, y}.Grow(side / 2); }

}  // namespace

LFOTabSelector::LFOTabSelector(const IRECT& r, int oscillator)
    : BlockWidget(r), mOscillator(oscillator) {
  mDblAsSingleClick = true;
}

// ---- Places ----

float LFOTabSelector::Scale() const { return std::max(1.0f, mRECT.Height() / kHeight); }
int LFOTabSelector::Selected() const {
  return PluginOf(*this).panels.selectedLfo[size_t(mOscillator)];
}

IRECT LFOTabSelector::GetTab(int lfo) const {
  const float width = mRECT.Width();
  const float left =
      mRECT.L + width * (kShare * float(lfo) + (lfo > Selected() ? kSelectedShare - kShare : 0));
  const float share = lfo == Selected() ? kSelectedShare : kShare;
  return {left, mRECT.T + 2, left + width * share, mRECT.B - 2};
}

bool LFOTabSelector::HasHandle(int lfo) const {
  return GetTab(lfo).Width() > kHandleRoom * Scale();
}

IRECT LFOTabSelector::GetHandle(int lfo) const {
  const IRECT tab = GetTab(lfo);
  return SquareAt(tab.R - 18 * Scale(), tab.CentreY(), kHandle * Scale());
}

IRECT LFOTabSelector::GetCopyButton(int lfo) const {
  const IRECT tab = GetTab(lfo);
  const float s = Scale(), left = tab.L + 4 + s + (lfo == Selected() ? 58 : 40) * s;
  return SquareAt(left + kCopyButton / 2 * s, tab.CentreY(), kCopyButton * s);
}

LFOTabSelector::Place LFOTabSelector::PlaceAt(float x, float y) const {
  const float s = Scale();
  for (int lfo = 0; lfo < kLfos; ++lfo) {
    if (!GetTab(lfo).Contains(x, y)) continue;
    if (GetCopyButton(lfo).Grow(2 * s).Contains(x, y)) return {lfo, Part::kCopy};
    const bool onHandle = HasHandle(lfo) && GetHandle(lfo).Grow(3 * s).Contains(x, y);
    return {lfo, onHandle ? Part::kHandle : Part::kTab};
  }
  return {};
}

// ---- Pointer ----

void LFOTabSelector::OnMouseDown(float x, float y, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  const Place place = PlaceAt(x, y);
  switch (place.part) {
    case Part::kCopy:
      return CopyOrPaste(editor.plugin, {BlockPart::kLfos, mOscillator, place.lfo});
    case Part::kHandle:
      return mGesture.Press(*this, SourceOf(place.lfo), GetHandle(place.lfo), x, y);
    case Part::kTab:
      editor.plugin.panels.selectedLfo[size_t(mOscillator)] = place.lfo;
      editor.UpdateOscillatorSectionVisibility(mOscillator, true);
      return HighlightSource(*this, SourceOf(place.lfo), GetHandle(place.lfo), true);
    default:
      return;
  }
}

void LFOTabSelector::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  mGesture.Drag(x, y);
}

void LFOTabSelector::OnMouseUp(float x, float y, const IMouseMod&) { mGesture.Release(x, y); }
void LFOTabSelector::OnTouchCancelled(float, float, const IMouseMod&) { mGesture.Cancel(); }

void LFOTabSelector::OnMouseOver(float x, float y, const IMouseMod& mod) {
  BlockWidget::OnMouseOver(x, y, mod);
  const Place place = PlaceAt(x, y);
  if (place == mHovered) return;
  mHovered = place;
  SetDirty(false);
  if (place.lfo >= 0) HighlightSource(*this, SourceOf(place.lfo), GetHandle(place.lfo), true);
}

void LFOTabSelector::OnMouseOut() {
  BlockWidget::OnMouseOut();
  if (mHovered.lfo >= 0) HighlightSource(*this, SourceOf(mHovered.lfo), {}, false);
  mHovered = {};
}

// ---- Drawing ----

void LFOTabSelector::Draw(IGraphics& g) {
  for (int lfo = 0; lfo < kLfos; ++lfo) DrawTab(g, lfo);
}

void LFOTabSelector::DrawTab(IGraphics& g, int lfo) const {
  const float s = Scale();
  const bool selected = lfo == Selected();
  const IRECT tab = GetTab(lfo);
  const IColor colour = ModSourceColour(SourceOf(lfo)), hovered = IColor::Opaque(80, 80, 80);
  const auto dimmed = [](int part) { return int(float(part) / 1.4f); };
  const IColor fill =
      selected ? colour : IColor::Opaque(dimmed(colour.R), dimmed(colour.G), dimmed(colour.B));
  g.FillRect(fill, tab);
  g.DrawRect(IColor::Opaque(80, 60, 20), tab);
  g.DrawText({.size = (selected ? 15 : 12) * s,
              .colour = InkOn(fill),
              .font = "Roboto-Bold",
              .align = Align::Left},
             "LFO" + std::to_string(mOscillator + 1) + "-" + std::to_string(lfo + 1),
             {tab.L + 4 * s, tab.T, tab.R, tab.B});

  const auto button = [&](const IRECT& r, float radius, const IColor& face, const IColor& outline) {
    g.FillRoundRect({100, 0, 0, 0}, r.Move(2 * s, 2 * s), radius * s);
    g.FillRoundRect(face, r, radius * s);
    g.DrawRoundRect(outline, r, radius * s, s);
  };
  const auto letter = [&](const IRECT& r, const char* text, float size, const IColor& ink,
                          bool shadow) {
    const IText style{.size = size * s, .colour = ink, .font = "Roboto-Bold"};
    shadow ? DrawRaisedText(g, style, text, r, s) : g.DrawText(style, text, r);
  };

  if (HasHandle(lfo)) {
    const bool over = mHovered == Place{lfo, Part::kHandle};
    const IRECT handle = GetHandle(lfo);
    button(handle, 3, over ? hovered : colour, kWhite);
    letter(handle, "L", 11, kWhite, true);
  }
  const BlockPart part{BlockPart::kLfos, mOscillator, lfo};
  const Zarvine& plugin = PluginOf(*this);
  const bool copied = plugin.panels.copied == part, over = mHovered == Place{lfo, Part::kCopy};
  const IRECT copy = GetCopyButton(lfo);
  button(copy, 2,
         copied ? kWhite
         : over ? hovered
                : colour,
         copied ? kWhite : IColor{200, 200, 200, 200});
  letter(copy, TakesPaste(plugin, part) ? "P" : "C", 9, over && !copied ? kWhite : kBlack,
         over && !copied);
}

}  // namespace zarvine
