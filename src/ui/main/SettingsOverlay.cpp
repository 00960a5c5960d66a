#include "ui/main/SettingsOverlay.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/core/IParam.h"
#include "framework/os/Text.h"
#include "plugin/Capture.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/WindowSnap.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"
#include "ui/shell/WindowSize.h"

namespace zarvine {

namespace {

constexpr int kFactors[] = {2, 4, 8, 16};

std::string ShowFactor(bool on, int factor) {
  const std::string text = "x" + std::to_string(RoundedOversampling(factor));
  return on ? text : "Off (" + text + ")";
}

void FillFactorMenu(IPopupMenu& menu, bool on, int current) {
  menu.Clear();
  menu.AddItem("Off", -1, IPopupMenu::CheckedIf(!on));
  for (const int factor : kFactors) {
    menu.AddItem("x" + std::to_string(factor), -1,
                 IPopupMenu::CheckedIf(on && factor == RoundedOversampling(current)));
  }
}

std::string ShowFrequency(double hz) {
  const bool isWhole = std::abs(hz - std::round(hz)) <= 0.05;
  return iplug::FormatFixed(hz, isWhole ? 0 : 1);
}

// What is typed is brought into the range; no number counts as 0, one in another unit as `now`.
double ReadNumber(const std::string& text, double now, double least, double most,
                  const std::string& unit) {
  if (!iplug::ParseTyped(text)) return least;
  iplug::IParam field;
  field.DefineDouble("", least, least, most, 0.1, unit);
  return field.FromText(text).value_or(now);
}

}  // namespace

SettingsOverlay::SettingsOverlay(const IRECT& r) : Overlay(r) {
  mTextEntryLength = 8;
  mDblAsSingleClick = true;
}

int SettingsOverlay::RowCount() const {
  return PluginOf(*this).IsStandalone() ? kMicrophone + 1 : int(kMicrophone);
}

// ---- What is shown

bool SettingsOverlay::HasCheck(Row row) { return row != kScale && row != kSize && row != kTuning; }

bool SettingsOverlay::HasBox(Row row) {
  constexpr Row kWithBox[] = {kScale,  kSize,     kHintDelay, kOversampling, kFilterOversampling,
                              kTuning, kDcBlocker};
  return std::find(std::begin(kWithBox), std::end(kWithBox), row) != std::end(kWithBox);
}

bool SettingsOverlay::IsOn(Row row) const {
  const Zarvine& plugin = PluginOf(*this);
  const Settings& s = plugin.settings;
  switch (row) {
    case kFullScreen:
      return s.fullScreen;
    case kLegacyHints:
      return s.legacyHints;
    case kHintDelay:
      return s.enableHints;
    case kSendLines:
      return s.showSendLines;
    case kLowQuality:
      return s.lqMode;
    case kOversampling:
      return s.enableOversampling;
    case kFilterOversampling:
      return s.enableFilterOversampling;
    case kDcBlocker:
      return s.enableDCBlocker;
    case kMicrophone:
      return plugin.capture.micEnabled;
    default:
      return false;
  }
}

bool SettingsOverlay::IsDimmed(Row row) const {
  if (row == kHintDelay) return !IsOn(kLegacyHints) || !IsOn(kHintDelay);
  return HasCheck(row) && !IsOn(row);
}

std::string SettingsOverlay::EntryText(Row row, Part box) const {
  const Settings& s = PluginOf(*this).settings;
  switch (row) {
    case kSize: {
      const int units = box == kBox ? GetUI()->Width() : GetUI()->Height();
      return std::to_string(std::lround(float(units) * GetUI()->DrawScale()));
    }
    case kHintDelay:
      return std::to_string(int(s.hintDelay));
    case kTuning:
      return iplug::FormatFixed(s.globalTuning, 1);
    case kDcBlocker:
      return ShowFrequency(s.dcBlockerFrequency);
    default:
      return "";
  }
}

std::string SettingsOverlay::BoxText(Row row, Part box) const {
  const Settings& s = PluginOf(*this).settings;
  const std::string text = EntryText(row, box);
  switch (row) {
    case kScale:
      return std::to_string(std::lround(200 * GetUI()->DrawScale())) + "%";
    case kSize:
      return (box == kBox ? "W: " : "H: ") + text;
    case kOversampling:
      return ShowFactor(s.enableOversampling, s.oversampling);
    case kFilterOversampling:
      return ShowFactor(s.enableFilterOversampling, s.filterOversampling);
    case kTuning:
    case kDcBlocker:
      return text + " Hz";
    default:
      return text;
  }
}

// ---- What a press does

void SettingsOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  const Place place = PlaceAt(x, y);
  if (place.part == kClose || place.part == kOutside) {
    return EditorOf(*this).ToggleSettingsOverlay();
  }
  if (place.part == kCheck) return PressCheck(place.row);
  if (place.part == kBox || place.part == kSecondBox) return PressBox(place);
  if (mScroll.Press(x, y)) SetDirty(false);
}

