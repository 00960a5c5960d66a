#pragma once

#include <memory>
#include <span>
#include <vector>

#include "framework/graphics/CommandList.h"
#include "framework/graphics/Types.h"

namespace iplug::igraphics {

class IControl;
class IGraphics;

// What one control drew last. Made at its first drawing.
struct ControlDrawing {
  CommandList list;
  IRECT rect;             // mRECT at that time
  PixelRect box;          // its rectangle and what it painted
  bool owed = true;       // was due to draw while something covered it
  int64_t drawCalls = 0;  // for tests
};

// The order of one frame: asks every control once whether it changed, lets those that changed and
// their neighbours draw, and leaves alone what an opaque control hides. A part of IGraphics.
class FrameRecorder {
 public:
  // True when something has to be painted: Lists() then holds the drawings of all visible controls,
  // bottom one first. `above` is drawn over the controls.
  bool Record(IGraphics& graphics, const std::vector<std::unique_ptr<IControl>>& controls,
              std::span<IControl* const> above);
  std::span<const CommandList* const> Lists() const { return mLists; }
  void Invalidate() { mInvalid = true; }  // size or scale changed: nothing recorded holds any more

 private:
  struct Visible {
    IControl* control;
    PixelRect box;  // its rectangle and what it painted last
    bool changed, covered;
  };

  void Visit(IControl& control);
  PixelRect BoxOf(const IGraphics& graphics, const IControl& control) const;
  void FindCovered();
  void Draw(IGraphics& graphics, Visible& visible);

  std::vector<Visible> mVisible;
  std::vector<PixelRect> mChanged;  // boxes of what changed, appeared or vanished
  std::vector<PixelRect> mCovers;
  std::vector<const CommandList*> mLists;
  bool mInvalid = true;
};

}  // namespace iplug::igraphics
