#pragma once

namespace zarvine {

// Edges of the band around a centre, for a band-pass made of a high-pass and a low-pass.
// `width` 0..0.99 reaches from an eighth of an octave to almost four on either side.
void GetBandEdges(double centerHz, double width, double sampleRate, double& lowHz, double& highHz);

// Gain of a very steep low-pass at `ratio` times its cutoff.
double SteepLowpassGain(double ratio);

}  // namespace zarvine
