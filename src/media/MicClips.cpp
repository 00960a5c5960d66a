// Saves what the microphone's track recorded and makes clips of it.
#include <atomic>
#include <filesystem>

#include "framework/core/Clock.h"
#include "framework/media/WavFile.h"
#include "framework/os/Files.h"
#include "media/MicTake.h"
#include "media/SampleFolders.h"
#include "plugin/OfflineRender.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/MicTakes.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

namespace {

std::string NewTakePath(const std::string& folder) {
  static std::atomic<int> counter{0};
  return folder + "/Mic_SC_" + std::to_string(iplug::WallMicros()) + "_" +
         std::to_string(counter++) + ".wav";
}

bool WriteTake(const MicTake& take, const std::string& path) {
  const iplug::PartialFile place(path);
  iplug::WavWriter file(place.Name(), int(take.first.sampleRate), 2,
                        iplug::WavWriter::Format::Float32);
  file.Write(take.samples.data(), take.samples.size() / 2);
  return file.Close() && place.Commit();
}

}  // namespace

bool Zarvine::HasMicTakes() const { return micTakes.HasFrames() || !micTake.IsEmpty(); }

std::vector<SeqItem> Zarvine::CollectMicTakes(std::string& message) {
  std::vector<SeqItem> clips;
  if (offlineRender.active) return clips;
  // Asked before the frames are read: all frames of a take that has ended by now are waiting.
  const bool records = transport.micTrackArmed && recordedMidi.recording && transport.playing;
  const uint64_t takeNumber = micTakes.takeNumber;
  if (micTakes.overflowed) {
    micTakes.overflowed = false;
    message =
        "Mic recording stopped because input arrived faster than it could be saved. The captured "
        "portion was kept.";
  }
  for (MicTakeFrame frame; micTakes.Read(frame);) {
    if (!micTake.IsEmpty() && !micTake.IsContinuedBy(frame)) SaveMicTake(clips, message);
    micTake.Add(frame);
  }
  if (!records || micTake.last.takeNumber < takeNumber) SaveMicTake(clips, message);
  return clips;
}

void Zarvine::SaveMicTake(std::vector<SeqItem>& clips, std::string& message) {
  if (micTake.IsEmpty()) return;
  const MicTake take = std::exchange(micTake, {});
  std::error_code error;
  std::filesystem::create_directories(sampleFolders.userSamples, error);
  SeqItem clip;
  clip.filePath = NewTakePath(sampleFolders.userSamples);
  if (!WriteTake(take, clip.filePath)) {
    message =
        "Could not save the microphone take to User Samples. Check available disk space and folder "
        "permissions.";
    SetMicTrackArmed(false);
    return;
  }
  clip.start = float(take.first.beat);
  clip.length = float(double(take.samples.size() / 2) * take.first.beatsPerSample);
  // Clips lie in the music at the project's tempo; a host may have played at its own.
  const double tempo = take.first.beatsPerSample * take.first.sampleRate * 60;
  clip.rate = float(settings.masterTempo / tempo);
  GetClipSample(clip.filePath);  // decoded before it is to be played
  // The take of another project is only kept.
  if (take.first.loadCount == micTakes.loadCount) clips.push_back(std::move(clip));
}

}  // namespace zarvine
