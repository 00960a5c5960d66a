#include "persistence/StateChunkHeader.h"

#include <cstring>

#include "dsp/Slots.h"
#include "framework/core/ByteReader.h"

namespace zarvine {

namespace {

constexpr int32_t kNewestVersion = 1;
constexpr int32_t kSmallestHeader = 44;
constexpr int32_t kMostLegacyPoints = 2048;

std::span<const uint8_t> BytesOf(const iplug::ByteChunk& chunk) {
  return {chunk.Data(), size_t(chunk.Size())};
}

bool IsInRange(int64_t value, int64_t low, int64_t high) { return value >= low && value <= high; }

}  // namespace

void InitStateChunkHeaderRecord(StateChunkHeaderRecord& record) { record = {}; }

StateHeader ParseStateChunkHeader(const iplug::ByteChunk& chunk, int position,
                                  StateChunkHeaderRecord& record) {
  iplug::ByteReader in(BytesOf(chunk), position);
  const auto magic = in.Bytes(4);
  if (magic.empty()) return StateHeader::kMalformed;
  if (std::memcmp(magic.data(), "ZVST", 4) != 0) return StateHeader::kNone;

  StateChunkHeaderRecord read;
  read.valid = true;
  read.version = in.Get<int32_t>();
  const int64_t size = in.Get<int32_t>();
  read.format = in.Get<int32_t>();
  read.revision = in.Get<int32_t>();
  read.oscillatorCount = in.Get<int32_t>();
  read.paramsPerOscillator = in.Get<int32_t>();
  read.paramCount = in.Get<int32_t>();
  read.firstGlobalParam = in.Get<int32_t>();
  read.globalParamCount = in.Get<int32_t>();
  read.extraSlotCount = in.Get<int32_t>();

  const int64_t oscillatorParams = int64_t(read.paramsPerOscillator) * read.oscillatorCount;
  const bool isSound =
      in.Ok() && read.version != 0 && read.format != 0 && read.revision != 0 &&
      IsInRange(size, kSmallestHeader, chunk.Size() - int64_t(position)) &&
      IsInRange(read.oscillatorCount, 1, 64) && IsInRange(read.paramsPerOscillator, 1, 4096) &&
      IsInRange(read.paramCount, 1, 100'000) &&
      IsInRange(read.firstGlobalParam, oscillatorParams, read.paramCount) &&
      IsInRange(read.globalParamCount, 0, read.paramCount - read.firstGlobalParam) &&
      IsInRange(read.extraSlotCount, 0, 1024);
  if (!isSound) return StateHeader::kMalformed;
  // A negative version counts as a very high one.
  if (!IsInRange(read.version, 1, kNewestVersion)) return StateHeader::kNewer;
  read.dataOffset = int32_t(position + size);
  record = read;
  return StateHeader::kAccepted;
}

bool ReadStateChunkHeader(const iplug::ByteChunk& chunk, int position,
                          StateChunkHeaderRecord& record) {
  const StateHeader found = ParseStateChunkHeader(chunk, position, record);
  if (found != StateHeader::kNone) return found == StateHeader::kAccepted;
  InitStateChunkHeaderRecord(record);
  record.dataOffset = position;
  const auto fits = [&](int paramsPerOscillator) {
    if (!ProbeLegacyStateLayout(chunk, position, paramsPerOscillator)) return false;
    record.paramsPerOscillator = paramsPerOscillator;
    return true;
  };
  if (fits(215) || fits(202)) return true;  // the two that were in use
  for (int count = 1; count <= 1024; ++count) {
    if (fits(count)) return true;
  }
  return false;
}

bool ProbeLegacyStateLayout(const iplug::ByteChunk& chunk, int position, int paramsPerOscillator) {
  iplug::ByteReader in(BytesOf(chunk), position);
  in.Skip(StateChunkHeaderRecord().paramCount * int64_t(sizeof(double)));
  if (!in.PassIf(kOscillators)) return false;
  for (int o = 0; o < kOscillators; ++o) {
    for (int shape = 0; shape < 1 + kLfos; ++shape) {
      const int32_t points = in.Get<int32_t>(-1);
      if (!IsInRange(points, 0, kMostLegacyPoints)) return false;
      in.Skip(points * int64_t(2 * sizeof(double)));
    }
    in.Skip((kLfos + kMacros) * int64_t(sizeof(double)) * paramsPerOscillator);
  }
  return in.PassIf(4919);  // the marker after them
}

}  // namespace zarvine
