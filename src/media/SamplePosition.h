#pragma once

namespace zarvine {

class Zarvine;

// How far into its sample an oscillator is, 0..1, for showing the video behind it. Without a voice
// it is where notes start. Any thread.
double SamplePosition(const Zarvine& plugin, int oscillator);

}  // namespace zarvine
