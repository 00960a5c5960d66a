#pragma once

#include <vector>

#include "dsp/ShapeTable.h"

namespace zarvine {

struct ShapePoint {
  double x = 0;      // position in the cycle, 0..1
  double y = 0;      // value there
  double curve = 0;  // bend of the segment that starts here; the kind of shape says what it means
  bool sCurve = false;  // bends it in S form

  bool operator==(const ShapePoint&) const = default;
};

// A wave drawn by the user: its points, and the table that is heard. The kinds built on it say how
// a segment runs from one point to the next. The audio thread calls RefreshAudioTable once per
// block, in one place, and reads AudioTable with ReadShapeTable as often as it likes.
class DrawnShape {
 public:
  std::vector<ShapePoint> points;  // by rising x

  // From the newest table; for the thread that edits.
  double Lookup(double x) const { return ReadShapeTable(mTable.Newest(), x); }

  void RefreshAudioTable() { mTable.Refresh(); }
  const double* AudioTable() const { return mTable.Audio(); }  // kShapeTableSize values

 protected:
  ~DrawnShape() = default;
  ShapeTable mTable;
};

}  // namespace zarvine
