#pragma once

namespace zarvine {

// The curves that a distortion bends its sound with, and their integrals: what these grow by
// between two points, divided by the distance, is the curve's mean there. `count` is a multiple of
// four.
using DriveCurve = void (*)(const double* u, double* value, double* integral, int count);

void SoftCurve(const double* u, double* value, double* integral, int count);   // tanh u
void ValveCurve(const double* u, double* value, double* integral, int count);  // u / (|u| + 1)
void HardCurve(const double* u, double* value, double* integral, int count);   // -1..1
void FuzzCurve(const double* u, double* value, double* integral, int count);   // 1.5 sin (u / 2)

}  // namespace zarvine
