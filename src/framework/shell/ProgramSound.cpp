#include "framework/shell/ProgramSound.h"

#include <algorithm>
#include <utility>

#include "framework/core/Clock.h"

namespace iplug {

namespace {

// A device that was pulled out, or a server that starts again, may be back at once. After this many
// looks another device will do, and then another driver: a server that starts needs its card to be
// free.
constexpr int kLooksUntilOther = 4, kLooksUntilAny = 8;
constexpr int kLooksForAlsa = 4;  // it takes its time to look: it does so only each fourth time
constexpr int kSecondsUntilHome = 2;

// The one with this name, else the system's default, else the first that can be used.
const AudioDevice* FindDevice(const std::vector<AudioDevice>& devices, const std::string& name,
                              int AudioDevice::*channels, bool AudioDevice::*isDefault,
                              bool orAnother) {
  const AudioDevice *first = nullptr, *standard = nullptr;
  for (const AudioDevice& device : devices) {
    if (device.*channels < 1) continue;
    if (!name.empty() && device.name == name) return &device;
    if (!first) first = &device;
    if (!standard && device.*isDefault) standard = &device;
  }
  if (!name.empty() && !orAnother) return nullptr;
  return standard ? standard : first;
}

}  // namespace

ProgramSound::ProgramSound(PluginBase& plugin, MidiInputs& midi, SoundDrivers drivers,
                           std::function<void()> onChange)
    : mPlugin(plugin),
      mDrivers(std::move(drivers)),
      mOnChange(std::move(onChange)),
      mAudio(plugin, midi, mDrivers.make) {}

// ---- Start

bool ProgramSound::Start(const ShellSettings& settings) {
  mSettings = settings;
  return StartAudio(settings, true);
}

bool ProgramSound::Use(const ShellSettings& settings) {
  const ShellSettings before = mRunning;
  const bool played = mPlays;
  const ShellSettings old = std::exchange(mSettings, settings);
  if (StartAudio(settings, false)) {
    SettleHere();
    return true;
  }
  mSettings = old;
  if (played) StartAudio(before, false);
  return false;
}

void ProgramSound::Restart() { StartAudio(mSettings, true); }

bool ProgramSound::StartAudio(const ShellSettings& settings, bool orAnother) {
  std::vector<std::string> drivers = mDrivers.names;
  if (!settings.driver.empty()) drivers = {settings.driver};
  const bool plays = std::any_of(drivers.begin(), drivers.end(), [&](const std::string& driver) {
    return StartDriver(driver, settings, orAnother);
  });
  if (plays) {
    mLooks = mSecondsAway = 0;
    if (mHomeDriver.empty()) SettleHere();
    mHomeIsGone = true;  // if it isn't home
  }
  Tell(plays);
  return plays;
}

bool ProgramSound::StartDriver(const std::string& driver, const ShellSettings& settings,
                               bool orAnother) {
  if (!mAudio.UseDriver(driver)) return false;
  mAudio.StopAudio();  // a device in use doesn't tell what it can do
  const std::vector<AudioDevice>& devices = mAudio.Devices();
  const AudioDevice* best = FindDevice(devices, settings.outputDevice, &AudioDevice::outputs,
                                       &AudioDevice::isDefaultOutput, orAnother);
  if (best && StartOutput(*best, devices, settings)) return true;
  return orAnother && std::any_of(devices.begin(), devices.end(), [&](const AudioDevice& other) {
           return &other != best && other.outputs > 0 && StartOutput(other, devices, settings);
         });
}

bool ProgramSound::StartOutput(const AudioDevice& output, const std::vector<AudioDevice>& devices,
                               const ShellSettings& settings) {
  const bool wantsInput = settings.inputDevice != "" && mPlugin.WantsAudioInput();
  const AudioDevice* input =
      wantsInput ? FindDevice(devices, settings.inputDevice.value_or(""), &AudioDevice::inputs,
                              &AudioDevice::isDefaultInput, false)
                 : nullptr;
  // Only a microphone that somebody chose, here or for the system: the first input may well be what
  // the speakers play.
  if (input && settings.inputDevice.value_or("").empty() && !input->isDefaultInput) input = nullptr;
  const int rate = settings.sampleRate > 0 ? settings.sampleRate : output.preferredRate;
  const int frames = settings.bufferSize > 0 ? settings.bufferSize : mDrivers.bufferSize;
  const bool followsDefault = mSettings.outputDevice.empty() && output.isDefaultOutput;
  if (!input || !mAudio.StartAudio(input->id, output.id, rate, frames, followsDefault)) {
    // A missing microphone is no reason for silence.
    if (!mAudio.StartAudio({}, output.id, rate, frames, followsDefault)) return false;
  }
  mRunning = settings;
  mRunning.driver = mAudio.Driver();
  mRunning.outputDevice = output.name;
  mRunning.sampleRate = mAudio.SampleRate();
  return true;
}

void ProgramSound::Tell(bool plays) {
  mPlays = plays;
  std::string text = plays ? mRunning.outputDevice + " (" + mRunning.driver + ")" : "No sound";
  if (text == mText) return;
  mText = std::move(text);
  mOnChange();
}

std::vector<AudioDevice> ProgramSound::Devices(const std::string& driver) {
  if (driver.empty() || driver == mAudio.Driver()) return mAudio.Devices();
  const std::unique_ptr<AudioBackend> other = mDrivers.make(driver);
  return other ? other->Devices() : std::vector<AudioDevice>();
}

// ---- Away and back

void ProgramSound::SettleHere() {
  mHomeDriver = mRunning.driver;
  mHomeDevice = mSettings.outputDevice;
  // Sound servers follow the system's default by themselves.
  if (mHomeDevice.empty() && mHomeDriver == "ALSA") mHomeDevice = mRunning.outputDevice;
}

bool ProgramSound::IsHome() const {
  return mRunning.driver == mHomeDriver &&
         (mHomeDevice.empty() || mRunning.outputDevice == mHomeDevice);
}

ShellSettings ProgramSound::Home() const {
  ShellSettings home = mSettings;
  home.driver = mHomeDriver;
  home.outputDevice = mHomeDevice;
  return home;
}

void ProgramSound::Rescue() {
  const int64_t begin = Now();
  if (mAudio.IsRunning() || begin < mNextLook) return;
  LookForDevice();
  // The window stands still while a server doesn't answer: most of the time it must not.
  mNextLook = Now() + 2 * (Now() - begin);
}

// Tries the device that played last, after some looks the others of its driver, and at times what
// the settings say, or else any device.
void ProgramSound::LookForDevice() {
  const int look = mLooks++;
  const bool isDue =
      mRunning.driver != "ALSA" || (look < kLooksUntilAny && look % kLooksForAlsa == 0);
  // The device that the user had chosen may be back, and no message will say so again.
  const bool isBeside = mHomeIsGone && mRunning.driver == mHomeDriver && !IsHome();
  if (isDue && isBeside && StartAudio(Home(), false)) return;
  if (!mRunning.driver.empty() && isDue && StartAudio(mRunning, look >= kLooksUntilOther)) return;
  if (look % kLooksUntilAny == 0 && (look > 0 || mRunning.driver.empty())) {
    StartAudio(mSettings, true);
  }
}

void ProgramSound::Follow() {
  if (!mAudio.IsRunning()) return;
  if (mSettings.bufferSize == 0) mAudio.AvoidGaps();
  FollowDevice();
  ReturnHome();
}

// A sound server may have moved the sound to another one.
void ProgramSound::FollowDevice() {
  const std::string device = mAudio.PlayingDevice();
  if (device.empty() || device == mRunning.outputDevice) return;
  mRunning.outputDevice = device;
  Tell(true);
}

// Only where the home was gone: users also move the sound by hand.
void ProgramSound::ReturnHome() {
  if (IsHome()) mHomeIsGone = false;
  if (IsHome()) return;
  // ALSA can't look for a device without disturbing those that play.
  if (mHomeDriver == "ALSA") {
    if (mAudio.HasNewDevices()) StartAudio(Home(), true);
    return;
  }
  if (++mSecondsAway % kSecondsUntilHome != 0) return;
  const std::vector<AudioDevice> devices = Devices(mHomeDriver);
  const bool isThere = std::any_of(devices.begin(), devices.end(), [&](const AudioDevice& device) {
    return device.outputs > 0 && (mHomeDevice.empty() || device.name == mHomeDevice);
  });
  if (isThere && mHomeIsGone) StartAudio(Home(), false);
  mHomeIsGone = !isThere;
}

}  // namespace iplug
