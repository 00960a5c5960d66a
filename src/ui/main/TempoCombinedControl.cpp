/*
 * Sets tempo by taps, and tempo or time signature by typing. A short press becomes a tap on
 * release, while a long press or the right button leads through the menu to a text entry, whose
 * text comes back in a separate callback. Both kinds of edit run inside the history's recorder,
 * and tempo changes are then written to the settings file. mPressed ties the steps of a press
 * together: whoever clears it first decides what the press becomes.
 */
#include "ui/main/TempoCombinedControl.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "framework/core/Clock.h"
#include "framework/os/Text.h"
#include "persistence/History.h"
#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "ui/kit/CompactButton.h"
#include "ui/kit/EditorStyles.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace {

constexpr int kLongPressMs = 500, kPulseMs = 100;
enum MenuTag { kSetTempo, kSetSignature };

struct Signature {
  int numerator = 4, denominator = 4;
};

Signature SignatureOf(const Zarvine& plugin) {
  return {plugin.transport.numerator, plugin.transport.denominator};
}

std::string TempoText(const Zarvine& plugin) {
  // Serves as the text offered for editing and as the measure of whether the user changed it.
  return iplug::FormatFixed(plugin.settings.masterTempo, 1);
}

IColor Towards(const IColor& colour, float share) {
  const auto mix = [share](int channel) { return channel + int(share * float(255 - channel)); };
  return {colour.A, mix(colour.R), mix(colour.G), mix(colour.B)};
}

}  // namespace

TempoCombinedControl::TempoCombinedControl(const IRECT& r) : IControl(r) {
  // Fast taps would otherwise arrive as double clicks and be lost as presses.
  mDblAsSingleClick = true;
  mTextEntryLength = 16;
}

// ---- Taps and presses ----

void TempoCombinedControl::OnMouseDown(float, float, const IMouseMod& mod) {
  if (mod.R) return ShowMenu();
  mPressed = true;
  // The tap counts only on release but with the time of the press, so how long each press is held
  // doesn't disturb the tempo.
  mPressTime = iplug::Now();
  StartAnimation(
      [this](IControl*) {
        // Runs on until the time is up or the press has ended by other means, in which case the
        // animation just stops.
        if (mPressed && AnimationProgress() < 1) return;
        OnEndAnimation();
        if (!mPressed) return;
        // Cleared before the menu opens, so the release that follows isn't taken for a tap.
        mPressed = false;
        GetUI()->ReleaseMouseCapture();
        ShowMenu();
      },
      kLongPressMs);
}

void TempoCombinedControl::OnMouseUp(float x, float y, const IMouseMod&) {
  // The flag is cleared wherever the release happens, but only one inside the control is a tap.
  if (std::exchange(mPressed, false) && mRECT.Contains(x, y)) Tap();
}

void TempoCombinedControl::OnMouseOut() {
  // Leaving the control gives up both the tap and the long press.
  mPressed = false;
  IControl::OnMouseOut();
}

void TempoCombinedControl::Tap() {
  Zarvine& plugin = PluginOf(*this);
  const std::optional<double> tempo = mTaps.Tap(mPressTime);
  // A tap that yields no tempo records and writes nothing, but still pulses.
  if (tempo) {
    plugin.history.RecordTempoEdit([&] { plugin.SetTempo(*tempo); }, mTaps.FindsMore());
    plugin.WriteSettingsFile();
  }
  Pulse();
}

void TempoCombinedControl::Pulse() {
  mPulse = 1;
  StartAnimation(
      [this](IControl*) {
        // Progress of 0.25 leaves 0.75. The lower bound makes the last step exactly 0, which the
        // test below needs to end the animation.
        mPulse = std::max(0.0f, 1 - float(AnimationProgress()));
        if (mPulse == 0) OnEndAnimation();
        SetDirty(false);
      },
      kPulseMs);
}

// ---- Typing ----

void TempoCombinedControl::ShowMenu() {
  mMenu.Clear();
  mMenu.AddItem("Set Tempo", kSetTempo);
  mMenu.AddItem("Set Time Signature", kSetSignature);
  ShowPopupMenuForControl(*this, mMenu, mRECT);
}

