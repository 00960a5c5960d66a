#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "imagesample/ImageToSampleEngine.h"
#include "media/ReaderThread.h"

namespace zarvine {

class Zarvine;

// A picture on its way into an oscillator: what the user changes is shown, then heard or imported,
// a few milliseconds of work a frame. UI thread.
class ImageSampleWork {
 public:
  // Without stored settings it begins with those that fit the instrument's sample rate.
  void Open(Zarvine& plugin, int oscillator, const std::string& picture,
            const ImageSampleSettings* stored);
  bool ProcessStep();  // once a frame; false: there is nothing to do until something changes
  void Stop();         // the sound, too; picture and settings stay

  // After changes of `settings`. The status stands in the overlay until something happens.
  void RestartPreview(const std::string& newStatus);  // of the picture's energy and the sound
  void InvalidateGeneratedAudio(const std::string& newStatus);  // of the sound alone
  void Transform(ImageToSampleEngine::Turn turn);

  void TogglePlay();
  void ImportIntoOscillator();

  bool HasImage() const { return engine.HasImage(); }
  bool IsLoading() const { return mStage == Stage::File; }  // on a thread of its own
  bool IsPlaying() const;
  float PlayPosition() const;  // 0..1, below 0 while nothing plays
  bool IsGenerating() const { return mWanted != Wanted::Nothing; }
  bool IsReadingPicture() const { return mStage == Stage::Picture; }
  bool IsBusy() const { return mStage != Stage::Idle; }
  bool IsPreview() const { return mIsPreview; }  // something was changed since the last sound
  bool IsSoundStale() const { return mIsStale || engine.Samples().empty(); }
  bool IsImported() const { return mIsImported; }  // the overlay can close

  ImageSampleSettings settings;
  ImageToSampleEngine engine;
  std::string status;
  int oscillator = -1;

  std::vector<uint32_t> energy;  // the colours of the field, red lowest
  int energyColumns = 0, energyRows = 0;
  int energyVersion = 0;  // another one after each change

 private:
  enum class Stage { Idle, File, Picture, Sound };
  enum class Wanted { Nothing, Play, Import };  // once the sound is there

  struct Source {
    std::string path;
    bool onPaper = false;
    std::filesystem::file_time_type time = {};  // of its last change
    bool operator==(const Source&) const = default;
  };

  bool TakePicture();
  void BeginPicture();
  bool StepPicture();
  bool StepSound();
  void BeginSound();
  void RequestGeneration(Wanted wanted);
  void Play();
  void FinishImport();

  Zarvine* mPlugin = nullptr;
  ReaderThread<LoadedPicture> mReader;
  Source mSource;  // that it read last
  Stage mStage = Stage::Idle;
  Wanted mWanted = Wanted::Nothing;
  int mDelay = 0;  // frames, in which the status can be read
  bool mHasBegun = false;
  bool mIsOutdated = false;  // the picture under way: it is shown, and then made anew
  bool mIsPreview = false, mIsStale = true, mIsImported = false;
};

}  // namespace zarvine
