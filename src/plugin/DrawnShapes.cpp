// The waves and LFO shapes that the user draws.
#include "engine/ZarvineDSP.h"
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::SetShape(int oscillator, int lfo, const std::vector<ShapePoint>& points,
                       bool mirror) {
  ZarvineDSP& engine = engines[size_t(oscillator)];
  CustomShape& shape = engine.Shape(lfo);
  engine.Mirror(lfo) = mirror;
  if (shape.points == points) return;
  auto next = points;
  {
    const std::scoped_lock lock(projectMutex, engineMutex);  // other threads save them
    std::swap(shape.points, next);
  }
  shape.RebuildTable();
}

}  // namespace zarvine
