#pragma once

#include "dsp/voice/SampleHead.h"

namespace zarvine {

// The loop of a sample as one frame finds it, and how heads go round it. In frames of the sample.
struct HeadLoop {
  bool on, pingPong;
  bool stretched;  // grains never meet exactly at its ends
  double start, end;
  double entryStart, entryEnd;  // a head outside of these has yet to reach the loop, or passed it
  double fadeIn, fadeOut;       // parts of the loop's length
  int fadeInCurve, fadeOutCurve;
  double shortestFade;  // hides what snapped loop points leave

  // Lengths of the fades at the ends of the loop that a head is in.
  struct Fades {
    double in, out, cross;
  };
  Fades FadesOf(const SampleHead& head) const;

  // Takes in a head that has reached the loop.
  void Enter(SampleHead& head) const;
  // Sends a head that has reached the end back or to the start.
  void TurnAtEnd(const Fades& fades, SampleHead& head) const;
  // Fades a head and its partner for a frame: at the ends of the loop by position, else they glide
  // by this part of what is left.
  void FollowGains(const Fades& fades, double part, SampleHead& head) const;

 private:
  struct Gains {
    double head = 1, partner = 0;
    bool headIsSet = false, partnerIsSet = false;  // by position
  };
  Gains GainsAtEnds(const Fades& fades, SampleHead& head) const;
  double Length() const { return end - start; }
};

// A place in 0..length, after any number of rounds in either direction.
double WrapInto(double length, double place);

}  // namespace zarvine
