#pragma once

namespace fxedition {

// A block's own sample `a` with the sample `b` that another block sends into it, by one of the
// modes of "Blend" (zarvine::BlendMode up to kBlendFold). Other modes return a.
double blendSignals(double a, double b, int mode);

}  // namespace fxedition
