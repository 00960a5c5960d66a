#include "framework/shell/IPlugAPP.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>

#include "framework/graphics/IGraphics.h"

namespace iplug {

namespace {

constexpr int64_t kWatchPeriod = 1'000'000'000;  // ns

void EndOnSignals() {
  struct sigaction end {};
  end.sa_handler = [](int) { UiLoop::Get().Quit(); };
  for (int signal : {SIGTERM, SIGINT, SIGHUP}) sigaction(signal, &end, nullptr);
}

const AudioDevice* FindDevice(const std::vector<AudioDevice>& devices, const std::string& name,
                              int AudioDevice::*channels, bool AudioDevice::*isDefault) {
  const auto found = std::find_if(devices.begin(), devices.end(), [&](const AudioDevice& device) {
    return device.*channels > 0 && (name.empty() ? device.*isDefault : device.name == name);
  });
  return found == devices.end() ? nullptr : &*found;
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
  return mLock < 0 || flock(mLock, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

bool IPlugAPP::Start() {
  if (!LockData()) {
    if (mParts.window) mParts.window->RaiseOther(mParts.title);
    return false;
  }
  mPlugin = mParts.makePlugin({Deliverable::Standalone, this});
  mSettings = ReadShellSettings(mParts.dataFolder + "/shell.ini");
  mMidi = std::make_unique<MidiInputs>(std::move(mParts.midi));
  mAudio = std::make_unique<StandaloneAudio>(*mPlugin, *mMidi, mParts.makeAudio);
  const bool hasSound = StartAudio(mSettings);
  mMidi->Open(mSettings.midiInputs);
  mWatch = UiLoop::Get().AddTimer(kWatchPeriod, [this] { Watch(); });

  mEditorOpen = mParts.window ? mParts.window->Open(*this) : mPlugin->OpenEditor(nullptr);
  if (!mEditorOpen) {
    std::printf("There is no display: %s runs without its window.\n", mParts.title.c_str());
  }
  if (!hasSound) {
    std::printf("No audio device could be started: %s runs silently.\n", mParts.title.c_str());
    if (mPlugin->GetUI()) {
      mPlugin->GetUI()->ShowMessageBox("Please check the audio settings", "Error");
    }
    std::error_code ignored;
    const bool hasChosen = std::filesystem::exists(mParts.dataFolder + "/shell.ini", ignored);
    if (mParts.window && mEditorOpen && !hasChosen) mParts.window->ShowPreferences();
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
    mPlugin.reset();
  }
  if (mLock >= 0) close(mLock);
  mLock = -1;
}

bool IPlugAPP::StartAudio(const ShellSettings& settings) {
  std::vector<std::string> drivers(std::begin(kAudioDrivers), std::end(kAudioDrivers));
  if (!settings.driver.empty()) drivers = {settings.driver};
  mPlays = std::any_of(drivers.begin(), drivers.end(),
                       [&](const std::string& driver) { return StartDriver(driver, settings); });
  return mPlays;
}

bool IPlugAPP::StartDriver(const std::string& driver, const ShellSettings& settings) {
  if (!mAudio->UseDriver(driver)) return false;
  mAudio->StopAudio();  // a device in use doesn't tell what it can do
  const std::vector<AudioDevice>& devices = mAudio->Devices();
  const AudioDevice* output = FindDevice(devices, settings.outputDevice, &AudioDevice::outputs,
                                         &AudioDevice::isDefaultOutput);
  if (!output) return false;
  const bool wantsInput = settings.inputDevice != "" && mPlugin->WantsAudioInput();
  const AudioDevice* input = wantsInput
                                 ? FindDevice(devices, settings.inputDevice.value_or(""),
                                              &AudioDevice::inputs, &AudioDevice::isDefaultInput)
                                 : nullptr;
  const int rate = settings.sampleRate > 0 ? settings.sampleRate : output->preferredRate;
  if (!input || !mAudio->StartAudio(input->id, output->id, rate, settings.bufferSize)) {
    input = nullptr;  // a missing microphone is no reason for silence
    if (!mAudio->StartAudio({}, output->id, rate, settings.bufferSize)) return false;
  }
  mRunning = settings;
  mRunning.driver = driver;
  mRunning.outputDevice = output->name;
  mRunning.sampleRate = mAudio->SampleRate();
  mRunning.bufferSize = mAudio->BufferFrames();
  return true;
}

bool IPlugAPP::Apply(const ShellSettings& settings) {
  const ShellSettings before = mRunning;
  const bool played = mPlays;
  if (!StartAudio(settings)) {
    if (played) StartAudio(before);
    return false;
  }
  mSettings = settings;
  mMidi->Open(settings.midiInputs);
  WriteShellSettings(mParts.dataFolder + "/shell.ini", settings);
  return true;
}

std::vector<AudioDevice> IPlugAPP::Devices(const std::string& driver) {
  if (driver.empty() || driver == mAudio->Driver()) return mAudio->Devices();
  const std::unique_ptr<AudioBackend> other = mParts.makeAudio(driver);
  return other ? other->Devices() : std::vector<AudioDevice>();
}

void IPlugAPP::RestartAudio() { StartAudio(mSettings); }

bool IPlugAPP::RequestResize(int pixelWidth, int pixelHeight) {
  return !mParts.window || mParts.window->SetEditorSize(pixelWidth, pixelHeight);
}

void IPlugAPP::EditorResized() {
  if (mParts.window) mParts.window->FollowEditor();
}

void IPlugAPP::Watch() {
  // The same devices, not the system's new defaults: the sound server may come back any moment and
  // wants the card for itself.
  if (mPlays && !mAudio->IsRunning()) {
    StartAudio(mRunning);
    mPlays = true;
  }
  // An editor in a window of its own has been closed.
  if (!mParts.window && mEditorOpen && !mPlugin->GetUI()) UiLoop::Get().Quit();
}

}  // namespace iplug
