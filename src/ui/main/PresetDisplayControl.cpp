#include "ui/main/PresetDisplayControl.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "persistence/presets/PresetLibrary.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/kit/CompactButton.h"
#include "ui/kit/CompactIcons.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/PresetField.h"
#include "ui/main/TopBarButtons.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

// Parts, by their hints.
constexpr int kName = -1, kRescan = 50100, kFx = 50101, kPanic = 50102, kSettings = 50103,
              kSpectrum = 50104, kPrevious = 50105, kNext = 50106;
constexpr int kButtons[] = {kSettings, kSpectrum, kPanic, kRescan, kFx};

constexpr int kBadgeFrames = 200, kSpinFrames = 40;
constexpr float kSwipe = 20;  // layout units
constexpr int kDoubleClickMs = 300;

const IColor kGround = IColor::Opaque(30, 30, 30);
const IColor kGreen = IColor::Opaque(80, 255, 120);

}  // namespace

PresetDisplayControl::PresetDisplayControl(const IRECT& r) : IControl(r) {
  mTextEntryLength = 30;
  mDblClickMs = kDoubleClickMs;
}

// ---- Parts

bool PresetDisplayControl::IsFull() const { return PluginOf(*this).settings.hideTopPanel == 0; }
float PresetDisplayControl::Scale() const { return CompactScale(mRECT); }

IRECT PresetDisplayControl::Arrows() const {
  return PresetArrows({.field = mRECT, .right = 0, .full = IsFull()});
}

IRECT PresetDisplayControl::Button(int place) const {
  constexpr float kWidth = 32.5f, kPitch = 37;
  const float left = mRECT.R - 204 + kPitch * float(place);
  return {left, mRECT.T + 4, left + kWidth, mRECT.B - 4};
}

float PresetDisplayControl::NameRight() const {
  return IsFull() ? Button(0).L - 6 : Arrows().L - 4;
}

int PresetDisplayControl::HitTestPart(float x, float y) const {
  for (int place = 0; IsFull() && place < int(std::size(kButtons)); ++place) {
    if (Button(place).Contains(x, y)) return kButtons[place];
  }
  if (x < Arrows().L - 2) return kName;
  return y < mRECT.CentreY() ? kPrevious : kNext;
}

std::optional<int> PresetDisplayControl::HintIdAt(float x, float y) const {
  return HitTestPart(x, y);
}

// ---- Pointer

void PresetDisplayControl::OnMouseOver(float x, float y, const IMouseMod&) {
  const int part = HitTestPart(x, y);
  if (std::exchange(mHovered, part) != part) SetDirty(false);
}

void PresetDisplayControl::OnMouseOut() {
  if (std::exchange(mHovered, kName) != kName) SetDirty(false);
}

void PresetDisplayControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  Editor& editor = EditorOf(*this);
  switch (HitTestPart(x, y)) {
    case kPrevious:
      return Step(false);
    case kNext:
      return Step(true);
    case kSettings:
      return editor.ToggleSettingsOverlay();
    case kSpectrum:
      return editor.ToggleSpectrometer();
    case kPanic:
      return editor.Panic();
    case kRescan:
      return Rescan();
    case kFx:
      return editor.PressFxButton(mod.A);
    default:
      mPress = {.held = true, .x = x, .y = y};
      mClick.Stop();
  }
}

void PresetDisplayControl::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  mPress.moved |= std::abs(x - mPress.x) > kSwipe || std::abs(y - mPress.y) > kSwipe;
}

void PresetDisplayControl::OnMouseUp(float x, float y, const IMouseMod&) {
  const auto press = std::exchange(mPress, {});
  if (!press.held) return;
  if (!press.moved) {
    mClick.Start(int64_t(kDoubleClickMs) * 1'000'000, [this] {
      mClick.Stop();
      if (!IsHidden()) mMenu.Open();
    });
    return;
  }
  const float distance = x - press.x;
  if (std::abs(distance) > std::max(std::abs(y - press.y), kSwipe)) Step(distance > 0);
}

void PresetDisplayControl::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  if (HitTestPart(x, y) != kName) return OnMouseDown(x, y, mod);  // two presses of a button
  mClick.Stop();
  const float size = IsFull() ? 20 : 14 * Scale();
  GetUI()->ReleaseMouseCapture();
  GetUI()->CreateTextEntry(this, {.size = size, .colour = kWhite},
                           {mRECT.L, mRECT.T, NameRight(), mRECT.B},
                           PluginOf(*this).presetLibrary.CurrentName());
}

