/*
 * Turns a schedule into note starts and ends on lanes, block by block, and gives frames their
 * beats. Advance drives it: NextTurn says where the present line of frames and beats ends,
 * PlayNotes sends the notes before that beat, and Take begins a new line there. Calls from outside
 * change the loop, the queued jump or the line itself, and set mResync where the sounding notes
 * have to be compared anew. The indexes mNextStart and mNextEnd fit only one schedule and
 * position, so ResyncSoundingNotes must run after a leap or an exchange, before PlayNotes reads
 * them.
 */
#include "plugin/arrangement/ArrangementPlayer.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace zarvine {

namespace {

constexpr double kTolerance = 1e-4;      // frames that rounding may be off
constexpr double kBoundaryGuard = 1e-4;  // beats; a boundary this close has been passed
constexpr double kDefaultQuantum = 4;    // beats
constexpr double kNever = std::numeric_limits<double>::infinity();
constexpr double kLastFrame = 1e15;

// The cap keeps an infinite or huge frame within what int64_t can hold. With the tolerance
// 99.99995 gives 100, not 99; CeilFrame likewise takes 100.00005 to 100, not 101.
int64_t FloorFrame(double frame) {
  return int64_t(std::floor(std::min(frame, kLastFrame) + kTolerance));
}
int64_t CeilFrame(double frame) {
  return int64_t(std::ceil(std::min(frame, kLastFrame) - kTolerance));
}

}  // namespace

// ---- What plays

void ArrangementPlayer::ExchangeSchedule(PlaybackSchedule& schedule) {
  const double position = Position();
  // During a stretch the real loop lies aside. It is swapped in so that KeepsLoop and the copy
  // deal with it, and line by line the second swap then puts the stretch into the new schedule and
  // the real loop aside again.
  if (mLoopAside) std::swap(mSchedule.loop, *mLoopAside);
  if (KeepsLoop(schedule)) schedule.loop = mSchedule.loop;
  if (mLoopAside) std::swap(schedule.loop, *mLoopAside);
  // Lanes are assigned here, so the incoming schedule takes them over; its audibleMask, by
  // contrast, holds as it comes.
  schedule.laneTrack = mSchedule.laneTrack;
  std::swap(mSchedule, schedule);
  mResync = true;
  // What plays beyond the new end goes on inside, as far behind the start. A jump still waits for
  // its bar.
  const BeatRange range = mSchedule.RangeOf(mSchedule.loop, mStep);
  if (!mPlaying || position < range.end + kBoundaryGuard) return;
  MoveTo(range.Wrap(position));
  mJump.boundary = -1;
}

// The user may have asked the transport for a loop that the project doesn't have.
bool ArrangementPlayer::KeepsLoop(const PlaybackSchedule& next) const {
  return !mNextLoop.IsEmpty() || (mJump.queued && !mJump.loop.IsEmpty()) || next.loop.IsEmpty();
}

void ArrangementPlayer::SetAudibleMask(int mask) {
  mSchedule.audibleMask = mask;
  mResync = true;
}

void ArrangementPlayer::SetLaneTrack(int lane, int track) {
  // The counts go to zero before the track changes. Otherwise a key that both tracks hold would
  // pass for sounding already, and the new note would never start.
  ReleaseLane(lane);
  mSchedule.laneTrack[size_t(lane)] = track;
}

void ArrangementPlayer::ReleaseLane(int lane) {
  ReleaseNotes(lane, lane, 0);
  mResync = true;
}

void ArrangementPlayer::ReleaseAll() {
  ReleaseNotes(0, kTracks - 1, 0);
  mResync = true;
}

// ---- Where it plays

void ArrangementPlayer::Start(double beat, int delay) {
  mJump.queued = false;
  MoveTo(WrapBeatIntoLoop(mSchedule, beat));
  // Has to follow MoveTo, which sets it to 0. Until the delay is over, Now stays at mLineBeat.
  mLineStart = delay;
  mBeatClock = mLineBeat;
  mPlaying = true;
  mResync = true;
}

void ArrangementPlayer::Stop(double beat) {
  mJump.queued = false;
  MoveTo(BeatRange{0, mSchedule.length}.Wrap(beat));
  ReleaseNotes(0, kTracks - 1, 0);
  mPlaying = false;
  mResync = true;
}

void ArrangementPlayer::QueueJump(double target, double quantum, BeatRange loop) {
  constexpr double kLeastQuantum = 1e-6;  // beats
  // A loop that waits for its bar comes all the same.
  if (loop.IsEmpty() && mJump.queued) loop = mJump.loop;
  // A quantum near zero, or NaN, becomes 4 beats, as Advance divides by it. The boundary starts at
  // -1 again, so that the next block works it out.
  mJump = {true, target, quantum >= kLeastQuantum ? quantum : kDefaultQuantum, loop};
}

