#pragma once

#include <cstdint>
#include <vector>

#include "engine/ModSources.h"
#include "plugin/LinkTables.h"

namespace zarvine {

class Zarvine;

// The one way to read and change which source moves which parameter, for every editor of links.
// Sources are ModSourceId. Depths lie in -1..1, 0 is no link. UI thread; the audio thread reads the
// tables behind it as they are. What changes links can be undone.

// Whether the source can move the parameter: it belongs to the same oscillator or to all, and the
// parameter can be moved at all.
bool CanLink(int source, int param);
// The same for a link that isn't there yet: macros that move each other in a ring would lock at an
// end.
bool CanAddLink(const Zarvine& plugin, int source, int param);

double GetLinkDepth(const Zarvine& plugin, int source, int param);
// Where the source is now, -1..1; what the player does as `oscillator` hears it, -1 the first.
double GetSourceValue(const Zarvine& plugin, int source, int oscillator = -1);
// Removes any link. Others stay as they are when the source can't move the parameter.
void SetLinkDepth(Zarvine& plugin, int source, int param, double depth);
// For a link that GetAllLinks told of. Files can hold some that CanLink refuses.
void RestoreLinkDepth(Zarvine& plugin, int source, int param, double depth);

// Makes the link at full depth, or makes one that is there whole. A macro takes the place of all
// others.
void AddLink(Zarvine& plugin, int source, int param);
// The same, but removes a link that is there; blends and gains of modulations keep their other
// macros. False: they can't be linked.
bool ToggleLink(Zarvine& plugin, int source, int param);

constexpr double kShownDepth = 1e-6;  // controls don't show smaller ones
std::vector<ModLinkEntry> GetLinks(const Zarvine& plugin, int param);

std::vector<ModLink> GetAllLinks(const Zarvine& plugin);

// The kinds of sources that move a parameter, a bit each; what moves is compared with it.
enum LinkBits : uint32_t {
  kLinkLfo = 1u << 0,    // 4, of the parameter's own oscillator or of any for shared parameters
  kLinkMacro = 1u << 4,  // 8
  kLinkPitchBend = 1u << 12,  // to Keytrack, 5
  kLinkArp = 1u << 17,        // length, note, velocity
  kLinkFlipFlop = 1u << 20,
  kLinkBreath = 1u << 21,
  kLinkOscillators = 1u << 22,
  kLinkArpStep = 1u << 23,
};
uint32_t GetLinkMask(const Zarvine& plugin, int param);
uint32_t LinkBitOf(int source);

}  // namespace zarvine
