#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// The notes of a Standard MIDI File, in beats from its start.
struct MidiFileTrack {
  int index = 0;  // among the tracks with notes
  std::string name;
  std::vector<SeqNote> notes;  // by start
  int channel = -1;            // 0..15; -1: several
  float firstBeat = 0, endBeat = 0;
};

struct MidiFileData {
  int format = 1;
  int division = 480;  // ticks per beat
  double tempo = 120;  // BPM
  int numerator = 4, denominator = 4;
  std::vector<MidiFileTrack> tracks;  // those with notes
  int trackCount = 0;                 // as the file says
};

// False when there are no notes; what is not a MIDI file leaves `out` as it was.
bool ParseMidiFile(const uint8_t* data, size_t size, MidiFileData& out);
bool LoadMidiFile(const std::string& path, MidiFileData& out);

struct MidiExportTrack {
  std::string name;
  std::vector<SeqNote> notes;  // their starts count from the start of the file
};

std::vector<uint8_t> BuildMidiFile(const std::vector<MidiExportTrack>& tracks, double tempo,
                                   int numerator, int denominator);

}  // namespace zarvine
