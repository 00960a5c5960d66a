#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace zarvine {

// The shape of the stretch from a point to the next one.
enum class CurveType : uint8_t { Linear, Power, Bezier, Instant };

struct AutomationPoint {
  float beat = 0;  // on the timeline
  float value = 0.5f;
  float curve = 0;  // how much the shape bends, -1..1
  CurveType type = CurveType::Power;

  bool operator==(const AutomationPoint&) const = default;
};
inline bool IsEarlier(const AutomationPoint& a, const AutomationPoint& b) {
  return a.beat < b.beat;
}

namespace AutomationCurve {

// A power curve that hardly bends is a line.
CurveType EffectiveType(const AutomationPoint& point);
// How far the value has gone, 0..1, at `x` of 0..1 from the point to the next one.
float Shape(const AutomationPoint& point, float x);

}  // namespace AutomationCurve

// What a lane moves: a parameter of the plug-in by its index, or one of these.
enum AutomationTarget : int {
  kNoTarget = -1,
  kVolumeTarget = -2,  // of an audio track, which has only these two
  kPanTarget = -3,
  kPitchBendTarget = -4,
  kModWheelTarget = -5,
};

// A curve over the timeline that moves a parameter.
struct AutomationLane {
  int32_t target = kNoTarget;
  std::string name;
  std::vector<AutomationPoint> points;  // by beat
  bool bypass = false;                  // it moves nothing

  // Without points 0.5. With a `wrapLength` above 0 the lane repeats after that many beats.
  float ValueAt(float beat, float wrapLength = 0) const;

  // The part of the lane inside a window, moved to the start of the timeline.
  AutomationLane CopyRange(float windowStart, float windowLength) const;
  // Puts such a part in the place of what is there; the curve before and after it stays.
  void PasteRange(const AutomationLane& source, float at, float windowLength, float projectLength);
  // Drops points that the curve doesn't need to stay within `tolerance` of itself.
  void Simplify(float tolerance);

  bool HasSameCurve(const AutomationLane& other) const {
    return target == other.target && bypass == other.bypass && points == other.points;
  }
};

}  // namespace zarvine