// ---- Presets

void PresetDisplayControl::Step(bool next) {
  PresetLibrary& library = PluginOf(*this).presetLibrary;
  AskBeforeLoading(*this, [this, &library, next] {
    next ? library.LoadNextPreset() : library.LoadPreviousPreset();
    SetDirty(false);
  });
}

void PresetDisplayControl::Rescan() {
  PresetLibrary& library = PluginOf(*this).presetLibrary;
  const int before = library.CountPresets();
  library.Rescan();
  SetNewPresetCount(library.CountPresets() - before);
}

void PresetDisplayControl::Import(std::function<void(std::string*)> importPresets) {
  AskBeforeLoading(*this, [this, importPresets = std::move(importPresets)] {
    const PresetLibrary& library = PluginOf(*this).presetLibrary;
    const int before = library.CountPresets();
    std::string problem;
    importPresets(&problem);
    SetNewPresetCount(library.CountPresets() - before);
    if (!problem.empty()) GetUI()->ShowMessageBox(problem, "Import Preset");
    GetUI()->SetAllControlsDirty();
  });
}

void PresetDisplayControl::SetNewPresetCount(int count) {
  mBadge = {count < 1    ? "NO NEW PRESETS"
            : count == 1 ? "1 NEW PRESET"
                         : std::to_string(count) + " NEW PRESETS",
            count > 0, kBadgeFrames};
  SetDirty(false);
}

void PresetDisplayControl::OnPopupMenuSelection(IPopupMenu* chosen) {
  mMenu.Take(chosen ? chosen->ChosenItem() : nullptr);
}

void PresetDisplayControl::OnTextEntryCompletion(const std::string& text) {
  RenamePreset(*this, text);
}

// ---- Drawing

bool PresetDisplayControl::IsDirty() {
  const bool moves = mBadge.framesLeft > 0 && IsFull();
  if (moves) --mBadge.framesLeft;
  return IControl::IsDirty() || moves;
}

void PresetDisplayControl::Draw(IGraphics& g) {
  const IRECT& r = mRECT;
  DrawPresetGround(g, r);

  float right = NameRight();
  if (PluginOf(*this).settings.lqMode) {
    const float k = IsFull() ? 1 : Scale();
    const IRECT tag{right - 24 * k, r.T, right, r.B};
    g.DrawText(Bold(14 * k, kGreen), "LQ", tag);
    right = tag.L - 4;
  }
  const PresetFieldLook look{.field = r, .right = right, .full = IsFull()};
  const PresetLibrary& library = PluginOf(*this).presetLibrary;
  DrawPresetName(g, look, library.CurrentCategory(), library.CurrentDisplayName());
  if (IsFull()) DrawButtons(g);
  if (IsFull() && mBadge.framesLeft > 0) {
    const IRECT place{r.L + 4, r.T + 4, Button(0).L - 4, r.B - 4};
    const float weight = float(mBadge.framesLeft) / kBadgeFrames;
    g.FillRect(kGround, place);
    g.DrawText(Bold(16, mBadge.isNew ? kGreen : kWhite), mBadge.text, place, weight);
  }
  DrawPresetArrows(g, look,
                   mHovered == kPrevious ? PresetArrow::kPrevious
                   : mHovered == kNext   ? PresetArrow::kNext
                                         : PresetArrow::kNone);
  g.DrawRect(IColor::Opaque(60, 60, 60), r, IsFull() ? 1.5f : 1.2f * Scale());
}

void PresetDisplayControl::DrawButtons(IGraphics& g) const {
  const Editor& editor = EditorOf(*this);
  DrawSettingsButton(g, Button(0), editor, mHovered == kSettings);
  DrawSpectrumButton(g, Button(1), EditorOf(*this), mHovered == kSpectrum, false);
  DrawPanicButton(g, Button(2), mHovered == kPanic, false);
  const ButtonColours colours = CompactButtonPalette(false, mHovered == kRescan);
  DrawCompactButtonFrame(g, Button(3), colours.fill, colours.outline, kButtonOutline);
  const int spun = mBadge.isNew ? std::min(kBadgeFrames - mBadge.framesLeft, kSpinFrames) : 0;
  const float rest = 1 - float(spun) / kSpinFrames;
  DrawRescanIcon(g, Button(3).Grow(-4), colours.content, 360 * (1 - rest * rest * rest));
  DrawFxButton(g, Button(4), editor, mHovered == kFx);
}

}  // namespace zarvine
