#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "framework/core/BackgroundWork.h"
#include "media/AudioFileDecoder.h"
#include "media/VideoMedia.h"
#include "media/VideoTrim.h"
#include "media/WaveformPeaks.h"

namespace zarvine {

// A whole file that is going to be cut.
struct SliceSource {
  DecodedAudio audio;
  std::vector<float> mono;  // the mean of its channels
  std::unique_ptr<const WaveformPeaks> peaks;
  std::string error;  // or why it can't be read
};

// What of a video is seen while it is cut.
struct SlicePreview {
  std::shared_ptr<const ZarvineVideoMedia::Frame> frame = {};
  double position = 0;      // 0..1
  double duration = 0;      // seconds; 0 until it is known
  std::string status = {};  // in the picture's place
  bool isThere = true;      // false: the file has sound alone
  int version = 0;          // another one after each change
};

// A slice on its way into files.
struct SliceJob {
  std::string wavPath;
  std::string source = {}, videoPath = {};  // "": there is no video
  VideoTrim part = {};
};
struct SliceResult {
  std::string wavPath, videoPath;
  std::string error;  // then there are no files
};

// The slow work of the slicer, on a thread of its own: reads the file, shows pictures of a video,
// writes the slice. The newest wish of each kind counts. All calls from one thread.
class SliceWorker {
 public:
  SliceWorker() = default;
  ~SliceWorker();
  SliceWorker(const SliceWorker&) = delete;
  SliceWorker& operator=(const SliceWorker&) = delete;

  void Load(const std::string& path);
  std::unique_ptr<SliceSource> TakeSource();  // once, when it is there

  void OpenVideo(const std::string& path, double position);  // "" closes it
  void ShowPicture(double position);
  SlicePreview Preview();

  void Write(SliceJob job);
  std::optional<SliceResult> TakeResult();  // once; its files are the caller's then
  bool IsWriting();
  float Progress() const { return mProgress; }

  void CancelAll();  // what was begun leaves no file

 private:
  using Lock = std::unique_lock<std::mutex>;
  template <typename T>
  struct Wish {
    T what;
    std::unique_ptr<iplug::BackgroundWork> work = std::make_unique<iplug::BackgroundWork>();
  };
  template <typename T>
  void Ask(std::optional<Wish<T>>& wish, T what, std::atomic<bool>* stop = nullptr);
  void Run();
  void ReadSource(Lock& lock);
  void ReadVideo(Lock& lock);
  void ReadPicture(Lock& lock);
  void WriteSlice(Lock& lock);
  SliceResult WriteFiles(const SliceJob& job);

  std::mutex mMutex;  // of what follows, up to the thread
  std::condition_variable mWake;
  bool mEnds = false;
  std::optional<Wish<std::string>> mPath, mVideo;
  std::optional<Wish<double>> mPosition;
  std::optional<Wish<SliceJob>> mJob;
  std::unique_ptr<SliceSource> mSource;
  SlicePreview mPreview;
  std::optional<SliceResult> mResult;
  bool mIsWriting = false;

  std::atomic<bool> mStopReading{false}, mStopWriting{false}, mStopPictures{false};
  std::atomic<float> mProgress{0};
  std::unique_ptr<ZarvineVideoMedia::Reader> mReader;  // the thread's
  std::thread mThread;                                 // from the first wish on
};

}  // namespace zarvine
