/*
 * Shows the links as a scrolling table and edits them in place. Each Draw collects the rows from
 * the plugin, measures the card for their number and records in mRows and mAddButtons where things
 * were painted; the pointer handlers and hints look things up there. A press picks one of the
 * Press modes, which decides what OnMouseDrag does until EndPress. Edits go straight to the
 * plugin, and the next frame reads them back.
 */
#include "ui/modulation/LinkMatrixOverlay.h"

#include <algorithm>
#include <cmath>

#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/LinkRings.h"
#include "ui/kit/SourceColours.h"
#include "ui/modulation/PerformanceOverlay.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace {

// The frame must match the steps in DrawGroup: 28 from the header's top to the first row and 32
// from the end of the rows to the next group. Otherwise the scroll range no longer fits what is
// painted.
constexpr float kRowPitch = 38, kRowHeight = 34, kGroupFrame = 60;  // header and add button
constexpr float kListPadding = 8;
constexpr double kLeastDepth = 0.01;  // a drag never removes a link

constexpr IColor kLine{255, 60, 70, 95}, kViolet{255, 83, 52, 131};
constexpr const char* kGroupNames[] = {"MACRO LINKS", "LFO LINKS", "PERFORMANCE LINKS"};
constexpr const char* kAddHints[] = {
    "Add Macro Link: Choose a Macro and assign it to modulate an oscillator or global parameter.",
    "Add LFO Link: Choose an LFO and assign it to modulate an oscillator parameter, macro, or "
    "global parameter.",
    "Add Performance Link: Connect Pitch Bend, Mod Wheel, Velocity, Aftertouch, Keytrack, Flip "
    "Flop, Breath, or OSC 1-8 to a parameter."};

}  // namespace

LinkMatrixOverlay::LinkMatrixOverlay(const IRECT& r, IControl& shade) : Overlay(r), mShade(shade) {}

void LinkMatrixOverlay::CloseOthers() { EditorOf(*this).performanceOverlay->Hide(true); }

void LinkMatrixOverlay::OnAttached() { EditorOf(*this).motionListeners.push_back(this); }

void LinkMatrixOverlay::OnSourcesMoved(const SourceMotion&) {
  // The dots in DrawDepth follow the live source values, so motion calls for a new frame, but only
  // while the table is shown.
  if (!mHide) SetDirty(false);
}

void LinkMatrixOverlay::Hide(bool hide) {
  // EndPress may need the UI to bring the cursor back, and Hide can be called before there is one.
  if (GetUI()) EndPress();
  // Only a real change from hidden to shown goes back to the top; showing it again while open
  // keeps the place.
  if (mHide && !hide) mScroll = 0;
  IControl::Hide(hide);
  mShade.Hide(hide);
}

void LinkMatrixOverlay::Close() {
  EndPress();
  EditorOf(*this).ShowOverlay(this, false);
}

// ---- Places ----

void LinkMatrixOverlay::OnResize() {
  mShade.SetTargetAndDrawRECTs(mTargetRECT);
  Measure();
  // Only the drawn area shrinks to the card. mTargetRECT keeps the whole area, since Measure reads
  // it again in every frame.
  mRECT = mCard;
}

void LinkMatrixOverlay::Measure() {
  const IRECT& area = mTargetRECT;
  // An area of 1000 by 500 gives a card of 860 by 480. The lower bound of 1 keeps the sizes
  // positive in a tiny window.
  const float width = std::max(std::min(area.Width() - 20, 860.0f), 1.0f);
  const float height = std::max(std::min(area.Height() - 20, 620.0f), 1.0f);
  const float left = area.CentreX() - width / 2, top = area.CentreY() - height / 2;
  mCard = {left, top, left + width, top + height};
  mHeaderBottom = top + std::min(height, 45.0f);
  const float done = std::min(std::max(0.22f * width, 48.0f), 74.0f);
  mDone = {mCard.R - 12 - done, top + 7, mCard.R - 12, top + 35};
  mTitle = {left + 16, top + 6, mDone.L - 8, top + 38};
  const float status = std::max(mCard.B - 26, mHeaderBottom);
  mStatus = {left + 18, status, mCard.R - 18, mCard.B - 2};
  mList = {left + 14, mHeaderBottom + 8, mCard.R - 14, status - 4};
  // The range depends on the content height, which Draw updates as links come and go, so the
  // offset is clamped anew: removing rows at the end can't leave the list scrolled past it.
  mMostScroll = std::max(mContentHeight - mList.Height(), 0.0f);
  mScroll = std::clamp(mScroll, 0.0f, mMostScroll);
  // A list that fits has no track. Otherwise it gives up 12 on the right for one, and mMostScroll
  // is above zero, which Thumb relies on when it divides.
  mTrack = {};
  if (mMostScroll <= 0) return;
  mList.R -= 12;
  mTrack = {mCard.R - 20, mList.T, mCard.R - 14, mList.B};
}

