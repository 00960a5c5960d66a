#pragma once

#include <functional>
#include <memory>
#include <string>

#include "framework/core/PluginBase.h"
#include "framework/core/UiLoop.h"
#include "framework/shell/MidiInputs.h"
#include "framework/shell/ProgramWindow.h"
#include "framework/shell/ShellSettings.h"
#include "framework/shell/StandaloneAudio.h"

namespace iplug {

// What a standalone program is made of.
struct ProgramParts {
  std::string title;       // of the window
  std::string dataFolder;  // holds the plug-in's files, its shell.ini and the lock on both
  std::function<std::unique_ptr<PluginBase>(const InstanceInfo&)> makePlugin;
  std::vector<std::string> audioDrivers = {"JACK", "PulseAudio", "ALSA"};  // the best one first
  MakeAudioBackend makeAudio;
  int bufferSize = 1024;  // frames, where nobody has chosen; two of them wait for the device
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

  // For the preferences.
  const ShellSettings& Settings() const { return mSettings; }
  // Plays with these and keeps them. False: they don't start; what ran before runs again.
  bool Apply(const ShellSettings& settings);
  const std::vector<std::string>& Drivers() const { return mParts.audioDrivers; }
  std::vector<AudioDevice> Devices(const std::string& driver);  // "": of the one that runs
  const std::string& SoundText() const { return mSoundText; }   // which device plays, for people
  StandaloneAudio& Audio() { return *mAudio; }
  MidiInputs& Midi() { return *mMidi; }
  PluginBase& Plugin() { return *mPlugin; }

  void RestartAudio() override;
  bool RequestResize(int pixelWidth, int pixelHeight) override;
  void EditorResized() override;

 private:
  bool LockData();
  void PointToOther();
  // `orAnother`: when the chosen output isn't there.
  bool StartAudio(const ShellSettings& settings, bool orAnother);
  bool StartDriver(const std::string& driver, const ShellSettings& settings, bool orAnother);
  bool StartOutput(const AudioDevice& output, const std::vector<AudioDevice>& devices,
                   const ShellSettings& settings);
  void SettleHere();
  bool IsHome() const;
  ShellSettings Home() const;
  void TellSound(bool plays);
  void RestartSound();
  void FollowDevice();
  void ReturnHome();
  void Watch();

  ProgramParts mParts;
  int mLock = -1;  // file
  ShellSettings mSettings;
  ShellSettings mRunning;  // with the names and numbers that the last start has found
  bool mPlays = false;
  int mLooksForSound = 0, mSecondsAway = 0;
  int64_t mNextLook = 0;  // ns
  // Where the sound belongs: the chosen output, else the one that played first.
  std::string mHomeDriver, mHomeDevice;
  bool mHomeIsGone = false;
  std::string mSoundText;  // what the window says about it
  std::unique_ptr<PluginBase> mPlugin;
  std::unique_ptr<MidiInputs> mMidi;
  std::unique_ptr<StandaloneAudio> mAudio;
  bool mEditorOpen = false;
  UiLoop::Handle mWatch = 0, mRescue = 0;
};

}  // namespace iplug
