#pragma once

#include <string>

#include "plugin/Zarvine.h"

// Uses everything that a saved state keeps, so that notes are heard: every parameter, drawn shapes,
// links of every source, samples in `folder`, pedals and an arrangement with automation and clips.
// `seed` gives another sound. The same notes sound the same each time.
void UseEverything(zarvine::Zarvine& synth, const std::string& folder, unsigned seed = 1);
