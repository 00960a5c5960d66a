/*
 * Drives the popup menu with a simulated pointer, keys and clock, and reads what the control that
 * opened it was told. That control writes a log: hovered items in brackets, a chosen item bare,
 * and "end" and "none" when a menu is dismissed. One of the two choosers is bound to a parameter,
 * so hovering previews values there, while the other reports only its choice. Time moves only when
 * a test advances it, because delays decide when menus open, take clicks and may open again.
 */
#include "ui/kit/IPopupMenuControl.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>

#include "framework/graphics/KeyboardControls.h"
#include "framework/graphics/StockControls.h"
#include "support/TestEditor.h"
#include "support/ToolkitPlugin.h"
#include "ui/kit/MenuLabel.h"

using namespace zarvine;

namespace {

// Opens its menu on a press, as the choosers of the editor do.
class Chooser : public IControl {
 public:
  // A quick second press counts as a plain press too, so clicks that follow each other closely
  // still open or close the menu.
  Chooser(const IRECT& r, int param) : IControl(r, param) { mDblAsSingleClick = true; }
  void Draw(IGraphics& g) override { g.FillRect({255, 80, 80, 90}, mRECT); }
  void OnMouseDown(float, float, const IMouseMod&) override {
    ++presses;
    if (letsGo) GetUI()->ReleaseMouseCapture();
    GetUI()->CreatePopupMenu(this, menu, mRECT);
  }
  void OnMouseUp(float, float, const IMouseMod&) override { ++releases; }
  void OnPopupMenuSelection(IPopupMenu* chosen) override {
    // The base class applies a hovered item by coming back here while the flag is set. Such a call
    // goes on to the parameter but stays out of the log, so a bare name there means a real choice.
    if (previewing) {
      IControl::OnPopupMenuSelection(chosen);
      return;
    }
    // A null menu means that nothing was chosen.
    log += chosen ? chosen->ChosenItem()->text + " " : "none ";
    IControl::OnPopupMenuSelection(chosen);
  }
  void OnPopupMenuHover(IPopupMenu* hovered) override {
    log += "(" + hovered->ChosenItem()->text + ") ";
    previewing = true;
    IControl::OnPopupMenuHover(hovered);
    previewing = false;
  }
  void OnPopupMenuHoverEnd() override { log += "end "; }
  // Empties the log as it returns it, so each expectation covers only what happened since the last
  // one.
  std::string Take() { return std::exchange(log, ""); }

  IPopupMenu menu;
  int presses = 0, releases = 0;
  bool previewing = false;
  bool letsGo = false;  // of the pointer, before the menu opens
  std::string log;
};

struct PopupMenu : testing::Test {
  IPopupMenuControl* popup = nullptr;
  Chooser* wave = nullptr;   // bound to a parameter
  Chooser* plain = nullptr;  // not
  IVKeyboardControl* keys = nullptr;
  // Stands after the pointers that its lambda fills and before the editor that uses it. Members
  // are built in this order; pointers declared later would be set back to null by their own
  // initialisers.
  ToolkitPlugin plugin{
      [this](IGraphics& g) {
        popup = new IPopupMenuControl({.size = 20});
        g.SetPopupPresenter(popup);
        g.AttachControl(new IPanelControl(g.Bounds(), {255, 20, 25, 35}));
        wave = g.AttachControl(new Chooser({100, 50, 200, 70}, ToolkitPlugin::kWave));
        plain = g.AttachControl(new Chooser({600, 50, 700, 70}, -1));
        keys = g.AttachControl(new IVKeyboardControl({0, 500, 700, 600}, 60, 71));
      },
      1000, 600};
  TestEditor editor{plugin};
  IParam& param = *plugin.GetParam(ToolkitPlugin::kWave);

