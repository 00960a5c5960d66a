#pragma once

#include <functional>
#include <memory>
#include <string>

#include "framework/core/PluginBase.h"
#include "framework/core/UiLoop.h"
#include "framework/shell/MidiInputs.h"
#include "framework/shell/ProgramSound.h"
#include "framework/shell/ProgramWindow.h"

namespace iplug {

// What a standalone program is made of.
struct ProgramParts {
  std::string title;       // of the window
  std::string dataFolder;  // holds the plug-in's files, its shell.ini and the lock on both
  std::function<std::unique_ptr<PluginBase>(const InstanceInfo&)> makePlugin;
  SoundDrivers sound;
  std::unique_ptr<MidiBackend> midi;
  std::unique_ptr<ProgramWindow> window;  // null: the editor has a window of its own
};

// The host of the standalone program: it owns the plug-in, plays it through the audio devices,
// feeds it MIDI and shows its editor. What is missing, be it sound or display, doesn't end it.
class IPlugAPP : public HostLink {
 public:
  explicit IPlugAPP(ProgramParts parts);
  ~IPlugAPP() override;

  // Until the window is closed or the program told to end. Returns its exit status.
  int Run();

  // The steps of Run, for tests. Start is false when another copy runs, whose window it raised.
  bool Start();
  void Stop();

  // Plays with these and keeps them. False: they don't start; what ran before runs again.
  bool Apply(const ShellSettings& settings);
  ProgramSound& Sound() { return *mSound; }
  MidiInputs& Midi() { return *mMidi; }
  PluginBase& Plugin() { return *mPlugin; }

  void RestartAudio() override;
  bool RequestResize(int pixelWidth, int pixelHeight) override;
  void EditorResized() override;

 private:
  bool BecomeOnlyCopy();
  bool LockData();
  void SignLock();
  std::string SettingsPath() const { return mParts.dataFolder + "/shell.ini"; }
  void ShowSound();
  void Watch();

  ProgramParts mParts;
  int mLock = -1;  // file
  std::unique_ptr<PluginBase> mPlugin;
  std::unique_ptr<MidiInputs> mMidi;
  std::unique_ptr<ProgramSound> mSound;
  bool mEditorOpen = false;
  UiLoop::Handle mWatch = 0, mRescue = 0;
};

}  // namespace iplug
