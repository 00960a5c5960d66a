/*
 * Checks that a frame which draws and paints only what changed looks the same as one drawn from
 * scratch. The tests attach controls through the function given to a ToolkitPlugin, open a
 * TestEditor on it, change controls directly, and let Advance run the frames. They then compare
 * pixels, or count draw calls and rastered tiles, to see both that enough was redone and that no
 * more was. Later tests turn to animations, two editors at once and resizing, where layout, scale
 * and the host's consent have to agree.
 */
#include <gtest/gtest.h>

#include <random>

#include "framework/graphics/StockControls.h"
#include "support/TestEditor.h"
#include "support/ToolkitPlugin.h"
#include "ui/kit/IPopupMenuControl.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

// A coloured patch with a label that sticks out above it, as the knobs of some panels do.
class Patch : public IControl {
 public:
  Patch(const IRECT& r, IColor colour) : IControl(r), mColour(colour) {}
  void Draw(IGraphics& g) override {
    g.FillRoundRect(mColour, mRECT, 4);
    // The number is drawn in the 12 units above mRECT, so a frame that refreshed mRECT alone would
    // leave old digits standing.
    g.DrawText({.size = 11, .colour = {255, 230, 230, 230}}, std::to_string(mNumber),
               {mRECT.L, mRECT.T - 12, mRECT.R, mRECT.T});
    if (mMouseIsOver) g.DrawRect({255, 255, 255, 255}, mRECT);
  }
  IColor mColour;
  int mNumber = 0;
};

// Invalidates the whole window, paints it and returns the pixels. It overwrites what the editor
// shows, so a caller who wants the earlier picture has to take it first.
TestImage FullRedraw(TestEditor& editor) {
  editor.Graphics().Invalidate();
  editor.Graphics().Frame();
  return editor.Pixels();
}

}  // namespace

TEST(Frame, ThousandRandomStepsLookLikeAFullRedraw) {
  constexpr int kControls = 500;
  // The fixed seed gives the same steps on each run, so the step number in a failure message can
  // be reached again.
  std::mt19937 random(5);
  const auto pick = [&](int n) { return int(random() % unsigned(n)); };
  const auto place = [&] {
    const float x = float(pick(560)), y = float(pick(360));
    return IRECT{x, y, x + 8 + float(pick(50)), y + 8 + float(pick(30))};
  };
  std::vector<Patch*> patches;
  IPanelControl* cover = nullptr;
  ToolkitPlugin plugin([&](IGraphics& g) {
    g.SetPopupPresenter(new zarvine::IPopupMenuControl({.size = 18}));
    g.AttachControl(new IPanelControl(g.Bounds(), {255, 20, 25, 35}));
    for (int i = 0; i < kControls; ++i) {
      // About half the patches are translucent (alpha 120), so what lies beneath them has to be
      // painted too.
      const IColor colour{pick(2) ? 255 : 120, pick(256), pick(256), pick(256)};
      patches.push_back(g.AttachControl(new Patch(place(), colour)));
      // The opaque cover comes right after patch 250: 251 patches lie beneath it and 249 above, so
      // hiding it uncovers many controls at once.
      if (i == kControls / 2) {
        cover = g.AttachControl(new IPanelControl({50, 50, 450, 300}, {255, 60, 20, 60}));
      }
    }
  });
  TestEditor editor(plugin);
  IPopupMenu menu;
  for (int i = 0; i < 12; ++i) menu.AddItem("Item " + std::to_string(i));

  for (int step = 0; step < 1000; ++step) {
    Patch& patch = *patches[size_t(pick(kControls))];
    switch (pick(7)) {
      case 0:
        patch.SetTargetAndDrawRECTs(place());
        break;
      case 1:
        patch.Hide(!patch.IsHidden());
        break;
      case 2:
        patch.mNumber++;
        patch.SetDirty(false);
        break;
      case 3:
        editor.Move({float(pick(600)), float(pick(400))});
        break;
      case 4:
        cover->Hide(!cover->IsHidden());
        break;
      case 5:  // a panel scrolls
        // mRECT is written directly, with neither SetDirty nor SetTargetAndDrawRECTs, so the frame
        // itself has to notice that these 40 patches moved and refresh both their old and new
        // places.
        for (int i = 0; i < 40; ++i)
          patches[size_t(i)]->mRECT = patches[size_t(i)]->mRECT.Move(1, 3);
        break;
      case 6:
        editor.Graphics().CreatePopupMenu(&patch, menu, patch.mRECT);
        break;
    }
    editor.Advance(17);
    editor.Graphics().Frame();  // brings animations to the time of the full redraw
    // Taken before FullRedraw, which paints over the same window.
    const TestImage shown = editor.Pixels();
    // Steps 0 to 100 are each compared, later ones only when divisible by ten, so up to ten
    // partial frames build on one another before a full redraw wipes their traces.
    if (step % 10 && step > 100) continue;  // a full redraw hides what an earlier step left behind
    ASSERT_EQ(CompareImages(FullRedraw(editor), shown, "frame"), "") << "after step " << step;
  }
}

