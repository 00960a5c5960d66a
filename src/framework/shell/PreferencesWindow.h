#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "framework/graphics/IPopupMenu.h"
#include "framework/shell/AudioBackend.h"
#include "framework/shell/ShellSettings.h"

namespace iplug {

class IPlugAPP;

// Makes the control that shows the menus of a window.
using MakePresenter = std::function<std::unique_ptr<igraphics::PopupPresenter>()>;

// A small window where the user chooses the audio and MIDI devices of the program.
class PreferencesWindow {
 public:
  PreferencesWindow(IPlugAPP& app, MakePresenter makeMenu);
  ~PreferencesWindow();

  void Show(void* owner);  // opens it as a dialog of that window, or brings it to the front
  void Close();            // soon: also from inside one of its own handlers
  bool IsOpen() const { return mGraphics != nullptr; }

 private:
  // One entry of a menu. Several may be on at once where that makes sense.
  struct Choice {
    std::string text;
    bool isOn;
    std::function<void()> take;
  };
  using Choices = std::vector<Choice>;
  class Field;
  struct Row {
    const char* label;
    Choices (PreferencesWindow::*choices)();
  };
  static const Row kRows[];

  Choices Drivers();
  Choices Outputs();
  Choices Inputs();
  Choices SampleRates();
  Choices BufferSizes();
  Choices MidiInputs();

  void UseDriver(const std::string& driver);
  const AudioDevice* WantedOutput() const;
  void Apply();
  std::string Status() const;

  IPlugAPP& mApp;
  const MakePresenter mMakeMenu;
  std::shared_ptr<igraphics::IGraphics> mGraphics;  // null while closed

  ShellSettings mWanted;
  std::vector<AudioDevice> mDevices;  // of the wanted driver
  std::vector<std::string> mMidiInputs;
};

}  // namespace iplug
