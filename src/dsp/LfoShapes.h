#pragma once

namespace zarvine {

enum LfoShape : int {
  kLfoSine,
  kLfoTriangle,
  kLfoSawUp,
  kLfoSawDown,
  kLfoSquare,
  kLfoExpRampUp,
  kLfoExpRampDown,
  kLfoCustom,
  kLfoNoise,
  kLfoRandomSquare
};

constexpr bool LfoShapeIsRandom(int shape) {
  return shape == kLfoNoise || shape == kLfoRandomSquare;
}
// These are smoothed a little, which takes the click out of them.
constexpr bool LfoShapeJumps(int shape) {
  return (shape >= kLfoSawUp && shape <= kLfoExpRampDown) || shape == kLfoRandomSquare;
}

// The value of a shape at 0 <= x <= 1 of a cycle, exact and slow. The random ones differ from cycle
// to cycle; drawn ones are 0.
double LfoShapeValue(int shape, int cycle, double x);

// -1..1, always the same for the same number.
double RandomHash(int number);

}  // namespace zarvine
