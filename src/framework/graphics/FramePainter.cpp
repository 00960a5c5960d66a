#include "framework/graphics/FramePainter.h"

#include <algorithm>

#include "framework/graphics/CanvasRaster.h"
#include "framework/graphics/Hash.h"

namespace iplug::igraphics {

namespace {

constexpr int kTile = 64;  // pixels
constexpr uint32_t kGround = 0xFF000000;

// A square of the window, with those of the commands touching it that can be seen.
struct Tile {
  uint64_t painted = 0;  // hash of the commands that its pixels show; 0 = not painted yet
  uint64_t hash = 0;
  bool touched = false;
  PixelRect changed;  // box of what changed in it, if anything did
  std::vector<uint32_t> items;
};

struct SeenCommand {
  uint64_t hash = 0;
  PixelRect visible;
};
struct SeenList {
  const CommandList* list = nullptr;
  uint64_t hash = 0;
  PixelRect bounds;
  std::vector<SeenCommand> commands;
};

uint64_t HashNow(const Command& command, const CommandList& list) {
  if (command.fill != Command::Fill::Picture) return command.hash;
  return HashIn(command.hash, list.pictures[command.fillIndex].Version());
}

// Joins rectangles side by side and one above the other, so that few are handed over.
void Join(std::vector<PixelRect>& rects) {
  size_t kept = 0;
  for (const PixelRect& r : rects) {
    PixelRect joined = r;
    for (size_t i = kept; i-- > 0;) {
      const PixelRect& other = rects[i];
      const bool beside = other.top == joined.top && other.bottom == joined.bottom &&
                          (other.right == joined.left || other.left == joined.right);
      const bool above = other.left == joined.left && other.right == joined.right &&
                         (other.bottom == joined.top || other.top == joined.bottom);
      if (!beside && !above) continue;
      joined = joined.Union(other);
      rects[i] = rects[--kept];
      i = kept;
    }
    rects[kept++] = joined;
  }
  rects.resize(kept);
}

}  // namespace

struct FramePainter::Frame {
  explicit Frame(CanvasRaster& r) : raster(r) {}

  void Resize(int newWidth, int newHeight);
  void FindChanges(std::span<const CommandList* const> lists);
  void Update(SeenList& seen, const CommandList& list);
  void Touch(const PixelRect& r);
  void Gather(std::span<const CommandList* const> lists);
  void GatherCommand(const Command& command, const CommandList& list);

  // The items of a tile without those that lie hidden where it changed.
  std::span<const uint32_t> SeenIn(const Tile& tile) const {
    const auto hides = [&](uint32_t i) { return items[i].Opaque().Contains(tile.changed); };
    size_t first = tile.items.size();
    while (first > 0 && !hides(tile.items[first - 1])) --first;
    return std::span(tile.items).subspan(first > 0 ? first - 1 : 0);
  }
  PixelRect TilesOf(const PixelRect& r) const {  // r isn't empty
    const PixelRect tiles{r.left / kTile, r.top / kTile, (r.right + kTile - 1) / kTile,
                          (r.bottom + kTile - 1) / kTile};
    return tiles.Intersect({0, 0, columns, rows});
  }
  PixelRect AreaOf(int column, int row) const {
    const int x = column * kTile, y = row * kTile;
    return {x, y, std::min(x + kTile, width), std::min(y + kTile, height)};
  }

