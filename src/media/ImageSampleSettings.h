#pragma once

#include <cstdint>

namespace zarvine {

// How a picture becomes sound. Kept with the sample, so that the picture can be opened again as it
// was left.
struct ImageSampleSettings {
  float exposureEv = 0;                    // -4..4
  float contrast = 1;                      // 0.125..6
  float hueShift = 0;                      // degrees, -180..180
  float depth = 3;                         // 0.125..16
  float durationSeconds = 1;               // 1, 2, 4, 8 or 16
  int lowNote = 16, highNote = 135;        // MIDI notes, of a spectrum of notes
  float lowCutHz = 20, highCutHz = 20000;  // of a spectrum without them
  int columns = 192, rows = 96;            // of the grid that is analysed: time and frequency
  int sampleRate = 44100;                  // 8000..192000
  int mode = 0;                            // 0 outlines sound, 1 filled shapes
  bool negativeGamma = false;              // dark parts sound
  bool customKey = true;                   // partials on the notes of the mask alone
  bool imprint = false;                    // the whole picture fits, or else a part is cut out
  uint16_t pitchClassMask = 4095;          // bit 0 is C
  float cropOffset = 0;                    // of the part that is cut out
  float imageZoom = 1;
  int orientation = 0;  // quarter turns to the right, and 4 more if it was mirrored before them
  // Each cell of the grid is the mean of what it covers, and what is transparent gets a ground.
  // Without it a cell is a single point, and thin lines fall between the cells.
  bool averages = true;

  bool operator==(const ImageSampleSettings&) const = default;
};

}  // namespace zarvine
