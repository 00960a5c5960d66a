#include "media/TileGrid.h"

#include <algorithm>

namespace zarvine {

namespace {

int Columns(int count, int width, int height) {
  const int columns = count <= 2 ? count : count <= 4 ? 2 : count <= 6 ? 3 : 4;
  const bool isUpright = height > 1.2 * width;
  return isUpright ? std::min(columns, 2) : columns;
}

}  // namespace

TileRect ComputeTileRect(int index, int count, int width, int height) {
  if (index < 0 || index >= count) return {};
  const int columns = Columns(count, width, height);
  const int rows = (count + columns - 1) / columns;
  const int row = index / columns, column = index % columns;
  const int inRow = std::min(count - row * columns, columns);
  return {width * column / inRow, height * row / rows, width * (column + 1) / inRow,
          height * (row + 1) / rows};
}

}  // namespace zarvine
