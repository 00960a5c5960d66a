#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "engine/EngineBlock.h"
#include "plugin/arrangement/PlaybackSchedule.h"

namespace zarvine {

// A note that starts or ends on a lane.
struct LaneNote {
  int lane = 0, pitch = 0, velocity = 0, sourcePitch = 0;
  bool noteOn = false;
  // The lane took over the notes of another one, where this one sounded already.
  bool continues = false;
};

// At a tempo within the limits that the arrangement keeps to.
inline double BeatsPerFrame(double tempo, double sampleRate) {
  return std::clamp(tempo, kSlowestTempo, kFastestTempo) / (sampleRate * 60);
}

// Plays a schedule, block by block. Everything runs under the engine lock; the audio thread calls
// Advance, others tell where to play.
//
// Notes start at the same frames whatever the size of the blocks. Each stretch that plays without a
// break is a line from frames to beats; all is worked out from where the line began, so rounding
// never adds up.
class ArrangementPlayer {
 public:
  // Overlapping notes of one key arrive as one note.
  using PlayNote = std::function<void(const LaneNote& note, int offset)>;
  explicit ArrangementPlayer(PlayNote play) : mPlay(std::move(play)) {}

  // ---- What plays
  const PlaybackSchedule& Schedule() const { return mSchedule; }
  // Gives the old one back, to be freed without the lock. Notes that both have go on, and so does a
  // loop that only the transport knows.
  void ExchangeSchedule(PlaybackSchedule& schedule);
  void SetAudibleMask(int mask);
  void SetLaneTrack(int lane, int track);  // its notes end; those of the new track begin
  // Notes end, and begin again with the next block.
  void ReleaseLane(int lane);
  void ReleaseAll();

  // ---- Where it plays
  void Start(double beat, int delay = 0);  // `delay`: frames of the next block before it
  void Stop(double beat);
  // Plays on at `target` from the next multiple of `quantum` on, or from the end of the loop. An
  // empty loop keeps the present one.
  void QueueJump(double target, double quantum, BeatRange loop);
  void CancelJump() { mJump.queued = false; }
  double QueuedJump() const { return mJump.queued ? mJump.target : -1; }  // beat, -1 none
  // At once, or with a jump to its start when it lies behind: at the next bar.
  void SetLoop(BeatRange loop, double bar);
  // Plays on to `firstEnd`, from there on `next`. An empty one: the present loop stays.
  void PlayIntoLoop(double firstEnd, BeatRange next);
  bool LeadsIntoLoop() const { return !mNextLoop.IsEmpty(); }

  // Plays a stretch on its own, for a render: until EndStretch it is the loop. Loops that others
  // ask for meanwhile, and those of new schedules, hold from then on.
  void BeginStretch(BeatRange stretch);
  void EndStretch();

  bool IsPlaying() const { return mPlaying; }
  double Position() const;                         // beats; always inside the range that plays
  double BeatClock() const { return mBeatClock; }  // runs on through loops, begins anew at jumps

  // Curves move parameters at frames of the song, not of the block: where playing starts or turns,
  // and every kCurveFrames from there on. What was edited is heard at once.
  static constexpr int kCurveFrames = 256;
  bool IsCurveDue() const;                // with the next block
  int FramesToNextCurve(int most) const;  // of the next blocks, 1 to `most`
  // How far it is to where notes start or end, if not with the next block.
  int FramesToNextNote(int most) const;

  // ---- Each block
  void Prepare(int frames);  // allocates
  // Returns the last turn in the block.
  SongTurn Advance(int frames, double sampleRate, double tempo);
  // The beat of each frame; -1 where nothing plays.
  const std::vector<double>& Beats() const { return mBeats; }

 private:
  // Where playing doesn't just go on.
  struct Turn {
    double at;       // beat
    double to;       // beat
    BeatRange loop;  // from then on
    bool isJump;
  };
  struct Jump {
    bool queued = false;
    double target = 0, quantum = 4;
    BeatRange loop;
    double boundary = -1;  // the beat at which it is due; -1 until the next block
  };

  Turn NextTurn() const;
  bool IsDue(const Turn& turn) const;  // at the start of the next block
  void MoveTo(double beat);
  // The beat of a frame of the line, and that of the next block.
  double BeatAt(int64_t frame) const { return mLineBeat + (double(frame) - mLineStart) * mStep; }
  double Now(int frame = 0) const { return std::max(BeatAt(mFrame + frame), mLineBeat); }
  double FrameOf(double beat) const { return mLineStart + (beat - mLineBeat) / mStep; }

  void PlayNotes(double before, int firstFrame, int frames);
  void NoteStarts(const NoteSpan& note, int offset);
  void NoteEnds(const NoteSpan& note, int offset);
  void ResyncSoundingNotes(int offset);
  void ReleaseNotes(int firstLane, int lastLane, int offset);
  void Take(const Turn& turn, int frame);
  bool KeepsLoop(const PlaybackSchedule& next) const;

  PlayNote mPlay;
  PlaybackSchedule mSchedule;
  bool mPlaying = false;
  bool mResync = true;  // what sounds must be compared with what should
  double mBeatClock = 0;
  Jump mJump;
  BeatRange mNextLoop;
  std::optional<BeatRange> mLoopAside;  // the loop after the stretch that plays on its own

  // The line: beat mLineBeat is played at its frame mLineStart, which may lie between two.
  double mLineBeat = 0, mLineStart = 0;
  double mStep = 0;    // beats per frame
  int64_t mFrame = 0;  // of the line, at the start of the block
  // The next note to start and the next to end.
  size_t mNextStart = 0, mNextEnd = 0;

  // How many notes of the schedule hold each key of each lane.
  using Counts = std::array<std::array<int, 128>, kTracks>;
  Counts mCounts{};
  std::vector<double> mBeats;
};

}  // namespace zarvine
