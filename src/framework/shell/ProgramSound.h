#pragma once

#include <functional>
#include <string>
#include <vector>

#include "framework/core/PluginBase.h"
#include "framework/shell/MidiInputs.h"
#include "framework/shell/ShellSettings.h"
#include "framework/shell/StandaloneAudio.h"

namespace iplug {

struct SoundDrivers {
  std::vector<std::string> names = {"JACK", "PulseAudio", "ALSA"};  // the best one first
  MakeAudioBackend make;
  int bufferSize = 1024;  // frames, where nobody has chosen; two of them wait for the device
};

// Plays the plug-in of the standalone program on the devices that its user has chosen. While the
// output is away another one plays, and the sound returns when it is back. UI thread.
class ProgramSound {
 public:
  // `onChange` runs when Text is another one.
  ProgramSound(PluginBase& plugin, MidiInputs& midi, SoundDrivers drivers,
               std::function<void()> onChange);

  bool Start(const ShellSettings& settings);  // on any device when the chosen one isn't there
  bool Use(const ShellSettings& settings);    // false: they don't start; what ran before runs again
  void Restart();                             // as the plug-in wants it now
  void Follow();                              // each second, while it plays
  void Rescue();                              // several times a second, for sound that is lost

  bool Plays() const { return mPlays; }
  const std::string& Text() const { return mText; }  // which device plays, for people
  const ShellSettings& Settings() const { return mSettings; }
  const StandaloneAudio& Audio() const { return mAudio; }
  const std::vector<std::string>& Drivers() const { return mDrivers.names; }
  std::vector<AudioDevice> Devices(const std::string& driver);  // "": of the one that runs

 private:
  // `orAnother`: when the chosen output isn't there.
  bool StartAudio(const ShellSettings& settings, bool orAnother);
  bool StartDriver(const std::string& driver, const ShellSettings& settings, bool orAnother);
  bool StartOutput(const AudioDevice& output, const std::vector<AudioDevice>& devices,
                   const ShellSettings& settings);
  void Tell(bool plays);

  void SettleHere();
  bool IsHome() const;
  ShellSettings Home() const;
  void LookForDevice();
  void FollowDevice();
  void ReturnHome();

  PluginBase& mPlugin;
  const SoundDrivers mDrivers;
  const std::function<void()> mOnChange;
  StandaloneAudio mAudio;
  ShellSettings mSettings;
  ShellSettings mRunning;  // with the names and numbers that the last start has found
  bool mPlays = false;
  std::string mText;

  int mLooks = 0, mSecondsAway = 0;
  int64_t mNextLook = 0;  // ns
  // Where the sound belongs: the chosen output, else the one that played first.
  std::string mHomeDriver, mHomeDevice;
  bool mHomeIsGone = false;
};

}  // namespace iplug
