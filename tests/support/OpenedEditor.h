#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "framework/core/PluginBase.h"
#include "framework/graphics/HeadlessWindow.h"
#include "framework/graphics/IGraphics.h"
#include "support/FakeClock.h"
#include "support/ImageCompare.h"

// Opens a plug-in's editor in a window without a screen and works it like a person:
//
//   OpenedEditor editor(plugin);
//   editor.Click(editor.CentreOf(editor.Find(kTagPlay)));
//   editor.Advance(100);
//   editor.SavePng("/tmp/playing.png");
//
// Positions are layout units. Time stands still until Advance.
class OpenedEditor {
 public:
  struct Point {
    float x = 0, y = 0;
  };
  using Mod = iplug::igraphics::IMouseMod;

  explicit OpenedEditor(iplug::PluginBase& plugin, float screenScale = 1);
  ~OpenedEditor();

  void Open();  // again, after Close
  void Close();
  iplug::igraphics::IGraphics& Graphics() { return *mPlugin.GetUI(); }
  iplug::igraphics::HeadlessWindow& Window() { return *mWindow; }

  // Press, Drag and Release use the left button of the mouse unless the modifier says otherwise.
  void Move(Point to);
  void Press(Point at, Mod mod = {.L = true});
  void Drag(Point to, Mod mod = {.L = true});
  void Release(Point at, Mod mod = {.L = true});
  void Click(Point at, Mod mod = {.L = true});
  void DoubleClick(Point at);
  void Wheel(Point at, float notches, Mod mod = {});
  bool Pinch(Point at, float scale, float angle = -1);  // from begin to end; false: nobody took it
  static Mod Touch(int finger) { return {.L = true, .touch = finger}; }  // fingers count from 1

  // False: nobody wanted the key.
  bool KeyDown(int code, const std::string& text = "", bool shift = false);
  bool KeyUp(int code);
  void Type(const std::string& text);  // one key for each character
  void DropFiles(const std::vector<std::string>& paths, Point at);
  void AnswerBox(int result);

  void Advance(int milliseconds);  // with all ticks and frames on the way

  iplug::igraphics::IControl* Find(int tag) { return Graphics().GetControlWithTag(tag); }
  static Point CentreOf(const iplug::igraphics::IControl* control);
  int64_t DrawCalls(const iplug::igraphics::IControl* c) { return Graphics().DrawCalls(c); }
  int RasteredTiles() { return Graphics().RasteredTiles(); }
  std::vector<std::string> TextsAt(Point at);  // what is written there
  // The middle of a text that the window shows; of the largest one when it stands there twice.
  std::optional<Point> FindText(const std::string& text);
  TestImage Pixels() const;  // what the window shows
  void SavePng(const std::string& path) const;

 private:
  using ReadText = std::function<void(std::string_view text, const iplug::igraphics::PixelRect&)>;
  void ReadTexts(ReadText read);

  FakeClock mClock;
  iplug::PluginBase& mPlugin;
  const float mScreenScale;
  iplug::igraphics::HeadlessWindow* mWindow = nullptr;  // owned by the open editor
  Point mPointer;
};
