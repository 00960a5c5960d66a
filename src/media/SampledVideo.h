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
// own, so that a busy window loses none, and finishes the film even when it is deleted meanwhile.
// All calls from one thread.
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
    std::string path, error;  // one of them is "", both when the film was thrown away
  };

  explicit SampledVideo(Capture& capture) : mCapture(capture) {}
  ~SampledVideo();

  // The film will be at `path`, or beside it should that be taken by then.
  void Start(const Source& source, double sampleRate, const std::string& path);
  void Stop();  // now the film is made
  State GetState() const { return mFilm->state; }
  const Source& GetSource() const { return mFilm->source; }
  float Progress() const { return mFilm->progress; }  // of the film
  double Seconds() const { return mFilm->seconds; }   // recorded so far
  // Once; an error until the film is made after all, or thrown away.
  std::optional<Result> TakeResult();
  void TryAgain();  // after an error

 private:
  struct Place {
    double time;      // seconds since the start
    double position;  // in the sample, 0..1
  };
  // What the film is made from, on a thread that needs nothing else.
  struct Film {
    void Add(const std::vector<float>& sound, const std::vector<float>& positions);
    void Make();
    std::string Write();  // "" or why not
    double PositionAt(double time) const;

    Source source;
    double rate = 44100;
    std::string path;
    std::vector<float> sound;  // left and right in turn
    std::vector<Place> places;
    Result result;

    std::shared_ptr<std::atomic<bool>> isWanted;
    std::atomic<State> state{State::Idle};
    std::atomic<float> progress{0};
    std::atomic<double> seconds{0};
    std::unique_ptr<iplug::BackgroundWork> work;  // from Stop until the result is there
  };

  void Record();
  void Drain();
  void MakeFilm();

  Capture& mCapture;
  std::shared_ptr<Film> mFilm = std::make_shared<Film>();
  bool mIsAwaited = false;  // from Start until its film was taken
  std::atomic<bool> mIsOver{false};
  std::thread mThread;  // records
};

}  // namespace zarvine
