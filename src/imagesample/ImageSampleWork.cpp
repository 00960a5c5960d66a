/*
 * Runs the way from a picture file to a playable or imported sound, one small step for each call
 * of ProcessStep. The stages go from File through Picture to Idle, and on to Sound if mWanted asks
 * for one. Changes to the settings drop the generated sound and begin the picture anew, while play
 * and import requests either use the finished sound or leave a wish that is carried out once it is
 * ready.
 */
#include "imagesample/ImageSampleWork.h"

#include <algorithm>
#include <cmath>
#include <system_error>

#include "imagesample/ImageImport.h"
#include "imagesample/SpectrumAxis.h"
#include "plugin/PreviewSound.h"
#include "plugin/Zarvine.h"

namespace zarvine {

using Progress = ImageToSampleEngine::Progress;

namespace {

// The wait before a picture or a sound begins, so that its status can be seen first.
constexpr int kReadingTime = 5;       // frames
constexpr double kPictureBudget = 4;  // ms a frame

}  // namespace

void ImageSampleWork::Open(Zarvine& plugin, int newOscillator, const std::string& picture,
                           const ImageSampleSettings* stored) {
  mPlugin = &plugin;
  oscillator = newOscillator;
  settings = stored ? *stored : ImageSampleSettings();
  if (!stored) {
    const double rate = plugin.GetSampleRate();
    // A rate below 8000, such as 0, leaves the default in place; one above 192000 is lowered to
    // that.
    if (rate >= 8000) settings.sampleRate = int(std::lround(std::min(rate, 192'000.0)));
    settings.highNote = HighestPictureNote(settings.sampleRate);
  }
  // The same file once more: the reader that is at it goes on.
  std::error_code error;
  // The time of writing is part of the source, so a file saved again under the same name is read
  // anew. The error code keeps a missing file from throwing here.
  const Source source{picture, settings.averages, std::filesystem::last_write_time(picture, error)};
  const bool isBeingRead = mStage == Stage::File && source == mSource;
  // Stop makes the reader forget its task, so it must not run when that same task is still wanted.
  if (!isBeingRead) Stop();
  mSource = source;
  energy.clear();
  energyColumns = energyRows = 0;
  ++energyVersion;
  mIsPreview = mIsImported = false;
  mIsStale = true;
  engine.SetImage({});
  status = "Loading image...";
  mStage = Stage::File;
  if (isBeingRead) return;
  mReader.Ask(
      [source](const std::atomic<bool>& stop) {
        return LoadPicture(source.path, source.onPaper, &stop);
      },
      PatienceWithPicture(picture));
}

// False: it can't be read.
bool ImageSampleWork::TakePicture() {
  auto loaded = mReader.TakeResult();
  // No result yet is not a failure: true keeps the steps coming.
  if (!loaded) return true;
  mStage = Stage::Idle;
  status = loaded->error;
  engine.SetImage(std::move(*loaded));
  if (!HasImage()) return false;
  engine.Orient(settings.orientation);
  status = "Processing image...";
  BeginPicture();
  mDelay = kReadingTime;
  return true;
}

void ImageSampleWork::Stop() {
  if (IsPlaying()) mPlugin->StopPreviewPlayback();
  mReader.Forget();
  engine.StopPreview();
  engine.StopSound();
  mStage = Stage::Idle;
  mWanted = Wanted::Nothing;
}

bool ImageSampleWork::IsPlaying() const { return mPlugin && mPlugin->preview.currentFrame >= 0; }

float ImageSampleWork::PlayPosition() const {
  // The second test also prevents a division by zero. At frame 22050 of 88200 the position is
  // 0.25.
  if (!IsPlaying() || engine.Samples().empty()) return -1;
  const float frame = float(std::max(int(mPlugin->preview.blockStartFrame), 0));
  return std::min(frame / float(engine.Samples().size()), 1.0f);
}

void ImageSampleWork::BeginPicture() {
  mStage = Stage::Picture;
  mDelay = 0;
  mHasBegun = mIsOutdated = false;
}

void ImageSampleWork::RestartPreview(const std::string& newStatus) {
  if (!HasImage()) return;
  InvalidateGeneratedAudio(newStatus);
  mIsPreview = true;
  // A slider moves with each frame: who begins anew each time never shows anything.
  mIsOutdated = mStage == Stage::Picture && engine.IsPreviewing();
  if (!mIsOutdated) BeginPicture();
}

void ImageSampleWork::InvalidateGeneratedAudio(const std::string& newStatus) {
  if (!HasImage()) return;
  if (IsPlaying()) mPlugin->StopPreviewPlayback();
  engine.StopSound();
  // A pending play or import is dropped as well, since it was meant for the earlier settings.
  mWanted = Wanted::Nothing;
  if (mStage == Stage::Sound) mStage = Stage::Idle;
  mIsStale = true;
  status = newStatus;
}

void ImageSampleWork::Transform(ImageToSampleEngine::Turn turn) {
  if (!HasImage()) return;
  engine.TransformImage(turn);
  // The engine turns the picture it holds, while the stored orientation adds up all turns for use
  // on a freshly loaded one.
  settings.orientation = AfterTurn(settings.orientation, turn);
  RestartPreview("Image transformed — Play or Import to generate audio.");
}

void ImageSampleWork::TogglePlay() {
  if (IsPlaying()) {
    mPlugin->StopPreviewPlayback();
  } else if (IsGenerating()) {  // the picture goes on
    engine.StopSound();
    mWanted = Wanted::Nothing;
    if (mStage == Stage::Sound) mStage = Stage::Idle;
    status = "Sound generation canceled.";
  } else if (IsSoundStale()) {
    RequestGeneration(Wanted::Play);
  } else {
    Play();
  }
}

void ImageSampleWork::ImportIntoOscillator() {
  if (!IsSoundStale()) {
    FinishImport();
  } else if (IsGenerating()) {
    // A sound that was started for playing is not started again: only what happens at its end
    // changes.
    mWanted = Wanted::Import;
    status = "Finishing generated audio for import...";
  } else {
    RequestGeneration(Wanted::Import);
  }
}

void ImageSampleWork::RequestGeneration(Wanted wanted) {
  if (!HasImage() || !mPlugin) return;
  mWanted = wanted;
  // The sound has to wait for the picture; StepPicture finds the wish at its end and calls
  // BeginSound.
  if (mStage == Stage::Picture) {
    status = wanted == Wanted::Import ? "Processing image before import..."
                                      : "Processing image before sound generation...";
  } else {
    BeginSound();
  }
}

void ImageSampleWork::BeginSound() {
  mStage = Stage::Sound;
  mDelay = kReadingTime;
  mHasBegun = false;
  mIsPreview = false;
  status = mWanted == Wanted::Import ? "Generating sound for import..." : "Generating sound...";
}

// Returns true as long as further calls are needed, be it for work, for a wait or for a moving
// playhead.
bool ImageSampleWork::ProcessStep() {
  if (mStage == Stage::Idle) return IsPlaying();  // its playhead moves
  if (mStage == Stage::File) return TakePicture();
  if (mDelay > 0) {
    --mDelay;
    return true;
  }
  return mStage == Stage::Picture ? StepPicture() : StepSound();
}

bool ImageSampleWork::StepPicture() {
  // The settings are handed over only at the beginning, so changing them midway doesn't mix two
  // states in one picture.
  if (!mHasBegun) mHasBegun = engine.BeginPreview(settings, settings.columns, settings.rows);
  const Progress progress = engine.StepPreview(kPictureBudget, energy);
  if (progress == Progress::Working) return true;
  energyColumns = engine.Field().Columns();
  energyRows = engine.Field().Rows();
  // Counted up with each new content of the energy, so that a change can be told without comparing
  // the pixels.
  ++energyVersion;
  if (mIsOutdated) {
    BeginPicture();
    return true;
  }
  mStage = Stage::Idle;
  if (IsGenerating()) {
    BeginSound();
    return true;
  }
  if (!mIsPreview) status = "Picture updated — Play or Import to generate audio.";
  return IsPlaying();
}

bool ImageSampleWork::StepSound() {
  std::string error;
  if (!mHasBegun) mHasBegun = engine.BeginSound(settings, error);
  const Progress progress = mHasBegun ? engine.StepSound(error) : Progress::Nothing;
  if (progress == Progress::Working) return true;
  // The wish is set aside and cleared first, so that the stage is idle and nothing is pending when
  // the import or playback runs.
  const Wanted wanted = mWanted;
  mStage = Stage::Idle;
  mWanted = Wanted::Nothing;
  // Only a completed sound counts as current; after a failure the status shows the engine's error,
  // and the next request generates again.
  mIsStale = progress != Progress::Done;
  status = mIsStale ? error : "Ready.";
  if (mIsStale) return false;
  if (wanted == Wanted::Import) FinishImport();
  if (wanted == Wanted::Play) Play();
  return IsPlaying();
}

void ImageSampleWork::Play() {
  mPlugin->StartPreviewPlayback(engine.Samples(), 1, settings.sampleRate, 0, 1);
}

void ImageSampleWork::FinishImport() {
  // The preview is silenced before the oscillator gets its new sample. A failed import leaves the
  // generated sound in place, so it can be tried again.
  if (IsPlaying()) mPlugin->StopPreviewPlayback();
  const std::string error = ImportImageSound(*mPlugin, oscillator, engine, settings);
  mIsImported = error.empty();
  if (!mIsImported) status = error;
}

}  // namespace zarvine
