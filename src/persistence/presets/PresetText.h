#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "persistence/StateChunk.h"

namespace zarvine {

// A preset as a text that people write and compare: one thing a line, and only what differs from
// the sound that a fresh instrument starts with. Empty lines and those that begin with # are
// skipped. Oscillators, LFOs and macros count from 1, keys are MIDI's, beats are quarter notes.
//
//   Cutoff 1 = 1800 Hz                     a parameter, as the window shows it
//   steps Pitch 1 = 0 12 7                 "Pitch 1 1" to "Pitch 3 1" of the arpeggiator; the same
//                                          for Gate, Vel and Arp Joint
//   macro 1 Brighter                       its name
//   link Macro 1 > Cutoff 1 = 0.4          how far a source moves a parameter, -1 to 1
//   pedals Chorus > Delay Reverb 2         their order; those of a stage stand side by side
//   send 1 2 > Chorus = 0.5                how much of these oscillators enters a pedal, 0 to 1
//   sum Chorus = off                       each oscillator has a pedal of its own
//   shape OSC 1 = 0 -1, 0.5 1 0.3 S, 1 -1  a drawn wave, or that of "LFO 2 (OSC 1)": x, y, how the
//                                          way to the next point bends, and S when in S form
//   mirror OSC 1                           that wave is mirrored
//   random LFO 2 (OSC 1)                   each note draws its own random wave
//   sample 1 Factory Samples/Kick.wav      while its waveform is "Sample"
//   picture 1 FILE, video 1 0 0.5 FILE     what that was made from, the video with its part
//   arp 2 > 1                              oscillator 2 follows the arpeggiator of 1
//   scale 2 Minor                          from D on
//   chord 0 3 7, chord playback, chord flip    what one key plays, that it does, and one-key flip
//   page 1 FX, page 1 vocoder, page 1 notes    what the block shows
//
// The arrangement:
//   tempo 96, meter 3/4, length 64, loop 0 32, region 0 16 Intro
//   mute 2                                 a track: an oscillator's, or "audio 1"
//   item 1 0 16                            on track 1, from beat 0, 16 beats long
//   item 1 16 16 link 3                    items of the same link share their notes
//   notes 0 1 60 100, 1 0.5 64 90          in that item: beat, length, key, velocity
//   curve 1 Cutoff 1 = 0 0.2, 16 0.9 -0.5  moves a parameter, "Pitch Bend" or "Mod Wheel": beat,
//                                          value 0 to 1, bend, and linear, bezier or instant. Track
//                                          0 holds what belongs to no oscillator
//   audio 2 0.8 Voices                     the second audio track's gain and name; the first is
//                                          always there and is heard by SC-FM, SC-AM and vocoders
//   clip 1 0 16 FILE                       on audio track 1; "from 2" before the file leaves out
//                                          two beats, "rate 2", "stretched" and "reversed"
//   curve audio 1 Volume = 0 0.5           or Pan
//
// What only the sequencer's view knows, and which tracks share their notes, is left out.

// The sound of a fresh instrument.
std::unique_ptr<SavedState> StartState();

// Changes what the text names. Throws iplug::ScriptError for what it can't mean.
void ReadPresetText(std::string_view text, SavedState& state);

std::string WritePresetText(const SavedState& state);

}  // namespace zarvine
