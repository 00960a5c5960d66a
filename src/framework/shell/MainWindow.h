#pragma once

#include <functional>
#include <memory>
#include <string>

#include "framework/graphics/IPopupMenu.h"
#include "framework/graphics/Images.h"
#include "framework/graphics/PixelRect.h"
#include "framework/shell/PreferencesWindow.h"
#include "framework/shell/ProgramWindow.h"

namespace iplug {

// The program's window: a strip with its commands, and the plug-in's editor below.
class MainWindow : public ProgramWindow {
 public:
  // `makeMenu` makes what shows the menus of the preferences.
  MainWindow(std::string title, MakePresenter makeMenu);
  ~MainWindow() override;

  bool RaiseOther(const std::string& title) override;
  void Tell(const std::string& text) override;
  bool Open(IPlugAPP& app) override;
  bool SetEditorSize(int pixelWidth, int pixelHeight) override;
  void FollowEditor() override;
  void FollowSound() override;
  void ShowPreferences() override;
  void Close() override;

 private:
  class Strip;
  int StripHeight() const;  // pixels
  igraphics::PixelRect WindowAround(int width, int height) const;
  void FitEditor();

  const std::string mTitle;
  const MakePresenter mMakeMenu;
  IPlugAPP* mApp = nullptr;
  std::unique_ptr<igraphics::IGraphics> mFrame;  // the window with the strip
  std::unique_ptr<PreferencesWindow> mPreferences;
};

}  // namespace iplug
