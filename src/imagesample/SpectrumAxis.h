#pragma once

#include <string>

namespace zarvine {

// Where notes and frequencies lie on the axis that a picture's rows are mapped onto. Positions run
// from 0 at the bottom to 1 at the top.

constexpr int kLowestPictureNote = 16;
constexpr double kLowestPictureHz = 20;
constexpr double kSemitone = 1.0594630943592953;  // a ratio of frequencies

// What a sample of this rate can hold, 20 kHz at most.
double HighestPictureHz(int sampleRate);
int HighestPictureNote(int sampleRate);
double NoteHz(int note);

float FrequencyToLogPosition(double hz, int sampleRate);
std::string MidiNoteName(int note);  // 60 is C4

// The part of the axis between the positions `a` and `b` shows a picture through a window: it can't
// get larger than that part, nor slide beyond the picture's edge.
float ClampImageZoom(float zoom, float a, float b);
float ClampCropOffset(float offset, float a, float b, float zoom);

// The place in a picture, 0 at its top, that sounds at a position.
inline float PicturePlace(float position, float zoom, float offset) {
  return (1 - position - 0.5f) / (zoom > 0.0001f ? zoom : 0.0001f) + 0.5f + offset;
}

}  // namespace zarvine