void SettingsOverlay::PressCheck(Row row) {
  Zarvine& plugin = PluginOf(*this);
  Settings& s = plugin.settings;
  const bool on = !IsOn(row);
  switch (row) {
    case kFullScreen:
      return EditorOf(*this).ToggleFullScreen();
    case kLegacyHints:
      s.legacyHints = on;
      s.enableHints |= on;
      break;
    case kHintDelay:
      s.enableHints = on;
      break;
    case kSendLines:
      s.showSendLines = on;
      break;
    case kLowQuality:
      s.lqMode = on;
      plugin.ApplyOversamplingSettings();
      break;
    case kOversampling:
      s.enableOversampling = on;
      plugin.ApplyOversamplingSettings();
      break;
    case kFilterOversampling:
      s.enableFilterOversampling = on;
      plugin.ApplyOversamplingSettings();
      break;
    case kDcBlocker:
      s.enableDCBlocker = on;
      plugin.UpdateDcBlockerCoefficient();
      break;
    case kMicrophone:
      plugin.capture.micEnabled = on;
      if (!on) plugin.capture.mic.Clear();
      plugin.RestartAudio();  // opens or closes the input
      break;
    default:
      break;
  }
  plugin.WriteSettingsFile();
  EditorOf(*this).RedrawAll();
}

void SettingsOverlay::PressBox(const Place& box) {
  const bool isMenu =
      box.row == kScale || box.row == kOversampling || box.row == kFilterOversampling;
  if (isMenu) return OpenMenu(box);
  if (box.row != kHintDelay || !IsDimmed(kHintDelay)) OpenEntry(box);
}

void SettingsOverlay::OpenEntry(const Place& box) {
  mEdited = box;
  GetUI()->ReleaseMouseCapture();
  GetUI()->CreateTextEntry(this, {.size = 22, .colour = kWhite}, PartRect(box),
                           EntryText(box.row, box.part));
}

void SettingsOverlay::OpenMenu(const Place& box) {
  mEdited = box;
  const Settings& s = PluginOf(*this).settings;
  if (box.row == kScale) {
    FillScaleMenu(mMenu, kWindowScales, GetUI()->DrawScale());
  } else if (box.row == kOversampling) {
    FillFactorMenu(mMenu, s.enableOversampling, s.oversampling);
  } else {
    FillFactorMenu(mMenu, s.enableFilterOversampling, s.filterOversampling);
  }
  ShowPopupMenuForControl(*this, mMenu, PartRect(box));
}

void SettingsOverlay::OnPopupMenuSelection(IPopupMenu* chosen) {
  if (!chosen || chosen->ChosenIndex() < 0) return;
  const int item = chosen->ChosenIndex();
  Zarvine& plugin = PluginOf(*this);
  Settings& s = plugin.settings;
  if (mEdited.row == kScale) return EditorOf(*this).ScaleWindow(kWindowScales[item]);
  const bool filter = mEdited.row == kFilterOversampling;
  (filter ? s.enableFilterOversampling : s.enableOversampling) = item > 0;
  if (item > 0) (filter ? s.filterOversampling : s.oversampling) = kFactors[item - 1];
  plugin.ApplyOversamplingSettings();
  plugin.WriteSettingsFile();
  EditorOf(*this).RedrawAll();
}

void SettingsOverlay::OnTextEntryCompletion(const std::string& text) {
  Zarvine& plugin = PluginOf(*this);
  Settings& s = plugin.settings;
  if (mEdited.row == kSize) {
    double width = GetUI()->Width(), height = GetUI()->Height();
    const bool isWidth = mEdited.part == kBox;
    const double least = isWidth ? 400 : 300 + kTopBarHeight;
    const double most = isWidth ? 4000 : 3000 + kTopBarHeight;
    const double scale = GetUI()->DrawScale();
    double& units = isWidth ? width : height;
    units = ReadNumber(text, units * scale, least * scale, most * scale, "px") / scale;
    return EditorOf(*this).ResizeWindow(float(width), float(height));
  }
  if (mEdited.row == kHintDelay) {
    s.hintDelay = float(std::trunc(ReadNumber(text, s.hintDelay, 0, 10000, "ms")));
  }
  if (mEdited.row == kTuning) {
    s.globalTuning = ReadNumber(text, s.globalTuning, 240, 640, "Hz");
    plugin.ApplyGlobalTuning();
  }
  if (mEdited.row == kDcBlocker) {
    s.dcBlockerFrequency = ReadNumber(text, s.dcBlockerFrequency, 1, 500, "Hz");
    plugin.UpdateDcBlockerCoefficient();
  }
  plugin.WriteSettingsFile();
  SetDirty(false);
}

}  // namespace zarvine
