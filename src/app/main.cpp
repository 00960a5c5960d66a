/*
 * Starts the stand-alone program: main gathers title, data folder, plugin maker, sound and MIDI
 * back ends and the window in one ProgramParts, then moves it into IPlugAPP, whose Run supplies
 * the exit code. A std::exception from any of these steps ends in a message on stderr, a dialog
 * and exit code 1.
 */
#include <cstdio>
#include <exception>

#include "framework/os/Folders.h"
#include "framework/os/Process.h"
#include "framework/shell/IPlugAPP.h"
#include "framework/shell/MainWindow.h"
#include "framework/shell/RealtimePriority.h"
#include "framework/x11/X11Window.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/IPopupMenuControl.h"

namespace {

// The menus of the preferences look like those of the instrument.
std::unique_ptr<iplug::igraphics::PopupPresenter> MakeMenu() {
  const zarvine::MenuStyle style = zarvine::PopupMenuStyle(15);
  auto menu = std::make_unique<zarvine::IPopupMenuControl>(style.text);
  menu->style = style;
  return menu;
}

}  // namespace

int main() {
  constexpr const char* kName = "Zarvine";
  try {
    iplug::ProgramParts parts;
    parts.title = kName;
    parts.dataFolder = iplug::UserDataFolder() + "/" + kName;
    // Captures nothing, so it stays callable once the locals of this block are gone.
    parts.makePlugin = [](const iplug::InstanceInfo& instance) {
      return std::make_unique<zarvine::Zarvine>(instance);
    };
    parts.sound.names = iplug::AudioDrivers();
    parts.sound.make = iplug::MakeDeviceBackend;
    // Where the priority cannot be raised, bufferSize keeps the value that ProgramParts gives it.
    if (iplug::CanRaisePriority()) parts.sound.bufferSize = 256;
    parts.midi = iplug::MakeRtMidiBackend(kName);
    iplug::igraphics::SetWindowMaker(iplug::igraphics::MakeX11Window);
    parts.window = std::make_unique<iplug::MainWindow>(kName, MakeMenu);
    // parts is emptied by the move, so fill in everything before this line.
    return iplug::IPlugAPP(std::move(parts)).Run();
  } catch (const std::exception& error) {
    const std::string text = std::string(kName) + " could not start: " + error.what();
    std::fprintf(stderr, "%s\n", text.c_str());
    // Where it was started from a menu nobody reads that.
    iplug::Process::StartDetached({"zenity", "--error", "--text=" + text});
    return 1;
  }
}
