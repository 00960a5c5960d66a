#pragma once

namespace zarvine {

class Zarvine;
struct ModLinkEntry;

// Where the knob of a parameter would have to stand, 0..1, to sound as this one link makes it sound
// while its source is at `value`, see GetSourceValue. UI thread.
double KnobMovedBy(const Zarvine& plugin, const ModLinkEntry& link, int param, double value);

}  // namespace zarvine