IRECT LinkMatrixOverlay::Thumb() const {
  if (mTrack.IsAbsent()) return {};
  const float room = mTrack.Height();
  // A track of 400 for a content of 1000 gives a thumb of 160. Scrolled by 300 of at most 600, its
  // top lies 240 * 300 / 600 = 120 below the track's. The minimum of 28 keeps it large enough to
  // grab in long lists.
  const float height = std::max(room / mContentHeight * room, 28.0f);
  const float top = mTrack.T + (room - height) * mScroll / mMostScroll;
  return {mTrack.L, top, mTrack.R, top + height};
}

LinkMatrixOverlay::VisibleRow LinkMatrixOverlay::PlaceRow(const LinkMatrixRow& row,
                                                          const IRECT& line) const {
  const float width = line.Width(), middle = line.CentreY();
  // The columns are shares of the width with a minimum for narrow cards: a line of 400 leaves 96
  // for the source name, then a fader 100 wide from 104 on.
  const float left = line.L + std::max(0.24f * width, 58.0f) + 8;
  return {row,
          line,
          {left, middle - 6, left + std::max(0.25f * width, 54.0f), middle + 6},
          {line.R - 24, line.T + 5, line.R - 2, line.B - 5}};
}

const LinkMatrixOverlay::VisibleRow* LinkMatrixOverlay::RowAt(float x, float y) const {
  // Rows at the border reach beyond the list, where they are clipped, so the list is tested first.
  // The returned pointer is good only until the next Draw, which refills mRows.
  if (!mList.Contains(x, y)) return nullptr;
  for (const VisibleRow& row : mRows) {
    if (row.line.Contains(x, y)) return &row;
  }
  return nullptr;
}

// ---- Pointer and keys ----

void LinkMatrixOverlay::ScrollTo(float offset) {
  mScroll = std::clamp(offset, 0.0f, mMostScroll);
  SetDirty(false);
}

void LinkMatrixOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  EndPress();
  if (!mCard.Contains(x, y) || mDone.Contains(x, y)) return Close();
  if (mTrack.Grow(6, 0).Contains(x, y)) {
    const IRECT thumb = Thumb();
    const bool onThumb = y >= thumb.T && y < thumb.B;
    mPress = Press::kThumb;
    // On the thumb, the grabbed spot stays under the pointer; beside it, the thumb centres on the
    // pointer through the OnMouseDrag call below.
    mThumbGrip = onThumb ? y - thumb.T : thumb.Height() / 2;
    return OnMouseDrag(x, y, 0, 0, mod);
  }
  if (!mList.Contains(x, y)) return;
  for (int group = 0; group < kLinkGroups; ++group) {
    if (mAddButtons[group].Contains(x, y)) return OpenAddLinkMenu(LinkMatrixGroup(group));
  }
  const VisibleRow* row = RowAt(x, y);
  if (row && row->cross.Contains(x, y)) {
    SetLinkDepth(PluginOf(*this), row->row.source, row->row.param, 0);
  } else if (row && row->fader.Grow(4).Contains(x, y)) {
    mPress = Press::kFader;
    // A copy, because frames drawn during the drag rebuild mRows.
    mDragged = row->row;
    mFaderWidth = row->fader.Width();
    // Touch has no cursor to hide. EndPress shows it again.
    if (mod.touch == 0) GetUI()->HideMouseCursor(true, true);
  } else {
    mPress = Press::kList;
  }
  SetDirty(false);
}

