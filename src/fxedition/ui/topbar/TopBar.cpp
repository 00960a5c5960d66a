/*
 * Builds the strip along the top of the window: background, dividing lines, preset display, two
 * rows of buttons and the logo. Build attaches everything once at fixed coordinates, and the two
 * panels that span the strip start with empty rectangles. Layout then stretches just those two to
 * the window's width, so it needs Build to have set their pointers.
 */
#include "fxedition/ui/topbar/TopBar.h"

#include "framework/graphics/StockControls.h"
#include "framework/os/Folders.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/ControlTags.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/WindowFrame.h"
#include "fxedition/ui/topbar/PresetDisplayControl.h"
#include "fxedition/ui/topbar/PresetInfoButton.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/NewsButton.h"
#include "ui/kit/SynthLogoControl.h"
#include "ui/kit/UpdateButton.h"

namespace fxedition {

namespace {

constexpr IColor kLineColour{100, 255, 255, 255};
constexpr float kPresetsLeft = 1030.5f;

}  // namespace

void TopBar::Build() {
  IGraphics& graphics = mEditor.graphics;
  // It takes the presses that no control of the bar wants.
  mGround = graphics.AttachControl(new IPanelControl({}, kPanelColour));
  // Attached before the rest, so that the later controls lie over it and get their presses first.
  mGround->SetIgnoreMouse(false);
  mEdge = graphics.AttachControl(new IPanelControl({}, kLineColour));
  for (const float x : {10.0f, 339.0f, 1003.0f}) {
    graphics.AttachControl(new IPanelControl({x, 10, x + 1.5f, 120}, kLineColour));
  }

  graphics.AttachControl(new PresetDisplayControl({kPresetsLeft, 13, kPresetsLeft + 400, 53}),
                         kTagPresetDisplay);
  constexpr float kWidth = 62.5f, kPitch = 67.5f;
  // Column 3 at top 93 gives left 1030.5 + 3 * 67.5 = 1233 and right 1295.5, with 5 units to the
  // next column. Six columns end at 1430.5, exactly where the preset display ends.
  const auto place = [](int column, float top) {
    const float left = kPresetsLeft + kPitch * float(column);
    return IRECT{left, top, left + kWidth, top + 30};
  };
  constexpr struct {
    int tag;
    PresetInfoButton::Kind kind;
    const char* label;
  } kButtons[] = {{kTagSave, PresetInfoButton::kSave, "SAVE"},
                  {kTagSaveAs, PresetInfoButton::kSaveAs, "SAVE AS"},
                  {kTagRename, PresetInfoButton::kRename, "RENAME"},
                  {kTagLoad, PresetInfoButton::kLoad, "LOAD"},
                  {kTagDelete, PresetInfoButton::kDelete, "DELETE"},
                  {kTagDefault, PresetInfoButton::kDefault, "DEFAULT"}};
  // The order of the table is the order on screen, from left to right.
  int column = 0;
  for (const auto& button : kButtons) {
    graphics.AttachControl(new PresetInfoButton(place(column++, 58), button.kind, button.label),
                           button.tag);
  }
  // The second row starts at column 3, so this sits under LOAD and the update button under DELETE.
  graphics.AttachControl(new NewsButton(place(3, 93), [this] { mEditor.frame->ToggleNews(); }),
                         kTagNews);
  const NewsSettings news = ReadNewsSettings();
  graphics.AttachControl(
      new UpdateButton(place(4, 93), {news.host, news.port},
                       {kVersion, "latest_fx_version",
                        iplug::UserDataFolder() + "/Zarvine/ZarvineFX/last_update_check.dat"},
                       news.productPage),
      kTagUpdate);
  graphics.AttachControl(new SynthLogoControl({1468.5f, 5, 1718.5f, 125},
                                              std::string("v ") + kVersion, "FX Only",
                                              [this] { mEditor.frame->ShowAbout(); }));
}

void TopBar::Layout() {
  const float right = mEditor.graphics.Bounds().R;
  mGround->SetTargetAndDrawRECTs({0, 0, right, kTopBarHeight});
  mEdge->SetTargetAndDrawRECTs({0, kTopBarHeight - 1, right, kTopBarHeight});
}

}  // namespace fxedition
