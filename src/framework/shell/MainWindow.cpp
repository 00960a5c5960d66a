#include "framework/shell/MainWindow.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "framework/core/UiLoop.h"
#include "framework/graphics/IGraphics.h"
#include "framework/media/PictureDecoder.h"
#include "framework/os/Resources.h"
#include "framework/shell/IPlugAPP.h"
#include "framework/x11/X11Window.h"

namespace iplug {

using namespace igraphics;

namespace {

constexpr int kStripHeight = 24;  // units at a scale of 1
constexpr float kTextRoom = 12;   // on both sides of a command

const IColor kStripColour = IColor::Opaque(28, 31, 40);
const IColor kHoveredColour = IColor::Opaque(52, 58, 74);
constexpr int kNoLimit = 32767;  // pixels
const IText kCommandText{.size = 15, .colour = IColor::Opaque(205, 210, 220)};

// For desktops that don't look for the program's icon by the window's class. See SetIcon.
std::vector<uint32_t> DrawIcon(const std::string& program) {
  std::vector<uint32_t> pictures;
  const auto drawing = FindResource(program + ".svg");
  for (const int side : {16, 32, 128}) {
    const auto picture = drawing ? DecodeSvg(*drawing, side) : std::nullopt;
    if (!picture) continue;
    pictures.insert(pictures.end(), {uint32_t(picture->width), uint32_t(picture->height)});
    for (size_t i = 0; i < picture->rgba.size(); i += 4) {
      const uint8_t* rgba = &picture->rgba[i];
      pictures.push_back(uint32_t(rgba[3] << 24 | rgba[0] << 16 | rgba[1] << 8 | rgba[2]));
    }
  }
  return pictures;
}

}  // namespace

// Draws the commands side by side and runs the one that is pressed.
class MainWindow::Strip : public IControl {
 public:
  Strip(MainWindow& window, std::vector<std::pair<std::string, std::function<void()>>> commands)
      : IControl({}), mWindow(window), mCommands(std::move(commands)) {
    mDblAsSingleClick = true;
  }

  void OnRescale() override {
    SetTargetAndDrawRECTs({0, 0, float(GetUI()->Width()), kStripHeight});
    mWindow.FitEditor();
  }

  void Draw(IGraphics& g) override {
    g.FillRect(kStripColour, mRECT);
    for (size_t i = 0; i < mCommands.size(); ++i) {
      const IRECT r = Place(i);
      if (int(i) == mHovered) g.FillRect(kHoveredColour, r);
      g.DrawText(kCommandText, mCommands[i].first, r);
    }
    IText quiet = kCommandText;
    quiet.colour.A = 150;
    quiet.align = Align::Right;
    const float left = Place(mCommands.size() - 1).R;
    const IRECT room{left, 0, mRECT.R - kTextRoom, kStripHeight};
    const std::string& sound = mWindow.mApp->Sound().Text();
    if (g.MeasureText(quiet, sound).width < room.Width()) g.DrawText(quiet, sound, room);
  }

  void OnMouseDown(float x, float, const IMouseMod&) override {
    const int command = CommandAt(x);
    if (command >= 0) mCommands[size_t(command)].second();
  }
  void OnMouseOver(float x, float, const IMouseMod&) override { Highlight(CommandAt(x)); }
  void OnMouseOut() override { Highlight(-1); }

 private:
  IRECT Place(size_t command) const {
    float left = 0;
    for (size_t i = 0;; ++i) {
      const float width =
          GetUI()->MeasureText(kCommandText, mCommands[i].first).width + 2 * kTextRoom;
      if (i == command) return {left, 0, left + width, kStripHeight};
      left += width;
    }
  }
  int CommandAt(float x) const {
    for (size_t i = 0; i < mCommands.size(); ++i) {
      if (Place(i).Contains(x, 0)) return int(i);
    }
    return -1;
  }
  void Highlight(int command) {
    if (command == mHovered) return;
    mHovered = command;
    SetDirty(false);
  }

