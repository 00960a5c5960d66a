#include "dsp/voice/HeadLoop.h"

#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"

namespace zarvine {

namespace {

double FadeCurve(double x, int type) {
  x = std::clamp(x, 0.0, 1.0);
  switch (type) {
    case 1:
      return x * x;
    case 2:
      return 1 - (1 - x) * (1 - x);
    case 3:
      return Smoothstep(x);
    default:
      return x;
  }
}

// What sounds now reads on as it did and fades out from this gain, under what is to come.
void HandToPartner(SampleHead& head, double gain) {
  head.partnerPosition = head.position;
  head.partnerDirection = head.direction;
  head.partnerStretch = head.stretch;
  head.partnerGain = gain;
  head.gain = 0;
}

// Moves the head; what it played before fades out from where it was.
void Jump(SampleHead& head, double position, int direction, bool leaving) {
  if (head.partnerGain < 0.01) {
    HandToPartner(head, head.gain);
    head.leaving = leaving;
  } else {
    head.stretch = head.partnerStretch;  // which has faded in already, at the same place
  }
  head.position = position;
  head.direction = direction;
  head.jumped = true;
}

}  // namespace

double WrapInto(double length, double place) {
  const double rest = std::fmod(place, length);
  return rest < 0 ? rest + length : rest;
}

HeadLoop::Fades HeadLoop::FadesOf(const SampleHead& head) const {
  double length = head.loopEnd - head.loopStart;
  if (length <= 0) length = Length() > 0 ? Length() : 1;
  const double in = length * fadeIn, out = length * fadeOut;
  return {in, out,
          std::max(std::min(std::max(in, out), length / 2), std::min(length / 2, shortestFade))};
}

void HeadLoop::Enter(SampleHead& head) const {
  const double position = head.position, length = Length();
  const bool forward = head.direction > 0;
  if (forward ? position < entryStart : position >= entryEnd) return;
  if (forward ? position >= entryEnd : position < entryStart) {
    if (length <= 0) return;
    const double rest = WrapInto(length, forward ? position - start : end - position);
    HandToPartner(head, 1);
    head.leaving = head.jumped = true;
    if (pingPong) head.direction = -head.direction;
    head.position = forward != pingPong ? start + rest : end - rest;
  }
  head.inLoop = true;
  head.loopStart = start;
  head.loopEnd = end;
}

void HeadLoop::TurnAtEnd(const Fades& fades, SampleHead& head) const {
  const double position = head.position, oldStart = head.loopStart, oldEnd = head.loopEnd;
  const bool forward = head.direction > 0;
  if (forward ? position < oldStart || position < oldEnd
              : position > oldEnd || position >= oldStart)
    return;
  head.loopStart = start;
  head.loopEnd = end;
  const double beyond = forward ? position - oldEnd : oldStart - position;
  if (pingPong) {
    const double next = forward ? std::max(start, end - beyond) : std::min(end, start + beyond);
    return Jump(head, next, -head.direction, true);
  }
  // The start of the loop has already sounded, fading in under its end.
  const bool fade = fades.cross >= 1e-6;
  const double way = beyond + (fade ? fades.cross : 0);
  const double length = Length();
  const double wrapped = length <= 0 ? 0 : way >= length ? WrapInto(length, way) : way;
  const double next = forward ? start + wrapped : end - wrapped;
  const bool windowMoved = forward ? position < end : position >= start;
  if (windowMoved || fade) {
    Jump(head, next, head.direction, windowMoved);
  } else if (stretched) {
    Jump(head, next, head.direction, true);
  } else {
    head.position = next;
    head.gain = 1;
    head.partnerGain = 0;
    head.jumped = true;
  }
}

HeadLoop::Gains HeadLoop::GainsAtEnds(const Fades& fades, SampleHead& head) const {
  Gains gains;
  if (!on || !head.inLoop || fades.cross <= 1e-6) return gains;
  const double position = head.position;
  const bool forward = head.direction > 0;
  const double ahead = forward ? head.loopEnd - position : position - head.loopStart;
  const double behind = forward ? position - head.loopStart : head.loopEnd - position;
  if (pingPong) {
    if (fades.out > 1e-6 && ahead < fades.out)
      gains.head = FadeCurve(ahead / fades.out, fadeOutCurve);
    if (fades.in > 1e-6 && behind < fades.in && head.jumped)
      gains.head = std::min(gains.head, FadeCurve(behind / fades.in, fadeInCurve));
    gains.headIsSet = gains.head < 0.999999;
  } else if (ahead < fades.cross) {
    const double u = std::clamp(1 - ahead / fades.cross, 0.0, 1.0);
    gains = {FadeCurve(1 - u, fadeOutCurve), FadeCurve(u, fadeInCurve), true, true};
    if (!head.leaving) {
      head.partnerPosition =
          forward ? head.loopStart + u * fades.cross : head.loopEnd - u * fades.cross;
      head.partnerDirection = head.direction;
    }
  }
  return gains;
}

void HeadLoop::FollowGains(const Fades& fades, double part, SampleHead& head) const {
  Gains wanted = GainsAtEnds(fades, head);
  if (head.leaving) wanted = {wanted.head, 0};
  head.gain = wanted.headIsSet ? wanted.head : head.gain + (wanted.head - head.gain) * part;
  head.partnerGain = wanted.partnerIsSet
                         ? wanted.partner
                         : head.partnerGain + (wanted.partner - head.partnerGain) * part;
  if (head.leaving && head.partnerGain < 0.001) head.leaving = false;
}

}  // namespace zarvine
