// Records what the instrument plays into files.
#include <filesystem>

#include "framework/core/Clock.h"
#include "framework/graphics/IGraphics.h"
#include "media/SampleFolders.h"
#include "media/WavExport.h"
#include "plugin/LiveRecording.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

constexpr double kLevel = 0.98;  // of the loudest sample, against full scale

// A name by the time of day that no recording has yet.
std::string NewRecordingPath(const std::string& folder) {
  const std::string name = "/record_" + iplug::LocalTime("%Y%m%d_%H%M%S");
  std::string path = folder + name + ".wav";
  std::error_code error;
  for (int i = 2; std::filesystem::exists(path, error); ++i) {
    path = folder + name + "_" + std::to_string(i) + ".wav";
  }
  return path;
}

}  // namespace

void Zarvine::RecordLiveOutput() {
  const bool ends = recording.armed.exchange(false) || !recording.samples.empty();
  if (ends) {
    SaveRecording();
  } else {
    const std::lock_guard lock(recording.lock);
    recording.written = 0;
    recording.samples.assign(LiveRecording::kSamples, 0.0f);
    recording.armed = true;
  }
  requests.Ask(kRedrawAll);
}

// `then` runs when the sound is on disk, or the user doesn't want it.
void Zarvine::SaveRecording(std::function<void()> then) {
  // The audio thread may just be writing its last block; nothing else ever does.
  { const std::lock_guard lock(recording.lock); }
  const size_t count = std::min(recording.written.load(), recording.samples.size());
  const std::span<const float> sound(recording.samples.data(), count);
  const int rate = GetSampleRate() > 0 ? int(GetSampleRate()) : 44100;
  std::error_code error;
  std::filesystem::create_directories(sampleFolders.recorded, error);
  const float peak = PeakLevel(sound);
  const std::string path = NewRecordingPath(sampleFolders.recorded);
  recording.saveFailed =
      count > 0 && !WriteWav16(path, sound, 2, rate, peak > 0 ? peak / kLevel : 1);
  if (!recording.saveFailed) {
    FreeRecording();
    if (then) return then();
    if (GetUI() && count > 0) {
      const bool isFull = count == LiveRecording::kSamples;  // it has ended by itself
      const std::string seconds = std::to_string(count / 2 / size_t(rate));
      GetUI()->ShowMessageBox(
          (isFull ? "The recording stopped because it was full after " + seconds + " seconds. It"
                  : "The recording") +
              " is in " + path + ".",
          "Recording");
    }
  } else if (GetUI()) {
    GetUI()->ShowMessageBox(
        "The recording could not be saved. Check available disk space and folder permissions. "
        "Without another try it is lost. Try again?",
        "Save Recording", iplug::igraphics::kYesNo, [this, then](int result) {
          if (result == iplug::igraphics::kResultYes) return SaveRecording(then);
          FreeRecording();
          if (then) then();
        });
  }
}

void Zarvine::FreeRecording() {
  std::vector<float> freed;
  const std::lock_guard lock(recording.lock);
  recording.samples.swap(freed);
  recording.saveFailed = false;
}

}  // namespace zarvine