TEST(Frame, OnlyWhatChangedIsDrawnAndPainted) {
  std::vector<Patch*> patches;
  IControl* overlay = nullptr;
  ToolkitPlugin plugin([&](IGraphics& g) {
    g.AttachControl(new IPanelControl(g.Bounds(), {255, 20, 25, 35}));
    for (int i = 0; i < 60; ++i) {
      // Patches are 40 wide and 60 apart. A label reaches 12 above its patch and the gap between
      // rows is 20, so no patch touches another and each can be redrawn alone.
      const float x = float(i % 10) * 60, y = 20 + float(i / 10) * 60;
      patches.push_back(g.AttachControl(new Patch({x, y, x + 40, y + 40}, {255, 90, 160, 90})));
    }
    overlay = g.AttachControl(new ILambdaControl(g.Bounds(), [](IGraphics& g, const IRECT&) {
      g.FillRect({90, 255, 0, 0}, {0, 0, 30, 30});
    }));
    // The overlay's rectangle is the whole window, but with this flag only the area it painted
    // counts, here the 30 by 30 corner.
    overlay->mPaintedOnly = true;
  });
  TestEditor editor(plugin);
  editor.Advance(50);
  EXPECT_EQ(editor.RasteredTiles(), 0) << "nothing changed";

  // The count of patch 0 serves as the baseline for patches 25 and 26 too, since up to here all of
  // them were drawn equally often.
  const int64_t before = editor.DrawCalls(patches[0]);
  patches[25]->mNumber = 7;
  patches[25]->SetDirty(false);
  editor.Advance(17);
  EXPECT_EQ(editor.DrawCalls(patches[25]), before + 1);
  EXPECT_EQ(editor.DrawCalls(patches[26]), before) << "it doesn't touch its neighbour";
  EXPECT_GT(editor.RasteredTiles(), 0);
  EXPECT_LE(editor.RasteredTiles(), 6);

  editor.Graphics().SetAllControlsDirty();
  editor.Advance(17);
  EXPECT_EQ(editor.DrawCalls(patches[0]), before + 1);
  EXPECT_EQ(editor.RasteredTiles(), 0) << "all drew the same again";

  // Patch 0 spans (0, 20) to (40, 60) and meets the painted corner, so it draws again and reaches
  // before + 2. Patch 25, at (300, 140), had that count already from its own change and the redraw
  // of all, and must not gain another.
  overlay->SetDirty(false);  // covers the window, but paints a corner
  editor.Advance(17);
  EXPECT_EQ(editor.DrawCalls(patches[0]), before + 2);
  EXPECT_EQ(editor.DrawCalls(patches[25]), before + 2);
}

TEST(Frame, AnOverlayThatPaintedNothingAppears) {
  bool lit = false;
  IControl* overlay = nullptr;
  ToolkitPlugin plugin([&](IGraphics& g) {
    g.AttachControl(new IPanelControl(g.Bounds(), {255, 20, 25, 35}));
    overlay = g.AttachControl(new ILambdaControl(g.Bounds(), [&](IGraphics& g, const IRECT&) {
      // Until lit is set the overlay paints nothing, so its painted area is empty. The frame must
      // still run its Draw once it is dirty, or the new square would never be found.
      if (lit) g.FillRect({255, 255, 0, 0}, {300, 200, 330, 230});
    }));
    overlay->mPaintedOnly = true;
    g.AttachControl(new IPanelControl({0, 0, 200, 200}, {255, 20, 25, 35}));
  });
  TestEditor editor(plugin);
  editor.Advance(50);
  lit = true;
  overlay->SetDirty(false);
  editor.Advance(17);
  EXPECT_GT(editor.RasteredTiles(), 0);
}

TEST(Frame, ControlsBeneathAnOpaqueOneDrawWhenUncovered) {
  Patch* patch = nullptr;
  IPanelControl* cover = nullptr;
  ToolkitPlugin plugin([&](IGraphics& g) {
    g.AttachControl(new IPanelControl(g.Bounds(), {255, 20, 25, 35}));
    patch = g.AttachControl(new Patch({100, 100, 140, 130}, {255, 90, 160, 90}));
    // Covers the patch together with its label, which starts at y = 88, so nothing of the patch
    // can show.
    cover = g.AttachControl(new IPanelControl({50, 50, 350, 300}, {255, 0, 0, 0}));
  });
  TestEditor editor(plugin);
  const int64_t before = editor.DrawCalls(patch);
  for (int i = 0; i < 10; ++i) {
    patch->mNumber = i;
    patch->SetDirty(false);
    // Both are dirty in each of the ten frames, yet the patch's count stands still: being dirty is
    // no reason to draw beneath an opaque control.
    cover->SetDirty(false);
    editor.Advance(17);
  }
  EXPECT_EQ(editor.DrawCalls(patch), before);

  // With alpha 128 the cover no longer hides the patch, which must now draw once and show its
  // latest number, 9, not the one from before it was covered.
  cover->mColour = {128, 0, 0, 0};  // the cover itself lets it shine through
  cover->SetDirty(false);
  editor.Advance(17);
  EXPECT_EQ(editor.DrawCalls(patch), before + 1);
  const TestImage shown = editor.Pixels();
  EXPECT_EQ(CompareImages(FullRedraw(editor), shown, "uncovered"), "");
}

