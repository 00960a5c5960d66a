#include "media/MicTake.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <filesystem>
#include <utility>

#include "framework/core/Clock.h"
#include "framework/media/WavFile.h"
#include "framework/os/Files.h"
#include "media/WavExport.h"

namespace zarvine {

namespace {

constexpr int kChannels = 2;
constexpr size_t kMostSamples = size_t{1} << 29;  // 2 GB: WAV files end at 4

std::string NewTakePath(const std::string& folder) {
  static std::atomic<int> counter{0};
  std::error_code error;
  std::filesystem::create_directories(folder, error);
  return folder + "/Mic_SC_" + std::to_string(iplug::WallMicros()) + "_" +
         std::to_string(counter++) + ".wav";
}

}  // namespace

MicTakeFrame HeardSong::PlaceOf(const MicTakeFrame& sung, size_t late) {
  const bool goesOn = !mPlayed.empty() && sung.Follows(mPlayed.back());
  if (!goesOn) mPlayed.resize(late, MicTakeFrame{.beat = -1});
  mPlayed.push_back(sung);
  MicTakeFrame frame = mPlayed.front();
  mPlayed.pop_front();
  frame.left = sung.left;
  frame.right = sung.right;
  return frame;
}

bool HeardSong::IsStillSung() const {
  return std::any_of(mPlayed.begin(), mPlayed.end(),
                     [](const MicTakeFrame& frame) { return frame.beat >= 0; });
}

bool MicTake::IsContinuedBy(const MicTakeFrame& frame) const {
  return IsEmpty() || (frame.Follows(mLast) && mSamples.size() < kMostSamples);
}

void MicTake::Add(const MicTakeFrame& frame) {
  if (IsEmpty()) mFirst = frame;
  mLast = frame;
  mSamples.insert(mSamples.end(), {frame.left, frame.right});
  if (frame.beat < 0) mBefore = mSamples.size();
}

void MicTake::Grow(const std::string& folder) {
  constexpr double kPiece = 1;  // seconds
  if (double(mSamples.size() - mSamplesWhenTried) < kPiece * mFirst.sampleRate * kChannels) return;
  mSamplesWhenTried = mSamples.size();
  if (mPath.empty()) mPath = NewTakePath(folder);
  if (Append() || IsInFile()) return;
  std::error_code error;
  std::filesystem::remove(mPath, error);
}

// When it fails, the next piece begins at the same place.
bool MicTake::Append() {
  iplug::WavWriter file = IsInFile() ? iplug::WavWriter(mPath, mWritten / kChannels)
                                     : iplug::WavWriter(mPath, int(mFirst.sampleRate), kChannels,
                                                        iplug::WavWriter::Format::Float32);
  file.Write(mSamples.data() + mWritten, (mSamples.size() - mWritten) / kChannels);
  if (!file.Close()) return false;
  mWritten = mSamples.size();
  return true;
}

bool MicTake::Save(const std::string& folder) {
  if (IsInFile() && Append() && iplug::FlushFile(mPath)) return true;
  // A short one has no file yet, and that of a long one may have gone.
  if (mPath.empty()) mPath = NewTakePath(folder);
  if (!WriteWavFloat(mPath, mSamples, kChannels, int(mFirst.sampleRate))) return false;
  mWritten = mSamples.size();
  return true;
}

SeqItem MicTake::Clip(double projectTempo) const {
  SeqItem clip;
  clip.filePath = mPath;
  clip.start = float(mFirst.beat);
  const size_t written = std::max(mWritten, mBefore) - mBefore;
  clip.length = float(double(written / kChannels) * mFirst.beatsPerSample);
  clip.offset = float(double(mBefore / kChannels) / mFirst.sampleRate * projectTempo / 60);
  // Clips lie in the music at the project's tempo; a host may have played at its own.
  clip.rate = float(projectTempo / (mFirst.beatsPerSample * mFirst.sampleRate * 60));
  return clip;
}

void UnsavedTakes::Read(MicTakes& frames) {
  for (MicTakeFrame sung; frames.Read(sung);) {
    const MicTakeFrame frame = heard.PlaceOf(sung, size_t(int(frames.late)));
    if (!current.IsContinuedBy(frame)) End();
    current.Add(frame);
  }
}

void UnsavedTakes::End() {
  MicTake take = std::exchange(current, {});
  if (!take.IsEmpty()) ended.push_back(std::move(take));
}

}  // namespace zarvine
