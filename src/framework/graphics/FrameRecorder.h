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
  struct Place {
    IRECT rect;        // mRECT at that time
    PixelRect box;     // its rectangle and what it painted
    PixelRect opaque;  // the part of it that hides what is beneath
    bool drawn = false;
    bool owed = true;  // was due to draw while something covered it
  };
  Place place;            // while the control is hidden; else FrameRecorder has it
  int64_t drawCalls = 0;  // for tests
};

// The order of one frame: asks every control once whether it changed, lets those that changed and
// their neighbours draw, and leaves alone what an opaque control hides. A part of IGraphics.
class FrameRecorder {
 public:
  // True when something has to be painted: Lists() then holds the drawings of all visible controls,
  // bottom one first. `above` is drawn over the controls.
  bool Record(IGraphics& graphics, std::span<IControl* const> controls,
              std::span<IControl* const> above);
  std::span<const CommandList* const> Lists() const { return mLists; }
  void Invalidate() { mInvalid = true; }  // size or scale changed: nothing recorded holds any more

 private:
  // All that a frame without a change reads of a control, but for the control's first bytes.
  struct Entry {
    IControl* control;
    ControlDrawing* drawing;
    ControlDrawing::Place place;
    bool visible = false, changed = false, covered = false;
  };

  void Enter(std::span<IControl* const> controls);
  void Visit(Entry& entry);
  PixelRect BoxOf(const IGraphics& graphics, const Entry& entry) const;
  void FindCovered();
  void Draw(IGraphics& graphics, Entry& entry);

  std::vector<Entry> mEntries;      // in the order of drawing
  int mVisibilityChanges = -1;      // of the context, when they were entered
  std::vector<PixelRect> mChanged;  // boxes of what changed, appeared or vanished
  std::vector<PixelRect> mCovers;
  std::vector<const CommandList*> mLists;
  bool mInvalid = true;
};

}  // namespace iplug::igraphics
