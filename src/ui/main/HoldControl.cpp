#include "ui/main/HoldControl.h"

#include <algorithm>

#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/main/ChordMenu.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace {

constexpr int kLongPressMs = 400;

}  // namespace

HoldControl::HoldControl(const IRECT& r) : IControl(r) { mDblAsSingleClick = true; }

void HoldControl::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

void HoldControl::OnIdleTick() {
  if (PluginOf(*this).heldKeys.chordRecording) SetDirty(false);
}

void HoldControl::OnMouseDown(float, float, const IMouseMod& mod) {
  if (mod.R) return ShowChordMenu();
  mPressed = true;
  StartAnimation(
      [this](IControl*) {
        if (mPressed && AnimationProgress() < 1) return;
        OnEndAnimation();
        if (std::exchange(mPressed, false)) ShowChordMenu();
      },
      kLongPressMs);
}

void HoldControl::OnMouseUp(float, float, const IMouseMod&) {
  if (!std::exchange(mPressed, false)) return;
  Zarvine& plugin = PluginOf(*this);
  if (plugin.heldKeys.chordRecording) {
    plugin.StopChordRecording();
  } else {
    plugin.SetHold(!plugin.heldKeys.holdOn);
  }
  SetDirty(false);
}

void HoldControl::ShowChordMenu() {
  const Zarvine& plugin = PluginOf(*this);
  mMenu.Clear();
  AddChordItems(plugin, mMenu);
  mMenu.AddSeparator();
  auto scales = std::make_unique<IPopupMenu>();
  AddScaleItems(plugin, *scales);
  mMenu.AddSubMenu("Scales", std::move(scales));
  ShowPopupMenuForControl(*this, mMenu, mRECT);
}

void HoldControl::OnPopupMenuSelection(IPopupMenu* menu) {
  const IPopupMenu::Item* item = menu ? menu->ChosenItem() : nullptr;
  if (item) ApplyChordMenu(PluginOf(*this), *item);
  SetDirty(false);
}

HoldControl::Face HoldControl::GetFace() const {
  const HeldKeys& keys = PluginOf(*this).heldKeys;
  const bool over = mMouseIsOver, hold = keys.holdOn, playback = keys.chordPlayback;
  const auto choose = [over](const IColor& plain, const IColor& hovered) {
    return over ? hovered : plain;
  };
  if (keys.chordRecording) {
    const RecordingFace face = ChordRecordingFace();
    return {face.fill, face.outline, kWhite, "● REC", 12, 1.3f};
  }
  const bool exists = keys.chordNotes > 0;
  if (exists && playback && hold) {
    return {choose({255, 18, 95, 48}, {255, 25, 120, 60}),
            choose({255, 60, 210, 110}, {255, 90, 245, 140}),
            kWhite,
            "CHORD",
            12,
            1.3f};
  }
  if (exists && playback) {
    return {choose({255, 20, 45, 30}, {255, 30, 65, 45}),
            choose({255, 50, 160, 90}, {255, 80, 200, 120}),
            choose({255, 160, 235, 180}, kWhite),
            "CHORD",
            12,
            1.2f};
  }
  if (exists && !hold) {
    return {choose({255, 25, 35, 30}, {255, 35, 45, 40}),
            choose({255, 50, 100, 70}, {255, 70, 140, 95}), choose({255, 160, 200, 175}, kWhite),
            "CHORD (OFF)", 11};
  }
  if (hold) {
    return {choose({255, 18, 76, 118}, {255, 28, 100, 148}),
            choose({255, 70, 175, 235}, {255, 120, 220, 255}),
            kWhite,
            "HOLD",
            13,
            1.2f};
  }
  return {choose({255, 40, 40, 45}, {255, 60, 60, 65}),
          choose({255, 80, 80, 90}, {255, 110, 110, 125}), choose({255, 200, 200, 200}, kWhite),
          "HOLD"};
}

void HoldControl::Draw(IGraphics& g) {
  const HeldKeys& keys = PluginOf(*this).heldKeys;
  const Face face = GetFace();
  const float radius = std::min(10.0f, mRECT.Height() / 2);
  g.FillRoundRect(face.fill, mRECT, radius);
  g.DrawRoundRect(face.outline, mRECT, radius, face.outlineWidth);
  IRECT text = mRECT;
  if (keys.oneKeyFlip && !keys.chordRecording) {
    text.L += 16;
    DrawFlipBadge(g, mRECT.L + 9, mRECT.CentreY());
  }
  g.DrawText({.size = face.size, .colour = face.text, .font = "Roboto-Bold"}, face.caption, text);
  if (keys.scaleIndex != 0) g.FillCircle({255, 60, 220, 255}, mRECT.R - 7, mRECT.T + 7, 2.5f);
}

}  // namespace zarvine