  PopupMenu() {
    for (const char* text : {"Sine", "Saw", "Square", "Noise"}) wave->menu.AddItem(text);
    for (const char* text : {"A", "B", "C"}) plain->menu.AddItem(text);
  }
  // Panel 0 is the root menu and 1 the first sub-menu. A missing panel or cell throws and fails
  // the test instead of reading past the end.
  TestEditor::Point CellOf(int cell, int panel = 0) const {
    const IRECT& r = popup->Panels().at(size_t(panel)).cells.at(size_t(cell));
    return {r.CentreX(), r.CentreY()};
  }
  void Open(IControl* control, IPopupMenu& menu, const IRECT& anchor) {
    editor.Graphics().CreatePopupMenu(control, menu, anchor);
    editor.Advance(150);
  }
  // 400 is also longer than the pause after closing in which a click opens no menu, so the next
  // one can follow at once.
  void Dismiss() {
    editor.KeyDown(IKeyPress::kEscape);
    editor.Advance(400);
  }
  // Each item's tag equals its index; with the default of -1 no item is checked.
  static void Fill(IPopupMenu& menu, int items, int checked = -1) {
    menu.Clear();
    for (int i = 0; i < items; ++i) {
      menu.AddItem("Item " + std::to_string(i), i, i == checked ? IPopupMenu::kChecked : 0);
    }
  }
};

}  // namespace

TEST_F(PopupMenu, PressDragReleaseChooses) {
  editor.Press(editor.CentreOf(wave));
  editor.Advance(50);
  editor.Drag(CellOf(0));
  editor.Drag(CellOf(2));
  EXPECT_EQ(param.Value(), 2) << "previewed";
  // Two items were previewed, yet only one gesture is open: it spans the whole choice and ends
  // with the release.
  EXPECT_EQ(plugin.openGestures, 1);
  editor.Release(CellOf(2));
  EXPECT_EQ(wave->Take(), "(Sine) (Square) Square ");
  EXPECT_EQ(param.Value(), 2);
  EXPECT_EQ(wave->releases, 1) << "its pressed state ends too";
  EXPECT_EQ(plugin.openGestures, 0);
}

TEST_F(PopupMenu, APressThatLetsGoFirstChoosesToo) {
  // The chooser gives the pointer up before its menu opens, but drag and release must still reach
  // the menu, and the chooser must still hear of its one release. Without a parameter no hovers
  // are logged.
  plain->letsGo = true;
  editor.Press(editor.CentreOf(plain));
  editor.Advance(50);
  editor.Drag(CellOf(0));
  editor.Drag(CellOf(1));
  editor.Release(CellOf(1));
  EXPECT_EQ(plain->Take(), "B ");
  EXPECT_EQ(plain->releases, 1);
}

TEST_F(PopupMenu, AQuickClickLeavesItOpenAndDismissalRestores) {
  // The controls must know of the 3 before the menu opens, as that is the value to which the
  // dismissal returns after the preview has set 2.
  param.Set(3);
  plugin.SendCurrentParamValuesFromDelegate();
  editor.Click(editor.CentreOf(wave));
  editor.Advance(150);
  ASSERT_FALSE(popup->IsHidden());
  editor.Move(CellOf(0));
  editor.Move(CellOf(1));
  editor.Move(CellOf(2));
  EXPECT_EQ(param.Value(), 2);

  // While the first menu is open, a request for another is ignored: the other chooser's log stays
  // empty and the first menu still gets its dismissal.
  editor.Graphics().CreatePopupMenu(plain, plain->menu, plain->mRECT);  // changes nothing
  editor.Move({900, 400});
  editor.Click({900, 400});
  EXPECT_EQ(wave->Take(), "(Sine) (Saw) (Square) end none ");
  EXPECT_EQ(plain->Take(), "");
  EXPECT_EQ(param.Value(), 3);
  EXPECT_EQ(plugin.openGestures, 0);
}

TEST_F(PopupMenu, WhatOpensBeneathThePointerIsHeardOnceTheHandMoves) {
  editor.Press({150, 300});
  // The anchor is placed so that the panel opens right under the resting pointer, which the next
  // line makes sure of. Neither the release nor a move by one pixel may then hover or choose
  // anything.
  Open(wave, wave->menu, {100, 280, 200, 300});
  ASSERT_TRUE(popup->Panels()[0].rect.Contains(150, 310));
  editor.Release({150, 300});
  editor.Move({151, 301});
  EXPECT_EQ(wave->Take(), "");
  editor.Move(CellOf(2));
  EXPECT_EQ(wave->Take(), "(Square) ");
  Dismiss();
}

