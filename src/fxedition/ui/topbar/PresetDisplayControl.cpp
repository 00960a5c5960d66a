/*
 * Shows the preset's name with a lamp and two arrows, and turns clicks on them into preset
 * actions. A click on the name only starts a timer; the menu opens when it runs out, and a double
 * click stops it to edit the name instead. The menu's tags are indexes into mPaths, so both are
 * rebuilt together each time. IsDirty compares what Draw last showed with the present state, which
 * is how changes made elsewhere reach the display.
 */
#include "fxedition/ui/topbar/PresetDisplayControl.h"

#include <utility>

#include "framework/core/Clock.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/state/FxPresetLibrary.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/topbar/PresetActions.h"
#include "ui/kit/CompactButton.h"
#include "ui/kit/PresetField.h"

namespace fxedition {

namespace {

// Serves both as the limit for a double click and as the delay of the menu. With a shorter delay
// the menu could open before the second click.
constexpr int kDoubleClickMs = 300;
constexpr int64_t kLookNs = 100'000'000;  // between two looks whether the sound has changed
constexpr int kOpenFolder = -100;         // tag of the item; those of presets count from 0

}  // namespace

PresetDisplayControl::PresetDisplayControl(const IRECT& r) : IControl(r) {
  mTextEntryLength = 30;
  mDblClickMs = kDoubleClickMs;
}

IRECT PresetDisplayControl::Lamp() const {
  // Lies within the lamp's part of PartAt, which is a little wider, so its surroundings belong to
  // neither name nor arrows.
  return {mRECT.R - 57, mRECT.T + 4, mRECT.R - 24.5f, mRECT.B - 4};
}

PresetDisplayControl::Part PresetDisplayControl::PartAt(float x, float y) const {
  // Measured from the right, so the name takes up any extra width. With the right edge at 300, the
  // name ends at 240 and the arrows begin at 280.
  if (x < mRECT.R - 60) return kName;
  if (x < mRECT.R - 20) return kLamp;
  return y < mRECT.CentreY() ? kPrevious : kNext;
}

// ---- Pointer

void PresetDisplayControl::OnMouseOver(float x, float y, const IMouseMod&) {
  const Part part = PartAt(x, y);
  // Redraws only when the pointer enters another part, not with every move.
  if (std::exchange(mHovered, part) != part) SetDirty(false);
}

void PresetDisplayControl::OnMouseOut() {
  if (std::exchange(mHovered, kNothing) != kNothing) SetDirty(false);
}

void PresetDisplayControl::OnMouseDown(float x, float y, const IMouseMod&) {
  const Part part = PartAt(x, y);
  mIsPressed = part == kName;
  // Any new press calls off a menu that is still waiting, so it can't open after a step to another
  // preset.
  mClick.Stop();
  // Arrows act on the press, the name on the release; the lamp does nothing.
  if (part == kPrevious || part == kNext) StepPreset(*this, part == kNext);
}

void PresetDisplayControl::OnMouseUp(float x, float y, const IMouseMod&) {
  if (!std::exchange(mIsPressed, false) || !mRECT.Contains(x, y)) return;
  // From milliseconds to the timer's nanoseconds: 300 becomes 300,000,000.
  mClick.Start(int64_t(kDoubleClickMs) * 1'000'000, [this] {
    mClick.Stop();
    ShowPresetMenu();
  });
}

void PresetDisplayControl::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  if (PartAt(x, y) != kName) return OnMouseDown(x, y, mod);  // two presses of an arrow
  // The first click has started the timer. The second press doesn't set mIsPressed, so its release
  // won't start it again.
  mClick.Stop();
  if (!CanRename(*this)) return;
  GetUI()->ReleaseMouseCapture();
  GetUI()->CreateTextEntry(this, {.size = 20, .colour = IColor::Opaque(255, 255, 255)},
                           {mRECT.L, mRECT.T, mRECT.R - 60, mRECT.B},
                           PluginOf(*this).presetLibrary->CurrentName());
}

void PresetDisplayControl::OnTextEntryCompletion(const std::string& text) {
  RenamePreset(*this, text);
}