void LinkMatrixOverlay::OnMouseDrag(float, float y, float dX, float dY, const IMouseMod& mod) {
  if (mPress == Press::kFader) {
    // The larger movement counts, and up means more, as y grows downwards.
    const float move = std::fabs(dY) > std::fabs(dX) ? -dY : dX;
    if (move == 0) return;
    // The travel for a change of 1: a fader 100 wide needs 500, so moving by 50 adds 0.1. With S
    // or C held it takes 2000, and the same move adds 0.025.
    const float way = std::max(480.0f, 5 * mFaderWidth) * (mod.S || mod.C ? 4 : 1);
    mDragged.depth = std::clamp(mDragged.depth + double(move / way), -1.0, 1.0);
    // Writing 0 would remove the link, so a depth of 0.004 is written as 0.01 and -0.004 as -0.01.
    // mDragged keeps the true value, which lets the hand pass through zero smoothly.
    const double least = mDragged.depth < 0 ? -kLeastDepth : kLeastDepth;
    SetLinkDepth(PluginOf(*this), mDragged.source, mDragged.param,
                 std::fabs(mDragged.depth) < kLeastDepth ? least : mDragged.depth);
    SetDirty(false);
  } else if (mPress == Press::kThumb) {
    const float room = mTrack.Height() - Thumb().Height();
    // The reverse of Thumb: with 240 of room and a range of 600, a thumb top 120 below the track's
    // start scrolls to 300.
    if (room > 0) ScrollTo(mMostScroll * (y - mThumbGrip - mTrack.T) / room);
  } else if (mPress == Press::kList) {
    ScrollTo(mScroll - dY);
  }
}

void LinkMatrixOverlay::EndPress() {
  // Clearing the mode in the same step makes repeated calls harmless; the cursor is touched only
  // when a fader press ends.
  if (std::exchange(mPress, Press::kNone) == Press::kFader) GetUI()->HideMouseCursor(false);
}

void LinkMatrixOverlay::OnMouseUp(float, float, const IMouseMod&) {
  EndPress();
  SetDirty(false);
}

void LinkMatrixOverlay::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const VisibleRow* row = RowAt(x, y);
  // Elsewhere the second click counts as a plain press, so quick clicks on crosses or buttons all
  // work.
  if (!row || !row->fader.Grow(4).Contains(x, y)) return OnMouseDown(x, y, mod);
  SetLinkDepth(PluginOf(*this), row->row.source, row->row.param, 1);
  SetDirty(false);
}

void LinkMatrixOverlay::OnMouseWheel(float, float, const IMouseMod&, float notches) {
  constexpr float kNotch = 48;
  ScrollTo(mScroll - kNotch * notches);
}

bool LinkMatrixOverlay::TakeKey(const IKeyPress& key) {
  // With nothing to scroll, the key is left unused. Otherwise the four keys are taken even at the
  // ends of the list, where ScrollTo clamps.
  if (mMostScroll <= 0) return false;
  const float page = 0.8f * mList.Height();
  const struct {
    int code;
    float way;
  } moves[] = {{IKeyPress::kUp, -kRowPitch},
               {IKeyPress::kDown, kRowPitch},
               {IKeyPress::kPageUp, -page},
               {IKeyPress::kPageDown, page}};
  for (const auto& move : moves) {
    if (key.code != move.code) continue;
    ScrollTo(mScroll + move.way);
    return true;
  }
  return false;
}

void LinkMatrixOverlay::OpenAddLinkMenu(LinkMatrixGroup group) {
  // The menu is a member because the choice comes back later, in OnPopupMenuSelection. Each item's
  // tag holds both the source and the parameter.
  FillAddLinkMenu(EditorOf(*this), group, mAddMenu);
  ShowPopupMenuForControl(*this, mAddMenu, mAddButtons[group]);
}

void LinkMatrixOverlay::OnPopupMenuSelection(IPopupMenu* menu) {
  const IPopupMenu::Item* chosen = menu ? menu->ChosenItem() : nullptr;
  // No menu or no chosen item means that nothing was picked; items with a negative tag add no
  // link.
  if (!chosen || chosen->tag < 0) return;
  AddLink(PluginOf(*this), SourceOfTag(chosen->tag), ParamOfTag(chosen->tag));
  SetDirty(false);
}

// ---- Drawing ----

