#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>
#include <string>
#include <vector>

#include "dsp/CustomShape.h"
#include "dsp/Slots.h"
#include "engine/ParamIndex.h"
#include "framework/core/ByteChunk.h"
#include "framework/core/ByteReader.h"
#include "persistence/StateChunkHeader.h"

namespace zarvine {

// The two directions in which the layout of a saved state is gone through: the same calls put
// values into a chunk or take them out of one.

class StateWriter {
 public:
  static constexpr bool kReads = false;

  explicit StateWriter(iplug::ByteChunk& chunk) : mChunk(chunk) {}

  void Number(double value) { mChunk.Put(value); }  // -1 to 1
  void Param(double value) { mChunk.Put(value); }
  void Gain(float value) { mChunk.Put(value); }
  void Whole(int value) { mChunk.Put(int32_t(value)); }
  void Oscillator(int value) { mChunk.Put(int32_t(value)); }
  void Flag(bool value) { mChunk.Put(uint8_t(value)); }
  static constexpr int CurveBytes() { return sizeof(double) + 1; }
  void Curve(const ShapePoint& point) {
    Number(point.curve);
    Flag(point.sCurve);
  }
  void Text(const std::string& text) { mChunk.PutString(text.c_str()); }  // up to its first NUL
  // How many entries follow.
  int Count(size_t entries, int most, int /*bytesEach*/) {
    const int count = int(std::min(entries, size_t(most)));
    Whole(count);
    return count;
  }

  // Entries of one size: for the parameters of an oscillator's block, for its slots beyond the
  // block, for the global parameters.
  template <typename F>
  void Slots(F&& use) {
    for (int slot = 0; slot < kBlockSlots; ++slot) use(slot);
  }
  template <typename F>
  void ExtraSlots(F&& use) {
    for (int slot = kBlockSlots; slot < kModulationSlots; ++slot) use(slot);
  }
  template <typename F>
  void Globals(F&& use) {
    for (int param = 0; param < kGlobalParams; ++param) use(param);
  }
  bool AtEnd() const { return false; }

 private:
  iplug::ByteChunk& mChunk;
};

// What is not finite, or past the end, leaves a value as it was: at its default.
class StateReader : public iplug::ByteReader {
 public:
  static constexpr bool kReads = true;

  StateReader(std::span<const uint8_t> bytes, const StateChunkHeaderRecord& header)
      : iplug::ByteReader(bytes, header.dataOffset), mHeader(header) {}

  // A depth or a height beyond its range would ring on in the pedals long after its preset.
  template <typename T>
  void Number(T& value) {
    value = std::clamp(ByteReader::Number(value), -1.0, 1.0);
  }
  // NaN stands for the parameter's default.
  void Param(double& value) {
    value = ByteReader::Number(std::numeric_limits<double>::quiet_NaN());
  }
  template <typename T>
  void Gain(T& value) {
    const float stored = Get<float>();
    if (stored >= 0.01f && stored <= 100) value = stored;
  }
  void Whole(int& value) { value = Get<int32_t>(); }
  template <typename T>
  void Oscillator(T& value) {
    const int32_t stored = Get<int32_t>(-1);
    value = IsOscillator(stored) ? stored : -1;
  }
  void Flag(bool& value) { value = ByteReader::Flag(); }
  int CurveBytes() const { return sizeof(double) + (mHeader.IsOfEffectsEdition() ? 0 : 1); }
  // The effects edition bends all segments in S form, the least where this one draws a line.
  void Curve(ShapePoint& point) {
    Number(point.curve);
    if (mHeader.IsOfEffectsEdition()) {
      point.curve = 0.25 * (point.curve + 1);
      point.sCurve = true;
    } else {
      Flag(point.sCurve);
    }
  }
  void Text(std::string& text) { text = ByteReader::Text(); }
  // Too many are passed over.
  int Count(size_t /*entries*/, int most, int bytesEach) {
    const int64_t count = Get<int32_t>();
    if (count >= 0 && count <= most && count * bytesEach <= Left()) return int(count);
    Skip(count * bytesEach);
    return 0;
  }

  template <typename F>
  void Slots(F&& use) {
    Entries(mHeader.paramsPerOscillator, kBlockSlots, use);
  }
  template <typename F>
  void ExtraSlots(F&& use) {
    Entries(mHeader.extraSlotCount, kModulationSlots - kBlockSlots,
            [&](int i) { use(kBlockSlots + i); });
  }
  template <typename F>
  void Globals(F&& use) {
    Entries(mHeader.globalParamCount, kGlobalParams, use);
  }
  bool AtEnd() const { return Ok() && Left() == 0; }

 private:
  // Newer versions may store more entries than are known here.
  template <typename F>
  void Entries(int stored, int known, F&& use) {
    const int64_t begin = Position();
    for (int i = 0; i < std::min(stored, known); ++i) use(i);
    if (stored > known) Skip((stored - known) * ((Position() - begin) / known));
  }

  const StateChunkHeaderRecord& mHeader;
};

}  // namespace zarvine
