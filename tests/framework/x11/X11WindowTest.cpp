#include "framework/x11/X11Window.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <filesystem>
#include <functional>

#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"
#include "framework/graphics/StockControls.h"
#include "framework/x11/X11Connection.h"
#include "support/TestDisplay.h"
#include "support/TestEditor.h"
#include "support/ToolkitPlugin.h"

namespace iplug::igraphics {
namespace {

// Writes down what reaches it, in whole units.
class Recorder : public IControl {
 public:
  explicit Recorder(const IRECT& r) : IControl(r) { mDblAsSingleClick = true; }
  void Draw(IGraphics& g) override {
    g.FillRect(IColor::Opaque(20, 40, 80), mRECT);
    g.FillCircle(IColor::Opaque(240, 160, 40), 150, 100, 40.5f);
    g.DrawText({.size = 20, .colour = IColor::Opaque(255, 255, 255)}, "Key", {0, 0, 300, 40});
  }
  void OnMouseDown(float x, float y, const IMouseMod& mod) override {
    log += "down " + Place(x, y) + (mod.R ? " right; " : "; ");
    if (locks) GetUI()->HideMouseCursor();
  }
  void OnMouseDrag(float, float, float dX, float dY, const IMouseMod&) override {
    ++drags;
    wayX += dX;
    wayY += dY;
  }
  void OnMouseUp(float x, float y, const IMouseMod&) override {
    log += "up " + Place(x, y) + "; ";
    GetUI()->HideMouseCursor(false);
  }
  void OnMouseWheel(float, float, const IMouseMod&, float d) override {
    log += "wheel " + std::to_string(int(d)) + "; ";
  }
  void OnTextEntryCompletion(const std::string& text) override { log += "text " + text + "; "; }
  static std::string Place(float x, float y) {
    return std::to_string(std::lround(x)) + "," + std::to_string(std::lround(y));
  }

  std::string log;
  float wayX = 0, wayY = 0;
  int drags = 0;
  bool locks = false;
};

class RefusingHost : public HostLink {
 public:
  bool RequestResize(int, int) override { return false; }
};

class X11WindowTest : public testing::Test {
 protected:
  static constexpr int kWidth = 300, kHeight = 200;

  X11WindowTest() {
    setenv("LC_ALL", "en_US.UTF-8", 1);  // where accents are known
    SetWindowMaker(MakeX11Window);
  }
  ~X11WindowTest() override {
    plugin.CloseEditor();
    SetWindowMaker(nullptr);
  }

  void Build(IGraphics& graphics) {
    recorder = graphics.AttachControl(new Recorder(graphics.Bounds()));
    graphics.SetKeyHandlerFunc([this](const IKeyPress& key, bool up) {
      keys.push_back((up ? "-" : "+") + std::string(1, char(key.code)) + key.text);
      place = char(key.PlaceCode());
      return true;
    });
  }
  // The window in the foreign one at (100, 50).
  void OpenInHost() {
    host = display.MakeWindow(100, 50, 400, 300);
    ASSERT_TRUE(plugin.OpenEditor(reinterpret_cast<void*>(uintptr_t(host))));
    ASSERT_TRUE(Wait([this] { return display.Picture(Window()).width == kWidth; }));
  }
  uint32_t Window() const {
    return uint32_t(reinterpret_cast<uintptr_t>(plugin.GetUI()->GetWindow()->NativeId()));
  }
  static bool Wait(const std::function<bool()>& until) {
    for (const int64_t end = Now() + 5'000'000'000; !until();) {
      if (Now() > end) return false;
      UiLoop::Get().Step(5'000'000);
    }
    return true;
  }
  static void Run(int milliseconds) {
    const int64_t end = Now() + milliseconds * 1'000'000ll;
    while (Now() < end) UiLoop::Get().Step(5'000'000);
  }

