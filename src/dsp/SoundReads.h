#pragma once

namespace zarvine {

// Reads a sound between its frames through a windowed sinc of kSincFrames frames, the first of them
// kSincBefore ahead of the place. At 44.1 kHz this leaves the images of a sine of 15 kHz 67 dB
// below it, where straight lines left them at -11 dB.
constexpr int kSincFrames = 16, kSincBefore = 7;

// `around` are those frames; `fraction`, 0..1, is the way to the next place.
double ReadSound(const float* around, double fraction);

// Frames that lie side by side, of a sound or of a copy of it with fewer frames. Places are those
// of the sound itself.
struct SoundPiece {
  const float* frames;
  double from, to;    // the places around which everything is there
  int first = 0;      // index of the first of these frames
  double scale = 1;   // from a place to an index
  bool soft = false;  // through a sinc that holds back the uppermost third of what is there

  bool Holds(double place) const { return place > from && place < to; }
};

double ReadSound(const SoundPiece& piece, double place);

// Many places at once: out[i] += gains[i] * sound at places[i]. Takes 2 to 3 ns for each.
void AddReads(const SoundPiece& piece, const double* places, const double* gains, double* out,
              int count);

// Finds a wave again: the place around `target`, at most half the length away, from which `sound`
// is most like `wanted` from its place on. A negative length runs backwards. Compares 32 points, by
// straight lines between frames.
double FindWave(const float* wanted, double place, const float* sound, double target,
                double length);

}  // namespace zarvine
