#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "framework/core/BackgroundWork.h"
#include "media/FilmCopy.h"

namespace zarvine {

struct Capture;

// Records what is heard while an oscillator plays the sound of a video, and makes a film of it: its
// pictures follow the places that sounded. It takes the sound from the engine on a thread of its
// own, so that a busy window loses none. All calls from one thread.
class SampledVideo {
 public:
  struct Source {
    int oscillator = 0;
    std::string path;           // of the video
    double start = 0, end = 1;  // the part that is the sample, 0..1
    bool operator==(const Source&) const = default;
  };
  enum class State { Idle, Recording, Encoding };
  struct Result {
    std::string path, error;  // one of them is ""
  };

  explicit SampledVideo(Capture& capture) : mCapture(capture) {}
  ~SampledVideo();  // gives up, and waits for that

  void Start(const Source& source, double sampleRate, const std::string& path);
  void Stop();    // now the film is made
  void GiveUp();  // whatever isn't finished leaves no file
  State GetState() const { return mState; }
  const Source& GetSource() const { return mSource; }
  float Progress() const { return mProgress; }  // of the film
  double Seconds() const { return mSeconds; }   // recorded so far
  std::optional<Result> TakeResult();           // once

 private:
  struct Place {
    double time;      // seconds since the start
    double position;  // in the sample, 0..1
  };

  void Run();
  void Drain();
  std::string MakeFilm();  // "" or why not
  double PositionAt(double time) const;

  Capture& mCapture;
  Source mSource;
  double mRate = 44100;
  std::string mPath;
  std::vector<float> mSound;  // left and right in turn
  std::vector<Place> mPlaces;
  std::string mError;

  std::atomic<State> mState{State::Idle};
  std::atomic<bool> mIsOver{false}, mCancel{false}, mHasResult{false};
  std::atomic<float> mProgress{0};
  std::atomic<double> mSeconds{0};
  std::unique_ptr<iplug::BackgroundWork> mWork;  // from Stop until the result is there
  std::thread mThread;
};

}  // namespace zarvine
