#include "ui/oscillator/BlendModeButton.h"

#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/oscillator/ModulatorGainFader.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace {

struct ModeName {
  const char *full, *brief;
};
constexpr ModeName kModes[] = {
    {"Off", "Off"},         {"Multiply", "Mult"}, {"Darken", "Darkn"},  {"Add", "Add"},
    {"Screen", "Scrn"},     {"Lighten", "Lghtn"}, {"Overlay", "Ovrly"}, {"HardLight", "H.Lght"},
    {"Difference", "Diff"}, {"Subtract", "Sub"},  {"AND", "AND"},       {"OR", "OR"},
    {"XOR", "XOR"},         {"NOT", "NOT"},       {"NAND", "NAND"},     {"NOR", "NOR"},
    {"XNOR", "XNOR"},       {"Greater", ">"},     {"Less", "<"},        {"Equal", "="},
    {"Gate", "Gate"},       {"Rectify", "Rect"},  {"Fold", "Fold"}};
constexpr ModeName kSpectralModes[] = {
    {"Subtract", "SSub"}, {"Multiply", "SMult"},   {"Darken", "SDark"},
    {"Add", "SAdd"},      {"Screen", "SScrn"},     {"Lighten", "SLght"},
    {"Overlay", "SOvrl"}, {"Hard Light", "SHard"}, {"Difference", "SDiff"}};
constexpr int kSpectral = int(std::size(kModes));  // the last value, with a menu of its own
constexpr int kSpectralTag = 1000;                 // of that menu's first entry

constexpr float kHeight = 21;
const IColor kLight = IColor::Opaque(150, 235, 175);

}  // namespace

BlendModeButton::BlendModeButton(const IRECT& r, int param)
    : IControl(r, param), mOscillator(param / kBlockSlots) {
  mDblAsSingleClick = true;
}

void BlendModeButton::OnAttached() {
  EditorOf(*this).blendModeButtons.push_back(this);
  EditorOf(*this).idleListeners.push_back(this);
}

// ---- Modes ----

BlendModeButton::Mode BlendModeButton::ModeOf(int oscillator) const {
  const Zarvine& plugin = PluginOf(*this);
  return {plugin.ParamValue(ParamIndex::Block(oscillator, kSlotBlend)),
          plugin.ParamValue(ParamIndex::PerOscSpectralBlend(oscillator))};
}

void BlendModeButton::SetMode(int oscillator, const Mode& mode) {
  Zarvine& plugin = PluginOf(*this);
  plugin.EditParam(ParamIndex::PerOscSpectralBlend(oscillator), mode.spectral);
  plugin.EditParam(ParamIndex::Block(oscillator, kSlotBlend), mode.blend);
  SetDirty(false);  // also when only the spectral mode changed
}

void BlendModeButton::Choose(int tag) {
  const bool spectral = tag >= kSpectralTag;
  for (int o = 0; o < kOscillators; ++o) {
    if (o != mOscillator && !mForAll) continue;
    SetMode(o, {double(spectral ? kSpectral : tag),
                spectral ? tag - kSpectralTag : mSavedModes[size_t(o)].spectral});
  }
}

void BlendModeButton::RememberModes() {
  const Zarvine& plugin = PluginOf(*this);
  for (int o = 0; o < kOscillators; ++o) {
    mSavedModes[size_t(o)] = {plugin.OwnParamValue(ParamIndex::Block(o, kSlotBlend)),
                              plugin.OwnParamValue(ParamIndex::PerOscSpectralBlend(o))};
  }
}

void BlendModeButton::RestoreModes() {
  for (int o = 0; o < kOscillators; ++o) {
    if (o == mOscillator || mForAll) SetMode(o, mSavedModes[size_t(o)]);
  }
}

// ---- Menu ----

void BlendModeButton::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (TakeLinkPress(*this, GetParamIdx(), x, y)) return;
  if (mod.touch != 0) gainFader->Pin(true);
  mForAll = IsForAllOscillators(*this, mod);
  RememberModes();

  const auto fill = [](IPopupMenu& menu, auto& modes, int firstTag, int current) {
    for (int i = 0; i < int(std::size(modes)); ++i) {
      menu.AddItem(modes[i].full, firstTag + i, IPopupMenu::CheckedIf(i == current));
    }
  };
  const Mode now = ModeOf(mOscillator);
  const int blend = int(std::lround(now.blend));
  const int flags = IPopupMenu::CheckedIf(blend == kSpectral);
  auto spectral = std::make_unique<IPopupMenu>();
  fill(*spectral, kSpectralModes, kSpectralTag, int(now.spectral));
  mMenu.Clear();
  fill(mMenu, kModes, 0, blend);
  mMenu.AddSubMenu("Spectral", std::move(spectral), -1, flags);
  ShowPopupMenuForControl(*this, mMenu, mRECT);
}

