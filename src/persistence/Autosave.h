#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <future>
#include <string>

#include "dsp/Slots.h"
#include "framework/core/ByteChunk.h"
#include "persistence/StartGuard.h"

namespace zarvine {

// The standalone application keeps its whole state in a file while nobody plays, and starts from it
// the next time. UI thread; times are those of iplug::Now.
struct Autosave {
  bool autosaveClockStarted = false;
  int64_t lastAutosaveTime = 0;
  int64_t lastActivityTime = 0;

  // What changes until then goes to a second file, also while somebody plays. It is only there for
  // a program that doesn't end by itself.
  std::atomic<bool> hasChanged{false};
  int64_t lastRescueTime = 0;
  std::future<void> rescue;  // while another thread writes it
  // After a preset was saved or renamed: with a file from before, a start after a crash would save
  // over it.
  void RescueAtOnce() {
    lastRescueTime = 0;
    hasChanged = true;
  }

  StartGuard start;
};

// Follows the state in the file and repeats how the oscillators blend.
struct AutosaveTrailer {
  static constexpr int kNewestVersion = 2;

  std::array<int, kOscillators> spectralBlends{};
  std::array<double, kOscillators> blends{};
  bool hasBlends = false;  // since version 2
};

std::string GetAutosaveFilePath();  // "" when there is no folder for it
// Reads a trailer of `length` bytes at the end of the chunk. False: there is none that is sound.
bool ParseAutosaveTrailer(const iplug::ByteChunk& chunk, int length, int version, bool withBlends,
                          AutosaveTrailer& trailer);

}  // namespace zarvine