  MainWindow& mWindow;
  const std::vector<std::pair<std::string, std::function<void()>>> mCommands;
  int mHovered = -1;
};

MainWindow::MainWindow(std::string title, MakePresenter makeMenu)
    : mTitle(std::move(title)), mMakeMenu(std::move(makeMenu)) {}

MainWindow::~MainWindow() { Close(); }

bool MainWindow::RaiseOther(const std::string& title) { return ActivateX11Window(title); }

void MainWindow::Tell(const std::string& text) {
  constexpr int kWidth = 460, kHeight = 200;
  IGraphics graphics(nullptr, kWidth, kHeight);
  const auto end = [](auto...) { UiLoop::Get().Quit(); };
  if (!graphics.OpenWindow(mTitle, end)) return;
  graphics.ShowMessageBox(text, mTitle, kOK, end);
  graphics.GetWindow()->Show();
  UiLoop::Get().Run();
}

void MainWindow::FollowSound() {
  if (mFrame) mFrame->SetAllControlsDirty();
}

bool MainWindow::Open(IPlugAPP& app) {
  mApp = &app;
  const PluginConfig& config = app.Plugin().Config();
  mFrame = std::make_unique<IGraphics>(nullptr, config.width, config.height + kStripHeight);
  const auto quit = [this] {
    const auto end = [] { UiLoop::Get().Quit(); };
    const bool isThere = mFrame && mFrame->GetWindow()->Geometry();  // else nobody can be asked
    isThere ? mApp->Plugin().OnQuitRequested(end) : end();
  };
  if (!mFrame->OpenWindow(mTitle, quit)) {
    mFrame.reset();
    return false;
  }
  mFrame->GetWindow()->SetIcon(DrawIcon(mTitle));
  mFrame->AttachControl(
      new Strip(*this, {{"Preferences", [this] { ShowPreferences(); }}, {"Quit", quit}}));
  mFrame->PaintOnlyTop(kStripHeight);  // the editor's own window lies below
  // The keys of a window that has just come to the front, or whose strip was clicked.
  mFrame->SetKeyHandlerFunc([this](const IKeyPress& key, bool up) {
    return up ? mApp->Plugin().OnKeyUp(key) : mApp->Plugin().OnKeyDown(key);
  });

  if (!app.Plugin().OpenEditor(mFrame->GetWindow()->NativeId())) {
    mFrame.reset();
    return false;
  }
  IGraphics& editor = *app.Plugin().GetUI();
  editor.GetWindow()->Move(0, StripHeight());
  SetEditorSize(editor.WindowSize().width, editor.WindowSize().height);
  FollowEditor();
  mFrame->GetWindow()->Show();
  return true;
}

int MainWindow::StripHeight() const {
  return int(std::lround(kStripHeight * mFrame->TotalScale()));
}

// The whole window when the editor has this size in layout units.
PixelRect MainWindow::WindowAround(int width, int height) const {
  const IGraphics* editor = mApp->Plugin().GetUI();
  const float scale = editor ? editor->TotalScale() : 1;
  return {0, 0, int(std::lround(float(width) * scale)),
          int(std::lround(float(height) * scale)) + StripHeight()};
}

// The desktop may refuse a size or change it, as it does with tiled and maximised windows. It takes
// its time to say so; then the editor follows, at its new scale.
bool MainWindow::SetEditorSize(int pixelWidth, int pixelHeight) {
  const IGraphics* editor = mApp->Plugin().GetUI();
  if (!mFrame || (editor && editor->GetWindow()->IsFullScreen())) return true;
  const PixelSize wanted{pixelWidth, pixelHeight + StripHeight()};
  // Window managers keep to the limits that they know, and those may be of another scale. The new
  // ones follow with FollowEditor.
  mFrame->GetWindow()->SetSizeLimits({0, 0, 1, 1}, {0, 0, kNoLimit, kNoLimit});
  mFrame->GetWindow()->SetSize(wanted.width, wanted.height);
  mFrame->WindowResized(wanted.width, wanted.height);
  return true;
}

void MainWindow::FollowEditor() {
  const IGraphics* editor = mApp->Plugin().GetUI();
  if (!mFrame || (editor && editor->GetWindow()->IsFullScreen())) return;
  const PluginConfig& limits = mApp->Plugin().Config();
  mFrame->GetWindow()->SetSizeLimits(WindowAround(limits.minWidth, limits.minHeight),
                                     WindowAround(limits.maxWidth, limits.maxHeight));
}

// The editor takes what the strip leaves, unless it has the whole screen for itself.
void MainWindow::FitEditor() {
  IGraphics* editor = mApp->Plugin().GetUI();
  if (!editor || editor->GetWindow()->IsFullScreen()) return;
  const PixelSize size = mFrame->WindowSize();
  const int height = std::max(size.height - StripHeight(), 1);
  if (editor->WindowSize().width == size.width && editor->WindowSize().height == height) return;
  editor->GetWindow()->SetSize(size.width, height);
  editor->WindowResized(size.width, height);
}

void MainWindow::ShowPreferences() {
  if (!mPreferences) mPreferences = std::make_unique<PreferencesWindow>(*mApp, mMakeMenu);
  mPreferences->Show(mFrame->GetWindow()->NativeId());
}

void MainWindow::Close() {
  if (!mFrame) return;
  mPreferences.reset();
  mApp->Plugin().CloseEditor();
  mFrame.reset();
}

}  // namespace iplug
