#pragma once

#include <vector>

#include "engine/ModSources.h"

namespace fxedition {

class ZarvineFX;

// Which source moves which parameter, for everything in the window that shows or edits it. Sources
// are zarvine::ModSourceId. Depths lie in -1..1, 0 is no link. UI thread; the audio thread reads
// the tables behind it as they are.

// Whether the parameter would follow: those of a block follow its own sources and shared ones,
// pedals shared ones and LFOs, macros LFOs.
bool CanLink(int source, int param);

double GetLinkDepth(const ZarvineFX& effects, int source, int param);
void SetLinkDepth(ZarvineFX& effects, int source, int param, double depth);
// Makes the link at full depth, or removes it. A new macro takes the place of another one. False:
// they can't be linked.
bool ToggleLink(ZarvineFX& effects, int source, int param);

// The player's sources come first, then macros, LFOs and arpeggiators.
std::vector<zarvine::ModLinkEntry> GetLinks(const ZarvineFX& effects, int param);

// Where the link alone takes the parameter's knob, 0..1, while its source stands at `value`, -1..1.
double KnobMovedBy(const ZarvineFX& effects, const zarvine::ModLinkEntry& link, int param,
                   double value);

// Where the source is now, -1..1; a source of the player's as the block has heard it last.
double GetSourceValue(const ZarvineFX& effects, int source, int block);

}  // namespace fxedition
