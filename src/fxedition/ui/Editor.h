#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "fxedition/ui/Section.h"
#include "ui/kit/WindowSnap.h"

namespace fxedition {

class Links;
class BlocksPanel;
class PedalBoard;
class TopBar;
class WindowFrame;
class ZarvineFX;

// All that belongs to an open window. ZarvineFX holds one while it is open, so that closing forgets
// everything at once. UI thread.
//
// The graphics context owns the controls. Its sections make them, from the back to the front. A
// control finds the way here with EditorOf (*this), and to the effects with PluginOf (*this).
class Editor {
 public:
  Editor(ZarvineFX& effects, IGraphics& context);
  ~Editor();

  ZarvineFX& plugin;
  IGraphics& graphics;

  void Layout();          // after every change of the window's size, or of what it shows
  IRECT Content() const;  // what the top bar leaves

  // The pedals' board covers the blocks, which neither show nor take anything beneath it. Nothing
  // in the window takes it away, only tests and tools do.
  void ShowBoard(bool show);
  bool IsBoardShown() const { return mShowsBoard; }

  void RedrawAll() { graphics.SetAllControlsDirty(); }
  void ShowMenu(IControl& owner, IPopupMenu& menu, const IRECT& anchor, int columns = 1);

  // The wheel turns no knob: it scrolls what lies below the top bar.
  void ScrollContent(float x, float y, const IMouseMod& mod, float notches);

  // ---- The user wants another size, which is kept: WindowSize.cpp
  void ResizeWindow(float width, float height);  // to whole pixels near to it
  void ScaleWindow(float scale);  // of the wanted size, as far as the screen has room
  void RestoreWindow();           // to its usual size, likewise
  void KeepSize();                // in the settings
  void KeepSizeAtEnd();           // unless it is as it opened

  // ---- Life: EditorLife.cpp
  void Idle();
  void OnParamChange(int param, int source);
  bool TakeKey(const IKeyPress& key);

  // ---- Sections
  BlocksPanel* blocks = nullptr;
  PedalBoard* board = nullptr;
  TopBar* topBar = nullptr;
  Links* links = nullptr;
  WindowFrame* frame = nullptr;

 private:
  void FitWindow(float scale);
  void WriteSettings();

  void Build();
  template <class Kind>
  Kind* Add() {
    auto section = std::make_unique<Kind>(*this);
    Kind* added = section.get();
    mSections.push_back(std::move(section));
    return added;
  }
  void ShowLoadedState();

  IControl* mGround = nullptr;
  std::vector<std::unique_ptr<Section>> mSections;  // from the back to the front
  bool mShowsBoard = true;
  bool mHasChosenSize = false;  // the settings file has it
  EvenWindowSize mEvenSize;
  ScreenFit mScreenFit;
};

// For attached controls of an open window; not for destructors.
Editor& EditorOf(const IControl& control);
ZarvineFX& PluginOf(const IControl& control);

}  // namespace fxedition
