/*
 * Draws the buttons of both top bars and passes presses on to the editor. The buttons hold no
 * state of their own: each drawing reads settings, panels or the overlays' visibility, so it also
 * follows changes made elsewhere. The free functions at the top hold the looks shared with the
 * preset field, and the small bar's settings, spectrum, panic and FX buttons call them too.
 */
#include "ui/main/TopBarButtons.h"

#include <algorithm>

#include "engine/fx/PedalBoard.h"
#include "persistence/PanelState.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/kit/CompactIcons.h"
#include "ui/kit/EditorStyles.h"
#include "ui/main/SettingsOverlay.h"
#include "ui/modulation/MacroOverlay.h"
#include "ui/overlays/SpectralDisplayOverlay.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kThickOutline = 1.5f;

// An icon with its label beside it where there is room. In a portrait window there is none.
void DrawIconButton(IGraphics& g, const IRECT& r, IconPainter icon, const char* label,
                    const char* shortLabel, const ButtonColours& colours,
                    float outlineWidth = kButtonOutline) {
  DrawCompactButtonFrame(g, r, colours.fill, colours.outline, outlineWidth);
  const float k = CompactScale(r);
  // The icon leaves 2 scaled units free above and below, but never gets smaller than 6: at scale
  // 1, a height of 24 gives 20.
  const float size = std::max(r.Height() - 4 * k, 6 * k);
  DrawCompactIconAndLabel(
      g, r, [&](const IRECT& place) { icon(g, place, colours.content); }, size, size, label,
      shortLabel, g.Height() > g.Width(), colours.content);
}

}  // namespace

// ---- Parts of the preset field, too

void DrawSettingsButton(IGraphics& g, const IRECT& r, const Editor& editor, bool hovered) {
  const bool open = !editor.settingsOverlay->IsHidden();
  DrawIconButton(g, r, DrawGearIcon, "", "", CompactButtonPalette(open, hovered));
}

void DrawSpectrumButton(IGraphics& g, const IRECT& r, const Editor& editor, bool hovered,
                        bool labelled) {
  // The overlay must exist before the first drawing, as the result of the search is used directly.
  const bool open = !editor.Find<SpectralDisplayOverlay>()->IsHidden();
  DrawIconButton(g, r, DrawSpectrumIcon, labelled ? "SPECTRAL" : "", labelled ? "SPEC" : "",
                 CompactButtonPalette(open, hovered));
}

void DrawPanicButton(IGraphics& g, const IRECT& r, bool hovered, bool labelled) {
  const ButtonColours warning{
      {240, 140, 50, 40}, IColor::Opaque(255, 120, 80), IColor::Opaque(255, 230, 170)};
  // At rest it looks like any idle button. Only the pointer brings out the warning colours.
  DrawIconButton(g, r, DrawWarningIcon, labelled ? "PANIC" : "", labelled ? "PNC" : "",
                 hovered ? warning : CompactButtonPalette(false, false));
}

void DrawFxButton(IGraphics& g, const IRECT& r, const Editor& editor, bool hovered) {
  // Three states compete for one look. Bypass wins over an open overlay, and that wins over active
  // routing, so green appears only while the overlay is closed and nothing is bypassed.
  const bool bypassed = editor.plugin.pedals.IsBypassed(), open = !editor.fxOverlay->IsHidden();
  ButtonColours colours = CompactButtonPalette(open, hovered);
  if (bypassed) {
    colours =
        hovered ? ButtonColours{IColor::Opaque(180, 45, 45), IColor::Opaque(255, 100, 100), kWhite}
                : ButtonColours{{220, 140, 35, 35}, IColor::Opaque(200, 60, 60), kWhite};
  } else if (!open && editor.plugin.pedals.HasActiveFxRouting()) {
    colours = hovered
                  ? ButtonColours{IColor::Opaque(35, 150, 60), IColor::Opaque(80, 230, 120), kWhite}
                  : ButtonColours{{220, 25, 110, 45}, IColor::Opaque(50, 180, 90), kWhite};
  }
  // The thick outline stays for an open overlay even when bypass has replaced its colours.
  DrawCompactButton(g, r, bypassed ? "BP" : "FX", colours,
                    bypassed || open ? kThickOutline : kButtonOutline);
}

// ---- Top bar

void ShowTopPanelButton::Draw(IGraphics& g) {
  // The mode is 0, 1 or 2. Both others light the button, and 2 gets a stronger blue to tell it
  // from 1.
  const int mode = PluginOf(*this).settings.hideTopPanel;
  ButtonColours colours = CompactButtonPalette(mode != 0, mMouseIsOver);
  if (mode == 2) {
    colours.fill = mMouseIsOver ? IColor::Opaque(0, 205, 250) : IColor{245, 0, 160, 215};
    colours.outline = mMouseIsOver ? IColor::Opaque(160, 250, 255) : IColor::Opaque(110, 230, 255);
  }
  DrawCompactButtonFrame(g, mRECT, colours.fill, colours.outline, kButtonOutline);
  const float k = CompactScale(mRECT), x = mRECT.CentreX(), y = mRECT.CentreY();
  // `middle` is the arrow's height on screen, and `up` is 1 to point up or -1 to point down, which
  // mirrors tip and base. With a size of 4.2 pointing up, the tip is 2.73 above the middle, the
  // base 2.31 below it, and the base reaches 4.83 to either side.
  const auto arrow = [&](float middle, float size, float up) {
    const float base = middle + 0.55f * size * up, half = 1.15f * size;
    g.FillTriangle(colours.content, x, middle - 0.65f * size * up, x - half, base, x + half, base);
  };
  if (mode == 1) {
    // Two smaller arrows, one above the other, with their middles 6 scaled units apart.
    arrow(y - 3 * k, 4.2f * k, 1);
    arrow(y + 3 * k, 4.2f * k, 1);
  } else {
    // Mode 2 points down, as the next press brings the full bar back.
    arrow(y, 5.5f * k, mode == 0 ? 1 : -1);
  }
}

