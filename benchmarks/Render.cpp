// How many times faster than real time songs and films are rendered.
#include <benchmark/benchmark.h>
#include <time.h>

#include <chrono>
#include <future>

#include "plugin/OfflineRender.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/MediaFiles.h"
#include "support/ScratchFolder.h"
#include "support/TestHost.h"

using namespace zarvine;

namespace {

constexpr double kTempo = 120;

// Chords of four notes, each a bar long.
ProjectSnapshot Song(float beats) {
  // One item on the first track holds all the notes. A chord starts every 4 beats and lasts 3.5,
  // leaving a gap of half a beat: 240 beats make 60 chords.
  ProjectSnapshot project;
  project.length = beats;
  SeqItem& item = project.tracks[0].items.emplace_back();
  item.length = beats;
  for (float beat = 0; beat < beats; beat += 4) {
    for (int pitch : {48, 55, 64, 71}) item.notes.push_back({beat, 3.5f, pitch, 100});
  }
  return project;
}

double CpuSeconds(clockid_t clock) {
  timespec time;
  clock_gettime(clock, &time);
  return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
}

// Renders the submitted project once per iteration and waits for it. Times are summed over all
// iterations and divided at the end.
void Render(benchmark::State& state, Zarvine& synth, const std::string& path, float beats) {
  double seconds = 0, wall = 0, thread = 0, all = 0;
  for (auto _ : state) {
    std::promise<bool> end;
    OfflineRenderJob job;
    job.endBeat = beats;
    job.path = path;
    job.withVideo = path.ends_with(".mp4");
    job.completion = [&](bool succeeded) {
      // Read in the callback because this clock belongs to the thread that calls it. Nothing is
      // subtracted, so the figure holds for the render only if each job has a new thread. It must
      // come before set_value, which lets the waiting side go on.
      thread += CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
      end.set_value(succeeded);
    };
    const auto start = std::chrono::steady_clock::now();
    const double before = CpuSeconds(CLOCK_PROCESS_CPUTIME_ID);
    synth.StartOfflineRender(job);
    // The wait also keeps the promise alive, which the callback holds by reference.
    if (!end.get_future().get()) state.SkipWithError("it failed");
    wall += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    all += CpuSeconds(CLOCK_PROCESS_CPUTIME_ID) - before;
    // At 120 beats a minute, 240 beats are 120 seconds of sound.
    seconds += beats * 60 / kTempo;
  }
  state.counters["times real time"] = seconds / wall;
  // What it would be if the machine had nothing else to do.
  state.counters["by its thread's time"] = seconds / thread;
  // Above 1, rendering takes more than one core's time for each second of sound.
  state.counters["CPU seconds a second"] = all / seconds;  // of all threads
}

void DefaultPatch(benchmark::State& state) {
  const ScratchFolder folder;
  TestHost host;
  auto& synth = host.Make<Zarvine>();
  synth.SubmitProject(Song(240), 0);
  Render(state, synth, folder / "song.wav", 240);
}
BENCHMARK(DefaultPatch)->UseRealTime()->Unit(benchmark::kMillisecond);

// A video, two waves and an audio track.
void Film(benchmark::State& state) {
  const ScratchFolder folder;
  MakeMediaFile(folder / "film.mov",
                "-f lavfi -i testsrc=s=1280x720:d=10 -f lavfi -i sine=d=10 -pix_fmt yuv420p");
  TestHost host;
  auto& synth = host.Make<Zarvine>();
  // Takes the value in the parameter's own units; the host's side wants it normalized.
  const auto set = [&](int oscillator, int slot, double value) {
    const int param = ParamIndex::Block(oscillator, slot);
    synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
  };
  synth.LoadOscillatorSample(0, folder / "film.mov");
  set(0, kSlotWaveform, kWaveSample);
  ProjectSnapshot project = Song(40);
  for (int o : {1, 2}) {
    set(o, kSlotOscOn, 1);
    // The two added waves play the same chords as the first track, from copies of its items.
    project.tracks[size_t(o)] = project.tracks[0];
  }
  project.audioTracks.resize(2);
  SeqItem& clip = project.audioTracks[1].clips.emplace_back();
  // 20 beats at this tempo are 10 seconds, just the length of the film made above.
  clip.length = 20;
  clip.filePath = folder / "film.mov";
  synth.SubmitProject(project, 0);
  Render(state, synth, folder / "song.mp4", 40);
}
BENCHMARK(Film)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
