/*
 * Keeps the standalone program's state in a main file and a rescue file, and starts from them
 * again. AutosaveTick writes the main file after a quiet time, and has RescueChanges write the
 * other one in the background. WriteAutosave removes the rescue file once the main one is written,
 * so ReadAutosave tries the rescue file first. OnQuitRequested clears away one obstacle after
 * another, calling itself again, before it saves and quits. A trailer behind the state is written
 * by SerializeWithTrailer and checked by ParseAutosaveTrailer.
 */
#include "persistence/Autosave.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>
#include <utility>

#include "engine/ZarvineDSP.h"
#include "framework/core/BackgroundWork.h"
#include "framework/core/ByteReader.h"
#include "framework/core/Clock.h"
#include "framework/graphics/IGraphics.h"
#include "framework/os/Files.h"
#include "media/MicTake.h"
#include "media/UnfinishedSlices.h"
#include "persistence/DataFolders.h"
#include "persistence/History.h"
#include "plugin/BulkUpdate.h"
#include "plugin/Capture.h"
#include "plugin/HeldKeys.h"
#include "plugin/LiveRecording.h"
#include "plugin/OfflineRender.h"
#include "plugin/PreviewSound.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/OpenProject.h"

namespace zarvine {

namespace {

constexpr int64_t kSecond = 1'000'000'000;  // ns
constexpr int64_t kInterval = 300 * kSecond;
constexpr int64_t kQuietTime = 15 * kSecond;  // before a state is saved
constexpr int64_t kRescueInterval = 10 * kSecond;

constexpr char kTag[] = "ASBL";
// Tag, version and count take 12 bytes. With n oscillators the old trailer has 12 + 4n bytes, the
// new one 12 + 12n.
constexpr int kOldTrailerSize = (3 + kOscillators) * int(sizeof(int32_t));  // bytes
constexpr int kTrailerSize = kOldTrailerSize + kOscillators * int(sizeof(double));
constexpr int kHighestSpectralBlend = 8;
constexpr double kHighestBlend = 23;
constexpr uintmax_t kLargestFile = 256 << 20;  // bytes; no state comes near

// The size is asked first, so that a huge file is never read into memory. An empty file counts as
// unreadable, which lets ReadAutosave go on to the other one.
bool ReadStateFile(const std::string& path, std::string& bytes) {
  std::error_code error;
  const uintmax_t size = std::filesystem::file_size(path, error);
  return !error && size <= kLargestFile && iplug::ReadWholeFile(path, bytes) && !bytes.empty();
}

// What we can't read may be somebody's work, written by a newer version: the next autosave takes
// its place, so a copy stays beside it.
void KeepRefusedFile(const std::string& path) {
  // Only the last extension is replaced: "autosave.preset" is copied to "autosave.refused.preset".
  iplug::CopyReplacing(path, std::filesystem::path(path).replace_extension(".refused.preset"));
}

std::string RescueFilePath() { return GetUserDataFolder() + "/autosave.rescue.preset"; }

// Any thread but the audio thread.
bool SerializeWithTrailer(Zarvine& plugin, iplug::ByteChunk& chunk) {
  // The order and the widths must match ParseAutosaveTrailer: all spectral blends as int32, then
  // all blends as double. The values are clamped because the parser refuses the whole trailer for
  // a single one out of range.
  if (!plugin.SerializeState(chunk)) return false;
  chunk.Append(kTag, 4);
  chunk.Put(int32_t(AutosaveTrailer::kNewestVersion));
  chunk.Put(int32_t(kOscillators));
  for (int o = 0; o < kOscillators; ++o) {
    const double blend = plugin.OwnParamValue(ParamIndex::PerOscSpectralBlend(o));
    chunk.Put(std::clamp(int32_t(blend), 0, kHighestSpectralBlend));
  }
  for (int o = 0; o < kOscillators; ++o) {
    const double blend = plugin.OwnParamValue(ParamIndex::Block(o, kSlotBlend));
    chunk.Put(std::clamp(blend, 0.0, kHighestBlend));
  }
  return true;
}

// Only a view: the chunk must outlive it and stay unchanged meanwhile.
std::string_view BytesOf(const iplug::ByteChunk& chunk) {
  return {reinterpret_cast<const char*>(chunk.Data()), size_t(chunk.Size())};
}

// `quit` runs on Yes alone; after another answer the program simply goes on.
void AskToQuit(iplug::igraphics::IGraphics& graphics, const std::string& question,
               std::function<void()> quit) {
  const iplug::igraphics::MessageBox& box = graphics.GetMessageBox();
  if (box.IsOpen() && box.Text() == question) return;  // closed again meanwhile
  graphics.ShowMessageBox(question, "Quit", iplug::igraphics::kYesNo, [quit](int answer) {
    if (answer == iplug::igraphics::kResultYes) quit();
  });
}

}  // namespace

std::string GetAutosaveFilePath() {
  const std::string folder = GetUserDataFolder();
  return folder.empty() ? "" : folder + "/autosave.preset";
}

// ---- When

bool Zarvine::IsBusy() const {
  const bool records = recordedMidi.recording || recording.armed;
  const bool plays = transport.playing || transport.countingIn || preview.currentFrame >= 0;
  const bool holds = heldKeys.holdOn || heldKeys.chordRecording || heldKeys.chordPlayback ||
                     heldKeys.litKeys.Any();
  return records || plays || holds || touchedParam >= 0 ||
         std::any_of(engines.begin(), engines.end(),
                     [](const ZarvineDSP& engine) { return engine.AreVoicesActive(); });
}

void Zarvine::AutosaveTick(bool linking) {
  if (!IsStandalone()) return;  // the instances in a host would overwrite each other's
  autosave.start.Tick();
  const int64_t now = iplug::Now();
  // The first tick only starts the clocks, so the first autosave comes 300 s later at the
  // earliest.
  if (!autosave.autosaveClockStarted) {
    autosave.autosaveClockStarted = true;
    autosave.lastAutosaveTime = autosave.lastActivityTime = now;
    const std::string notice = autosave.start.TakeNotice();
    if (!notice.empty()) requests.Tell(notice);
    return;
  }
  RescueChanges();
  if (linking || IsBusy()) autosave.lastActivityTime = now;
  // Both times must have passed: if the last save was 400 s ago but somebody played 5 s ago, it
  // waits another 10 s.
  const bool isDue =
      now - autosave.lastAutosaveTime >= kInterval && now - autosave.lastActivityTime >= kQuietTime;
  if (!isDue) return;
  WriteAutosave();
  autosave.lastAutosaveTime = now;  // also when it failed: the disk may be full for long
}

void Zarvine::RescueChanges() {
  const int64_t now = iplug::Now();
  const bool isDue = autosave.hasChanged && now - autosave.lastRescueTime >= kRescueInterval;
  // Waiting for 0 s only asks whether the thread is done. Without this check, assigning a new
  // future below would block the UI thread until the old write had ended.
  const bool isWriting =
      autosave.rescue.valid() &&
      autosave.rescue.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
  if (!isDue || isWriting || GetUserDataFolder().empty()) return;
  // Cleared before the state is read: a change during the writing sets it again and gets into the
  // next rescue file. Cleared afterwards, that change would be lost.
  autosave.hasChanged = false;
  autosave.lastRescueTime = now;
  // std::async copies this lambda, which a shared_ptr allows and a unique_ptr wouldn't. The reset
  // at its end lets the BackgroundWork go as soon as the file is done.
  const auto write = [this, work = std::make_shared<iplug::BackgroundWork>()]() mutable {
    iplug::ByteChunk chunk;
    const bool isKept = SerializeWithTrailer(*this, chunk) &&
                        iplug::WriteWholeFile(RescueFilePath(), BytesOf(chunk));
    if (!isKept) autosave.hasChanged = true;  // the disk may be full: it tries again
    work.reset();
  };
  autosave.rescue = std::async(std::launch::async, write);
}

void Zarvine::AwaitRescue() {
  // `wait` leaves the future valid, unlike `get`, so this can be called again.
  if (autosave.rescue.valid()) autosave.rescue.wait();
}

// ---- The file

bool Zarvine::WriteAutosave() {
  const std::string path = GetAutosaveFilePath();
  // Nothing to save counts as success, or OnQuitRequested would complain about it.
  if (!IsStandalone() || path.empty()) return true;
  std::error_code error;
  std::filesystem::create_directories(GetUserDataFolder(), error);
  iplug::ByteChunk chunk;
  if (error || !SerializeWithTrailer(*this, chunk)) return false;
  // Should the program end in between, the next start asks once too often rather than never.
  const bool isModified = stateModified;
  // Writes the settings only when the mark changes. A true goes in before the state file, a false
  // only after it was written.
  const auto keepMark = [this](bool modified) {
    if (std::exchange(settings.stateModified, modified) != modified) WriteSettingsFile();
  };
  if (isModified) keepMark(true);
  if (!iplug::WriteWholeFile(path, BytesOf(chunk))) return false;
  AwaitRescue();  // or an older state would come after this one
  // Not before the main file is complete, or a failure could leave neither. If it stayed, the next
  // start would prefer it to the newer main file.
  std::filesystem::remove(RescueFilePath(), error);
  autosave.hasChanged = false;
  keepMark(isModified);
  autosave.lastAutosaveTime = iplug::Now();
  return true;
}

// Each question's callback removes its obstacle and calls this again, so the checks begin anew: a
// film and a song being rendered lead to two questions. Without a user interface these questions
// are skipped.
void Zarvine::OnQuitRequested(std::function<void()> quit) {
  if (*capture.makesFilm && GetUI()) {
    return AskToQuit(*GetUI(), "A film is being recorded. Quit and throw it away?", [this, quit] {
      *capture.makesFilm = false;
      OnQuitRequested(quit);
    });
  }
  if (offlineRender.active && GetUI()) {
    return AskToQuit(*GetUI(), "The song is being rendered. Quit and throw the file away?",
                     [this, quit] {
                       offlineRender.Stop();
                       OnQuitRequested(quit);
                     });
  }
  if (!unfinishedSlices.IsEmpty() && GetUI()) {
    return AskToQuit(*GetUI(), "A sample is being cut. Quit and throw it away?", [this, quit] {
      unfinishedSlices.Clear();
      OnQuitRequested(quit);
    });
  }
  if (openProject) openProject->StopRecording();
  // The callback is only left in unsavedTakes, and this call ends without quitting.
  if (unsavedTakes.isAsking) {
    unsavedTakes.quit = quit;
    return;
  }
  // `exchange` disarms the recording and tells whether it was armed. Samples that are still there
  // are saved too, even if it wasn't.
  if (recording.armed.exchange(false) || !recording.samples.empty()) {
    return SaveRecording([this, quit] { OnQuitRequested(quit); });
  }
  if (!GetUI() || WriteAutosave()) return quit();
  AskToQuit(*GetUI(),
            "Your work could not be saved. Check available disk space and folder permissions. Quit "
            "all the same?",
            quit);
}

bool ParseAutosaveTrailer(const iplug::ByteChunk& chunk, int length, int version, bool withBlends,
                          AutosaveTrailer& trailer) {
  iplug::ByteReader in({chunk.Data(), size_t(chunk.Size())}, int64_t(chunk.Size()) - length);
  const auto tag = in.Bytes(4);
  const bool isTrailer = !tag.empty() && std::equal(tag.begin(), tag.end(), kTag) &&
                         in.Get<int32_t>() == version && in.Get<int32_t>() == kOscillators;
  if (!isTrailer) return false;
  AutosaveTrailer read;
  for (int& blend : read.spectralBlends) {
    // The fallback of -1 is out of range, so a value that can't be read is refused like a wrong
    // one.
    blend = in.Get<int32_t>(-1);
    if (blend < 0 || blend > kHighestSpectralBlend) return false;
  }
  read.hasBlends = withBlends;
  for (double& blend : read.blends) {
    if (!withBlends) break;
    blend = in.Get<double>(-1);
    // Written as a negation so that NaN, which fails every comparison, is refused too.
    if (!(blend >= 0 && blend <= kHighestBlend)) return false;
  }
  // Set only when everything was sound: after a failure the caller's trailer is untouched and can
  // be used for the next try.
  trailer = read;
  return true;
}

void Zarvine::ReadAutosave() {
  if (!IsStandalone() || GetUserDataFolder().empty()) return;
  std::string path = RescueFilePath(), bytes;
  autosave.start.Begin(iplug::IsFile(path) ? path : GetAutosaveFilePath());
  const bool isRescue = ReadStateFile(path, bytes);
  // `path` moves on to the main file here, so that KeepRefusedFile copies the one that was really
  // read.
  if (!isRescue && !ReadStateFile(path = GetAutosaveFilePath(), bytes)) return;
  iplug::ByteChunk chunk;
  chunk.Append(bytes.data(), bytes.size());

  AutosaveTrailer trailer;
  // The length decides where the reading starts, so each version is tried with its own.
  const bool hasTrailer = ParseAutosaveTrailer(chunk, kTrailerSize, 2, true, trailer) ||
                          ParseAutosaveTrailer(chunk, kOldTrailerSize, 1, false, trailer);
  const bool loaded = UnserializeState(chunk, 0) >= 0;
  if (!loaded) KeepRefusedFile(path);
  std::error_code error;
  // A refused rescue file is removed after its copy was made, and the main file gets its turn.
  // This only repeats when the removal succeeded, so it can't go round forever.
  if (!loaded && isRescue && std::filesystem::remove(path, error)) return ReadAutosave();
  if (hasTrailer) {
    std::lock_guard lock(engineMutex);
    const BulkUpdate bulk(bulkUpdateActive);
    const auto set = [this](int param, double value) {
      GetParam(param)->Set(value);
      OnParamChange(param);
    };
    for (int o = 0; o < kOscillators; ++o) {
      // A version 1 trailer has no such values; the parameters then stay as they are.
      if (trailer.hasBlends) set(ParamIndex::Block(o, kSlotBlend), trailer.blends[size_t(o)]);
      set(ParamIndex::PerOscSpectralBlend(o), trailer.spectralBlends[size_t(o)]);
    }
  }
  if (hasTrailer) history.Reset();
  // Where the mark couldn't be kept, one question too many is better than a lost sound.
  if (loaded) stateModified = settings.stateModified || isRescue || !CanKeepSettings();
  autosave.hasChanged = false;
  if (loaded || hasTrailer) requests.Ask(kRedrawAll);
}

}  // namespace zarvine