  TestDisplay display;
  RefusingHost refusing;
  ToolkitPlugin plugin{[this](IGraphics& g) { Build(g); }, kWidth, kHeight, 1, &refusing};
  Recorder* recorder = nullptr;
  std::vector<std::string> keys;
  char place = 0;  // of the last one
  uint32_t host = 0;
};

TEST_F(X11WindowTest, ShowsThePixelsOfAWindowWithoutAScreen) {
  const TestImage expected = TestEditor(plugin).Pixels();
  plugin.CloseEditor();
  SetWindowMaker(MakeX11Window);
  OpenInHost();
  EXPECT_TRUE(Wait([&] { return display.Picture(Window()).pixels == expected.pixels; }))
      << CompareImages(expected, display.Picture(Window()), "x11");
}

TEST(X11Window, ShowsItsPixelsThroughTheConnectionToo) {
  TestDisplay display({.width = 1280, .height = 1024, .sharedMemory = false});
  ToolkitPlugin plugin([](IGraphics& g) { g.AttachControl(new Recorder(g.Bounds())); }, 1200, 900);
  const TestImage expected = TestEditor(plugin).Pixels();
  plugin.CloseEditor();
  SetWindowMaker(MakeX11Window);
  ASSERT_TRUE(plugin.OpenEditor(nullptr));
  const uint32_t window = display.FindWindow("Toolkit");
  TestImage shown;
  for (int i = 0; i < 500 && shown.pixels != expected.pixels; ++i) {
    UiLoop::Get().Step(10'000'000);
    shown = display.Picture(window);
  }
  EXPECT_EQ(CompareImages(expected, shown, "x11-unshared"), "");
  plugin.CloseEditor();
  SetWindowMaker(nullptr);
}

TEST_F(X11WindowTest, TheMouseReachesTheControls) {
  OpenInHost();
  display.MoveTo(110, 60);
  display.Press();
  display.MoveTo(50, 260);  // outside the window
  display.Release();
  display.MoveTo(130, 70);
  display.Press(TestDisplay::kRight);
  display.Release(TestDisplay::kRight);
  for (const auto wheel : {TestDisplay::kWheelUp, TestDisplay::kWheelDown}) {
    display.Press(wheel);
    display.Release(wheel);
  }
  const std::string expected =
      "down 10,10; up -50,210; down 30,20 right; up 30,20; wheel 1; wheel -1; ";
  Wait([&] { return recorder->log.size() >= expected.size(); });
  EXPECT_EQ(recorder->log, expected);
  EXPECT_EQ(recorder->wayX, -60);
  EXPECT_EQ(recorder->wayY, 200);
}

TEST_F(X11WindowTest, AButtonLetGoWhileTheWindowIsHiddenIsNotHeld) {
  OpenInHost();
  display.MoveTo(110, 60);
  display.Press();
  ASSERT_TRUE(Wait([&] { return plugin.GetUI()->AnyCapture(); }));
  display.ShowWindow(host, false);
  display.Release();
  display.ShowWindow(host, true);
  Run(50);
  display.MoveTo(130, 70);
  EXPECT_TRUE(Wait([&] { return !plugin.GetUI()->AnyCapture(); }));
  EXPECT_EQ(recorder->log, "down 10,10; ");
}

TEST_F(X11WindowTest, KnowsWhenItsHostHidesIt) {
  OpenInHost();
  const PlatformWindow* window = plugin.GetUI()->GetWindow();
  ASSERT_TRUE(window);
  const auto isHidden = [&] { return window->IsHiddenByHost(); };
  EXPECT_FALSE(isHidden());
  display.ShowWindow(host, false);
  EXPECT_TRUE(isHidden());
  display.ShowWindow(host, true);
  EXPECT_FALSE(isHidden());

  // Tiling desktops hide the frame of a window on another workspace, and say "withdrawn".
  const uint32_t frame = display.MakeWindow(100, 50, 400, 300);
  display.PutInto(frame, host);
  const auto x = X11Connection::Get();
  const xcb_atom_t state = x->Atom(X11Atom::WM_STATE);
  constexpr uint32_t kWithdrawn[] = {0, XCB_NONE};
  xcb_change_property(x->Xcb(), XCB_PROP_MODE_REPLACE, host, state, state, 32, 2, kWithdrawn);
  display.ShowWindow(frame, false);
  EXPECT_FALSE(isHidden());
  display.ShowWindow(host, false);
  EXPECT_TRUE(isHidden());

  // Others hide the window itself, and say that it is a normal one.
  constexpr uint32_t kNormal[] = {1, XCB_NONE};
  xcb_change_property(x->Xcb(), XCB_PROP_MODE_REPLACE, host, state, state, 32, 2, kNormal);
  EXPECT_FALSE(isHidden());
}

TEST_F(X11WindowTest, OfManyMotionsOnlyTheNewestCounts) {
  OpenInHost();
  display.MoveTo(110, 60);
  display.Press();
  ASSERT_TRUE(Wait([&] { return !recorder->log.empty(); }));
  for (int i = 0; i < 500; ++i) display.MoveBy(i % 2 ? -30 : 31, 0);  // while the program is busy
  display.Release();
  EXPECT_TRUE(Wait([&] { return recorder->log == "down 10,10; up 260,10; "; })) << recorder->log;
  EXPECT_EQ(recorder->wayX, 250);
  EXPECT_LE(recorder->drags, 2);
}

TEST_F(X11WindowTest, ALockedPointerTellsTheWayOfTheHandAndStaysWhereItIs) {
  OpenInHost();
  recorder->locks = true;
  display.MoveTo(105, 55);  // a hundred pixels from the edge of the display
  display.Press();
  ASSERT_TRUE(Wait([&] { return !recorder->log.empty(); }));
  for (int i = 0; i < 60; ++i) {
    display.MoveBy(-20, 5);
    if (i % 7 == 0) Run(10);
  }
  EXPECT_TRUE(Wait([&] { return recorder->wayX <= -1200; }));
  EXPECT_EQ(recorder->wayX, -1200);
  EXPECT_EQ(recorder->wayY, 300);
  display.Release();
  ASSERT_TRUE(Wait([&] { return recorder->log == "down 5,5; up 5,5; "; })) << recorder->log;
  Run(20);
  EXPECT_EQ(display.PointerPlace(), (TestDisplay::Pointer{105, 55}));
}

// Pens and remote desktops tell places: the pointer doesn't stay where the program puts it.
TEST_F(X11WindowTest, ALockedPointerThatTellsPlacesGoesNoFurtherThanTheHand) {
  OpenInHost();
  recorder->locks = true;
  display.MoveTo(105, 55);
  display.Press();
  ASSERT_TRUE(Wait([&] { return !recorder->log.empty(); }));
  for (int i = 1; i <= 100; ++i) {
    display.MoveTo(105 + 7 * i, 55 + 5 * i);
    if (i % 3 == 0) Run(4);
  }
  EXPECT_TRUE(Wait([&] { return recorder->wayX >= 700; }));
  Run(20);
  EXPECT_EQ(recorder->wayX, 700);
  EXPECT_EQ(recorder->wayY, 500);
  display.Release();
  EXPECT_TRUE(Wait([&] { return recorder->log == "down 5,5; up 5,5; "; })) << recorder->log;
  display.MoveTo(120, 70);
  display.Press();
  EXPECT_TRUE(Wait([&] { return recorder->log.ends_with("down 20,20; "); })) << recorder->log;
}

TEST_F(X11WindowTest, AHeldKeyRepeatsAsPressesOnly) {
  OpenInHost();
  display.MoveTo(110, 60);
  display.Press();  // takes the focus
  display.Release();
  ASSERT_TRUE(Wait([&] { return display.HasFocus(Window()); }));
  display.KeyDown(TestDisplay::kKeyA);
  EXPECT_TRUE(Wait([&] { return keys.size() >= 4; }));
  display.KeyUp(TestDisplay::kKeyA);
  EXPECT_TRUE(Wait([&] { return keys.back()[0] == '-'; }));
  EXPECT_EQ(std::count(keys.begin(), keys.end(), "+Aa"), std::ptrdiff_t(keys.size()) - 1);
  EXPECT_EQ(keys.back().substr(0, 2), "-A");

  keys.clear();
  display.KeyDown(TestDisplay::kKeyShift);
  display.KeyDown(TestDisplay::kKeyS);
  ASSERT_TRUE(Wait([&] { return keys.size() >= 2; }));
  EXPECT_EQ(keys[1], "+SS");
  // Another program takes the keyboard; the releases go there.
  display.TakeFocus(host);
  EXPECT_TRUE(Wait([&] { return std::count(keys.begin(), keys.end(), "-S") == 1; }));
  display.KeyUp(TestDisplay::kKeyS);
  display.KeyUp(TestDisplay::kKeyShift);
}

TEST_F(X11WindowTest, AHeldKeyIsNotTypedIntoAnEntryThatOpens) {
  OpenInHost();
  display.TakeFocus(Window());
  display.KeyDown(TestDisplay::kKeyA);
  ASSERT_TRUE(Wait([&] { return keys.size() >= 2; }));
  plugin.GetUI()->CreateTextEntry(recorder, {}, recorder->mRECT, "");
  Run(300);
  display.KeyUp(TestDisplay::kKeyA);
  display.KeyDown(TestDisplay::kKeyS);
  display.KeyUp(TestDisplay::kKeyS);
  display.KeyDown(TestDisplay::kKeyEnter);
  display.KeyUp(TestDisplay::kKeyEnter);
  EXPECT_TRUE(Wait([&] { return recorder->log == "text s; "; })) << recorder->log;
}

// As some window managers do with every click.
TEST_F(X11WindowTest, AHeldKeyStaysWhileTheFocusIsAwayForAMoment) {
  OpenInHost();
  display.TakeFocus(Window());
  display.KeyDown(TestDisplay::kKeyShift);
  ASSERT_TRUE(Wait([&] { return keys.size() == 1; }));
  for (int i = 0; i < 20; ++i) {
    display.TakeFocus(host);
    display.TakeFocus(Window());
    Run(20);
  }
  Run(100);
  EXPECT_EQ(keys.size(), 1u);
  display.TakeFocus(host);
  EXPECT_TRUE(Wait([&] { return keys.size() == 2; }));
  display.KeyUp(TestDisplay::kKeyShift);
}

TEST_F(X11WindowTest, AKeyEndsThatIsLetGoWhileTheFocusIsAwayForAMoment) {
  OpenInHost();
  display.TakeFocus(Window());
  display.KeyDown(TestDisplay::kKeyShift);
  ASSERT_TRUE(Wait([&] { return keys.size() == 1; }));
  display.TakeFocus(host);
  display.KeyUp(TestDisplay::kKeyShift);
  display.TakeFocus(Window());
  EXPECT_TRUE(Wait([&] { return keys.size() == 2; }));
}

// Its space bar starts the song, whichever of its windows has the keyboard.
TEST_F(X11WindowTest, KeysThatNobodyUsesGoToTheHost) {
  OpenInHost();
  plugin.GetUI()->SetKeyHandlerFunc([](const IKeyPress& key, bool) { return key.code == 'A'; });
  display.TakeFocus(Window());
  for (const int key : {TestDisplay::kKeyA, TestDisplay::kKeyS}) {
    display.KeyDown(key);
    display.KeyUp(key);
  }
  Run(50);
  EXPECT_EQ(display.KeysOf(host), (std::vector<int>{TestDisplay::kKeyS, -TestDisplay::kKeyS}));
}

TEST_F(X11WindowTest, TellsItsSizeBeforeItOpens) {
  IGraphics* graphics = plugin.PrepareEditor();
  EXPECT_EQ(graphics->WindowSize().width, kWidth);
  EXPECT_EQ(plugin.GetUI(), nullptr);
  graphics->WindowResized(350, 250);  // the host's wish
  EXPECT_EQ(plugin.layouts, 0);
  host = display.MakeWindow(100, 50, 400, 300);
  ASSERT_TRUE(plugin.OpenEditor(reinterpret_cast<void*>(uintptr_t(host))));
  EXPECT_EQ(plugin.GetUI(), graphics);
  EXPECT_TRUE(Wait([this] { return display.Picture(Window()).width == 350; }));
  plugin.CloseEditor();
  plugin.PrepareEditor();
  plugin.CloseEditor();  // never opened
  EXPECT_EQ(plugin.GetUI(), nullptr);
}

TEST_F(X11WindowTest, KeysFollowTheLayout) {
  OpenInHost();
  display.TakeFocus(Window());
  const struct {
    const char* layout;
    std::vector<int> keys;
    const char* last;
    char place;
  } cases[] = {{"de", {TestDisplay::kKeyZ}, "+Yy", 'Z'},  // Y and Z have changed places
               {"ru", {TestDisplay::kKeyA}, "+Aф", 'A'},  // the place counts, the text is its own
               {"us -variant dvorak", {TestDisplay::kKeyS}, "+Oo", 'S'},
               {"us -variant intl", {TestDisplay::kKeyQuote, TestDisplay::kKeyE}, "+Eé", 'E'}};
  for (const auto& c : cases) {
    ASSERT_EQ(std::system(("setxkbmap " + std::string(c.layout)).c_str()), 0);
    Run(50);
    keys.clear();
    for (const int key : c.keys) {
      display.KeyDown(key);
      display.KeyUp(key);
    }
    const auto count = 2 * c.keys.size();
    ASSERT_TRUE(Wait([&] { return keys.size() == count; })) << c.layout;
    EXPECT_EQ(keys[count - 2], c.last);
    EXPECT_EQ(place, c.place);
  }
}

TEST_F(X11WindowTest, SurvivesTheHostsWindowAndOpensAgain) {
  OpenInHost();
  recorder->locks = true;
  display.MoveTo(110, 60);
  display.Press();
  ASSERT_TRUE(Wait([&] { return !recorder->log.empty(); }));
  display.DestroyWindow(host);
  EXPECT_TRUE(Wait([&] { return plugin.GetUI() == nullptr; }));
  display.Release();
  OpenInHost();
  plugin.CloseEditor();
  EXPECT_FALSE(plugin.OpenEditor(reinterpret_cast<void*>(uintptr_t(0x7fffff))));  // no such window
}

TEST_F(X11WindowTest, ARefusedSizeChangesNothing) {
  OpenInHost();
  EXPECT_FALSE(plugin.GetUI()->Resize(500, 250, 1));
  EXPECT_EQ(plugin.GetUI()->Width(), kWidth);
  Run(20);
  EXPECT_EQ(display.Picture(Window()).width, kWidth);

  // The host itself may do as it likes.
  EXPECT_TRUE(plugin.GetUI()->Resize(320, 220, 1, false));
  plugin.GetUI()->GetWindow()->SetSize(500, 250);
  EXPECT_TRUE(Wait([&] { return display.Picture(Window()).width == 500; }));
}

TEST_F(X11WindowTest, FillsTheMonitorAndComesBack) {
  OpenInHost();
  PlatformWindow& window = *plugin.GetUI()->GetWindow();
  const WindowGeometry before = *window.Geometry();
  EXPECT_EQ(before.window, (PixelRect{100, 50, 100 + kWidth, 50 + kHeight}));
  EXPECT_EQ(before.topLevel, (PixelRect{100, 50, 500, 350}));
  EXPECT_EQ(before.monitor, (PixelRect{0, 0, 1280, 1024}));

  int width = 0, height = 0;
  ASSERT_TRUE(window.SetFullScreen(true, width, height));
  EXPECT_EQ(width, 1280);
  EXPECT_EQ(height, 1024);
  EXPECT_EQ(window.Geometry()->window, before.monitor);
  EXPECT_TRUE(Wait([&] { return plugin.GetUI()->Width() == 1280; }));
  ASSERT_TRUE(window.SetFullScreen(false, width, height));
  EXPECT_EQ(window.Geometry()->window, before.window);
  EXPECT_EQ(window.Geometry()->topLevel, before.topLevel);
}

TEST_F(X11WindowTest, TwoEditorsOfOneProcessLiveSideBySide) {
  OpenInHost();
  Recorder* other = nullptr;
  ToolkitPlugin second([&](IGraphics& g) { other = g.AttachControl(new Recorder(g.Bounds())); });
  const uint32_t secondHost = display.MakeWindow(600, 50, 600, 400);
  ASSERT_TRUE(second.OpenEditor(reinterpret_cast<void*>(uintptr_t(secondHost))));
  const auto click = [&](int x, int y) {
    display.MoveTo(x, y);
    display.Press();
    display.Release();
  };
  click(620, 80);
  click(110, 60);
  EXPECT_TRUE(Wait([&] { return recorder->log == "down 10,10; up 10,10; "; })) << recorder->log;
  EXPECT_EQ(other->log, "down 20,30; up 20,30; ");
  plugin.CloseEditor();
  click(630, 80);
  EXPECT_TRUE(Wait([&] { return other->log == "down 20,30; up 20,30; down 30,30; up 30,30; "; }));
  second.CloseEditor();
}

TEST_F(X11WindowTest, AHundredOpeningsLeakNothing) {
  const auto openFiles = [] {
    return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
  };
  const auto openAndClose = [&](int times) {
    for (int i = 0; i < times; ++i) {
      ASSERT_TRUE(plugin.OpenEditor(nullptr));
      plugin.GetUI()->Frame();
      plugin.CloseEditor();
    }
  };
  openAndClose(3);
  const size_t memory = mallinfo2().uordblks;
  const auto files = openFiles();
  openAndClose(100);
  EXPECT_LT(mallinfo2().uordblks, memory + 200'000);  // what stays is kept for the next ones
  EXPECT_EQ(openFiles(), files);
}

TEST(X11Window, AFineScreenGetsLargerPixels) {
  for (const auto& [dpi, scale] : {std::pair{96, 1.f}, {120, 1.f}, {192, 2.f}, {280, 3.f}}) {
    const TestDisplay display({.width = 2560, .dpi = dpi});
    IGraphics graphics(nullptr, 100, 100);
    EXPECT_EQ(MakeX11Window(graphics)->ScreenScale(), scale) << dpi;
  }
}

TEST(X11Window, NoDisplayNoEditor) {
  unsetenv("DISPLAY");
  ToolkitPlugin plugin([](IGraphics&) {});
  SetWindowMaker(MakeX11Window);
  EXPECT_FALSE(plugin.OpenEditor(nullptr));
  SetWindowMaker(nullptr);
}

}  // namespace
}  // namespace iplug::igraphics