void TempoCombinedControl::OnPopupMenuSelection(IPopupMenu* menu) {
  const IPopupMenu::Item* item = menu ? menu->ChosenItem() : nullptr;
  if (!item) return;
  // Kept for OnTextEntryCompletion, which is given the text but not what it stands for.
  mEditsSignature = item->tag == kSetSignature;
  Zarvine& plugin = PluginOf(*this);
  std::string text = TempoText(plugin);
  if (mEditsSignature) {
    const Signature signature = SignatureOf(plugin);
    text = std::to_string(signature.numerator) + "/" + std::to_string(signature.denominator);
  }
  GetUI()->CreateTextEntry(this, {.size = 16}, mRECT, text);
}

void TempoCombinedControl::OnTextEntryCompletion(const std::string& text) {
  Zarvine& plugin = PluginOf(*this);
  if (text.empty()) return;
  if (mEditsSignature) {
    Signature signature;
    char rest = 0;
    // Two fields found means nothing follows the second number: "7/8" gives 2, "7/8x" gives 3 and
    // "7" gives 1. The width of three digits also keeps numbers small, so "4/1000" leaves a 0 over
    // and is refused.
    const int found = std::sscanf(text.c_str(), " %3d / %3d %c", &signature.numerator,
                                  &signature.denominator, &rest);
    const auto fits = [](int number) { return number >= 1 && number <= 128; };
    if (found == 2 && fits(signature.numerator) && fits(signature.denominator)) {
      plugin.history.RecordTempoEdit(
          [&] { plugin.SetTimeSignature(signature.numerator, signature.denominator); });
    } else {
      GetUI()->ShowMessageBox(
          "Enter a time signature as numerator/denominator (1 to 128 each), for example 3/4 or "
          "7/8.",
          "Set Time Signature");
    }
  } else if (text != TempoText(plugin)) {  // which may be rounded
    // "97.5 BPM" ends up as "97.5". The second trim takes the space that was before the unit.
    std::string number = iplug::ToLowerAscii(iplug::Trimmed(text));
    if (number.ends_with("bpm")) number.resize(number.size() - 3);
    number = iplug::Trimmed(number);
    // Other characters are turned away before parsing, so "1e2" becomes 0 and fails the range
    // check below.
    const bool plain = number.find_first_not_of("0123456789.,+-") == std::string::npos;
    const double tempo = plain ? iplug::ParseTyped(number).value_or(0) : 0;
    if (tempo >= kSlowestTempo && tempo <= kFastestTempo) {
      plugin.history.RecordTempoEdit([&] { plugin.SetTempo(tempo); });
      // Later taps shouldn't be measured together with those from before the typed tempo.
      mTaps.Clear();
      plugin.WriteSettingsFile();
    } else {
      GetUI()->ShowMessageBox("Enter a tempo from 20 to 360 BPM, for example 90 or 97.5.",
                              "Set Tempo");
    }
  }
  EditorOf(*this).RedrawAll();
}

void TempoCombinedControl::Draw(IGraphics& g) {
  Zarvine& plugin = PluginOf(*this);
  // A height of 22 is scale 1, where a full pulse grows the frame by 3.5 on each side.
  const float scale = std::max(mRECT.Height() / 22, 0.4f);
  const IRECT r = mRECT.Grow(3.5f * scale * mPulse);
  const IColor fill = mMouseIsOver ? IColor{255, 120, 80, 120} : IColor{255, 80, 50, 80};
  const IColor outline = mMouseIsOver ? IColor{255, 0, 170, 220} : IColor{195, 185, 185, 185};
  DrawCompactButtonFrame(g, r, Towards(fill, mPulse), Towards(outline, mPulse), 1.2f);
  const Signature signature = SignatureOf(plugin);
  char text[48];
  std::snprintf(text, sizeof text, "%.1f %d/%d", double(plugin.settings.masterTempo),
                signature.numerator, signature.denominator);
  // The frame is nearly white at the height of a pulse, so the text goes from white down to a dark
  // 30.
  const int grey = 255 - int(225 * mPulse);
  const float size = std::max(8.0f, FitCompactLabelFontSize(g, r, text, 0, 8));
  g.DrawText(Bold(size, IColor::Opaque(grey, grey, grey)), text, r);
}

}  // namespace zarvine
