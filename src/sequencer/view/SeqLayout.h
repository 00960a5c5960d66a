#pragma once

#include <vector>

#include "sequencer/view/SeqFeedback.h"
#include "sequencer/view/SeqGeometry.h"

namespace zarvine {

enum SeqHeaderButtonKind {
  kHeaderMute,
  kHeaderSolo,
  kHeaderEnvelopes,
  kHeaderArm,  // of audio tracks: deletes the track
  kLaneSelect,
  kLaneAdd,
  kLaneDelete,
  kLaneCurve,
  kLaneDraw,
};

struct HeaderButtonTarget {
  int track;
  SeqHeaderButtonKind kind;
  IRECT rect;
  int lane;  // -1 for those of the track
};

struct LevelTarget {
  int track;
  IRECT hit, bar;
};

struct ItemTarget {
  int track, item;
  IRECT body, edge;
};

// Leads to items of which nothing can be pressed, for others lie above them.
struct CoveredTarget {
  int track;
  std::vector<int> items;  // from the top
  IRECT rect;
  int Below(int item) const;  // the next one under it; from the last one up to the first
};

struct SwitchOnTarget {  // of an oscillator that is off
  int track;
  IRECT rect;
};

struct PointTarget {
  int track, lane, point;
  IRECT rect;
};

struct CurveHandleTarget {  // of the stretch after the point
  int track, lane, point;
  IRECT rect;
  float x, y;  // its middle
};

struct LinkFooterTarget {
  int linkGroup, track;
  IRECT rect;
};

struct SeqNoteTarget {
  int note;
  IRECT body, edge;
};

// All that can be pressed in the arrangement's window, as plain rectangles cut to what is seen.
// Later entries of a list lie above earlier ones.
class SeqLayout : public SeqGeometry {
 public:
  using SeqGeometry::SeqGeometry;

  void RebuildHitTargets(const IRECT& area, const SeqFeedback& feedback);

  std::vector<HeaderButtonTarget> headerButtonTargets;
  std::vector<LevelTarget> levelTargets;
  std::vector<ItemTarget> itemTargets;
  std::vector<CoveredTarget> coveredTargets;  // these two are whole, for their texts
  std::vector<SwitchOnTarget> switchOnTargets;
  std::vector<PointTarget> pointTargets;
  std::vector<CurveHandleTarget> curveHandleTargets;
  std::vector<LinkFooterTarget> linkFooterTargets;
  std::vector<SeqNoteTarget> noteTargets;

  IRECT linkButtonRect, addAudioTrackRect, deletePointsRect;
  IRECT addRegionButtonRect, removeLoopButtonRect;  // of the loop on the ruler
  // Tools of the active item; in the note editor only SPLIT.
  IRECT lengthHandleRect, stretchHandleRect, splitButtonRect, slideButtonRect, resampleButtonRect,
      reverseButtonRect, deleteButtonRect, unlinkItemsButtonRect;

  SeqRange ShownLoop(const SeqFeedback& feedback) const;  // on the ruler
  // A point comes before a curve handle that is no nearer.
  const PointTarget* PointAt(float x, float y) const;
  const CurveHandleTarget* CurveHandleAt(float x, float y) const;
  const ItemTarget* ItemAt(float x, float y) const;
  // Buttons on the rows, unless a handle of the active item lies above them.
  const CoveredTarget* CoveredItemsAt(float x, float y) const;
  const SwitchOnTarget* SwitchOnAt(float x, float y) const;
  const SeqNoteTarget* NoteAt(float x, float y) const;
  bool IsOnItemTool(float x, float y) const;
  bool IsOnHandle(float x, float y) const;            // LENGTH and STRETCH
  std::vector<int> ItemsFromBottom(int track) const;  // the active one lies on top
  // The end at which an item's tools stand, with the pointer on it at x.
  bool HasToolsAtLeft(const ItemTarget& item, float x) const;
  bool IsOnAddAudioTrackButton(float x, float y) const;
  bool IsPointInLinkFooter(float x, float y) const;

 private:
  void Clear();
  IRECT Seen(const IRECT& r) const { return r.Intersect(ContentRectBelowRuler()); }
  void LayoutLoopButtons(const SeqFeedback& feedback);
  void LayoutDeletePoints();
  void LayoutTrack(int track, bool hoverLeftEdge);
  void LayoutItems(int track, bool hoverLeftEdge);
  void LayoutCoveredItems(size_t firstTarget);
  void AddCoveredItem(const ItemTarget& item);
  void LayoutLaneHeaders(int track);
  void LayoutLanePoints(int track, int lane);
  void LayoutLinkButtons(int track);
  void LayoutNoteEditorTargets();

  // The tools of the active item: ItemTools.cpp
  void LayoutItemTools(const IRECT& body, bool atLeftEdge);
  void LayoutHandles(const IRECT& body, bool atLeftEdge);
  void LayoutSplitButton(const IRECT& body);
  void LayoutClipButtons(const IRECT& body);
  void LayoutDeleteButtons(const IRECT& body, bool atLeftEdge);
  float OnTimeline(float x, float width, float margin = 0) const;
};

float TrackLevel(const ArrangementEditor& edit, int track);  // 0..1, as its slider shows it

// What the help says about what is there: an id of its texts, -1 outside.
int HitTestElement(const SeqLayout& layout, const ArrangementEditor& edit,
                   const SeqFeedback& feedback, float x, float y);

}  // namespace zarvine
