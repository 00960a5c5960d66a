#pragma once

#include <cstdint>

#include "dsp/FrameMath.h"
#include "dsp/voice/UnisonSpread.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

class AWTables;

// The last frames at which a voice's wave began a new cycle, for a display that stands still. Times
// are those of OscillatorState::blockStart, with fractions.
struct CycleMarks {
  static constexpr int kCapacity = 32;
  double times[kCapacity];
  int count = 0, next = 0;
  uint64_t nextFrame = 0;  // the frame that follows the last one seen

  void Clear() { count = 0, nextFrame = 0; }
  void Add(double time) {
    times[next] = time;
    next = (next + 1) % kCapacity;
    if (count < kCapacity) ++count;
  }
  double Newest(int i) const { return times[(next + kCapacity - 1 - i) % kCapacity]; }
};

// The waves of a voice: up to 64 of them, spread in pitch and from left to right.
class VoiceWaves {
 public:
  // `spread` is untouched until a note plays in unison.
  explicit VoiceWaves(UnisonSpread& spread);

  // Where the waves of a new note start in their cycles, and what else is random about it
  // (VoiceWaves_Phases.cpp).
  struct Start {
    int playedKey;
    int key;           // that sounds
    double semitones;  // the same with tuning and bend
    double phase;      // cycles; spreads the waves when each note starts them anew
  };
  void StartNote(OscillatorState& state, const Start& note);
  void Silence();

  // Once per span: the unison. `keep` above 0 is the number of waves that has to stay.
  void Prepare(const SlotValues& params, VoiceSpan& span, int keep);
  // Fills in phaseOffset and pulseWidth.
  void RunControls(const OscillatorState& state, const VoiceSpan& span, VoiceFrames& frames);
  // Draws the sound.
  void Render(const OscillatorState& state, const VoiceSpan& span, VoiceFrames& frames);

  struct UnisonVoice {
    double ratio, left, right;         // of the frequency; gains
    double leftWay = 0, rightWay = 0;  // that these go while "Width" moves
    int passed = 0;                    // frames of that way before the stretch

    bool Moves() const { return leftWay != 0 || rightWay != 0; }
    double LeftAt(int frame) const { return Moves() ? left + leftWay * PartAt(frame) : left; }
    double RightAt(int frame) const { return Moves() ? right + rightWay * PartAt(frame) : right; }

   private:
    double PartAt(int frame) const { return double(passed + frame) / kFramesAtOnce; }
  };
  UnisonVoice Unison(const OscillatorState& state, const VoiceSpan& span, int u) const;

  CycleMarks cycleMarks;

 private:
  void StartPhases(const OscillatorState& state, const Start& note);
  void StartRandom(OscillatorState& state, int key);
  void Drift(int unison);
  void MoveApart(const VoiceSpan& span, int passed);
  void AddPlainWaves(const OscillatorState& state, const VoiceSpan& span, VoiceFrames& frames,
                     int reads);
  void AddWaves(const OscillatorState& state, const VoiceSpan& span, VoiceFrames& frames);
  void MarkCycles(const OscillatorState& state, const VoiceSpan& span, const VoiceFrames& frames,
                  double ratio, const double* increments);

  UnisonSpread& mSpread;
  bool mIsSpread = false;  // in this note; else mSpread stays memory that nobody has touched
  // "Width" moves in straight lines over the stretches of the clock. Negative: none yet.
  double mWidth = -1, mOldWidth = -1;  // where it goes; where it comes from while it moves
  int mWidthPassed = 0;                // frames of the way before this stretch
  const AWTables* mTables = nullptr;
  SmoothedControl mPhaseOffset{0};  // cycles, by modulation
  double mPulseWidthOffset = 0;     // of this note
  uint32_t mNoise = 1;
  double mPhases[2][kMaxUnison] = {};  // cycles, left and right
  double mDrift[kMaxUnison];           // of the pitch, as a part of it
  uint32_t mDriftRandom[kMaxUnison];
};

}  // namespace zarvine
