#pragma once

#include <atomic>
#include <vector>

namespace zarvine {

struct ShapePoint {
  double x = 0;         // position in the cycle, 0..1
  double y = 0;         // value there
  double curve = 0;     // bend of the segment that starts here
  bool sCurve = false;  // bends it in S form

  bool operator==(const ShapePoint&) const = default;
};

constexpr int kShapeTableSteps = 2048;
constexpr int kShapeTableSize = kShapeTableSteps + 1;

// A wave drawn by the user. Whoever edits `points` (one thread at a time) calls RebuildTable after
// it, without any lock. The audio thread calls RefreshAudioTable once per block, in one place, and
// reads AudioTable with ReadShapeTable as often as it likes.
class CustomShape {
 public:
  CustomShape() { ResetToDefault(); }
  CustomShape(const CustomShape& other) : points(other.points) { RebuildTable(); }
  CustomShape& operator=(const CustomShape& other);

  std::vector<ShapePoint> points;  // by rising x

  void ResetToDefault();  // a triangle
  void RebuildTable();
  double Evaluate(double x) const;  // exact and slow, from the points
  double Lookup(double x) const;    // from the newest table; for the thread that edits

  void RefreshAudioTable();
  const double* AudioTable() const { return mTables[mAudio]; }  // kShapeTableSize values

 private:
  // One table belongs to the writer, one to the audio thread, and one lies between them, to be
  // exchanged for either's own.
  static constexpr int kFresh = 4;  // added to mBetween: the audio thread has not seen it
  double mTables[3][kShapeTableSize];
  std::atomic<int> mBetween{1};
  int mWriter = 0, mNewest = 0, mAudio = 2;
};

// The table's value at x, which wraps; exactly 1 is the end of the cycle, not its start. 0 when x
// is not finite.
double ReadShapeTable(const double* table, double x);

}  // namespace zarvine
