#pragma once

#include <cmath>
#include <iterator>

namespace zarvine {

// Presets keep the numbers: a new one comes last.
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
  kLfoRandomSquare,
  kLfoShapes
};

// -1..1, always the same for the same number.
double RandomHash(int number);

// All that is known of a shape. It is heard, drawn and offered in menus by this.
struct LfoShapeRow {
  const char* name;
  // At 0 <= x <= 1 of a cycle, exact and slow. Null: the user draws it.
  double (*valueAt)(int cycle, double x);
  bool isRandom = false;  // each cycle is another one
  bool jumps = false;     // smoothed a little, which takes the click out of it
  double corner = 0;      // where it breaks off or turns within its cycle; 0: nowhere
  int inMirror = -1;      // the shape that it is in a mirror; -1: its own negative
};

inline constexpr LfoShapeRow kLfoShapeRows[] = {
    {.name = "Sine", .valueAt = [](int, double x) { return std::sin(2 * M_PI * x); }},
    {.name = "Tri",
     .valueAt = [](int, double x) { return x < 0.5 ? 4 * x - 1 : 3 - 4 * x; },
     .corner = 0.5},
    {.name = "Saw Up",
     .valueAt = [](int, double x) { return 2 * x - 1; },
     .jumps = true,
     .inMirror = kLfoSawDown},
    {.name = "Saw Down",
     .valueAt = [](int, double x) { return 1 - 2 * x; },
     .jumps = true,
     .inMirror = kLfoSawUp},
    {.name = "Square",
     .valueAt = [](int, double x) { return x < 0.5 ? 1.0 : -1.0; },
     .jumps = true,
     .corner = 0.5},
    {.name = "Exp Ramp Up",
     .valueAt = [](int, double x) { return 2 * x * x - 1; },
     .jumps = true,
     .inMirror = kLfoExpRampDown},
    {.name = "Exp Ramp Down",
     .valueAt = [](int, double x) { return 2 * (1 - x) * (1 - x) - 1; },
     .jumps = true,
     .inMirror = kLfoExpRampUp},
    {.name = "Custom", .valueAt = nullptr, .inMirror = kLfoCustom},
    {.name = "Noise",
     .valueAt =
         [](int cycle, double x) {
           const double glide = (1 - std::cos(M_PI * x)) / 2;
           return (1 - glide) * RandomHash(cycle) + glide * RandomHash(cycle + 1);
         },
     .isRandom = true},
    {.name = "Rnd Square",
     .valueAt = [](int cycle, double) { return RandomHash(cycle); },
     .isRandom = true,
     .jumps = true},
};
static_assert(std::size(kLfoShapeRows) == kLfoShapes);

constexpr bool IsLfoShape(int shape) { return shape >= 0 && shape < kLfoShapes; }
constexpr bool LfoShapeIsRandom(int shape) {
  return IsLfoShape(shape) && kLfoShapeRows[shape].isRandom;
}
constexpr bool LfoShapeJumps(int shape) { return IsLfoShape(shape) && kLfoShapeRows[shape].jumps; }
// The others are mirrored in time, by whoever chooses the shape or the drawn points.
constexpr bool LfoShapeMirrorsBySign(int shape) {
  return IsLfoShape(shape) && kLfoShapeRows[shape].inMirror < 0;
}

// 0 for a drawn shape, and for none.
inline double LfoShapeValue(int shape, int cycle, double x) {
  const auto valueAt = IsLfoShape(shape) ? kLfoShapeRows[shape].valueAt : nullptr;
  return valueAt ? valueAt(cycle, x) : 0;
}

}  // namespace zarvine
