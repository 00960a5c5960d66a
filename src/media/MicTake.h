#pragma once

#include <cstddef>
#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "plugin/arrangement/MicTakes.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// The song on its way to a singer's ears: what is sung to it comes in later than it played.
class HeardSong {
 public:
  // The frame that was heard when this one's sound was sung, with that sound; without a beat where
  // nothing was heard. `late`: frames on the way, which may change from take to take.
  MicTakeFrame PlaceOf(const MicTakeFrame& sung, size_t late);
  bool IsStillSung() const;  // sound that belongs to it is still to come in
  void Clear() { mPlayed.clear(); }

 private:
  std::deque<MicTakeFrame> mPlayed;
};

// A recording beside the arrangement, in memory until all of it is on the disk. UI thread.
class MicTake {
 public:
  bool IsEmpty() const { return mSamples.size() == mBefore; }
  // Whether a frame follows the last one without a jump or a change of tempo, and has room.
  bool IsContinuedBy(const MicTakeFrame& frame) const;
  void Add(const MicTakeFrame& frame);
  const MicTakeFrame& First() const { return mFirst; }
  const MicTakeFrame& Last() const { return mLast; }

  // While it goes on: now and then the file gets what came since, so that it outlasts a crash.
  void Grow(const std::string& folder);
  bool IsInFile() const { return mWritten > 0; }
  bool Save(const std::string& folder);  // all of it; false: not now
  // Where it was played, as far as the file goes.
  SeqItem Clip(double projectTempo) const;

 private:
  bool Append();

  std::vector<float> mSamples;   // left and right in turn
  size_t mBefore = 0;            // those that came in before the song was heard
  MicTakeFrame mFirst, mLast;    // as they were recorded
  std::string mPath;             // "" before there is a file
  size_t mWritten = 0;           // samples in that
  size_t mSamplesWhenTried = 0;  // to write more
};

// Takes that have no clip yet. UI thread.
struct UnsavedTakes {
  void Read(MicTakes& frames);
  void End();  // of the current one

  HeardSong heard;
  MicTake current;            // goes on, or is empty
  std::deque<MicTake> ended;  // that couldn't be written: the user is asked about the first
  bool isAsking = false;
  std::function<void()> quit;  // the program ends after that
};

}  // namespace zarvine
