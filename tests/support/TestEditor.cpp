#include "support/TestEditor.h"

#include <cctype>
#include <stdexcept>

#include "framework/core/Clock.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/TestDrop.h"

using namespace iplug::igraphics;

TestEditor::TestEditor(iplug::PluginBase& plugin, float screenScale)
    : mPlugin(plugin), mScreenScale(screenScale) {
  // As on a day on which the news were seen: they would open over everything.
  if (auto* synth = dynamic_cast<zarvine::Zarvine*>(&plugin)) {
    synth->settings.lastLaunchDate = iplug::LocalTime("%Y-%m-%d");
  }
  Open();
}

TestEditor::~TestEditor() { Close(); }

void TestEditor::Open() {
  SetWindowMaker([this](IGraphics&) {
    auto window = std::make_unique<HeadlessWindow>(mScreenScale);
    mWindow = window.get();
    return window;
  });
  if (!mPlugin.OpenEditor(nullptr)) throw std::runtime_error("the editor doesn't open");
  SetWindowMaker(nullptr);
  Graphics().Frame();
}

void TestEditor::Close() {
  mPlugin.CloseEditor();
  mWindow = nullptr;
}

void TestEditor::Move(Point to) { Graphics().PointerMove(to.x, to.y, {}); }
void TestEditor::Press(Point at, Mod mod) { Graphics().PointerDown(at.x, at.y, mod); }
void TestEditor::Drag(Point to, Mod mod) { Graphics().PointerMove(to.x, to.y, mod); }
void TestEditor::Release(Point at, Mod mod) { Graphics().PointerUp(at.x, at.y, mod); }

void TestEditor::Click(Point at, Mod mod) {
  Press(at, mod);
  Release(at, mod);
}

void TestEditor::DoubleClick(Point at) {
  Click(at);
  Click(at);
}

void TestEditor::Wheel(Point at, float notches) { Graphics().Wheel(at.x, at.y, {}, notches); }

bool TestEditor::Pinch(Point at, float scale, float angle) {
  IGestureInfo info{.x = at.x, .y = at.y, .angle = angle};
  const bool taken = Graphics().Gesture(info);
  info.state = IGestureInfo::State::InProgress;
  info.scale = scale;
  Graphics().Gesture(info);
  info.state = IGestureInfo::State::Ended;
  Graphics().Gesture(info);
  return taken;
}

bool TestEditor::KeyDown(int code, const std::string& text, bool shift) {
  return Graphics().Key({.code = code, .text = text, .S = shift}, false);
}

bool TestEditor::KeyUp(int code) { return Graphics().Key({.code = code, .text = ""}, true); }

void TestEditor::Type(const std::string& text) {
  for (size_t i = 0; i < text.size();) {
    size_t end = i + 1;
    while (end < text.size() && (text[end] & 0xC0) == 0x80) ++end;
    const auto letter = static_cast<unsigned char>(text[i]);
    const int code = std::isalnum(letter) ? std::toupper(letter) : letter == ' ' ? ' ' : 0;
    KeyDown(code, text.substr(i, end - i));
    KeyUp(code);
    i = end;
  }
}

void TestEditor::DropFiles(const std::vector<std::string>& paths, Point at) {
  TestDrop offer;
  for (const std::string& path : paths) offer.formats["files"] += path + "\n";
  DropTarget& target = Graphics().GetDropTarget();
  target.DragEnter();
  target.Drop(offer, at.x, at.y);
}

void TestEditor::AnswerBox(int result) { Graphics().GetMessageBox().Answer(result); }

void TestEditor::Advance(int milliseconds) { mClock.Advance(milliseconds * kMillisecond); }

TestEditor::Point TestEditor::CentreOf(const IControl* control) {
  return {control->mTargetRECT.CentreX(), control->mTargetRECT.CentreY()};
}

void TestEditor::ReadTexts(ReadText read) {
  Graphics().onText = std::move(read);
  Graphics().Invalidate();
  Graphics().Frame();
  Graphics().onText = nullptr;
}

std::vector<std::string> TestEditor::TextsAt(Point at) {
  const PixelRect point = Graphics().ToPixels({at.x, at.y, at.x, at.y});
  std::vector<std::string> texts;
  ReadTexts([&](std::string_view text, const PixelRect& box) {
    if (point.left >= box.left && point.left < box.right && point.top >= box.top &&
        point.top < box.bottom) {
      texts.emplace_back(text);
    }
  });
  return texts;
}

std::optional<TestEditor::Point> TestEditor::FindText(const std::string& wanted) {
  PixelRect largest;
  ReadTexts([&](std::string_view text, const PixelRect& box) {
    if (text == wanted && box.Height() > largest.Height()) largest = box;
  });
  if (largest.IsEmpty()) return std::nullopt;
  const float scale = 2 * Graphics().TotalScale();
  return Point{float(largest.left + largest.right) / scale,
               float(largest.top + largest.bottom) / scale};
}

TestImage TestEditor::Pixels() const {
  TestImage image(mWindow->Width(), mWindow->Height());
  image.pixels = mWindow->Pixels();
  return image;
}

void TestEditor::SavePng(const std::string& path) const { WritePng(path, Pixels()); }
