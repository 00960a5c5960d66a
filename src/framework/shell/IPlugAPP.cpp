#include "framework/shell/IPlugAPP.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <thread>
#include <utility>

#include "framework/graphics/IGraphics.h"
#include "framework/shell/RealtimePriority.h"

namespace iplug {

namespace {

constexpr int64_t kWatchPeriod = 1'000'000'000;  // ns
constexpr int64_t kLookPeriod = 250'000'000;     // ns, for sound that is lost
constexpr char kNoSound[] = "Please check the audio settings";

void OnSignalsToEnd(void (*handler)(int)) {
  struct sigaction end {};
  end.sa_handler = handler;
  for (int signal : {SIGTERM, SIGINT, SIGHUP}) sigaction(signal, &end, nullptr);
}

}  // namespace

IPlugAPP::IPlugAPP(ProgramParts parts) : mParts(std::move(parts)) {}

IPlugAPP::~IPlugAPP() { Stop(); }

int IPlugAPP::Run() {
  OnSignalsToEnd([](int) { UiLoop::Get().Quit(); });
  if (Start()) UiLoop::Get().Run();
  Stop();
  OnSignalsToEnd(SIG_DFL);  // a second one ends what would still be finished
  return 0;
}

bool IPlugAPP::LockData() {
  std::error_code ignored;
  std::filesystem::create_directories(mParts.dataFolder, ignored);
  if (mLock < 0) {
    mLock = open((mParts.dataFolder + "/lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
  }
  // Where no file can be written there is nothing to protect.
  if (mLock < 0) return true;
  if (flock(mLock, LOCK_EX | LOCK_NB) != 0) return errno != EWOULDBLOCK;
  [[maybe_unused]] const bool isEmpty = ftruncate(mLock, 0) == 0;
  return true;
}

// Copies that are started later find our window from now on, or never.
void IPlugAPP::SignLock() {
  const std::string id = std::to_string(getpid());
  [[maybe_unused]] const bool known = pwrite(mLock, id.data(), id.size(), 0) > 0;
}

// False: another copy runs, and comes to the front. It may have been started a moment ago, or be
// about to end. One without a window somebody has to end.
bool IPlugAPP::BecomeOnlyCopy() {
  constexpr std::chrono::milliseconds kPause{50};
  constexpr int kLongestStart = 600, kUntilShown = 60;  // pauses
  int pausesLeft = kLongestStart;
  std::string other;
  while (!LockData()) {
    if (mParts.window && mParts.window->RaiseOther(mParts.title)) {
      std::printf("%s runs already. To start a new version, close it first.\n",
                  mParts.title.c_str());
      return false;
    }
    char id[32] = "";
    if (other.empty() && pread(mLock, id, sizeof id - 1, 0) > 0) {
      other = id;
      pausesLeft = kUntilShown;
    }
    if (pausesLeft-- > 0) {
      std::this_thread::sleep_for(kPause);
      continue;
    }
    const std::string text = mParts.title + " runs already, without a window" +
                             (other.empty() ? "" : " (process " + other + ")") +
                             ". Please end it first.";
    std::printf("%s\n", text.c_str());
    std::fflush(stdout);
    if (mParts.window) mParts.window->Tell(text);
    return false;
  }
  return true;
}

bool IPlugAPP::Start() {
  if (!BecomeOnlyCopy()) return false;
  mPlugin = mParts.makePlugin({Deliverable::Standalone, this});
  const ShellSettings settings = ReadShellSettings(SettingsPath());
  mMidi = std::make_unique<MidiInputs>(std::move(mParts.midi));
  mSound = std::make_unique<ProgramSound>(*mPlugin, *mMidi, mParts.sound, [this] { ShowSound(); });
  const bool hasSound = mSound->Start(settings);
  mMidi->Open(settings.midiInputs);
  mWatch = UiLoop::Get().AddTimer(kWatchPeriod, [this] { Watch(); });
  mRescue = UiLoop::Get().AddTimer(kLookPeriod, [this] { mSound->Rescue(); });

  mEditorOpen = mParts.window ? mParts.window->Open(*this) : mPlugin->OpenEditor(nullptr);
  SignLock();
  if (!mEditorOpen) {
    // A desktop without X11: somebody looks for the window.
    if (std::getenv("WAYLAND_DISPLAY")) {
      throw std::runtime_error("its window needs the package xwayland. Please install it.");
    }
    std::printf("There is no display: %s runs without its window.\n", mParts.title.c_str());
  }
  if (!hasSound) {
    std::printf("No audio device could be started: %s runs silently.\n", mParts.title.c_str());
    std::error_code ignored;
    const bool hasChosen = std::filesystem::exists(SettingsPath(), ignored);
    const auto choose = [this, hasChosen](int) {
      if (mParts.window && !mSound->Plays() && !hasChosen) mParts.window->ShowPreferences();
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
    mSound.reset();  // fades out
    mMidi.reset();
    UiLoop::Get().Remove(mWatch);
    UiLoop::Get().Remove(mRescue);
    mPlugin.reset();
  }
  if (mLock >= 0) close(mLock);
  mLock = -1;
}

// The window says which device plays, and the box about missing sound ends with its reason.
void IPlugAPP::ShowSound() {
  if (mParts.window) mParts.window->FollowSound();
  igraphics::IGraphics* editor = mSound->Plays() ? mPlugin->GetUI() : nullptr;
  if (editor && editor->GetMessageBox().IsOpen() && editor->GetMessageBox().Text() == kNoSound) {
    editor->GetMessageBox().Answer(igraphics::kResultOK);
  }
}

bool IPlugAPP::Apply(const ShellSettings& settings) {
  if (!mSound->Use(settings)) return false;
  mMidi->Open(settings.midiInputs);
  WriteShellSettings(SettingsPath(), settings);
  return true;
}

void IPlugAPP::RestartAudio() { mSound->Restart(); }

bool IPlugAPP::RequestResize(int pixelWidth, int pixelHeight) {
  return !mParts.window || mParts.window->SetEditorSize(pixelWidth, pixelHeight);
}

void IPlugAPP::EditorResized() {
  if (mParts.window) mParts.window->FollowEditor();
}

void IPlugAPP::Watch() {
  RenewPriorities();
  mMidi->Follow();
  mSound->Follow();
  // An editor in a window of its own has been closed.
  if (!mParts.window && mEditorOpen && !mPlugin->GetUI()) UiLoop::Get().Quit();
}

}  // namespace iplug