TEST(Frame, AnimationsRunOnHiddenControlsAndMayReplaceThemselves) {
  Patch* patch = nullptr;
  ToolkitPlugin plugin([&](IGraphics& g) {
    patch = g.AttachControl(new Patch({0, 20, 40, 60}, {255, 9, 9, 9}));
  });
  TestEditor editor(plugin);
  std::string log;
  patch->Hide(true);
  patch->StartAnimation(
      [&](IControl* control) {
        if (control->AnimationProgress() < 1) return;
        log += "a";
        // Starts a new animation from inside the running one, which replaces the function being
        // executed. The new one ends itself on its first call, so "b" is logged once.
        control->StartAnimation(
            [&](IControl* again) {
              log += "b";
              again->OnEndAnimation();
            },
            10);
      },
      100);
  // At 90 ms the 100 ms animation is still short of its end. The next 100 ms cover the rest of it
  // and the whole 10 ms one that follows.
  editor.Advance(90);
  EXPECT_EQ(log, "");
  editor.Advance(100);
  EXPECT_EQ(log, "ab");
  EXPECT_FALSE(patch->mAnimationFunc);
}

TEST(Frame, TwoEditorsLiveSideBySide) {
  const auto build = [](IGraphics& g) {
    g.AttachControl(new ICaptionControl(g.Bounds(), ToolkitPlugin::kLevel), 1);
  };
  ToolkitPlugin left(build, 300), right(build, 500);
  TestEditor first(left), second(right);
  left.SendParameterValueFromUI(ToolkitPlugin::kLevel, 1);
  // Each plugin keeps its own value: the left one was set to 1 while the right one stays at 0.5.
  EXPECT_EQ(first.Find(1)->GetValue(), 1);
  EXPECT_EQ(second.Find(1)->GetValue(), 0.5);
  first.Close();
  second.Advance(50);
  EXPECT_EQ(second.Pixels().width, 500);
}

TEST(Frame, ResizingLaysOutAndARefusingHostChangesNothing) {
  struct Host : HostLink {
    bool allows = true;
    int asked = 0;
    bool RequestResize(int, int) override {
      ++asked;
      return allows;
    }
  } host;
  ToolkitPlugin plugin(
      [](IGraphics& g) {
        g.AttachControl(new IPanelControl(g.Bounds(), {255, 20, 25, 35}));
      },
      600, 400, 1, &host);
  // The window's pixels are width times draw scale times this 1.5: 600 * 1 * 1.5 = 900, and after
  // the resize below 500 * 0.5 * 1.5 = 375.
  TestEditor editor(plugin, 1.5f);
  IGraphics& g = editor.Graphics();
  EXPECT_EQ(editor.Window().Width(), 900);
  EXPECT_EQ(plugin.layouts, 1);

  ASSERT_TRUE(g.Resize(500, 300, 0.5f));
  EXPECT_EQ(editor.Window().Width(), 375);
  EXPECT_EQ(plugin.layouts, 2);

  host.allows = false;
  // The host is asked before anything is altered, so on a refusal width, scale, window and layout
  // count all keep their values.
  EXPECT_FALSE(g.Resize(700, 500, 1));
  EXPECT_EQ(g.Width(), 500);
  EXPECT_FLOAT_EQ(g.DrawScale(), 0.5f);
  EXPECT_EQ(editor.Window().Width(), 375);
  EXPECT_EQ(plugin.layouts, 2);

  // At 0.5 * 1.5 = 0.75 pixels a unit, 600 by 30 pixels make 800 by 40 units, and the height is
  // raised to the limit of 100. The host isn't asked, so its count stays at 2.
  editor.Window().SetSize(600, 30);  // by the user: the scale stays, limits hold
  g.WindowResized(600, 30);
  g.GetControl(0)->SetTargetAndDrawRECTs(g.Bounds());
  EXPECT_EQ(g.Width(), 800);
  EXPECT_EQ(g.Height(), 100);
  EXPECT_EQ(host.asked, 2);
  editor.Advance(17);
  // The last pixel of the window must show the panel's colour too, though the layout is now taller
  // than the window.
  EXPECT_EQ(editor.Pixels().At(599, 29), editor.Pixels().At(0, 0));
}
