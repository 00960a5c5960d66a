#pragma once

namespace zarvine {

class ZarvineDSP;

// How far into its sample an oscillator is, 0..1, for showing the video behind it. Without a voice
// that tells, it is where notes start. One thread at a time asks.
double SamplePosition(ZarvineDSP& engine);

}  // namespace zarvine
