#include "framework/shell/IPlugAPP.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <utility>

#include "framework/core/Clock.h"
#include "framework/graphics/IGraphics.h"
#include "framework/shell/RealtimePriority.h"

namespace iplug {

namespace {

constexpr int64_t kWatchPeriod = 1'000'000'000;  // ns
constexpr int64_t kLookPeriod = 250'000'000;     // ns, for sound that is lost

void EndOnSignals() {
  struct sigaction end {};
  end.sa_handler = [](int) { UiLoop::Get().Quit(); };
  for (int signal : {SIGTERM, SIGINT, SIGHUP}) sigaction(signal, &end, nullptr);
}

constexpr char kNoSound[] = "Please check the audio settings";
// A device that was pulled out, or a server that starts again, may be back at once. After this many
// looks another device will do, and then another driver: a server that starts needs its card to be
// free.
constexpr int kLooksUntilOther = 4, kLooksUntilAny = 8;
constexpr int kLooksForAlsa = 4;  // it takes its time to look, and only one look in so many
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

IPlugAPP::IPlugAPP(ProgramParts parts) : mParts(std::move(parts)) {}

IPlugAPP::~IPlugAPP() { Stop(); }

int IPlugAPP::Run() {
  EndOnSignals();
  if (Start()) UiLoop::Get().Run();
  Stop();
  return 0;
}

bool IPlugAPP::LockData() {
  std::error_code ignored;
  std::filesystem::create_directories(mParts.dataFolder, ignored);
  mLock = open((mParts.dataFolder + "/lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
  // Where no file can be written there is nothing to protect.
  if (mLock < 0) return true;
  if (flock(mLock, LOCK_EX | LOCK_NB) != 0) return errno != EWOULDBLOCK;
  const std::string id = std::to_string(getpid());
  [[maybe_unused]] const bool known =
      ftruncate(mLock, 0) == 0 && pwrite(mLock, id.data(), id.size(), 0) > 0;
  return true;
}

// The other copy comes to the front. One without a window can't: somebody has to end it.
void IPlugAPP::PointToOther() {
  if (mParts.window && mParts.window->RaiseOther(mParts.title)) return;
  char id[32] = "";
  const ssize_t length = pread(mLock, id, sizeof id - 1, 0);
  const std::string text = mParts.title + " runs already, without a window" +
                           (length > 0 ? " (process " + std::string(id) + ")" : "") +
                           ". Please end it first.";
  std::printf("%s\n", text.c_str());
  std::fflush(stdout);
  if (mParts.window) mParts.window->Tell(text);
}

bool IPlugAPP::Start() {
  if (!LockData()) {
    PointToOther();
    return false;
  }
  mPlugin = mParts.makePlugin({Deliverable::Standalone, this});
  mSettings = ReadShellSettings(mParts.dataFolder + "/shell.ini");
  mMidi = std::make_unique<MidiInputs>(std::move(mParts.midi));
  mAudio = std::make_unique<StandaloneAudio>(*mPlugin, *mMidi, mParts.makeAudio);
  const bool hasSound = StartAudio(mSettings, true);
  mMidi->Open(mSettings.midiInputs);
  mWatch = UiLoop::Get().AddTimer(kWatchPeriod, [this] { Watch(); });
  mRescue = UiLoop::Get().AddTimer(kLookPeriod, [this] {
    const int64_t begin = Now();
    if (mAudio->IsRunning() || begin < mNextLook) return;
    RestartSound();
    // The window stands still while a server doesn't answer: most of the time it must not.
    mNextLook = Now() + 2 * (Now() - begin);
  });

  mEditorOpen = mParts.window ? mParts.window->Open(*this) : mPlugin->OpenEditor(nullptr);
  if (!mEditorOpen) {
    std::printf("There is no display: %s runs without its window.\n", mParts.title.c_str());
  }
  if (!hasSound) {
    std::printf("No audio device could be started: %s runs silently.\n", mParts.title.c_str());
    std::error_code ignored;
    const bool hasChosen = std::filesystem::exists(mParts.dataFolder + "/shell.ini", ignored);
    const auto choose = [this, hasChosen](int) {
      if (mParts.window && !mPlays && !hasChosen) mParts.window->ShowPreferences();
    };
    if (mPlugin->GetUI()) {
      mPlugin->GetUI()->ShowMessageBox(kNoSound, "Error", igraphics::kOK, choose);
    }
  }
  std::fflush(stdout);
  return true;
}

void IPlugAPP::Stop() {
  if (mPlugin) {
    if (mParts.window) mParts.window->Close();
    mPlugin->CloseEditor();
    mAudio.reset();  // fades out
    mMidi.reset();
    UiLoop::Get().Remove(mWatch);
    UiLoop::Get().Remove(mRescue);
    mPlugin.reset();
  }
  if (mLock >= 0) close(mLock);
  mLock = -1;
}

bool IPlugAPP::StartAudio(const ShellSettings& settings, bool orAnother) {
  std::vector<std::string> drivers = mParts.audioDrivers;
  if (!settings.driver.empty()) drivers = {settings.driver};
  const bool plays = std::any_of(drivers.begin(), drivers.end(), [&](const std::string& driver) {
    return StartDriver(driver, settings, orAnother);
  });
  if (plays) {
    mLooksForSound = mSecondsAway = 0;
    if (mHomeDriver.empty()) SettleHere();
    mHomeIsGone = true;  // if it isn't home
  }
  TellSound(plays);
  return plays;
}

void IPlugAPP::SettleHere() {
  mHomeDriver = mRunning.driver;
  mHomeDevice = mSettings.outputDevice;
  // Sound servers follow the system's default by themselves.
  if (mHomeDevice.empty() && mHomeDriver == "ALSA") mHomeDevice = mRunning.outputDevice;
}

// The window says which device plays, and the box about missing sound ends with its reason.
void IPlugAPP::TellSound(bool plays) {
  mPlays = plays;
  const std::string text =
      plays ? mRunning.outputDevice + " (" + mRunning.driver + ")" : "No sound";
  if (text == mSoundText) return;
  mSoundText = text;
  if (mParts.window) mParts.window->FollowSound();
  igraphics::IGraphics* editor = plays ? mPlugin->GetUI() : nullptr;
  if (editor && editor->GetMessageBox().IsOpen() && editor->GetMessageBox().Text() == kNoSound) {
    editor->GetMessageBox().Answer(igraphics::kResultOK);
  }
}

bool IPlugAPP::StartDriver(const std::string& driver, const ShellSettings& settings,
                           bool orAnother) {
  if (!mAudio->UseDriver(driver)) return false;
  mAudio->StopAudio();  // a device in use doesn't tell what it can do
  const std::vector<AudioDevice>& devices = mAudio->Devices();
  const AudioDevice* best = FindDevice(devices, settings.outputDevice, &AudioDevice::outputs,
                                       &AudioDevice::isDefaultOutput, orAnother);
  if (best && StartOutput(*best, devices, settings)) return true;
  return orAnother && std::any_of(devices.begin(), devices.end(), [&](const AudioDevice& other) {
           return &other != best && other.outputs > 0 && StartOutput(other, devices, settings);
         });
}

bool IPlugAPP::StartOutput(const AudioDevice& output, const std::vector<AudioDevice>& devices,
                           const ShellSettings& settings) {
  const bool wantsInput = settings.inputDevice != "" && mPlugin->WantsAudioInput();
  const AudioDevice* input =
      wantsInput ? FindDevice(devices, settings.inputDevice.value_or(""), &AudioDevice::inputs,
                              &AudioDevice::isDefaultInput, false)
                 : nullptr;
  // Only a microphone that somebody chose, here or for the system: the first input may well be what
  // the speakers play.
  if (input && settings.inputDevice.value_or("").empty() && !input->isDefaultInput) input = nullptr;
  const int rate = settings.sampleRate > 0 ? settings.sampleRate : output.preferredRate;
  const int frames = settings.bufferSize > 0 ? settings.bufferSize : mParts.bufferSize;
  const bool followsDefault = mSettings.outputDevice.empty() && output.isDefaultOutput;
  if (!input || !mAudio->StartAudio(input->id, output.id, rate, frames, followsDefault)) {
    // A missing microphone is no reason for silence.
    if (!mAudio->StartAudio({}, output.id, rate, frames, followsDefault)) return false;
  }
  mRunning = settings;
  mRunning.driver = mAudio->Driver();
  mRunning.outputDevice = output.name;
  mRunning.sampleRate = mAudio->SampleRate();
  return true;
}

bool IPlugAPP::Apply(const ShellSettings& settings) {
  const ShellSettings before = mRunning;
  const bool played = mPlays;
  const ShellSettings old = std::exchange(mSettings, settings);
  if (!StartAudio(settings, false)) {
    mSettings = old;
    if (played) StartAudio(before, false);
    return false;
  }
  SettleHere();
  mMidi->Open(settings.midiInputs);
  WriteShellSettings(mParts.dataFolder + "/shell.ini", settings);
  return true;
}

std::vector<AudioDevice> IPlugAPP::Devices(const std::string& driver) {
  if (driver.empty() || driver == mAudio->Driver()) return mAudio->Devices();
  const std::unique_ptr<AudioBackend> other = mParts.makeAudio(driver);
  return other ? other->Devices() : std::vector<AudioDevice>();
}

void IPlugAPP::RestartAudio() { StartAudio(mSettings, true); }

bool IPlugAPP::RequestResize(int pixelWidth, int pixelHeight) {
  return !mParts.window || mParts.window->SetEditorSize(pixelWidth, pixelHeight);
}

void IPlugAPP::EditorResized() {
  if (mParts.window) mParts.window->FollowEditor();
}

void IPlugAPP::Watch() {
  RenewPriorities();
  mMidi->Follow();
  if (mAudio->IsRunning()) {
    if (mSettings.bufferSize == 0) mAudio->AvoidGaps();
    FollowDevice();
    ReturnHome();
  }
  // An editor in a window of its own has been closed.
  if (!mParts.window && mEditorOpen && !mPlugin->GetUI()) UiLoop::Get().Quit();
}

bool IPlugAPP::IsHome() const {
  return mRunning.driver == mHomeDriver &&
         (mHomeDevice.empty() || mRunning.outputDevice == mHomeDevice);
}

ShellSettings IPlugAPP::Home() const {
  ShellSettings home = mSettings;
  home.driver = mHomeDriver;
  home.outputDevice = mHomeDevice;
  return home;
}

// First where it was, then beside it, then as the settings say, then anywhere.
void IPlugAPP::RestartSound() {
  const int look = mLooksForSound++;
  const bool isDue =
      mRunning.driver != "ALSA" || (look < kLooksUntilAny && look % kLooksForAlsa == 0);
  // Its home may be back, and nobody will say so again.
  const bool isBeside = mHomeIsGone && mRunning.driver == mHomeDriver && !IsHome();
  if (isDue && isBeside && StartAudio(Home(), false)) return;
  if (!mRunning.driver.empty() && isDue && StartAudio(mRunning, look >= kLooksUntilOther)) return;
  if (look % kLooksUntilAny == 0 && (look > 0 || mRunning.driver.empty())) {
    StartAudio(mSettings, true);
  }
}

// A sound server may have moved the sound to another one.
void IPlugAPP::FollowDevice() {
  const std::string device = mAudio->PlayingDevice();
  if (device.empty() || device == mRunning.outputDevice) return;
  mRunning.outputDevice = device;
  TellSound(true);
}

// Only where the home was gone: users also move the sound by hand.
void IPlugAPP::ReturnHome() {
  if (IsHome()) mHomeIsGone = false;
  if (IsHome()) return;
  // ALSA can't look for a device without disturbing those that play.
  if (mHomeDriver == "ALSA") {
    if (mAudio->HasNewDevices()) StartAudio(Home(), true);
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
