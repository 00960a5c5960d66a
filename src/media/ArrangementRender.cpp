// Renders the arrangement to files: sound alone, or a film of what sounds.
#include "plugin/OfflineRender.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <deque>
#include <system_error>

#include "dsp/voice/Voice.h"
#include "engine/ZarvineDSP.h"
#include "framework/core/BackgroundWork.h"
#include "framework/os/Files.h"
#include "media/BackgroundWriter.h"
#include "media/MediaPaths.h"
#include "media/Mp4RenderEncoder.h"
#include "media/OscillatorMedia.h"
#include "media/RenderedStretch.h"
#include "media/SamplePosition.h"
#include "media/VideoSynthRender.h"
#include "media/WavExport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectLimits.h"

namespace zarvine {

namespace {

constexpr int kChannels = 2;
constexpr int kLongSide = 1280, kShortestSide = 128;  // pixels of a film
constexpr double kUsualAspect = 16.0 / 9;
// Of a film's progress; the rest is for finishing the file.
constexpr float kShareOfPeak = 0.05f, kShareOfFrames = 0.93f;

// Width and height for a window's width / height: the longer side is the usual one, both are even.
std::pair<int, int> PictureSize(double aspect) {
  if (!(aspect > 0)) aspect = kUsualAspect;
  aspect = std::clamp(aspect, 0.1, 10.0);
  const auto side = [](double share) {
    return std::max(kShortestSide, int(kLongSide * std::min(share, 1.0)) / 2 * 2);
  };
  return {side(aspect), side(1 / aspect)};
}

// ---- Sound alone

bool RenderWav(RenderedStretch& stretch, const OfflineRenderJob& job, OfflineRender& state) {
  std::vector<float> sound;
  sound.reserve(size_t(stretch.Length()) * 2);
  while (!stretch.AtEnd()) {
    if (state.cancel) return false;
    if (!stretch.RenderBlock(stretch.Length(), sound, [](int) {})) return false;
    state.progress = stretch.Progress();
    if (job.progress) job.progress(state.progress);
  }
  const float peak = PeakLevel(sound);
  state.peak = peak > 0 ? peak : 1;
  constexpr float kLoudest = ProjectLimits::kLoudestGain;
  if (job.forTrack && peak > kLoudest) {  // the track can't turn it up as far again
    for (float& sample : sound) sample /= kLoudest;
    return WriteWavFloat(job.path, sound, kChannels, stretch.Rate());
  }
  return WriteWav16(job.path, sound, kChannels, stretch.Rate(), state.peak);
}

// ---- A film

PictureSources FindSources(Zarvine& plugin) {
  PictureSources sources;
  for (int o = 0; o < kOscillators; ++o) {
    OscillatorTileInfo& info = sources.oscillators[o];
    const auto value = [&](int slot) { return plugin.ParamValue(ParamIndex::Block(o, slot)); };
    info.active = value(kSlotOscOn) >= 0.5;
    if (!info.active || int(value(kSlotWaveform)) != kWaveSample) continue;
    const auto media = plugin.media[o].Get();
    if (!IsVideoFileName(media->videoPath)) continue;
    info.videoPath = media->videoPath;
    info.trimStart = media->videoTrimStart;
    info.trimEnd = media->videoTrimEnd;
    info.position = SamplePosition(plugin, o);
  }
  if (plugin.offlineRender.showsTracks) {
    for (const auto& [track, name] : plugin.ListAudioTracks()) sources.tracks.set(size_t(track));
  }
  return sources;
}

// Lends the engine the waveforms that it writes for the pictures.
class LentWaveforms {
 public:
  LentWaveforms(Zarvine& plugin, WaveformTapSet& waveforms) : mPlugin(plugin) { Lend(&waveforms); }
  ~LentWaveforms() { Lend(nullptr); }