// Also where the edge of the menu's shadow lies over it.
TEST_F(PopupMenu, ASecondClickOnWhatOpenedItDismissesIt) {
  // The waits of 600 keep the two clicks well apart and take the next round past the pause after
  // closing.
  const IRECT& r = plain->mRECT;
  for (const float y : {r.T + 1, r.B - 1}) {
    editor.Click({r.CentreX(), y});
    editor.Advance(600);
    ASSERT_FALSE(popup->IsHidden());
    editor.Click({r.CentreX(), y});
    EXPECT_TRUE(popup->IsHidden());
    EXPECT_EQ(plain->Take(), "end none ");
    editor.Advance(600);
  }
}

TEST_F(PopupMenu, OtherControlsWaitWhileKeyboardsPlay) {
  Open(wave, wave->menu, wave->mRECT);
  // The press and the release on the key give one message each, and the menu stays open.
  editor.Click({50, 590});
  plugin.RunBlock();
  EXPECT_EQ(plugin.midi.size(), 2u);
  EXPECT_FALSE(popup->IsHidden());

  // The click that closes the menu is used up by that, so the control beneath it never sees a
  // press.
  editor.Click(editor.CentreOf(plain));  // only closes the menu
  EXPECT_EQ(plain->presses, 0);
  EXPECT_TRUE(popup->IsHidden());

  editor.Advance(200);
  editor.Click(editor.CentreOf(plain));
  EXPECT_TRUE(popup->IsHidden()) << "too soon after the last one";
  editor.Advance(200);
  editor.Click(editor.CentreOf(plain));
  EXPECT_FALSE(popup->IsHidden());
  editor.Advance(150);
  editor.Move(CellOf(1));
  editor.Click(CellOf(1));
  EXPECT_EQ(plain->Take(), "B ") << "no preview without a parameter";
}

TEST_F(PopupMenu, SubMenusOpenAfterARestAndReportTheirOwnChoice) {
  // The entries are First, More with its eight inner items, and five more below, which the pointer
  // later has to cross.
  IPopupMenu menu;
  menu.AddItem("First");
  auto inner = std::make_unique<IPopupMenu>();
  Fill(*inner, 8);
  // Kept because the menu takes over the inner one, which is still asked for its choice at the
  // end.
  IPopupMenu* innerMenu = inner.get();
  menu.AddSubMenu("More", std::move(inner));
  for (int i = 0; i < 5; ++i) menu.AddItem("Below " + std::to_string(i));
  // Counts only the panels that are shown, as the list can also hold others.
  const auto openPanels = [&] {
    int count = 0;
    for (const MenuPanel& panel : popup->Panels()) count += panel.shown;
    return count;
  };
  // From 100 there is room for the sub-menu at the right; from 950 in a window 1000 wide it has to
  // open to the left.
  for (const float anchorX : {100.f, 950.f}) {
    Open(plain, menu, {anchorX, 50, anchorX, 50});
    editor.Move(CellOf(1));
    // At 330 the rest is still too short, at 370 the sub-menu is there.
    editor.Advance(330);
    EXPECT_EQ(openPanels(), 1);
    editor.Advance(40);
    ASSERT_EQ(openPanels(), 2);
    const IRECT root = popup->Panels()[0].rect, sub = popup->Panels()[1].rect;
    const bool right = anchorX < 500;
    EXPECT_EQ(sub.CentreX() > root.CentreX(), right);

    // Slantwise over the items below to the sub-menu, then straight down in the root menu.
    const float edge = right ? sub.L : sub.R;
    const TestEditor::Point from = CellOf(1);
    // Ten steps lead to the near edge of the sub-menu and 90 down. On the way the pointer lies
    // over other entries, which must not close the sub-menu while the hand heads for it.
    for (int i = 1; i <= 10; ++i) {
      const float share = float(i) / 10;
      editor.Move({from.x + (edge - from.x) * share, from.y + 90 * share});
      ASSERT_EQ(openPanels(), 2) << "step " << i;
    }
    editor.Move(CellOf(5, 1));
    EXPECT_EQ(openPanels(), 2);
    editor.Click(CellOf(5, 1));
    EXPECT_EQ(plain->Take(), "Item 5 ");
    EXPECT_EQ(innerMenu->ChosenIndex(), 5);
    editor.Advance(400);
  }
  Open(plain, menu, {100, 50, 100, 50});
  editor.Move(CellOf(1));
  editor.Advance(400);
  // Straight down doesn't lead to the sub-menu, so it has closed by the second entry below.
  editor.Move(CellOf(2));
  editor.Move(CellOf(3));
  EXPECT_EQ(openPanels(), 1);
  editor.Click(CellOf(1));
  EXPECT_FALSE(popup->IsHidden()) << "the entry itself can't be chosen without a tag";
}