void LinkMatrixOverlay::Draw(IGraphics& g) {
  const LinkMatrixRows groups = CollectLinkRows(PluginOf(*this));
  size_t count = 0;
  for (const auto& rows : groups) count += rows.size();
  // The height has to be known before Measure, which derives the scroll range and the track from
  // it. Ten links in three groups take 380 + 180 + 16 = 576.
  mContentHeight = kRowPitch * float(count) + kGroupFrame * float(kLinkGroups) + 2 * kListPadding;
  Measure();
  mRows.clear();

  g.FillRoundRect({255, 20, 28, 48}, mCard, 8);  // what it hides needs no painting
  g.DrawRoundRect(kViolet, mCard, 8, 2);
  g.DrawText(Bold(mCard.Width() < 390 ? 17 : 20, kWhite, Align::Left), "LINK MATRIX", mTitle);
  g.FillRoundRect({255, 233, 69, 96}, mDone, 4);
  g.DrawRoundRect({255, 255, 140, 160}, mDone, 4);
  g.DrawText(Bold(14, kWhite), "DONE", mDone);
  g.FillRect(kLine, {mCard.L, mHeaderBottom, mCard.R, mHeaderBottom + 1});

  // Rows and buttons that are partly scrolled out would otherwise paint over the header and the
  // status line.
  g.PathClipRegion(mList);
  float y = mList.T + kListPadding - mScroll;
  for (int group = 0; group < kLinkGroups; ++group) {
    y = DrawGroup(g, LinkMatrixGroup(group), groups[size_t(group)], y);
  }
  g.PathClipRegion();
  if (!mTrack.IsAbsent()) {
    g.FillRoundRect({180, 18, 22, 38}, mTrack, 3);
    g.FillRoundRect(kViolet, Thumb(), 3);
    g.DrawRoundRect({255, 180, 50, 255}, Thumb(), 3);
  }
  const std::string status =
      std::to_string(count) + (count == 1 ? " LINK" : " LINKS") + "  |  DRAG FADERS  |  X REMOVES";
  g.DrawText(Bold(11, {255, 120, 135, 160}, Align::Left), status, mStatus);
}

float LinkMatrixOverlay::DrawGroup(IGraphics& g, LinkMatrixGroup group,
                                   const std::vector<LinkMatrixRow>& rows, float top) {
  const float left = mList.L + 4, right = mList.R - 4;
  const IRECT header{left, top, right, top + 24};
  g.FillRoundRect({225, 32, 38, 62}, header, 4);
  g.DrawText(Bold(13, {255, 200, 215, 240}, Align::Left),
             std::string(kGroupNames[group]) + "  " + std::to_string(rows.size()),
             {left + 8, header.T, right, header.B});
  float y = top + 28;
  for (size_t i = 0; i < rows.size(); ++i, y += kRowPitch) {
    const IRECT line{left, y, right, y + kRowHeight};
    // A row out of sight is neither drawn nor entered in mRows, but y still advances, so those
    // after it keep their places. The stripes go by index and so travel with the rows.
    if (!line.Intersects(mList)) continue;
    if (i % 2 == 1) g.FillRoundRect({90, 42, 48, 70}, line, 3);
    mRows.push_back(PlaceRow(rows[i], line));
    DrawRow(g, mRows.back());
  }
  const float half = std::clamp(0.28f * header.Width(), 92.0f, 150.0f) / 2;
  IRECT& add = mAddButtons[group];
  // Recorded even when scrolled out of the list, so whoever tests these areas must test mList as
  // well.
  add = {header.CentreX() - half, y + 2, header.CentreX() + half, y + 25};
  g.FillRoundRect({210, 38, 45, 70}, add, 4);
  g.DrawRoundRect(kViolet, add, 4);
  g.DrawText(Bold(12, {255, 220, 230, 245}), "+  ADD LINK", add);
  return y + 32;
}

void LinkMatrixOverlay::DrawRow(IGraphics& g, const VisibleRow& row) const {
  const float size = row.line.Width() < 390 ? 11 : 13;
  IText text = Bold(size, ModSourceColour(row.row.source), Align::Left);
  g.DrawText(text, row.row.sourceName, {row.line.L + 9, row.line.T, row.fader.L - 8, row.line.B});
  text.font = "Roboto-Regular";
  text.colour = {255, 210, 220, 235};
  g.DrawText(text, row.row.targetName, {row.fader.R + 8, row.line.T, row.cross.L - 4, row.line.B});
  DrawDepth(g, row);
  DrawRemoveCross(g, row.cross.CentreX(), row.cross.CentreY(), 0.9f, 1, false);
}

