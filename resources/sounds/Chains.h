#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "framework/core/ByteChunk.h"

// A chain of the effects edition out of its text, which says things as the texts of presets do
// (persistence/presets/PresetText.h): the values of pedals and the master, the pedals' order, and
// macros with what they move. Throws iplug::ScriptError for all else.
iplug::ByteChunk MakeChain(std::string_view text);
