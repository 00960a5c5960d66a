#include "fxedition/ui/block/BlockMenus.h"

#include <algorithm>
#include <cmath>

#include "dsp/SyncDivisionTable.h"
#include "framework/core/IParam.h"
#include "fxedition/engine/ZarvineFXDSP.h"
#include "fxedition/ui/block/BlocksPanel.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/LfoPicture.h"
#include "ui/kit/WavePicture.h"

namespace fxedition {

namespace {

// The texts of a parameter's values, with a tick at the present one.
void AddValues(IPopupMenu& menu, const IParam& param) {
  for (int i = 0; i < param.DisplayTextCount(); ++i) {
    menu.AddItem(param.DisplayTextAt(i), i, IPopupMenu::CheckedIf(i == param.Int()));
  }
}

}  // namespace

void MenuControl::OnMouseDown(float, float, const IMouseMod&) {
  mMenu.Clear();
  FillMenu(mMenu);
  EditorOf(*this).ShowMenu(*this, mMenu, mRECT);
}

// ---- Blend modes ----

BlendModeButton::BlendModeButton(const IRECT& r, int block)
    : MenuControl(r, block, FxParamLayout::Block(block, kSlotBlend)) {}

void BlendModeButton::FillMenu(IPopupMenu& menu) { AddValues(menu, *GetParam()); }

void BlendModeButton::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  if (mod.sideways) return EditorOf(*this).ScrollContent(x, y, mod, notches);
  const int steps = mWheel.Take(notches);
  if (steps == 0) return;
  const double mode = GetParam()->Int() + steps;
  SetValueFromUserInput(std::clamp(GetParam()->Normalize(mode), 0.0, 1.0));
}

void BlendModeButton::Draw(IGraphics& g) {
  const int mode = GetParam()->Int();
  if (mode > 0) {
    g.FillRoundRect({140, 180, 80, 255}, mRECT, 2);
    g.DrawRoundRect({200, 200, 120, 255}, mRECT, 2, 2);
  } else {
    g.FillRoundRect(IColor::Opaque(30, 30, 35), mRECT, 2);
  }
  g.DrawRoundRect(IColor::Opaque(80, 80, 90), mRECT, 2);
  std::string name = GetParam()->DisplayTextAt(mode);
  if (name == "HardLight") name = "HrdLight";
  if (name == "Difference") name = "Diff";
  DrawRaisedText(g, {.size = 15, .colour = IColor::Opaque(200, 200, 200), .font = "Roboto-Bold"},
                 name, mRECT, 1);
}

// ---- Targets ----

MultiTargetMenuControl::MultiTargetMenuControl(const IRECT& r, int block)
    : MenuControl(r, block, FxParamLayout::Block(block, kSlotSendTo)) {}

void MultiTargetMenuControl::FillMenu(IPopupMenu& menu) {
  menu.AddItem("Select Targets...", -1, IPopupMenu::kTitle);
  for (int b = 0; b < kBlocks; ++b) {
    const int checked = IPopupMenu::CheckedIf(Targets() >> b & 1);
    menu.AddItem("OSC " + std::to_string(b + 1), b, b == block ? IPopupMenu::kDisabled : checked);
  }
}

void MultiTargetMenuControl::OnPopupMenuSelection(IPopupMenu* menu) {
  const IPopupMenu::Item* chosen = menu ? menu->ChosenItem() : nullptr;
  if (!chosen || chosen->tag < 0) return;
  SetValueFromUserInput(GetParam()->Normalize(Targets() ^ 1 << chosen->tag));
}

void MultiTargetMenuControl::Draw(IGraphics& g) {
  DrawSendFace(g, mRECT, unsigned(Targets()), IsOn(kSlotFm) || IsOn(kSlotAm));
}

// ---- Waves ----

WaveformMenu::WaveformMenu(const IRECT& r, int block, int lfo)
    : MenuControl(r, block,
                  FxParamLayout::Block(block, lfo < 0 ? kSlotWaveform : LfoSlot(lfo, kLfoWave))),
      mLfo(lfo) {}

void WaveformMenu::FillMenu(IPopupMenu& menu) { AddValues(menu, *GetParam()); }

void WaveformMenu::OnPopupMenuSelection(IPopupMenu* menu) {
  if (!menu || !menu->ChosenItem()) return;
  MenuControl::OnPopupMenuSelection(menu);
  BlocksPanel& panel = *EditorOf(*this).blocks;
  GetParam()->Int() == kWaveCustom ? panel.DrawShape(block, mLfo) : panel.EndDrawing();
}

void WaveformMenu::OnIdleTick() {
  if (mLfo < 0) return;
  const double phase = PluginOf(*this).engines[size_t(block)]->lfoPhase[mLfo];
  if (std::abs(phase - mShownPhase) > 1e-6) SetDirty(false);
}

double WaveformMenu::LfoRate() const {
  const int slot = LfoSlot(mLfo, kLfoRate);
  if (!IsOn(LfoSlot(mLfo, kLfoSync))) return Value(slot);
  const ZarvineFX& effects = PluginOf(*this);
  const double knob = effects.GetParam(FxParamLayout::Block(block, slot))->Normalized();
  return effects.shownTempo / 60 / SyncDivisionAt(knob).beats;
}

void WaveformMenu::DrawLfo(IGraphics& g) {
  ZarvineFXDSP& engine = *PluginOf(*this).engines[size_t(block)];
  mShownPhase = engine.lfoPhase[mLfo];
  const int wave = GetParam()->Int();
  const double start = LfoShapeIsRandom(wave) ? 0 : Value(kSlotLfoStartPhase + mLfo) / 360;
  LfoPicture{.shape = wave,
             .drawn = &engine.Shape(mLfo),
             .phase = mShownPhase + start,
             .cycles = LfoPicture::CyclesFor(LfoRate()),
             .randomCounter = engine.lfoCycle[mLfo]}
      .Draw(g, mRECT);
}

void WaveformMenu::Draw(IGraphics& g) {
  std::lock_guard lock(PluginOf(*this).stateMutex);  // a host may load another drawing
  if (mLfo >= 0) {
    DrawLfo(g);
  } else {
    const auto& engine = *PluginOf(*this).engines[size_t(block)];
    WavePicture{GetParam()->Int(), Value(kSlotPulseWidth) / 100, engine.customWave}.Draw(g, mRECT);
  }
  const OscillatorPart shape{OscillatorPart::kShape, block, mLfo};
  if (shape.Takes(PluginOf(*this).copied)) DrawPasteHint(g, mRECT);
  if (!mMouseIsOver) return;
  g.FillRect(kAccentColour.WithAlpha(20), mRECT);
  g.DrawRect(kAccentColour, mRECT, 2);
}

}  // namespace fxedition
