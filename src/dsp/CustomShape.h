#pragma once

#include <vector>

#include "dsp/ShapeTable.h"

namespace zarvine {

struct ShapePoint {
  double x = 0;         // position in the cycle, 0..1
  double y = 0;         // value there
  double curve = 0;     // bend of the segment that starts here
  bool sCurve = false;  // bends it in S form

  bool operator==(const ShapePoint&) const = default;
};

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
  // From the newest table; for the thread that edits.
  double Lookup(double x) const { return ReadShapeTable(mTable.Newest(), x); }

  void RefreshAudioTable() { mTable.Refresh(); }
  const double* AudioTable() const { return mTable.Audio(); }  // kShapeTableSize values

 private:
  ShapeTable mTable;
};

}  // namespace zarvine
