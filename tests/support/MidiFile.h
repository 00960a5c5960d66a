#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

// What a Standard MIDI File of one track plays.
struct MidiFile {
  struct Event {
    double seconds;                // from the start
    std::vector<uint8_t> message;  // as a device sends it
  };
  std::vector<Event> events;
};

// Knows format 0 with notes and tempo changes; throws at anything else.
MidiFile ReadMidiFile(std::string_view bytes);
