#pragma once

namespace zarvine {

class Voice;

// What an oscillator sends to others.
enum SendBank : int { kSendDfm, kSendAfm, kSendAm, kSendBlend, kSendBanks };
constexpr int kNoteTails = 16;

struct StereoValue {
  double left = 0, right = 0;
};

// The last two frames of a signal and its peak since the note began.
struct SignalEnd {
  StereoValue current, previous, peak;

  void Add(const double* left, const double* right, int count);
};

// Runs a signal that was cut off out into silence, starting with its last value and slope.
class FadeOut {
 public:
  void Begin(const SignalEnd& signal, int length);
  // `position` 0..1 of the way.
  StereoValue At(double position) const { return {mLeft.At(position), mRight.At(position)}; }

 private:
  // A steep slope bends off as fast as the sound itself would have turned: with a calmer one there
  // would be a kink, which clicks, and all the way with this one the fade would be thrown far out.
  struct Side {
    double start = 0, slope = 0, bend = 0;  // per fade

    void Begin(double value, double previous, double peak, int length);
    double At(double position) const;
  };
  Side mLeft, mRight;
};

// The end of a note whose voice was taken away.
struct NoteTail {
  Voice* owner = nullptr;  // renders the tail
  int samplesLeft = 0, length = 0;
  int lane = -1;        // in which the note was heard by other oscillators; -1 none
  double keyLevel = 0;  // how loud it was there, when pedals lie between them
  FadeOut sound, sends[kSendBanks];

  double Position() const { return double(length - samplesLeft) / length; }
};

}  // namespace zarvine
