#pragma once

#include "dsp/NoteTables.h"
#include "engine/KeyList.h"

namespace zarvine {

// Makes a new record of which held key each key of a new chord belongs to, and the active one of
// the tables. Both lists rise. Without smart glide every key belongs to `focusKey`, or to the
// highest held one when that is not held; with it, keys pair up in order or by nearness.
void UpdateLinkedKeyMap(NoteTables& notes, const KeyList& held, const KeyList& chord, int focusKey,
                        bool smartGlide);

}  // namespace zarvine
