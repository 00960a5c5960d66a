#pragma once

#include <cstdint>

#include "framework/core/ByteChunk.h"

namespace zarvine {

// What a saved state says of itself at its start. The oldest states say nothing: their values are
// those that Init gives, and how many parameters an oscillator had is found out.
struct StateChunkHeaderRecord {
  bool valid = false;  // there was a header
  int32_t version = 0, format = 0, revision = 0;
  int32_t dataOffset = 0;  // position in the chunk of the first parameter value
  int32_t oscillatorCount = 8;
  int32_t paramsPerOscillator = 0;
  int32_t paramCount = 2350;
  int32_t firstGlobalParam = 2200;
  int32_t globalParamCount = 150;
  int32_t extraSlotCount = 4;

  // A state of the effects edition. It has no header, and more or less stands in some sections.
  bool IsOfEffectsEdition() const { return !valid && paramsPerOscillator == 201; }
};

enum class StateHeader { kNone = 0, kAccepted = 1, kMalformed = 2, kNewer = 3 };

void InitStateChunkHeaderRecord(StateChunkHeaderRecord& record);
// Fills the record only when it accepts the header.
StateHeader ParseStateChunkHeader(const iplug::ByteChunk& chunk, int position,
                                  StateChunkHeaderRecord& record);
// Also recognises states without a header. False: nothing here can be read.
bool ReadStateChunkHeader(const iplug::ByteChunk& chunk, int position,
                          StateChunkHeaderRecord& record);
// Whether a state without header fits with this number of parameters for each oscillator.
bool ProbeLegacyStateLayout(const iplug::ByteChunk& chunk, int position, int paramsPerOscillator);

}  // namespace zarvine
