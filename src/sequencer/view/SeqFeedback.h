#pragma once

#include <optional>
#include <vector>

#include "framework/graphics/Types.h"
#include "songedit/SeqModel.h"

namespace zarvine {

struct PointRef {
  int track = -1, lane = -1, point = -1;
  bool operator==(const PointRef&) const = default;
};

// What a gesture shows while it lasts. It writes here; layout and drawing read. The overlay empties
// it when the gesture ends.
struct DragFeedback {
  iplug::igraphics::IRECT marquee;
  std::optional<SeqRange> loop;  // as it is drawn on the ruler
  int levelTrack = -1;           // whose level is dragged
  PointRef point, curve;         // a point, or the bend of the stretch after it
  int sweptPitch = -1;           // on the keys of the note editor

  // Items on their way to another track.
  std::vector<ItemRef> items;
  std::vector<ItemRef> copies;  // of them, which go when they leave
  int trackShift = 0;

  // A readout beside the pointer while notes are dragged.
  enum class NoteReadout { kNone, kMove, kLength } noteReadout = NoteReadout::kNone;
  float pointerX = 0, pointerY = 0;
  bool byTouch = false;  // the finger hides more
};

// All that the window shows besides the arrangement.
struct SeqFeedback {
  DragFeedback drag;
  bool hoverLeftEdge = false;  // of the active item: its handles stand there
  int flashButton = -1;        // of the bottom bar, counted from the left: it was pressed just now

  // A file is being rendered.
  bool rendering = false, renderCancelled = false;
  float renderProgress = 0;  // 0..1
};

}  // namespace zarvine
