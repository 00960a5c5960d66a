#pragma once

#include <vector>

#include "dsp/ShapeTable.h"

namespace fxedition {

struct ShapePoint {
  double x = 0;      // position in the cycle, 0..1
  double y = 0;      // value there, -1..1
  double curve = 0;  // of the segment that starts here: -1 straight, 0 a soft S, 1 a steep one

  bool operator==(const ShapePoint&) const = default;
};

// A wave drawn by the user, for the oscillator or an LFO. Whoever edits `points` holds the state
// lock and then calls RebuildTable; the audio thread only reads the table.
class CustomShape {
 public:
  CustomShape() { ResetToSine(); }
  CustomShape(const CustomShape&) = delete;
  CustomShape& operator=(const CustomShape&) = delete;

  std::vector<ShapePoint> points;  // by rising x

  void ResetToSine();
  void RebuildTable();
  void SetPoints(std::vector<ShapePoint> newPoints) {
    if (newPoints == points) return;  // most states have the same drawings
    points = std::move(newPoints);
    RebuildTable();
  }
  double Evaluate(double x) const;  // exact and slow, from the points
  // From the newest table; for the thread that edits.
  double Lookup(double x) const { return Read(mTable.Newest(), x); }

  // Audio thread: once per block, then as often as it likes.
  void RefreshAudioTable() { mTable.Refresh(); }
  const double* AudioTable() const { return mTable.Audio(); }

  // 0 when x is not finite.
  static double Read(const double* table, double x) {
    return zarvine::ReadShapeTable(table, x - std::floor(x));
  }

 private:
  zarvine::ShapeTable mTable;
};

}  // namespace fxedition
