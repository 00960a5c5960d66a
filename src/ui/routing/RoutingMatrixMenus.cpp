// The menus of the routing matrix. What the pointer rests on is heard; it becomes a change of the
// user's when it is chosen.
#include <cmath>
#include <memory>

#include "dsp/BlendModes.h"
#include "engine/fx/FxStageEdits.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/Zarvine.h"
#include "ui/kit/FxPedalStyle.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace {

constexpr int kSpectralTag = 1000;  // and the modes behind it

}  // namespace

void RoutingMatrixOverlay::ShowWaveMenu(int oscillator, const IRECT& r) {
  const Zarvine& plugin = PluginOf(*this);
  const IParam& param = *plugin.GetParam(ParamIndex::Block(oscillator, kSlotWaveform));
  mMenu.Clear();
  for (int wave = 0; wave < param.DisplayTextCount(); ++wave) {
    if (wave == kWaveRandomSquare) continue;
    mMenu.AddItem(param.Display(wave), wave, IPopupMenu::CheckedIf(wave == param.Int()));
  }
  mMenuKind = Menu::kWave;
  mMenuOscillator = oscillator;
  RememberChoice();
  ShowPopupMenuForControl(*this, mMenu, r);
}

void RoutingMatrixOverlay::ShowBlendMenu(int oscillator, const IRECT& r) {
  mMenuKind = Menu::kBlend;
  mMenuOscillator = oscillator;
  RememberChoice();
  const int blend = int(std::lround(mSaved.blend));
  mMenu.Clear();
  for (int mode = 0; mode < kBlendSpectral; ++mode) {
    mMenu.AddItem(kBlendModeTexts[mode].name, mode, IPopupMenu::CheckedIf(mode == blend));
  }
  auto spectral = std::make_unique<IPopupMenu>();
  for (int mode = 0; mode < kSpectralBlendModeCount; ++mode) {
    spectral->AddItem(
        kSpectralBlendModeTexts[mode].name, kSpectralTag + mode,
        IPopupMenu::CheckedIf(blend == kBlendSpectral && mode == int(mSaved.spectral)));
  }
  mMenu.AddSubMenu(kBlendModeTexts[kBlendSpectral].name, std::move(spectral), -1,
                   IPopupMenu::CheckedIf(blend == kBlendSpectral));
  ShowPopupMenuForControl(*this, mMenu, r);
}

// The first pedal of each type that is in no stage.
void RoutingMatrixOverlay::ShowPedalMenu() {
  mMenu.Clear();
  unsigned types = 0;
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    const unsigned type = 1u << GetFxNodePedalType(node);
    if ((types & type) || IsPlaced(mStages, node)) continue;
    types |= type;
    mMenu.AddItem(GetFxPedalStyle(node).name, node);
  }
  if (mMenu.Count() == 0) return;
  mMenuKind = Menu::kPedal;
  const float left = mView.L - mScrollX + mZoom * (mRowsAt.x + mAddPedal.L);
  const float top = mView.T - mScrollY + mZoom * (mRowsAt.y + mAddPedal.T);
  ShowPopupMenuForControl(
      *this, mMenu,
      {left, top, left + mZoom * mAddPedal.Width(), top + mZoom * mAddPedal.Height()});
}

// ---- Listening ----

void RoutingMatrixOverlay::OnPopupMenuHover(IPopupMenu* menu) {
  const IPopupMenu::Item* item = menu ? menu->ChosenItem() : nullptr;
  if (!item || item->tag < 0 || mMenuKind == Menu::kPedal) return;
  Zarvine& plugin = PluginOf(*this);
  const int blend = ParamIndex::Block(mMenuOscillator, kSlotBlend);
  const int spectral = ParamIndex::PerOscSpectralBlend(mMenuOscillator);
  if (mMenuKind == Menu::kWave) {
    plugin.PasteParam(ParamIndex::Block(mMenuOscillator, kSlotWaveform), item->tag);
  } else if (item->tag >= kSpectralTag) {
    plugin.PasteParam(spectral, item->tag - kSpectralTag);
    plugin.PasteParam(blend, kBlendSpectral);
  } else {  // "Off" lets what was there be heard
    plugin.PasteParam(spectral, mSaved.spectral);
    plugin.PasteParam(blend, item->tag == kBlendOff ? mSaved.blend : item->tag);
  }
  SetDirty(false);
}

void RoutingMatrixOverlay::RememberChoice() {
  if (mMenuOscillator < 0) return;
  const Zarvine& plugin = PluginOf(*this);
  mSaved.wave = plugin.OwnParamValue(ParamIndex::Block(mMenuOscillator, kSlotWaveform));
  mSaved.blend = plugin.OwnParamValue(ParamIndex::Block(mMenuOscillator, kSlotBlend));
  mSaved.spectral = plugin.OwnParamValue(ParamIndex::PerOscSpectralBlend(mMenuOscillator));
  mSaved.modified = plugin.stateModified;
}

void RoutingMatrixOverlay::RestoreChoice() {
  if (mMenuKind == Menu::kNone || mMenuKind == Menu::kPedal) return;
  Zarvine& plugin = PluginOf(*this);
  if (mMenuKind == Menu::kWave) {
    plugin.PasteParam(ParamIndex::Block(mMenuOscillator, kSlotWaveform), mSaved.wave);
  } else {
    plugin.PasteParam(ParamIndex::PerOscSpectralBlend(mMenuOscillator), mSaved.spectral);
    plugin.PasteParam(ParamIndex::Block(mMenuOscillator, kSlotBlend), mSaved.blend);
  }
  plugin.stateModified = mSaved.modified;
  plugin.requests.Ask(kRedrawPresetName);
}

void RoutingMatrixOverlay::OnPopupMenuHoverEnd() { RestoreChoice(); }

void RoutingMatrixOverlay::OnPopupMenuSelection(IPopupMenu* menu) {
  const IPopupMenu::Item* item = menu ? menu->ChosenItem() : nullptr;
  if (item && item->tag >= 0) Choose(item->tag);
  mMenuKind = Menu::kNone;
  ReloadFromPlugin();
}

void RoutingMatrixOverlay::Choose(int tag) {
  Zarvine& plugin = PluginOf(*this);
  if (mMenuKind == Menu::kPedal) {
    return Arrange(PutInGap(plugin.pedals.Stages(), tag, kFxNodes));
  }
  RestoreChoice();
  if (mMenuKind == Menu::kWave) {
    return plugin.EditParam(ParamIndex::Block(mMenuOscillator, kSlotWaveform), tag);
  }
  plugin.RecordCompoundEdit([&] {
    if (tag >= kSpectralTag) {
      plugin.EditParam(ParamIndex::PerOscSpectralBlend(mMenuOscillator), tag - kSpectralTag);
    }
    plugin.EditParam(ParamIndex::Block(mMenuOscillator, kSlotBlend),
                     std::min<double>(tag, kBlendSpectral));
  });
}

}  // namespace zarvine
