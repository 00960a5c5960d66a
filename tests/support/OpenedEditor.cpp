/*
 * Turns test actions into pointer, wheel, gesture, key and drop calls on the IGraphics of the open
 * editor. Open installs a window maker that keeps a plain pointer to the window, and Pixels reads
 * the picture through it, so both need an open editor. Texts are found by listening to a full
 * repaint: ReadTexts hooks a callback, and TextsAt and FindText judge each text by its box in
 * pixels.
 */
#include "support/OpenedEditor.h"

#include <cctype>
#include <stdexcept>

#include "support/TestDrop.h"

using namespace iplug::igraphics;

OpenedEditor::OpenedEditor(iplug::PluginBase& plugin, float screenScale)
    : mPlugin(plugin), mScreenScale(screenScale) {
  Open();
}

OpenedEditor::~OpenedEditor() { Close(); }

void OpenedEditor::Open() {
  // The maker gives the window away and keeps only its address, which stays valid until Close
  // clears it.
  SetWindowMaker([this](IGraphics&) {
    auto window = std::make_unique<HeadlessWindow>(mScreenScale);
    mWindow = window.get();
    return window;
  });
  if (!mPlugin.OpenEditor(nullptr)) throw std::runtime_error("the editor doesn't open");
  // The maker captures this, so it is withdrawn once the window exists; left in place, it could
  // outlive this object.
  SetWindowMaker(nullptr);
  Graphics().Frame();
}

void OpenedEditor::Close() {
  mPlugin.CloseEditor();
  mWindow = nullptr;
}

void OpenedEditor::Move(Point to) { Graphics().PointerMove(to.x, to.y, {}); }
void OpenedEditor::Press(Point at, Mod mod) { Graphics().PointerDown(at.x, at.y, mod); }
void OpenedEditor::Drag(Point to, Mod mod) { Graphics().PointerMove(to.x, to.y, mod); }
void OpenedEditor::Release(Point at, Mod mod) { Graphics().PointerUp(at.x, at.y, mod); }

void OpenedEditor::Click(Point at, Mod mod) {
  Press(at, mod);
  Release(at, mod);
}

void OpenedEditor::DoubleClick(Point at) {
  Click(at);
  Click(at);
}

void OpenedEditor::Wheel(Point at, float notches, Mod mod) {
  Graphics().Wheel(at.x, at.y, mod, notches);
}

bool OpenedEditor::Pinch(Point at, float scale, float angle) {
  IGestureInfo info{.x = at.x, .y = at.y, .angle = angle};
  // The scale is set after this call, so the pinch begins at the default one. The same info then
  // goes out as in progress and as ended, but only this first answer is returned.
  const bool taken = Graphics().Gesture(info);
  info.state = IGestureInfo::State::InProgress;
  info.scale = scale;
  Graphics().Gesture(info);
  info.state = IGestureInfo::State::Ended;
  Graphics().Gesture(info);
  return taken;
}

bool OpenedEditor::KeyDown(int code, const std::string& text, bool shift) {
  return Graphics().Key({.code = code, .text = text, .S = shift}, false);
}

bool OpenedEditor::KeyUp(int code) { return Graphics().Key({.code = code, .text = ""}, true); }

void OpenedEditor::Type(const std::string& text) {
  for (size_t i = 0; i < text.size();) {
    // Bytes of the form 10xxxxxx continue a UTF-8 character, so a letter of two bytes is still one
    // key with both bytes as its text.
    size_t end = i + 1;
    while (end < text.size() && (text[end] & 0xC0) == 0x80) ++end;
    const auto letter = static_cast<unsigned char>(text[i]);
    // Letters go by their upper-case code, so 'a' gives 65; punctuation and characters beyond
    // ASCII give 0 and are known by their text alone.
    const int code = std::isalnum(letter) ? std::toupper(letter) : letter == ' ' ? ' ' : 0;
    KeyDown(code, text.substr(i, end - i));
    KeyUp(code);
    i = end;
  }
}

void OpenedEditor::DropFiles(const std::vector<std::string>& paths, Point at) {
  TestDrop offer;
  for (const std::string& path : paths) offer.formats["files"] += path + "\n";
  DropTarget& target = Graphics().GetDropTarget();
  target.DragEnter();
  target.Drop(offer, at.x, at.y);
}

void OpenedEditor::AnswerBox(int result) { Graphics().GetMessageBox().Answer(result); }

void OpenedEditor::Advance(int milliseconds) { mClock.Advance(milliseconds * kMillisecond); }

OpenedEditor::Point OpenedEditor::CentreOf(const IControl* control) {
  return {control->mTargetRECT.CentreX(), control->mTargetRECT.CentreY()};
}

// Invalidate makes the frame draw unchanged texts too. The callback is removed afterwards because
// it refers to locals of the caller.
void OpenedEditor::ReadTexts(ReadText read) {
  Graphics().onText = std::move(read);
  Graphics().Invalidate();
  Graphics().Frame();
  Graphics().onText = nullptr;
}

std::vector<std::string> OpenedEditor::TextsAt(Point at) {
  const PixelRect point = Graphics().ToPixels({at.x, at.y, at.x, at.y});
  std::vector<std::string> texts;
  ReadTexts([&](std::string_view text, const PixelRect& box) {
    // Left and top edges belong to a box, right and bottom ones don't, so a point between two
    // adjacent boxes counts for one.
    if (point.left >= box.left && point.left < box.right && point.top >= box.top &&
        point.top < box.bottom) {
      texts.emplace_back(text);
    }
  });
  return texts;
}

std::optional<OpenedEditor::Point> OpenedEditor::FindText(const std::string& wanted) {
  PixelRect largest;
  ReadTexts([&](std::string_view text, const PixelRect& box) {
    if (text == wanted && box.Height() > largest.Height()) largest = box;
  });
  if (largest.IsEmpty()) return std::nullopt;
  // Halves the sum of the edges and returns to layout units in one division: edges 100 and 140 at
  // scale 2 give 240 / 4 = 60.
  const float scale = 2 * Graphics().TotalScale();
  return Point{float(largest.left + largest.right) / scale,
               float(largest.top + largest.bottom) / scale};
}

TestImage OpenedEditor::Pixels() const {
  TestImage image(mWindow->Width(), mWindow->Height());
  image.pixels = mWindow->Pixels();
  return image;
}

void OpenedEditor::SavePng(const std::string& path) const { WritePng(path, Pixels()); }