void ArrangementPlayer::SetLoop(BeatRange loop, double bar) {
  if (mLoopAside) {
    *mLoopAside = loop;
    return;
  }
  mJump.queued = false;
  mNextLoop = {};
  if (mPlaying && !loop.IsEmpty() && loop.end <= Position()) {
    // A loop shorter than a bar is entered at multiples of its own length: with a bar of 4 and a
    // loop of 2 beats, the quantum is 2.
    QueueJump(loop.start, std::min(bar, loop.Length()), loop);
  } else {
    mSchedule.loop = loop;
  }
}

void ArrangementPlayer::PlayIntoLoop(double firstEnd, BeatRange next) {
  // An end that lies behind never comes: then the next loop's is the turn.
  const double from = Position(), end = firstEnd > from ? firstEnd : next.end;
  // At beat 6 with firstEnd 8 and a next loop of 16 to 24, this plays 6 to 8 and then turns to 16.
  // With firstEnd 4 it plays 6 to 24 first.
  if (!next.IsEmpty()) mSchedule.loop = {from, end};
  mNextLoop = next;
}

void ArrangementPlayer::BeginStretch(BeatRange stretch) {
  mJump.queued = false;
  mNextLoop = {};
  // EndStretch must come before another stretch begins, or the first stretch would be set aside in
  // place of the loop.
  mLoopAside = std::exchange(mSchedule.loop, stretch);
}

void ArrangementPlayer::EndStretch() {
  if (mLoopAside) mSchedule.loop = *mLoopAside;
  mLoopAside.reset();
}

// Leaves the note indexes alone. That suits a change of tempo, where the beat runs on; callers
// that leap have to see to a resync.
void ArrangementPlayer::MoveTo(double beat) {
  mLineBeat = beat;
  mLineStart = 0;
  mFrame = 0;
}

double ArrangementPlayer::Position() const {
  if (!mPlaying) return Now();
  // A turn that is due belongs to the next block, but it is heard from here on.
  const Turn turn = NextTurn();
  return IsDue(turn) ? turn.to + std::max(Now() - turn.at, 0.0) : Now();
}

bool ArrangementPlayer::IsDue(const Turn& turn) const {
  return Now() >= turn.at - kTolerance * mStep;
}

bool ArrangementPlayer::IsCurveDue() const {
  // Curves that don't move are the same anywhere: what takes a parameter from them ends at once.
  return mResync || !mSchedule.hasMovingCurves || mFrame % kCurveFrames == 0 || IsDue(NextTurn());
}

// Counts from the start of the line: at frame 300 the next curve is 212 frames away, or 100 if a
// turn comes that soon. A turn at hand begins a new line, hence the full kCurveFrames.
int ArrangementPlayer::FramesToNextCurve(int most) const {
  if (!mSchedule.hasMovingCurves) return most;
  int64_t frames = kCurveFrames - mFrame % kCurveFrames;
  if (mStep > 0) {
    const int64_t turn = FloorFrame(FrameOf(NextTurn().at)) - mFrame;
    frames = turn > 0 ? std::min(frames, turn) : kCurveFrames;
  }
  return int(std::min<int64_t>(frames, most));
}

int ArrangementPlayer::FramesToNextNote(int most) const {
  const Turn turn = NextTurn();
  if (mResync || !(mStep > 0) || IsDue(turn)) return 1;  // the block finds out what comes next
  const auto framesTo = [&](double beat) { return FloorFrame(FrameOf(beat)) - mFrame; };
  int64_t frames = std::min<int64_t>(framesTo(turn.at), most);
  // Notes less than a frame away fall to the next block and are skipped. Both lists are in order
  // of their beats, so the first one beyond is the nearest.
  const auto find = [&](size_t next, size_t count, auto&& beatOf) {
    while (next < count && framesTo(beatOf(next)) <= 0) ++next;
    if (next < count) frames = std::min(frames, framesTo(beatOf(next)));
  };
  const std::vector<NoteSpan>& notes = mSchedule.notes;
  const std::vector<uint32_t>& ends = mSchedule.ends;
  find(mNextStart, notes.size(), [&](size_t i) { return notes[i].start; });
  find(mNextEnd, ends.size(), [&](size_t i) { return notes[ends[i]].end; });
  return int(std::max<int64_t>(frames, 1));
}

