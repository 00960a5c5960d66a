#include "songedit/SeqTransport.h"

#include <algorithm>
#include <cmath>

#include "framework/os/Text.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

constexpr float kBeforeEnd = 0.001f;     // beats: the last place to play from
constexpr float kShortestJump = 0.001f;  // beats

}  // namespace

// ---- Play and stop

void SeqTransport::StartPlayback() {
  if (!mEdit.BeforeEdit()) return;
  mEdit.CommitProject();
  playsForRecording = false;
  Start();
  mEdit.recorder.UpdateRecordingState();
  mEdit.TellWindow();
}

void SeqTransport::Start() {
  mEdit.plugin.CancelSequencerJump();
  ApplyPlayRange();
  mEdit.plugin.SetSequencerPlaying(true, StartBeat());
  mEdit.queuedRegion = -1;
  ReadPosition();
  mEdit.UpdateSoundingFlags();
}

// From the end it begins anew.
float SeqTransport::StartBeat() const {
  const bool isAtEnd = mEdit.cursorBeat >= mEdit.lengthBeats - 2 * kBeforeEnd;
  return isAtEnd ? mEdit.lengthBeats : mEdit.cursorBeat;
}

void SeqTransport::ApplyPlayRange() {
  Zarvine& plugin = mEdit.plugin;
  const bool playsRegion = mEdit.activeRegion >= 0;
  const SeqRegion region = playsRegion ? mEdit.regions[size_t(mEdit.activeRegion)] : SeqRegion();
  if (!playsRegion) {
    RestoreLoop();
  } else if (mEdit.HasLoop()) {
    plugin.SetLoopFromPlayhead(true, region.end, mEdit.loopStart, mEdit.loopEnd);
  } else {
    plugin.SetLoopRange(region.start, region.end);
  }
}

void SeqTransport::RestoreLoop() {
  mEdit.plugin.SetLoopFromPlayhead(false, 0, 0, 0);
  mEdit.plugin.SetLoopRange(mEdit.loopStart, mEdit.loopEnd);  // none: all, however long it gets
}

void SeqTransport::StopPlayback() {
  mEdit.recorder.StopRecording(true);
  mEdit.plugin.CancelSequencerJump();
  mEdit.plugin.SetSequencerPlaying(false, mEdit.locateBeat);
  mEdit.queuedRegion = mEdit.activeRegion = -1;
  RestoreLoop();
  mEdit.preview.Release();
  ReadPosition();
  mEdit.recorder.SyncRecordArmToPlugin();
  mEdit.CollectMicRecordings();  // the take ended with the transport
  mEdit.UpdateSoundingFlags();
  mEdit.TellWindow();
}

void SeqTransport::SeekTo(float beat) {
  mEdit.recorder.FinalizeRecording();
  mEdit.recorder.ClearPendingRecording();
  if (mEdit.playing) {
    const float unit = mEdit.BeatUnitLength();
    const float last = std::max(mEdit.lengthBeats - unit, 0.0f);
    mEdit.locateBeat = std::clamp(std::round(beat / unit) * unit, 0.0f, last);
    const bool endsRegion = LeaveRegion(mEdit.locateBeat);
    if (std::exchange(mEdit.queuedRegion, -1) >= 0 || endsRegion) {  // there is one jump at a time
      mEdit.plugin.CancelSequencerJump();
      ApplyPlayRange();  // a loop may have waited for its bar, too
    }
    mEdit.plugin.QueueSequencerJump(mEdit.locateBeat, mEdit.BarLengthBeats(), -1, -1);
  } else {
    mEdit.plugin.CancelSequencerJump();
    if (LeaveRegion(beat)) ApplyPlayRange();
    Locate(beat);
  }
  mEdit.TellWindow();
}

// A region plays on to the loop. From a place outside the region its end may be far, or never come:
// there the loop plays at once.
bool SeqTransport::LeaveRegion(float beat) {
  if (mEdit.activeRegion < 0 || !mEdit.HasLoop()) return false;
  const SeqRegion& region = mEdit.regions[size_t(mEdit.activeRegion)];
  if (beat >= region.start && beat < region.end) return false;
  mEdit.activeRegion = -1;
  return true;
}

// While it is stopped.
void SeqTransport::Locate(float beat) {
  beat = std::clamp(beat, 0.0f, mEdit.lengthBeats - kBeforeEnd);
  mEdit.locateBeat = mEdit.cursorBeat = mEdit.editCursor = beat;
  mEdit.preview.Release();
  mEdit.plugin.SetSequencerPlaying(false, beat);
  mEdit.UpdateSoundingFlags();
}

void SeqTransport::ReadPosition() {
  mEdit.playing = mEdit.plugin.transport.playing;
  mEdit.cursorBeat = float(mEdit.plugin.transport.position);
}

void SeqTransport::Follow() {
  const bool wasPlaying = mEdit.playing;
  ReadPosition();
  FollowRegions();
  if (wasPlaying && !mEdit.playing) {  // it was stopped elsewhere
    if (mEdit.activeRegion >= 0) RestoreLoop();
    mEdit.queuedRegion = mEdit.activeRegion = -1;
    mEdit.recorder.StopRecording();
  }
  if (wasPlaying || mEdit.playing) mEdit.UpdateSoundingFlags();
}