// ---- Menu

bool PresetDisplayControl::IsDirty() {
  const unsigned changes = PluginOf(*this).changes;
  // Names are compared at most every 100 ms. A change that comes too early isn't marked as seen,
  // so a later call still finds it and the last one isn't lost.
  if (changes != mSeenChanges && iplug::Now() >= mLookAt) {
    mSeenChanges = changes;
    mLookAt = iplug::Now() + kLookNs;
    if (mShownName != PluginOf(*this).presetLibrary->CurrentDisplayName()) SetDirty(false);
  }
  // The pedals are compared on every call. A difference keeps the control dirty until Draw has
  // stored the new state.
  return IControl::IsDirty() || mShowsPedals != HasPedals();
}

void PresetDisplayControl::ShowPresetMenu() {
  // Cleared along with the menu, or the new tags would point at paths of the old one.
  mPaths.clear();
  mMenu.Clear();
  mMenu.AddItem("Presets Folder", kOpenFolder);
  mMenu.AddSeparator();
  FxPresetLibrary& library = *PluginOf(*this).presetLibrary;
  library.Rescan();  // other instances save, too
  BuildFolderMenu(mMenu, library.Entries());
  EditorOf(*this).ShowMenu(*this, mMenu, mRECT);
}

void PresetDisplayControl::BuildFolderMenu(IPopupMenu& menu,
                                           const std::vector<iplug::PresetEntry>& entries) {
  for (const iplug::PresetEntry& entry : entries) {
    if (entry.isFolder) {
      auto subMenu = std::make_unique<IPopupMenu>();
      BuildFolderMenu(*subMenu, entry.children);
      menu.AddSubMenu(entry.name, std::move(subMenu));
    } else {
      const bool isCurrent = entry.path == PluginOf(*this).presetLibrary->CurrentPresetPath();
      // The tag is the index that the path gets on the next line, so the two must stay in this
      // order. Counting goes on through subfolders: two presets in one folder and one in the next
      // get 0, 1 and 2.
      menu.AddItem(entry.name, int(mPaths.size()), IPopupMenu::CheckedIf(isCurrent));
      mPaths.push_back(entry.path);
    }
  }
}

void PresetDisplayControl::OnPopupMenuSelection(IPopupMenu* chosen) {
  const IPopupMenu::Item* item = chosen ? chosen->ChosenItem() : nullptr;
  // Nothing was chosen, so the preset stays.
  if (!item) return;
  if (item->tag == kOpenFolder) {
    GetUI()->OpenFolder(GetFxPresetsFolder());
  } else if (item->tag >= 0 && item->tag < int(mPaths.size())) {
    LoadPreset(*this, std::string(mPaths[size_t(item->tag)]));
  }
}

// ---- Drawing

bool PresetDisplayControl::HasPedals() const { return !PluginOf(*this).PedalStages().empty(); }

void PresetDisplayControl::Draw(IGraphics& g) {
  const FxPresetLibrary& library = *PluginOf(*this).presetLibrary;
  // Stored for IsDirty, which would otherwise keep asking for a redraw after a change of name.
  mShownName = library.CurrentDisplayName();
  // The text ends 6 before the lamp, at 63 from the right edge.
  const PresetFieldLook look{.field = mRECT, .right = Lamp().L - 6};
  DrawPresetGround(g, mRECT);
  DrawPresetName(g, look, library.CurrentCategory(), mShownName);

  const ButtonColours lit{
      {220, 25, 110, 45}, IColor::Opaque(50, 180, 90), IColor::Opaque(255, 255, 255)};
  mShowsPedals = HasPedals();
  DrawCompactButton(g, Lamp(), "FX", mShowsPedals ? lit : CompactButtonPalette(false, false));
  DrawPresetArrows(g, look,
                   mHovered == kPrevious ? PresetArrow::kPrevious
                   : mHovered == kNext   ? PresetArrow::kNext
                                         : PresetArrow::kNone);
  g.DrawRect(IColor::Opaque(60, 60, 60), mRECT, 1.5f);
}

}  // namespace fxedition