 private:
  void Lend(WaveformTapSet* waveforms) {
    const std::lock_guard lock(mPlugin.engineMutex);
    mPlugin.offlineRender.waveforms = waveforms;
  }
  Zarvine& mPlugin;
};

// The sound of a picture that is being drawn while the engine plays on.
struct PendingSound {
  int64_t index, firstFrame;
  std::vector<float> samples;
};

// Plays it once before: films are written as they sound, and what is above full scale would be cut
// off. False: cancelled, or the sound can't go on.
bool FindPeak(RenderedStretch& stretch, OfflineRender& state, float& peak) {
  std::vector<float> sound;
  for (; !stretch.AtEnd(); sound.clear()) {
    if (state.cancel || !stretch.RenderBlock(stretch.Length(), sound, [](int) {})) return false;
    peak = std::max(peak, PeakLevel(sound));
    state.progress = kShareOfPeak * stretch.Progress();
  }
  stretch.Restart();
  return true;
}

bool RenderPictures(Zarvine& plugin, RenderedStretch& stretch, const OfflineRenderJob& job,
                    VideoSynthRender& painter, Mp4RenderEncoder& encoder) {
  OfflineRender& state = plugin.offlineRender;
  float peak = 1;  // quiet films stay as they are
  if (!FindPeak(stretch, state, peak)) return false;
  const LentWaveforms lent(plugin, painter.waveforms);
  const double framesPerPicture = double(stretch.Rate()) / Mp4RenderEncoder::kFrameRate;
  ZarvineVideoMedia::Frame picture;
  std::deque<PendingSound> sounds;  // of the pictures that are under way
  const auto queueOldest = [&] {
    if (!painter.Finish(picture, state.error)) return false;
    PendingSound sound = std::move(sounds.front());
    sounds.pop_front();
    return encoder.QueueAudioVideo(picture, sound.index, std::move(sound.samples),
                                   sound.firstFrame);
  };
  for (int64_t index = 0; !stretch.AtEnd(); ++index) {
    const int64_t first = stretch.Position();
    const int64_t end =
        std::min<int64_t>(std::llrint(framesPerPicture * double(index + 1)), stretch.Length());
    std::vector<float> sound;
    sound.reserve(size_t(end - first) * 2);
    PictureSources sources;
    // What shows is the state after the picture's first frame of sound.
    for (int64_t most = 1; stretch.Position() < end; most = end - stretch.Position()) {
      const bool isFirst = stretch.Position() == first;
      const auto look = [&](int frames) {
        painter.PadSilence(frames);
        if (isFirst) sources = FindSources(plugin);
      };
      if (state.cancel || !stretch.RenderBlock(most, sound, look)) return false;
    }
    for (float& sample : sound) sample /= peak;
    if (painter.UnderWay() == VideoSynthRender::kMostPictures && !queueOldest()) return false;
    painter.Begin(sources, std::move(picture));
    sounds.push_back({index, first, std::move(sound)});
    state.progress = kShareOfPeak + kShareOfFrames * stretch.Progress();
    if (job.progress) job.progress(state.progress);
  }
  while (painter.UnderWay() > 0) {
    if (!queueOldest()) return false;
  }
  return true;
}

bool RenderMp4(Zarvine& plugin, RenderedStretch& stretch, const OfflineRenderJob& job) {
  OfflineRender& state = plugin.offlineRender;
  const iplug::PartialFile file(job.path);
  const auto [width, height] = PictureSize(state.pictureAspect);
  auto writer =
      ZarvineVideoMedia::CreateWriter(file.Name(), width, height, Mp4RenderEncoder::kFrameRate,
                                      stretch.Rate(), kChannels, state.error);
  if (!writer) return false;
  writer = std::make_unique<ZarvineVideoMedia::BackgroundWriter>(std::move(writer), kChannels);
  const auto painter = std::make_unique<VideoSynthRender>(width, height, state.cancel);
  Mp4RenderEncoder encoder(std::move(writer), state.cancel);
  if (!RenderPictures(plugin, stretch, job, *painter, encoder) || !encoder.Flush()) {
    if (state.error.empty()) state.error = encoder.Error();
    return false;
  }
  if (!file.Commit()) {
    state.error = "The MP4 was encoded, but could not be saved to the selected destination.";
    return false;
  }
  state.progress = 1;
  if (job.progress) job.progress(1);
  return true;
}

}  // namespace

bool Zarvine::StartOfflineRender(OfflineRenderJob job) {
  const std::lock_guard starting(offlineRender.threadLock);
  if (offlineRender.active) return false;
  if (offlineRender.thread.joinable()) offlineRender.thread.join();
  offlineRender.error.clear();
  offlineRender.cancel = false;
  offlineRender.progress = 0;
  offlineRender.threadId = std::thread::id();  // until the thread knows its own, all are silent
  offlineRender.forTrack = job.forTrack;
  BeginRenderedSong();
  const auto completion = job.completion;
  try {
    offlineRender.thread =
        std::thread([this, job = std::move(job), work = std::make_unique<iplug::BackgroundWork>()] {
          RunOfflineRender(job);
        });
    return true;
  } catch (const std::system_error&) {
    EndRenderedSong();
    if (completion) completion(false);
    return false;
  }
}

void Zarvine::RunOfflineRender(const OfflineRenderJob& job) {
  offlineRender.threadId = std::this_thread::get_id();
  bool isDone = false;
  try {
    RenderedStretch stretch(*this, job.startBeat, job.endBeat);
    try {
      isDone =
          job.withVideo ? RenderMp4(*this, stretch, job) : RenderWav(stretch, job, offlineRender);
      if (!isDone && job.withVideo) {
        std::printf("[Zarvine] Error: Offline render failed: %s\n", offlineRender.error.c_str());
      }
    } catch (const std::exception& exception) {  // while the engines are still this thread's
      offlineRender.error = exception.what();
      std::printf("[Zarvine] Error: Offline render exception: %s\n", exception.what());
    }
    std::fflush(stdout);
  } catch (const std::exception& exception) {  // no memory to begin with
    offlineRender.error = exception.what();
  }
  EndRenderedSong();
  if (job.completion) job.completion(isDone);
}

}  // namespace zarvine