TEST_F(PopupMenu, TallMenusScrollOrWrapAndShowTheCheckedItem) {
  popup->options.allowedArea = {0, 0, 1000, 400};
  popup->options.allowedAreaSet = true;
  Fill(plain->menu, 100, 50);
  Open(plain, plain->menu, {300, 20, 300, 20});
  // A reference, so the checks below see each scroll at once; the offset is copied to have
  // something to compare with.
  const MenuPanel& panel = popup->Panels()[0];
  ASSERT_TRUE(panel.scrolls);
  EXPECT_LE(panel.rect.B, 400);
  EXPECT_GE(panel.target.T, 0);
  const int middle = int(panel.cells.size()) / 2;
  // The menu opens with the checked item in its middle, give or take one.
  EXPECT_NEAR(panel.CellToItemIndex(middle), 50, 1);
  const int offset = panel.offset, last = int(panel.cells.size()) - 1;
  EXPECT_EQ(panel.CellToItemIndex(0), -1) << "the arrow up";
  EXPECT_EQ(panel.CellToItemIndex(last), -1) << "the arrow down";
  // Each move over the arrow scrolls by one item, even when the pointer stays in place.
  editor.Move(CellOf(last));
  editor.Move(CellOf(last));
  EXPECT_EQ(panel.offset, offset + 2);
  editor.Wheel(CellOf(middle), 1);
  EXPECT_EQ(panel.offset, offset + 1);
  // Parts of a wheel step are added up: four quarters move by one item.
  for (int i = 0; i < 4; ++i) editor.Wheel(CellOf(middle), 0.25f);  // a touchpad
  EXPECT_EQ(panel.offset, offset);
  // More turns than there are items left: scrolling stops at the end, where the last cell shows
  // item 99 and no longer an arrow.
  for (int i = 0; i < 100; ++i) editor.Wheel(CellOf(middle), -1);
  EXPECT_EQ(panel.CellToItemIndex(last), 99);
  Dismiss();

  Fill(plain->menu, 40);
  popup->options.scrollWhenTooTall = false;
  // Options hold for one menu only. The dismissal has put them back to their defaults, as the end
  // of this test checks, so the area has to be set again.
  popup->options.allowedArea = {0, 0, 1000, 400};
  popup->options.allowedAreaSet = true;
  Open(plain, plain->menu, {300, 20, 300, 20});
  const std::vector<IRECT> cells = popup->Panels()[0].cells;
  ASSERT_EQ(cells.size(), 40u);
  // The first cell to the right of the first column must start at the same height as that column:
  // the menu has wrapped.
  const auto second = std::find_if(cells.begin(), cells.end(),
                                   [&](const IRECT& cell) { return cell.L > cells[0].R; });
  ASSERT_NE(second, cells.end());
  EXPECT_FLOAT_EQ(second->T, cells[0].T);
  EXPECT_TRUE(popup->options.allowedAreaSet);
  Dismiss();
  EXPECT_FALSE(popup->options.allowedAreaSet);
  EXPECT_TRUE(popup->options.scrollWhenTooTall);
}

