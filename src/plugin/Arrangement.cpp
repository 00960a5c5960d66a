// Exchanges the arrangement that plays.
#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "plugin/Capture.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/OfflineRender.h"
#include "plugin/Reach.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectLimits.h"
#include "plugin/arrangement/SongPlayer.h"

namespace zarvine {

namespace {

bool HasContent(const ProjectSnapshot& project) {
  const auto isUsed = [](const TrackSlot& track) {
    return !track.items.empty() ||
           std::any_of(track.lanes.begin(), track.lanes.end(),
                       [](const AutomationLane& lane) { return !lane.points.empty(); });
  };
  return std::any_of(project.tracks.begin(), project.tracks.end(), isUsed) ||
         std::any_of(project.audioTracks.begin(), project.audioTracks.end(),
                     [](const AudioTrackSlot& track) { return !track.clips.empty(); });
}

}  // namespace

uint64_t Zarvine::SubmitProject(ProjectSnapshot next, uint64_t expectedRevision) {
  // All that takes time happens before the lock, and what it replaces is freed after it.
  next.Sanitize();
  PlaybackSchedule schedule = BuildPlaybackSchedule(next);
  std::vector<PlayingTrack> tracks;
  for (const AudioTrackSlot& track : next.audioTracks) {
    tracks.emplace_back(track, song.findSample);
  }
  const bool hasContent = HasContent(next);
  std::shared_ptr<const RecordedSoFar> forgotten;
  std::unique_ptr<ProjectSnapshot> rendered;

  const std::scoped_lock lock(projectMutex, engineMutex);
  if (expectedRevision != 0 && expectedRevision != projectRevision) return 0;
  const bool isForLater = song.rendered && offlineRender.active;
  for (int o = 0; o < kOscillators; ++o) {
    const int index = ParamIndex::Block(o, kSlotSolo);
    iplug::IParam& solo = *GetParam(index);
    const bool soloed = next.tracks[size_t(o)].soloed;
    const auto isSo = [soloed](double value) { return (value >= 0.5) == soloed; };
    // An edit that leaves it alone knows nothing of a switch that the next block will take.
    const bool isEdited = expectedRevision == 0 || soloed != project.tracks[size_t(o)].soloed;
    if (!isEdited || (isSo(solo.Value()) && isSo(solo.OwnValue()))) continue;
    solo.Set(soloed);
    if (!isForLater) engines[size_t(o)].SetParam(kSlotSolo, soloed);
    automatedParams.Mark(index);
    requests.Ask(kTellHost);
  }
  if (expectedRevision == 0) {
    micTakes.loadCount = micTakes.loadCount + 1;
    SetMicTrackArmed(false);
    SetSequencerRecording(false);
    std::swap(recordedSoFar, forgotten);
  }
  if (!isForLater) {
    for (size_t t = 0; t < std::min(tracks.size(), playingTracks.size()); ++t) {
      tracks[t].Continue(playingTracks[t], song.Played().audioTracks[t], next.audioTracks[t]);
    }
    std::swap(playingTracks, tracks);
    player.ExchangeSchedule(schedule);
    std::swap(song.rendered, rendered);
  }
  std::swap(project, next);
  transport.hasContent = hasContent;
  song.Publish();
  return ++projectRevision;
}

// Asked for each block, as connections come and go. What modulates a soloed oscillator plays on
// with it. Its own sound stays out of the mix.
void Zarvine::FindAudibleTracks() {
  const ProjectSnapshot& played = song.Played();
  int mask = ComputeAudibleTrackMask(played);
  if (IsAnyTrackSoloed(played)) {
    mask = ReachFrom(mask, kOscillators, [&](int heard, int other) {
      return !played.tracks[size_t(other)].muted && Modulates(other, heard);
    });
  }
  if (mask == player.Schedule().audibleMask) return;
  player.SetAudibleMask(mask);
  lanesAreDue = true;
}

void Zarvine::BeginRenderedSong() {
  {
    const std::lock_guard lock(engineMutex);
    ApplyChangedParams();  // a switched solo takes the project's lock itself
  }
  const std::scoped_lock lock(projectMutex, engineMutex);  // no block is under way
  song.rendered = std::make_unique<ProjectSnapshot>(project);
  song.renderedRevision = projectRevision;
  // As it is heard: a host may play it at another tempo than the project's.
  offlineRender.tempo = std::clamp<double>(capture.tempo, kSlowestTempo, kFastestTempo);
  offlineRender.active = true;
}

void Zarvine::EndRenderedSong() {
  offlineRender.active = false;
  std::unique_ptr<ProjectSnapshot> rendered;
  {
    const std::scoped_lock lock(projectMutex, engineMutex);
    if (projectRevision == song.renderedRevision) return std::swap(song.rendered, rendered);
  }
  for (int o = 0; o < kOscillators; ++o) OnParamChange(ParamIndex::Block(o, kSlotSolo));
  ProjectSnapshot edited;
  uint64_t revision;
  do {
    const std::lock_guard lock(projectMutex);
    edited = project;
    revision = projectRevision;
  } while (SubmitProject(std::move(edited), revision) == 0);
}

void Zarvine::SyncTrackSoloFromParam(int oscillator) {
  if (!IsOscillator(oscillator)) return;
  std::lock_guard lock(engineMutex);
  const bool soloed = GetParam(ParamIndex::Block(oscillator, kSlotSolo))->Bool();
  const size_t o = size_t(oscillator);
  if (project.tracks[o].soloed == soloed && song.Played().tracks[o].soloed == soloed) return;
  const std::unique_lock writing(projectMutex, std::try_to_lock);
  if (!writing) {  // somebody copies it, and this may be the audio thread
    changedParams.Mark(ParamIndex::Block(oscillator, kSlotSolo));
    return;
  }
  project.tracks[o].soloed = soloed;
  if (song.rendered) song.rendered->tracks[o].soloed = soloed;
  FindAudibleTracks();
  ++projectRevision;
}

std::vector<std::pair<int, std::string>> Zarvine::ListAudioTracks() {
  const std::lock_guard lock(projectMutex);
  std::vector<std::pair<int, std::string>> list;
  const ProjectSnapshot& played = song.Played();
  const int count = std::min(int(played.audioTracks.size()), kWaveformTracks);
  for (int t = 0; t < count; ++t) {
    const AudioTrackSlot& track = played.audioTracks[size_t(t)];
    if (track.muted || (t == 0 && track.clips.empty())) continue;
    list.emplace_back(t, track.name.empty() ? "AUDIO " + std::to_string(t) : track.name);
  }
  return list;
}

void Zarvine::SetTempo(double bpm) {
  const std::scoped_lock lock(projectMutex, engineMutex);
  const bool changes = bpm != project.tempo;
  if (!project.SetTempo(bpm)) return;
  settings.masterTempo = bpm;
  capture.tempo = bpm;  // until a block finds a host's
  if (changes && !bulkUpdateActive) stateModified = true;
  ++projectRevision;
}

void Zarvine::SetTimeSignature(int numerator, int denominator) {
  const auto isValid = [](int value) {
    return value >= 1 && value <= ProjectLimits::kLargestTimeSignature;
  };
  if (!isValid(numerator) || !isValid(denominator)) return;
  const std::scoped_lock lock(projectMutex, engineMutex);
  const bool changes =
      numerator != project.timeSigNumerator || denominator != project.timeSigDenominator;
  transport.numerator = project.timeSigNumerator = numerator;
  transport.denominator = project.timeSigDenominator = denominator;
  if (changes && !bulkUpdateActive) stateModified = true;
}

}  // namespace zarvine