void LinkMatrixOverlay::DrawDepth(IGraphics& g, const VisibleRow& row) const {
  const IColor colour = ModSourceColour(row.row.source);
  const IRECT& track = row.fader;
  const float zero = track.CentreX(), half = track.Width() / 2, middle = track.CentreY();
  // The 3 taken off keeps the handle within the track at full depth: a track of 100 with depth
  // -0.5 ends 23.5 left of the middle.
  const float depth = float(row.row.depth), end = zero + (half - 3) * depth;
  g.FillRoundRect({255, 26, 26, 46}, track, 4);
  g.DrawRoundRect(kLine, track, 4);
  if (std::fabs(end - zero) > 0.25f) {
    g.FillRoundRect(colour, {std::min(end, zero), track.T + 2, std::max(end, zero), track.B - 2},
                    2);
  }
  g.DrawLine({210, 205, 215, 230}, zero, track.T + 1, zero, track.B - 1);
  const IRECT handle{end - 2.5f, track.T - 2, end + 2.5f, track.B + 2};
  g.FillRoundRect(kWhite, handle, 2);
  g.DrawRoundRect(colour, handle, 2);

  // Where the source has moved the target to.
  const int section = GetParamSectionId(row.row.param);
  // A target in a block reads the source for that block's oscillator; a shared one has none and
  // passes -1.
  const int oscillator = section < 0 ? -1 : section / kBlockSections;
  const double live = GetSourceValue(PluginOf(*this), row.row.source, oscillator);
  // Source value times depth, both of which can shift the dot to either side: 0.5 at depth 0.8 on
  // a track of 100 puts it 0.4 * 46 = 18.4 right of the middle.
  const float x = zero + (half - 4) * std::clamp(float(live) * depth, -1.0f, 1.0f);
  g.DrawLine(kWhite.WithAlpha(96), zero, middle, x, middle, 1.5f);
  g.FillCircle({205, 8, 10, 18}, x, middle, 4);
  g.FillCircle(kWhite.WithAlpha(242), x, middle, 2.4f);
  g.DrawCircle(colour, x, middle, 3.2f);
}

// ---- Hints ----

std::string LinkMatrixOverlay::HintTextAt(float x, float y) const {
  // The tests run from the special areas to the general ones, and the first match wins; the last
  // line covers what is left of the card.
  if (mDone.Contains(x, y)) {
    return "Done: Close the Link Matrix overlay. Changes are saved automatically.";
  }
  if (!mCard.Contains(x, y)) {
    return "Close: Click outside the card to close the Link Matrix overlay.";
  }
  if (mTrack.Contains(x, y)) {
    return "Link Matrix Scrollbar: Drag to scroll through modulation links.";
  }
  for (int group = 0; mList.Contains(x, y) && group < kLinkGroups; ++group) {
    if (mAddButtons[group].Contains(x, y)) return kAddHints[group];
  }
  if (const VisibleRow* row = RowAt(x, y)) {
    if (row->cross.Contains(x, y)) return "Remove Link: Click to remove this modulation link.";
    if (row->fader.Contains(x, y)) {
      return "Modulation Depth: Drag left/right to adjust modulation amount (-100% to +100%). "
             "Double-click to set to 100%.";
    }
    const long percent = std::lround(100 * row->row.depth);
    // A negative number brings its own sign, so only the others get a plus: 0.256 reads as +26%.
    return "Modulation Link: " + row->row.sourceName + " -> " + row->row.targetName + " (" +
           (percent < 0 ? "" : "+") + std::to_string(percent) + "%).";
  }
  if (mStatus.Contains(x, y)) {
    return "Link Matrix Status: Summary of active links and editing instructions.";
  }
  if (y <= mHeaderBottom) {
    return "Link Matrix: Overview of established Macro, LFO, and Performance modulation links.";
  }
  return "Link Matrix: Add, adjust, or remove Macro, LFO, and Performance modulation links.";
}

}  // namespace zarvine