TEST_F(PopupMenu, GridsFillTheAreaColumnByColumnBelowTheirTitles) {
  Fill(plain->menu, 0);
  plain->menu.AddItem("Waves", -1, IPopupMenu::kTitle);
  for (int i = 1; i < 30; ++i) plain->menu.AddItem("Wave " + std::to_string(i), i);
  // The whole set of options is replaced, so fields that aren't named here take their defaults.
  popup->options = {.allowedArea = {100, 100, 900, 260},
                    .allowedAreaSet = true,
                    .fillAllowedArea = true,
                    .columns = 4};
  Open(plain, plain->menu, {100, 100, 100, 100});
  const MenuPanel& panel = popup->Panels()[0];
  EXPECT_EQ(panel.rect, (IRECT{100, 100, 900, 260}));
  ASSERT_TRUE(panel.scrolls);
  EXPECT_EQ(panel.headerCount, 1);
  EXPECT_EQ(panel.cells.size() % 4, 0u);
  // The second cell lies under the first and not beside it, so columns are filled one after the
  // other.
  EXPECT_FLOAT_EQ(panel.cells[1].L, panel.cells[0].L);
  EXPECT_GT(panel.cells.back().L, panel.cells[0].R);
  EXPECT_LE(panel.cells.back().R, 900);
  editor.Wheel(CellOf(3), -1);
  editor.Wheel(CellOf(3), -1);
  // After scrolling, the title keeps the first cell, the second holds the arrow up, and the items
  // go on behind it.
  EXPECT_EQ(panel.CellToItemIndex(0), 0);
  EXPECT_EQ(panel.CellToItemIndex(1), -1);
  EXPECT_EQ(panel.CellToItemIndex(2), 3);
}

TEST_F(PopupMenu, NineThousandItemsOpenWithinAFrame) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "sanitizers slow everything down";
#endif
  Fill(plain->menu, 9000);
  // Times the opening together with the first frame, so work that is put off until drawing counts
  // as well.
  const auto seconds = [&] {
    const auto start = std::chrono::steady_clock::now();
    editor.Graphics().CreatePopupMenu(plain, plain->menu, plain->mRECT);
    editor.Graphics().Frame();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  };
  seconds();  // texts are measured once
  Dismiss();
  EXPECT_LT(seconds(), 0.3);  // a freeze would be seen; the machine may be busy
}

TEST(MenuLabels, AreCutAndMarked) {
  const std::string thirty(30, 'x');
  EXPECT_EQ(TruncateLabel(thirty, 30), thirty);
  // The three dots count towards the limit: 31 characters become 27 and the dots.
  EXPECT_EQ(TruncateLabel(thirty + "y", 30), std::string(27, 'x') + "...");
  std::string umlauts;
  // Each ü takes two bytes in UTF-8, so this text has 60 bytes but only 30 characters and must
  // stay whole.
  for (int i = 0; i < 30; ++i) umlauts += "ü";
  EXPECT_EQ(TruncateLabel(umlauts, 30), umlauts);

  // The mark in brackets leaves the text and becomes the badge. What is left is cut to 28
  // characters here, not 30.
  const MenuLabel video({.text = "[V] " + std::string(40, 'v')});
  EXPECT_EQ(video.badge, 'V');
  EXPECT_EQ(video.text, std::string(25, 'v') + "...");
  // A shape is shown only where text and tag agree: tag 1 belongs to Tri, so Sine with the same
  // tag gets none.
  EXPECT_EQ(MenuLabel({.text = "Tri", .tag = 1}).lfoShape, 1);
  EXPECT_EQ(MenuLabel({.text = "Sample", .tag = 10}).lfoShape, kSampleIcon);
  EXPECT_EQ(MenuLabel({.text = "Sample", .tag = -1}).lfoShape, -1);
  EXPECT_EQ(MenuLabel({.text = "Sine", .tag = 1}).lfoShape, -1);
}
