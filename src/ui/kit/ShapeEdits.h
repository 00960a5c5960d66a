#pragma once

#include <vector>

#include "dsp/CustomShape.h"

namespace zarvine {

// What people do to a drawn wave. Points stay sorted, and the first and the last one stay at the
// ends of the cycle.
using ShapePoints = std::vector<ShapePoint>;

double SnapPhase(double x);       // to the editor's grid
double SnapShapeValue(double y);  //

ShapePoints Mirrored(const ShapePoints& points);  // runs backwards

bool IsInnerPoint(const ShapePoints& points, int point);
void RemovePoint(ShapePoints& points, int point);       // only inner ones go
int AddPoint(ShapePoints& points, double x, double y);  // its index, -1: there is no wave
// Moves the point nearby, or adds one. Never the ends.
void DrawPoint(ShapePoints& points, double x, double y);
// Draws a straight line in place of all points between its ends. `bend` is the curve of a point
// that makes the way to the next one straight.
void DrawShapeLine(ShapePoints& points, ShapePoint from, ShapePoint to, double bend = 0);
// As far as its neighbours let it, which stay `apart` from it; the ends only move up and down.
void MovePoint(ShapePoints& points, int point, double x, double y, double apart = 0);

}  // namespace zarvine