void BlendModeButton::OnPopupMenuHover(IPopupMenu* menu) {
  const IPopupMenu::Item* item = menu->ChosenItem();
  if (!item || item->tag < 0) return;
  item->tag == 0 ? RestoreModes() : Choose(item->tag);
}

void BlendModeButton::OnPopupMenuHoverEnd() { RestoreModes(); }

void BlendModeButton::OnPopupMenuSelection(IPopupMenu* menu) {
  const IPopupMenu::Item* item = menu ? menu->ChosenItem() : nullptr;
  if (!item || item->tag < 0) return;
  Choose(item->tag);
  if (item->tag == 0) gainFader->Pin(false);
}

void BlendModeButton::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  if (mod.sideways) return ForwardMouseWheelToScroll(*this, x, y, mod, notches);
  const double way = mWheel.Take(notches) * (mod.S ? 0.1 : 1);
  if (way == 0) return;
  const double blend = std::clamp(ModeOf(mOscillator).blend + way, 0.0, double(kSpectral));
  SetValueFromUserInput(blend / kSpectral);
  if (IsForAllOscillators(*this, mod)) SetParamOnAllOscillators(*this, GetValue());
}

// ---- Hover ----

void BlendModeButton::OnMouseOver(float x, float y, const IMouseMod& mod) {
  IControl::OnMouseOver(x, y, mod);
  gainFader->HoverAnchor(true);
  HoverLinkTarget(*this, GetParamIdx(), true);
}

void BlendModeButton::OnMouseOut() {
  IControl::OnMouseOut();
  gainFader->HoverAnchor(false);
  HoverLinkTarget(*this, GetParamIdx(), false);
}

bool BlendModeButton::IsHit(float x, float y) const {
  if (mHide || !IsVisibleInScrollArea(*this, y)) return false;
  const float s = std::max(mRECT.Height() / kHeight, 1.0f);
  IRECT r = mRECT.Grow(3 * s, 0);
  if (!gainFader->IsOpen()) r.B += 17 * s;
  return r.Contains(x, y);
}

// ---- Drawing ----

double BlendModeButton::ModulatedBlend() const {
  const double links =
      PluginOf(*this).engines[size_t(mOscillator)].ComputeModulatedParam(kSlotBlend);
  return std::clamp(ModeOf(mOscillator).blend + kSpectral * links, 0.0, double(kSpectral));
}

void BlendModeButton::OnIdleTick() {
  if (!mHide && std::abs(ModulatedBlend() - mShownBlend) > 0.005) SetDirty(false);
}

std::string BlendModeButton::ShortName(double blend) const {
  const size_t mode = size_t(std::lround(blend));
  if (mode < std::size(kModes)) return kModes[mode].brief;
  return kSpectralModes[size_t(ModeOf(mOscillator).spectral)].brief;
}

void BlendModeButton::Draw(IGraphics& g) {
  const IRECT& r = mRECT;
  const float s = r.Height() / kHeight;
  const double set = ModeOf(mOscillator).blend, now = ModulatedBlend();
  const bool on = now > 0.001, moves = std::abs(now - set) > 0.005;
  mShownBlend = now;
  if (on) {
    g.FillRoundRect(mMouseIsOver ? IColor::Opaque(78, 190, 118) : IColor::Opaque(38, 150, 84), r,
                    2 * s);
    g.DrawRoundRect(kLight, r.Grow(-0.5f * s), 2 * s, s);
  } else {
    g.FillRoundRect(mMouseIsOver ? IColor::Opaque(34, 92, 58) : IColor::Opaque(24, 42, 34), r,
                    2 * s);
    g.DrawRoundRect(IColor::Opaque(65, 115, 90), r.Grow(-0.5f * s), 2 * s, s);
  }

  const std::string name = ShortName(now);
  const IRECT line{r.L, r.T, r.R, r.B - 2 * s};
  DrawRaisedText(g, Bold(15 * s, IColor::Opaque(200, 200, 200)), name, line, s);

  const IRECT bar{r.L + 3 * s, r.B - 3.5f * s, r.R - 3 * s, r.B - 1.5f * s};
  const auto part = [&](const IColor& colour, double blend) {
    const float width = bar.Width() * float(blend / kSpectral);
    if (width > 0.5f) g.FillRoundRect(colour, {bar.L, bar.T, bar.L + width, bar.B}, s);
    return bar.L + width;
  };
  g.FillRoundRect(IColor::Opaque(8, 42, 26), bar, s);
  part(moves ? IColor::Opaque(88, 230, 130) : IColor::Opaque(105, 190, 125), now);
  const float base = part(IColor::Opaque(52, 135, 82), std::min(set, now));
  if (moves) g.DrawLine(IColor::Opaque(225, 255, 230), base, bar.T - s, base, bar.B + s, s);
}

}  // namespace zarvine