ArrangementPlayer::Turn ArrangementPlayer::NextTurn() const {
  const BeatRange& loop = mSchedule.loop;
  const double end = mSchedule.RangeOf(loop, mStep).end;
  const auto turnInto = [&](double at, double target, const BeatRange& next, bool isJump) {
    return Turn{at, mSchedule.RangeOf(next, mStep).Wrap(target), next, isJump};
  };
  if (mJump.queued) {
    // The end of the range comes first if it lies before the boundary: a jump due at 12 in a range
    // that ends at 8 happens at 8.
    const double at = mJump.boundary < 0 ? end : std::min(mJump.boundary, end);
    return turnInto(at, mJump.target, mJump.loop.IsEmpty() ? loop : mJump.loop, true);
  }
  if (!mNextLoop.IsEmpty()) return turnInto(end, mNextLoop.start, mNextLoop, false);
  return turnInto(end, end, loop, false);
}

// ---- Each block

void ArrangementPlayer::Prepare(int frames) {
  // Only grows, so a block no longer than those prepared for allocates nothing in Advance. Entries
  // past the present block are left over from longer ones.
  if (int(mBeats.size()) < frames) mBeats.resize(size_t(frames));
}

SongTurn ArrangementPlayer::Advance(int frames, double sampleRate, double tempo) {
  if (frames < 1) return {};
  Prepare(frames);
  std::fill_n(mBeats.begin(), frames, -1.0);
  if (!(sampleRate > 0) || !std::isfinite(tempo)) return {};
  const double step = BeatsPerFrame(tempo, sampleRate);
  if (!mPlaying || !(mSchedule.length > 0)) {
    if (Now() > mSchedule.length) MoveTo(std::max(mSchedule.length, 0.0));
    if (mResync) ReleaseNotes(0, kTracks - 1, 0);
    mResync = false;
    return {};
  }

  if (step != mStep) {
    // Frames already played keep the beats they had at the old tempo. At frame 0 the line stays,
    // since MoveTo would drop the delay that Start gave it.
    if (mFrame > 0) MoveTo(Now());
    mStep = step;
  }
  // Later than 0 only where playing starts.
  const int first = int(std::clamp<int64_t>(CeilFrame(mLineStart) - mFrame, 0, frames - 1));
  if (mJump.queued && mJump.boundary < 0) {
    // With a quantum of 4, beat 6 leads to 8. Beat 7.99995 leads to 12, as the guard counts 8 as
    // passed.
    const double quanta = (Now() + kBoundaryGuard) / mJump.quantum;
    mJump.boundary = (std::floor(quanta) + 1) * mJump.quantum;
  }

  SongTurn last;
  const auto take = [&](const Turn& turn, int frame) {
    last = {frame, turn.to, last.isJump || turn.isJump};
    Take(turn, frame);
  };
  if (mResync) {
    const Turn turn = NextTurn();
    // Take resyncs by itself. Doing it before a turn that is due would start notes only to end
    // them at the same frame.
    IsDue(turn) ? take(turn, first) : ResyncSoundingNotes(first);
  }

  // At least a frame lies between two turns, unless one leads right before the end of a loop.
  for (int frame = first, written = first;;) {
    const Turn turn = NextTurn();
    const double due = FrameOf(turn.at);
    PlayNotes(turn.at, frame, frames);
    // With a turn at 100.4, notes change at frame 100, but that frame still has its beat from the
    // old line. Frame 101 is the first of the new one, 0.6 frames past the target.
    const int end = int(std::clamp<int64_t>(CeilFrame(due) - mFrame, written, frames));
    for (; written < end; ++written) mBeats[size_t(written)] = BeatAt(mFrame + written);
    const int64_t turnFrame = FloorFrame(due) - mFrame;
    if (turnFrame >= frames) break;
    frame = std::max(frame, int(std::max<int64_t>(turnFrame, 0)));
    take(turn, frame);
  }
  mFrame += frames;
  // Position reads the new line, so mFrame must have moved on already.
  mBeatClock = last.isJump ? Position() : mBeatClock + (frames - first) * step;
  return last;
}

void ArrangementPlayer::Take(const Turn& turn, int frame) {
  // Must come first: FrameOf needs the old line, which is overwritten below.
  const double due = FrameOf(turn.at);
  ReleaseNotes(0, kTracks - 1, frame);
  mSchedule.loop = turn.loop;
  const bool staysInLoop = turn.isJump && mJump.loop.IsEmpty();
  // A jump that brings no loop leaves a waiting one in place.
  if (!staysInLoop) mNextLoop = {};
  mJump.queued = false;
  mLineBeat = turn.to;
  mLineStart = due - double(FloorFrame(due));
  // The new line has its frame 0 at this offset of the block, so mFrame plus an offset stays right
  // until Advance adds the whole block.
  mFrame = -frame;
  ResyncSoundingNotes(frame);
}

