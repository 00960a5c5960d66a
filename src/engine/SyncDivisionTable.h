#pragma once

// The table stands in dsp/, since a voice's LFOs read it too.
#include "dsp/SyncDivisionTable.h"