  CanvasRaster& raster;
  int width = 0, height = 0, columns = 0, rows = 0;
  std::vector<Tile> tiles;
  std::vector<SeenList> lastLists;
  PixelRect touched;  // around all touched tiles, in tiles
  std::vector<PaintItem> items;
  std::vector<PaintPart> parts;
  std::vector<PixelRect> changed;
  int paintedTiles = 0;
};

FramePainter::FramePainter(CanvasRaster& raster) : mFrame(std::make_unique<Frame>(raster)) {}
FramePainter::~FramePainter() = default;

void FramePainter::Invalidate() { mFrame->width = 0; }
int FramePainter::PaintedTiles() const { return mFrame->paintedTiles; }

std::span<const PixelRect> FramePainter::Paint(std::span<const CommandList* const> lists,
                                               const PixelView& target) {
  Frame& f = *mFrame;
  f.touched = {};
  if (f.width != target.width || f.height != target.height) f.Resize(target.width, target.height);
  f.FindChanges(lists);
  f.Gather(lists);

  f.parts.clear();
  f.changed.clear();
  for (int row = f.touched.top; row < f.touched.bottom; ++row) {
    for (int column = f.touched.left; column < f.touched.right; ++column) {
      Tile& tile = f.tiles[size_t(row * f.columns + column)];
      if (!tile.touched) continue;
      tile.touched = false;
      if (tile.hash == tile.painted) continue;
      tile.painted = tile.hash;
      f.changed.push_back(tile.changed);
      const std::span<const uint32_t> seen = f.SeenIn(tile);
      // Tiles side by side that show the same are painted in one go.
      PaintPart* last = f.parts.empty() ? nullptr : &f.parts.back();
      if (last && last->row == row && last->area.right == tile.changed.left &&
          last->area.top == tile.changed.top && last->area.bottom == tile.changed.bottom &&
          std::ranges::equal(last->items, seen))
        last->area.right = tile.changed.right;
      else
        f.parts.push_back({tile.changed, row, seen});
    }
  }
  f.paintedTiles = int(f.changed.size());
  f.raster.Paint(f.items, f.parts, target, 0, 0, kGround);
  Join(f.changed);
  return f.changed;
}

void FramePainter::Frame::Resize(int newWidth, int newHeight) {
  width = newWidth;
  height = newHeight;
  columns = (width + kTile - 1) / kTile;
  rows = (height + kTile - 1) / kTile;
  tiles.assign(size_t(columns) * size_t(rows), {});
  lastLists.clear();
  Touch({0, 0, width, height});
}

// Lists that came, went, moved in the order or hold other commands than last time. Everything
// else keeps its pixels without a look at its commands.
void FramePainter::Frame::FindChanges(std::span<const CommandList* const> lists) {
  const size_t before = lastLists.size(), now = lists.size();
  size_t start = 0, end = 0;  // how many are the same from the bottom and from the top
  while (start < std::min(before, now) && lastLists[start].list == lists[start]) ++start;
  while (end < std::min(before, now) - start &&
         lastLists[before - 1 - end].list == lists[now - 1 - end])
    ++end;
  for (size_t i = start; i < before - end; ++i) Touch(lastLists[i].bounds);
  if (before != now) {
    const auto middle = lastLists.begin() + ptrdiff_t(start);
    if (now > before)
      lastLists.insert(middle, now - before, SeenList{});
    else
      lastLists.erase(middle, middle + ptrdiff_t(before - now));
  }
  for (size_t i = 0; i < now; ++i) Update(lastLists[i], *lists[i]);
}

// Looks at a control that drew anew only for commands that are others now: a knob keeps its face
// while the rings around it move.
void FramePainter::Frame::Update(SeenList& seen, const CommandList& list) {
  const uint64_t hash = list.Hash();
  if (seen.hash == hash && seen.list == &list) return;
  const size_t before = seen.commands.size(), now = list.commands.size();
  const bool comparable = seen.list == &list && before == now;
  if (!comparable) {
    Touch(seen.bounds);
    Touch(list.Bounds());
  }
  seen.commands.resize(now);
  for (size_t i = 0; i < now; ++i) {
    SeenCommand& old = seen.commands[i];
    const SeenCommand current{HashNow(list.commands[i], list), list.commands[i].visible};
    if (comparable && old.hash != current.hash) {
      Touch(old.visible);
      Touch(current.visible);
    }
    old = current;
  }
  seen.list = &list;
  seen.hash = hash;
  seen.bounds = list.Bounds();
}

void FramePainter::Frame::Touch(const PixelRect& r) {
  if (r.IsEmpty()) return;
  const PixelRect area = TilesOf(r);
  if (area.IsEmpty()) return;
  touched = touched.Union(area);
  for (int row = area.top; row < area.bottom; ++row) {
    for (int column = area.left; column < area.right; ++column) {
      Tile& tile = tiles[size_t(row * columns + column)];
      const PixelRect part = r.Intersect(AreaOf(column, row));
      tile.changed = tile.touched ? tile.changed.Union(part) : part;
      tile.touched = true;
    }
  }
}

// Hashes the commands of the touched tiles and notes which tile needs which.
void FramePainter::Frame::Gather(std::span<const CommandList* const> lists) {
  items.clear();
  if (touched.IsEmpty()) return;
  for (int row = touched.top; row < touched.bottom; ++row) {
    for (int column = touched.left; column < touched.right; ++column) {
      Tile& tile = tiles[size_t(row * columns + column)];
      tile.hash = 1;
      tile.items.clear();
    }
  }
  const PixelRect pixels{touched.left * kTile, touched.top * kTile, touched.right * kTile,
                         touched.bottom * kTile};
  for (const CommandList* list : lists) {
    if (!list->Bounds().Intersects(pixels)) continue;
    for (const Command& command : list->commands)
      if (command.visible.Intersects(pixels)) GatherCommand(command, *list);
  }
}

void FramePainter::Frame::GatherCommand(const Command& command, const CommandList& list) {
  const uint64_t hash = HashNow(command, list);
  const auto item = uint32_t(items.size());
  const PixelRect area = TilesOf(command.visible).Intersect(touched);
  bool needed = false;
  for (int row = area.top; row < area.bottom; ++row) {
    for (int column = area.left; column < area.right; ++column) {
      Tile& tile = tiles[size_t(row * columns + column)];
      if (!tile.touched) continue;
      needed = true;
      if (!command.opaque.IsEmpty() && command.opaque.Contains(AreaOf(column, row))) {
        tile.items.clear();  // nothing beneath is seen
        tile.hash = HashIn(2, command.fill == Command::Fill::Colour ? command.argb : hash);
      } else {
        tile.hash = HashIn(tile.hash, hash);
      }
      tile.items.push_back(item);
    }
  }
  if (needed) items.push_back({&command, &list});
}

}  // namespace iplug::igraphics