void ArrangementPlayer::PlayNotes(double before, int firstFrame, int frames) {
  const std::vector<NoteSpan>& notes = mSchedule.notes;
  const std::vector<uint32_t>& ends = mSchedule.ends;
  for (;;) {
    const double start = mNextStart < notes.size() ? notes[mNextStart].start : kNever;
    const double end = mNextEnd < ends.size() ? notes[ends[mNextEnd]].end : kNever;
    const double next = std::min(start, end);
    // A note that starts right at the turn isn't played by the old line. When both lists are
    // through, infinity ends the loop here.
    if (!(next < before)) return;
    const int64_t frame = FloorFrame(FrameOf(next)) - mFrame;
    if (frame >= frames) return;
    const int offset = std::max(int(frame), firstFrame);
    if (end <= start) {  // so that a repeated note sounds again
      NoteEnds(notes[ends[mNextEnd++]], offset);
    } else {
      NoteStarts(notes[mNextStart++], offset);
    }
  }
}

void ArrangementPlayer::NoteStarts(const NoteSpan& note, int offset) {
  for (int lane = 0; lane < kTracks; ++lane) {
    if (mSchedule.laneTrack[size_t(lane)] != note.track) continue;
    if (!(mSchedule.audibleMask >> lane & 1)) continue;
    // Notes from 0 to 4 and from 2 to 6 on one key make one: it starts at 0 and ends at 6, when
    // the count is back at 0.
    if (mCounts[size_t(lane)][note.pitch]++ > 0) continue;
    mPlay({lane, note.pitch, note.velocity, note.sourcePitch, true, false}, offset);
  }
}

void ArrangementPlayer::NoteEnds(const NoteSpan& note, int offset) {
  for (int lane = 0; lane < kTracks; ++lane) {
    if (mSchedule.laneTrack[size_t(lane)] != note.track) continue;
    int& count = mCounts[size_t(lane)][note.pitch];
    // A count of 0 means that the key was released or never started on this lane, so nothing is
    // left to end.
    if (count == 0 || --count > 0) continue;
    mPlay({lane, note.pitch, 0, note.sourcePitch, false, false}, offset);
  }
}

// Starts the notes that have begun before the present beat and ends those that should not sound.
void ArrangementPlayer::ResyncSoundingNotes(int offset) {
  const double beat = Now(offset);
  mResync = false;
  Counts counts{};
  std::array<std::array<const NoteSpan*, 128>, kTracks> first{};
  mSchedule.ForEachSoundingAt(beat, [&](const NoteSpan& note) {
    for (int lane = 0; lane < kTracks; ++lane) {
      if (mSchedule.laneTrack[size_t(lane)] != note.track) continue;
      if (!(mSchedule.audibleMask >> lane & 1)) continue;
      if (counts[size_t(lane)][note.pitch]++ == 0) first[size_t(lane)][note.pitch] = &note;
    }
  });
  for (int lane = 0; lane < kTracks; ++lane) {
    // The track's number picks the lane whose old counts tell whether the key sounded before, so
    // it must be a valid lane index. mCounts may be replaced only after all lanes are compared.
    const auto& source = mCounts[size_t(mSchedule.laneTrack[size_t(lane)])];
    for (int key = 0; key < 128; ++key) {
      const bool sounds = mCounts[size_t(lane)][size_t(key)] > 0;
      const NoteSpan* note = first[size_t(lane)][size_t(key)];
      if (sounds && !note) {
        mPlay({lane, key, 0, key, false, false}, offset);
      } else if (note && !sounds) {
        mPlay({lane, key, note->velocity, note->sourcePitch, true, source[size_t(key)] > 0},
              offset);
      }
    }
  }
  mCounts = counts;

  const std::vector<NoteSpan>& notes = mSchedule.notes;
  const std::vector<uint32_t>& ends = mSchedule.ends;
  // At beat 8 a note that starts at 8 is still to come, while one that ends at 8 is passed over.
  const auto start = std::partition_point(notes.begin(), notes.end(),
                                          [&](const NoteSpan& note) { return note.start < beat; });
  const auto end = std::partition_point(ends.begin(), ends.end(),
                                        [&](uint32_t i) { return notes[i].end <= beat; });
  mNextStart = size_t(start - notes.begin());
  mNextEnd = size_t(end - ends.begin());
}

// Sends one end per key, however many notes hold it. The indexes stay, and NoteEnds later ignores
// the ends of released notes because their count is 0.
void ArrangementPlayer::ReleaseNotes(int firstLane, int lastLane, int offset) {
  for (int lane = firstLane; lane <= lastLane; ++lane) {
    for (int key = 0; key < 128; ++key) {
      int& count = mCounts[size_t(lane)][size_t(key)];
      if (count > 0) mPlay({lane, key, 0, key, false, false}, offset);
      count = 0;
    }
  }
}

}  // namespace zarvine