void ShowTopPanelButton::OnMouseDown(float, float, const IMouseMod& mod) {
  // With three modes, two steps forward are one step back: from 1 over 2 to 0.
  EditorOf(*this).CycleTopPanel(mod.R ? 2 : 1);
}

void MobileModeToggleButton::Draw(IGraphics& g) {
  // CompactBigKeysButton reads and sets the same flag, so the two bars agree.
  const bool on = PluginOf(*this).panels.bigKeysMode;
  DrawCompactButton(g, mRECT, "BIG KEYS", CompactButtonPalette(on, mMouseIsOver));
}

void MobileModeToggleButton::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).SetBigKeysMode(!PluginOf(*this).panels.bigKeysMode);
}

void HideBottomPanelButton::Draw(IGraphics& g) {
  // The label names what the next press does, while the lit look tells that the panel is hidden
  // now.
  const bool hidden = PluginOf(*this).settings.hideBottomPanel;
  DrawCompactButton(g, mRECT, hidden ? "SHOW KEY" : "HIDE KEY",
                    CompactButtonPalette(hidden, mMouseIsOver));
}

void HideBottomPanelButton::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).ToggleBottomPanel();
}

// ---- The small top bar

void CompactSettingsButton::Draw(IGraphics& g) {
  DrawSettingsButton(g, mRECT, EditorOf(*this), mMouseIsOver);
}

void CompactSettingsButton::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).ToggleSettingsOverlay();
}

void CompactHideKeyButton::Draw(IGraphics& g) {
  const bool hidden = PluginOf(*this).settings.hideBottomPanel;
  // The short labels follow the state as well, or the small bar would offer the wrong action.
  DrawIconButton(g, mRECT, DrawKeyboardIcon, hidden ? "SHOW KEY" : "HIDE KEY",
                 hidden ? "SHOW" : "HIDE", CompactButtonPalette(hidden, mMouseIsOver));
}

void CompactHideKeyButton::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).ToggleBottomPanel();
}

void CompactBigKeysButton::Draw(IGraphics& g) {
  const bool on = PluginOf(*this).panels.bigKeysMode;
  DrawIconButton(g, mRECT, DrawBigKeysIcon, "BIG KEYS", "BIG",
                 CompactButtonPalette(on, mMouseIsOver));
}

void CompactBigKeysButton::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).SetBigKeysMode(!PluginOf(*this).panels.bigKeysMode);
}

void CompactMacroButton::Draw(IGraphics& g) {
  // Lit and thickly outlined while the overlay is visible, however it was opened.
  const bool shown = !EditorOf(*this).macroOverlay->IsHidden();
  DrawIconButton(g, mRECT, DrawMacrosIcon, "MACROS", "MCR",
                 CompactButtonPalette(shown, mMouseIsOver), shown ? kThickOutline : kButtonOutline);
}

void CompactMacroButton::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).ToggleMacroPanel();
}

std::string CompactMacroButton::HintTextAt(float, float) const {
  // Worked out at each request, so the hint changes along with the overlay.
  return EditorOf(*this).macroOverlay->IsHidden() ? "Show Macros: Open the macro control panel."
                                                  : "Hide Macros: Close the macro control panel.";
}

void CompactSpectralButton::Draw(IGraphics& g) {
  // The small bar asks for the label, which the function leaves out when told to.
  DrawSpectrumButton(g, mRECT, EditorOf(*this), mMouseIsOver, true);
}

void CompactSpectralButton::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).ToggleSpectrometer();
}

void CompactPanicButton::Draw(IGraphics& g) { DrawPanicButton(g, mRECT, mMouseIsOver, true); }

void CompactPanicButton::OnMouseDown(float, float, const IMouseMod&) { EditorOf(*this).Panic(); }

void CompactFXButton::Draw(IGraphics& g) { DrawFxButton(g, mRECT, EditorOf(*this), mMouseIsOver); }

void CompactFXButton::OnMouseDown(float, float, const IMouseMod& mod) {
  // The editor gets the state of mod.A and decides what the press does.
  EditorOf(*this).PressFxButton(mod.A);
}

void CompactAltButton::Draw(IGraphics& g) {
  const bool on = EditorOf(*this).altLatched;
  // Dark text here, as the light one of the usual palette would be hard to read on this fill.
  const ButtonColours lit{
      mMouseIsOver ? IColor::Opaque(240, 180, 70) : IColor::Opaque(225, 165, 55),
      IColor::Opaque(255, 235, 150), IColor::Opaque(20, 20, 20)};
  DrawCompactButton(g, mRECT, "ALT", on ? lit : CompactButtonPalette(false, mMouseIsOver),
                    on ? kThickOutline : kButtonOutline);
}

void CompactAltButton::OnMouseDown(float, float, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  // The latch belongs to the editor and not to this button, so everything is redrawn rather than
  // this control alone.
  editor.altLatched = !editor.altLatched;
  editor.RedrawAll();
}

}  // namespace zarvine
