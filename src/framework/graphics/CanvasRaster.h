#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "framework/graphics/CommandList.h"
#include "framework/graphics/PaintThreads.h"
#include "framework/graphics/PixelRect.h"
#include "framework/graphics/ShapeMasks.h"

namespace iplug::igraphics {

// A command of a painting, with what it needs on the way to pixels.
struct PaintItem {
  const Command* command = nullptr;
  const CommandList* list = nullptr;

  // Where nothing beneath shines through. A picture may have become opaque since it was recorded.
  PixelRect Opaque() const;

  bool ready = false;  // from here on filled in by CanvasRaster
  const Mask* mask = nullptr;
  const PixelImage* picture = nullptr;
  bool repeatX = false;
  bool solid = false;              // nothing shines through the picture
  float shrinkX = 1, shrinkY = 1;  // size of `picture` against the original's
  uint32_t first = 0, count = 0;   // placed glyphs, or the colours of a radial fill
};

// A part of the picture and the items that touch it, bottom one first. One thread paints all parts
// of a row.
struct PaintPart {
  PixelRect area;
  int row = 0;
  std::span<const uint32_t> items;
};

// Turns commands into pixels. Shapes and glyphs become masks that are kept, so that a shape drawn
// again costs only its blending. The only place that knows the 2D library. UI thread; large
// paintings are shared with a few threads of its own.
class CanvasRaster {
 public:
  explicit CanvasRaster(int threads = DefaultThreads());

  // Paints `parts`, which don't overlap and come row by row, over `ground`. (left, top) is the
  // window's pixel at the target's corner.
  void Paint(std::span<PaintItem> items, std::span<const PaintPart> parts, const PixelView& target,
             int left, int top, uint32_t ground);

  void ForgetMasks();

  static int DefaultThreads();

 private:
  struct PlacedMask {
    const Mask* mask;
    int x, y;
  };
  struct Making {  // a mask that a command needs and nobody has drawn yet
    Mask* mask;
    const PaintItem* item;
  };

  void Prepare(PaintItem& item);
  void PrepareText(PaintItem& item);
  void PreparePicture(PaintItem& item);
  void PrepareRadial(PaintItem& item);
  Mask& KeptMask(uint64_t key, bool& isNew);
  void MakeMasks();
  void DropOldMasks();
  std::vector<uint8_t> SpareMemory(size_t bytes);

  void PaintOnePart(std::span<const PaintItem> items, const PaintPart& part,
                    const PixelView& target, int left, int top, uint32_t ground) const;
  void ReadFill(const PaintItem& item, int x, int y, int count, uint32_t* colours) const;

  PaintThreads mThreads;
  std::unordered_map<uint64_t, Mask> mRecent, mOlder;
  size_t mRecentBytes = 0, mOlderBytes = 0;
  std::array<std::vector<std::vector<uint8_t>>, 40> mSpare;  // by size, see SizeClass
  std::vector<Making> mMissing;
  std::vector<PlacedMask> mGlyphs;       // of this painting
  std::vector<uint32_t> mRadialColours;  // likewise, kRadialSteps for each fill
  std::vector<size_t> mRows;             // first part of each row
};

}  // namespace iplug::igraphics
