#pragma once

namespace zarvine {

// What a saved project may hold. Counts without "per" are for the whole project.
struct ProjectLimits {
  static constexpr float kShortestProject = 1 / 32.0f, kLongestProject = 512;  // beats
  // Items and points may pass the end of the longest project by what rounding adds.
  static constexpr float kLastBeat = kLongestProject + 0.001f;
  static constexpr int kLargestTimeSignature = 128;
  static constexpr int kLargestId = 1'000'000'000;  // of link groups and linked items
  static constexpr float kLoudestGain = 2;
  static constexpr float kSlowestRate = 0.001f;  // of a clip, itself too slow
  static constexpr float kLowestValue = -0.01f, kHighestValue = 1.01f;  // of an automation point

  static constexpr int kItems = 8192, kLanes = 1024;  // on the oscillators' and the global track
  static constexpr int kNotes = 131'072, kPoints = 65'536;
  static constexpr int kRegions = 256, kAudioTracks = 65;
  static constexpr int kClipsPerTrack = 1024, kLanesPerAudioTrack = 2;
  static constexpr int kNameBytes = 64, kLaneNameBytes = 256, kPathBytes = 1024;
};

}  // namespace zarvine
