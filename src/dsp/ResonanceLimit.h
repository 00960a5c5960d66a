#pragma once

namespace zarvine {

// Takes what a filter gives at the level at which it is heard, in place. Resonance rings at many
// times the level of what is played through it, which hurts ears and loudspeakers. As in an
// analogue filter it bends softly, from +6 dBFS on, and never passes +10.
void LimitResonance(double* samples, int frames);

}  // namespace zarvine
