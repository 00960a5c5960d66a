#pragma once

#include <string>

#include "imagesample/ImageToSampleEngine.h"

namespace zarvine {

class Zarvine;

// Saves the sound of a picture among the user's samples, with a note of how it was made, and lets
// the oscillator play it: one step of undo. "" or a sentence that tells what went wrong; then the
// oscillator plays what it played. UI thread.
std::string ImportImageSound(Zarvine& plugin, int oscillator, const ImageToSampleEngine& engine,
                             const ImageSampleSettings& settings);

}  // namespace zarvine