void SeqTransport::FollowRegions() {
  if (!mEdit.playing) return;
  if (mEdit.queuedRegion >= 0 && mEdit.plugin.transport.queuedJump < 0) {
    mEdit.activeRegion = std::exchange(mEdit.queuedRegion, -1);
    if (mEdit.HasLoop()) ApplyPlayRange();
    mEdit.TellWindow();
  } else if (mEdit.activeRegion >= 0 && mEdit.HasLoop()) {
    const SeqRegion& region = mEdit.regions[size_t(mEdit.activeRegion)];
    const bool isInside = mEdit.cursorBeat >= region.start && mEdit.cursorBeat < region.end;
    if (isInside && mEdit.plugin.transport.leadsIntoLoop) return;
    mEdit.activeRegion = -1;  // it has gone on to the loop
    mEdit.TellWindow();
  }
}

SeqTransport::Ranges SeqTransport::CurrentRanges() const {
  const auto rangeOf = [&](int index) {
    if (index < 0 || index >= int(mEdit.regions.size())) return SeqRange{};
    const SeqRegion& region = mEdit.regions[size_t(index)];
    return SeqRange{region.start, region.end};
  };
  return {
      {mEdit.loopStart, mEdit.loopEnd}, rangeOf(mEdit.activeRegion), rangeOf(mEdit.queuedRegion)};
}

void SeqTransport::FollowRanges(const Ranges& before) {
  const auto find = [&](const SeqRange& place) {
    const auto isThere = [&](const SeqRegion& region) {
      return SeqRange{region.start, region.end} == place;
    };
    const auto found = std::find_if(mEdit.regions.begin(), mEdit.regions.end(), isThere);
    return found == mEdit.regions.end() ? -1 : int(found - mEdit.regions.begin());
  };
  mEdit.activeRegion = find(before.active);
  mEdit.queuedRegion = find(before.queued);
  if (CurrentRanges() == before) return;
  ApplyPlayRange();
  if (mEdit.queuedRegion >= 0 && mEdit.plugin.transport.playing) PlayRegion(mEdit.queuedRegion);
}

// ---- Loop and regions

void SeqTransport::SetLoop(float start, float end) {
  if (!mEdit.BeforeEdit()) return;
  mEdit.loopStart = start < end ? start : 0;
  mEdit.loopEnd = start < end ? end : 0;
  mEdit.queuedRegion = mEdit.activeRegion = -1;
  if (mEdit.HasLoop()) {
    mEdit.locateBeat = mEdit.loopStart;
    if (!mEdit.playing) Locate(mEdit.loopStart);
  }
  RestoreLoop();
  mEdit.Edited();
}

void SeqTransport::AddRegion(float start, float end) {
  if (start >= end) return;
  std::vector<SeqRegion>& regions = mEdit.regions;
  SeqRegion region{start, end, ""};
  const auto isTaken = [&](const std::string& name) {
    return std::any_of(regions.begin(), regions.end(),
                       [&](const SeqRegion& other) { return other.name == name; });
  };
  for (int n = 1; region.name.empty() || isTaken(region.name); ++n) {
    region.name = "R" + std::to_string(n);
  }
  const auto place =
      std::upper_bound(regions.begin(), regions.end(), region,
                       [](const SeqRegion& a, const SeqRegion& b) { return a.start < b.start; });
  const int index = int(place - regions.begin());
  regions.insert(place, region);
  for (int* chosen : {&mEdit.activeRegion, &mEdit.queuedRegion}) *chosen += *chosen >= index;
  mEdit.Edited();
}

void SeqTransport::PlayRegion(int index) {
  if (index < 0 || index >= int(mEdit.regions.size())) return;
  const SeqRegion region = mEdit.regions[size_t(index)];
  if (region.end <= region.start) return;
  if (mEdit.playing) {
    const float length = std::max(region.end - region.start, kShortestJump);
    mEdit.queuedRegion = index;
    mEdit.plugin.QueueSequencerJump(region.start, std::min(length, mEdit.BarLengthBeats()),
                                    region.start, region.end);
  } else {
    mEdit.activeRegion = index;
    mEdit.queuedRegion = -1;
    SeekTo(region.start);
    ApplyPlayRange();
  }
  mEdit.TellWindow();
}

void SeqTransport::RenameRegion(int index, const std::string& text) {
  const std::string name(iplug::Trimmed(text));
  if (index < 0 || index >= int(mEdit.regions.size()) || name.empty()) return;
  mEdit.regions[size_t(index)].name = name;
  mEdit.Edited();
}

void SeqTransport::RemoveRegion(int index) {
  if (index < 0 || index >= int(mEdit.regions.size())) return;
  mEdit.regions.erase(mEdit.regions.begin() + index);
  const bool wasActive = mEdit.activeRegion == index, wasQueued = mEdit.queuedRegion == index;
  for (int* chosen : {&mEdit.activeRegion, &mEdit.queuedRegion}) {
    if (*chosen == index) *chosen = -1;
    *chosen -= *chosen > index;
  }
  if (wasActive || wasQueued) {
    mEdit.plugin.CancelSequencerJump();
    mEdit.queuedRegion = -1;
  }
  if (wasActive) RestoreLoop();
  mEdit.Edited();
}

}  // namespace zarvine
