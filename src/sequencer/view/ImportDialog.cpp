#include "sequencer/view/ImportDialog.h"

#include <algorithm>
#include <cmath>

#include "framework/graphics/IPopupMenu.h"

namespace zarvine {

namespace {

constexpr float kRowStep = 30, kRowHeight = 28, kListMargin = 4;
constexpr float kLeastThumb = 24;
constexpr float kDragDistance = 5;  // scaled

std::string RowText(const ImportAssignment::Row& row, int index) {
  return "[" + std::to_string(index + 1) + "] " + row.label;
}

IRECT Box(float l, float t, float r, float b) { return {l, t, r, b}; }

}  // namespace

void ImportDialog::Open(MidiFileData data) {
  file = std::move(data);
  assignment = ImportAssignment(file);
  scroll = 0;
  mDrag = DragKind::kNone;
  mIsOpen = true;
}

// ---- Places

void ImportDialog::Layout(const IRECT& area, float scale) {
  mScale = scale;
  const float wanted = std::clamp(area.Width() - 24 * scale, 360 * scale, 620 * scale);
  const float height = std::clamp(area.Height() - 20 * scale, 320 * scale, 540 * scale);
  const float x = area.CentreX(), y = area.CentreY();
  dialog = Box(x - wanted / 2, y - height / 2, x + wanted / 2, y + height / 2);
  const auto [l, t, r, b] = std::array{dialog.L, dialog.T, dialog.R, dialog.B};

  const bool hasMany = int(assignment.Rows().size()) > ImportAssignment::kSlots;
  title = Box(l + 16, t + 10, r - 16, t + 32);
  selectFirst = Box(r - (hasMany ? 196 : 148), t + 34, r - (hasMany ? 138 : 74), t + 56);
  selectSecond = hasMany ? Box(r - 134, t + 34, r - 74, t + 56) : IRECT();
  clearButton = Box(r - 70, t + 34, r - 16, t + 56);
  subtitle = Box(l + 16, t + 34, selectFirst.L - 6, t + 56);

  constexpr float kGap = 6;
  const float width = (std::max(r - l - 32, 120.0f) - 3 * kGap) / 4;
  for (size_t i = 0; i < slots.size(); ++i) {
    const float left = l + 16 + float(i % 4) * (width + kGap), top = t + (i < 4 ? 62 : 88);
    slots[i] = Box(left, top, left + width, top + 22);
    slotBoxes[i] = Box(left + 4, top + 4, left + 18, top + 18);
  }
  list = Box(l + 16, t + 116, r - 16, std::max(b - 48, t + 196));
  cancelButton = Box(r - 216, b - 38, r - 118, b - 10);
  importButton = Box(r - 110, b - 38, r - 16, b - 10);
  ScrollTo(scroll);
}

float ImportDialog::MaxScroll() const {
  const float content = float(assignment.Rows().size()) * kRowStep + 2 * kListMargin;
  return std::max(content - list.Height(), 0.0f);
}

void ImportDialog::ScrollTo(float position) {
  const float most = MaxScroll();
  scroll = std::clamp(position, 0.0f, most);
  scrollTrack = scrollThumb = IRECT();
  if (most <= 0.5f) return;
  scrollTrack = Box(list.R - 12, list.T + 4, list.R - 4, list.B - 4);
  const float part = list.Height() / (list.Height() + most);
  const float height = std::clamp(part * scrollTrack.Height(), kLeastThumb, scrollTrack.Height());
  const float top = scrollTrack.T + scroll / most * (scrollTrack.Height() - height);
  scrollThumb = Box(scrollTrack.L, top, scrollTrack.R, top + height);
}

void ImportDialog::ScrollToRow(int row) {
  if (row < 0) return;
  const float top = float(row) * kRowStep + kListMargin, bottom = top + kRowStep + 2;
  ScrollTo(std::max(std::min(scroll, top), bottom - list.Height()));
}

IRECT ImportDialog::RowRect(int row) const {
  const float top = list.T + kListMargin - scroll + kRowStep * float(row);
  const float right = scrollTrack.Width() > 0 ? scrollTrack.L - 4 : list.R - 6;
  return Box(list.L + 6, top, right, top + kRowHeight);
}

IRECT ImportDialog::RowButtonRect(int row) const {
  const IRECT r = RowRect(row);
  return Box(r.R - 98, r.T + 4, r.R - 6, r.T + 24);
}

// ---- The pointer

ImportDialog::Request ImportDialog::Press(float x, float y) {
  mDrag = DragKind::kNone;
  if (!dialog.Contains(x, y) || cancelButton.Contains(x, y)) return {Request::kClose, -1, {}};
  if (importButton.Contains(x, y)) {
    return {assignment.Count() > 0 ? Request::kImport : Request::kNothing, -1, {}};
  }
  if (selectFirst.Contains(x, y)) {
    assignment.AssignFrom(0);
    ScrollTo(0);
  } else if (selectSecond.Contains(x, y)) {
    assignment.AssignFrom(ImportAssignment::kSlots);
    ScrollToRow(ImportAssignment::kSlots);
  } else if (clearButton.Contains(x, y)) {
    assignment.Clear();
  }
  for (int slot = 0; slot < int(slots.size()); ++slot) {
    const IRECT& place = slots[size_t(slot)];
    if (!place.Contains(x, y)) continue;
    if (slotBoxes[size_t(slot)].Contains(x, y)) {
      ScrollToRow(assignment.ToggleSlot(slot));
      return {};
    }
    assignment.armedSlot = slot;
    return {Request::kSlotMenu, slot, place};
  }
  if (!list.Contains(x, y)) return {};

  mPressY = y;
  if (scrollTrack.Width() > 0 && x >= scrollTrack.L - 4) {
    if (!scrollThumb.Contains(scrollThumb.CentreX(), y)) {
      const float room = std::max(scrollTrack.Height() - scrollThumb.Height(), 1.0f);
      ScrollTo((y - scrollTrack.T - scrollThumb.Height() / 2) / room * MaxScroll());
    }
    mDrag = DragKind::kThumb;
    mPressScroll = scroll;
    return {};
  }
  for (int row = 0; row < int(assignment.Rows().size()); ++row) {
    if (RowButtonRect(row).Contains(x, y)) return {Request::kRowMenu, row, RowButtonRect(row)};
  }
  PressList(y);
  return {};
}

// The row changes at once; it changes back when the press becomes a scroll.
void ImportDialog::PressList(float y) {
  mDrag = DragKind::kList;
  mPressScroll = scroll;
  mBeforePress = assignment;
  assignment.ToggleRow(int(std::floor((y - list.T - kListMargin + scroll) / kRowStep)));
}

void ImportDialog::Drag(float y) {
  const float moved = y - mPressY;
  if (mDrag == DragKind::kThumb) {
    const float room = std::max(scrollTrack.Height() - scrollThumb.Height(), 1.0f);
    ScrollTo(mPressScroll + moved / room * MaxScroll());
  }
  if (mDrag == DragKind::kList && std::fabs(moved) > kDragDistance * mScale) {
    assignment = mBeforePress;
    mDrag = DragKind::kScrollingList;
  }
  if (mDrag == DragKind::kScrollingList) ScrollTo(mPressScroll - moved);
}

void ImportDialog::CancelDrag() {
  if (mDrag == DragKind::kList) assignment = mBeforePress;
  Release();
}

// ---- Menus

void ImportDialog::FillRowMenu(IPopupMenu& menu, int row) {
  menu.Clear();
  const int present = assignment.Rows()[size_t(row)].oscSlot;
  menu.AddItem("Do Not Import", -1, IPopupMenu::CheckedIf(present < 0));
  for (int slot = 0; slot < ImportAssignment::kSlots; ++slot) {
    std::string text = "-> OSC " + std::to_string(slot + 1);
    const int other = assignment.RowOf(slot);
    if (other >= 0 && other != row) {
      text += "  (" + RowText(assignment.Rows()[size_t(other)], other) + ")";
    }
    menu.AddItem(text, slot, IPopupMenu::CheckedIf(present == slot));
  }
  menu.SetFunction([this, row](IPopupMenu& chosen) {
    if (const IPopupMenu::Item* item = chosen.ChosenItem()) assignment.Assign(row, item->tag);
  });
}

void ImportDialog::FillSlotMenu(IPopupMenu& menu, int slot) {
  menu.Clear();
  const int present = assignment.RowOf(slot);
  menu.AddItem("Off (Don't Import to OSC " + std::to_string(slot + 1) + ")", -1,
               IPopupMenu::CheckedIf(present < 0));
  for (int i = 0; i < int(assignment.Rows().size()); ++i) {
    const ImportAssignment::Row& row = assignment.Rows()[size_t(i)];
    std::string text = RowText(row, i) + " (" + std::to_string(row.notes) + " notes)";
    const bool isElsewhere = row.oscSlot >= 0 && row.oscSlot != slot;
    if (isElsewhere) text += "  [OSC " + std::to_string(row.oscSlot + 1) + "]";
    menu.AddItem(text, i, IPopupMenu::CheckedIf(i == present));
  }
  menu.SetFunction([this, slot, present](IPopupMenu& chosen) {
    const IPopupMenu::Item* item = chosen.ChosenItem();
    if (!item) return;
    assignment.Assign(item->tag < 0 ? present : item->tag, item->tag < 0 ? -1 : slot);
    ScrollToRow(item->tag);
  });
}

}  // namespace zarvine
