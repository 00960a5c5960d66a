// How the settings lie and look: in a wide window each row is a line, in a narrow one its label
// stands above it.
#include <algorithm>
#include <utility>

#include "plugin/Zarvine.h"
#include "ui/kit/Card.h"
#include "ui/kit/EditorStyles.h"
#include "ui/main/SettingsOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kEdge = 20, kHeader = 42, kFooter = 4, kCheckSize = 28;
constexpr float kTopOfRows = 10, kBottomOfRows = 10;

struct RowTexts {
  const char* label;
  const char* hint;
  const char* checkHint = nullptr;  // where the row has others for its parts
  const char* boxHint = nullptr;
  const char* secondBoxHint = nullptr;
};

// By row.
constexpr RowTexts kTexts[] = {
    {"UI Scale", "UI Scale: Choose the size of the interface controls."},
    {"Window Size", "Window Size: Set the editor width and height.", nullptr,
     "Window Width: Enter the editor width.", "Window Height: Enter the editor height."},
    {"Full Screen", "Full Screen: Toggle full-screen mode for the standalone app."},
    {"Legacy hints",
     "Legacy hints: Enable the original automatic hover and touch hints. HELP works "
     "independently."},
    {"Legacy hint delay (ms)",
     "Legacy Hint Delay: Set the wait in milliseconds before an automatic hint appears. The HELP "
     "circle keeps its own short delay.",
     "Enable Legacy Popups: Allow or suppress automatic hint popups while Legacy hints is "
     "enabled."},
    {"Show Send Routing Lines",
     "Show Send Routing Lines: Show or hide the connections between oscillator blocks."},
    {"LQ Mode", "LQ Mode: Use the lower-quality audio processing mode to reduce CPU usage."},
    {"Oversampling",
     "Oversampling: Choose the oscillator oversampling factor (Off, x2, x4, x8, x16; default x2).",
     "Enable Oversampling: Toggle oscillator oversampling on or off."},
    {"Filter Oversampling",
     "Filter Oversampling: Choose the filter oversampling factor (Off, x2, x4, x8, x16; default "
     "x2).",
     "Enable Filter Oversampling: Toggle filter oversampling on or off."},
    {"Global Tuning (Hz)",
     "Global Tuning: Set the reference pitch in Hz; 440 Hz is standard A4 tuning."},
    {"HP DC Blocker (Hz)",
     "HP DC Blocker: Set the high-pass DC blocker cutoff frequency in Hz (default 30 Hz).",
     "Enable HP DC Blocker: Toggle high-pass DC blocker filtering on or off."},
    {"Enable Microphone Input",
     "Enable Mic: Allow microphone or audio input for recording and sidechain processing."},
};

}  // namespace

// ---- Places

bool SettingsOverlay::IsWide() const { return mCard.Width() >= 430; }
float SettingsOverlay::RowPitch() const { return IsWide() ? 44 : 74; }

IRECT SettingsOverlay::View() const {
  return {mCard.L, mCard.T + kHeader, mCard.R, mCard.B - kFooter};
}

// Below the top bar, or over it when little height is left.
void SettingsOverlay::LayOut() {
  constexpr float kMargin = 10, kLeastHeight = 120, kLittleHeight = 180;
  const IRECT& r = mRECT;
  mCard.L = r.L + kEdge;
  mCard.R = mCard.L + std::clamp(r.Width() - 2 * kEdge, 260.0f, 460.0f);
  const float rows = float(RowCount()) * RowPitch() + kTopOfRows + kBottomOfRows;
  const float wanted = kHeader + rows + kFooter;
  float top = r.T + EditorOf(*this).Metrics().GetTopInset() + kMargin;
  if (r.B - kMargin - top < kLittleHeight && r.Height() > 200) {
    top = std::max(r.B - kMargin - std::min(wanted, r.Height() - 2 * kMargin), r.T + kMargin);
  }
  mCard.T = top;
  mCard.B = top + std::max(std::min(wanted, r.B - kMargin - top), kLeastHeight);
  const IRECT track{mCard.R - 10, mCard.T + kHeader + 4, mCard.R - 4, mCard.B - 8};
  mScroll.Place(View(), track, rows);
}

IRECT SettingsOverlay::RowRect(int row) const {
  const float top = View().T + kTopOfRows - mScroll.Offset() + float(row) * RowPitch();
  return {mCard.L, top, mCard.R, top + (IsWide() ? 36 : 64)};
}

IRECT SettingsOverlay::PartRect(const Place& place) const {
  if (place.part == kClose) return {mCard.R - 35, mCard.T + 8, mCard.R - 8, mCard.T + 35};
  const IRECT row = RowRect(place.row);
  const bool wide = IsWide(), alone = !HasBox(place.row);
  const float right = mCard.R - (mScroll.CanScroll() ? 32 : kEdge);
  float left = mCard.L + (wide ? 250 : kEdge);
  if (place.part == kCheck) {
    if (alone && wide) left += (right - left - kCheckSize) / 2;
    const float top = row.T + (wide ? (row.Height() - kCheckSize) / 2 : 28);
    return {left, top, left + kCheckSize, top + kCheckSize};
  }
  IRECT box{left + (HasCheck(place.row) ? kCheckSize + 10 : 0), row.T + (wide ? 4 : 28), right,
            row.B - 4};
  if (place.row == kSize) {
    constexpr float kGap = 10;
    const float half = (box.Width() - kGap) / 2;
    (place.part == kBox ? box.R : box.L) = place.part == kBox ? box.L + half : box.R - half;
  }
  return box;
}

SettingsOverlay::Place SettingsOverlay::PlaceAt(float x, float y) const {
  if (!mCard.Contains(x, y)) return {kScale, kOutside};
  if (PartRect({kScale, kClose}).Contains(x, y)) return {kScale, kClose};
  if (!View().Contains(x, y)) return {};
  if (mScroll.CanScroll() && x >= mCard.R - 14) return {kScale, kBar};
  for (int i = 0; i < RowCount(); ++i) {
    const Row row = Row(i);
    if (!RowRect(i).Contains(x, y)) continue;
    if (HasCheck(row) && PartRect({row, kCheck}).Contains(x, y)) return {row, kCheck};
    if (HasBox(row) && PartRect({row, kBox}).Contains(x, y)) return {row, kBox};
    if (row == kSize && PartRect({row, kSecondBox}).Contains(x, y)) return {row, kSecondBox};
    return {row, kRowItself};
  }
  return {};
}

std::string SettingsOverlay::HintTextAt(float x, float y) const {
  const Place place = PlaceAt(x, y);
  const RowTexts& texts = kTexts[place.row];
  const auto orRow = [&](const char* text) { return text ? text : texts.hint; };
  switch (place.part) {
    case kClose:
      return "Close Settings: Return to the instrument. Changes are saved automatically.";
    case kBar:
      return "Settings Scrollbar: Drag to reach settings below the visible area.";
    case kCheck:
      return orRow(texts.checkHint);
    case kBox:
      return orRow(texts.boxHint);
    case kSecondBox:
      return orRow(texts.secondBoxHint);
    case kRowItself:
      return texts.hint;
    case kNothing:
      if (View().Contains(x, y)) return "Settings: Scroll to see all available options.";
      [[fallthrough]];
    default:
      return "Settings: Adjust the interface, hints, audio options and global tuning.";
  }
}

// ---- Pointer

void SettingsOverlay::OnMouseDrag(float, float y, float, float, const IMouseMod&) {
  if (mScroll.Drag(y)) SetDirty(false);
}

void SettingsOverlay::OnMouseUp(float, float, const IMouseMod&) {
  mScroll.Release();
  SetDirty(false);
}

void SettingsOverlay::OnMouseWheel(float x, float y, const IMouseMod&, float d) {
  if (!mCard.Contains(x, y)) return;
  mScroll.ScrollBy(-25 * d);
  SetDirty(false);
}

void SettingsOverlay::OnMouseOver(float x, float y, const IMouseMod&) {
  const Place place = PlaceAt(x, y);
  if (std::exchange(mHovered, place) != place) SetDirty(false);
}

void SettingsOverlay::OnMouseOut() {
  if (std::exchange(mHovered, {}) != Place{}) SetDirty(false);
}

// ---- Drawing

void SettingsOverlay::Draw(IGraphics& g) {
  LayOut();
  DrawCard(g, mRECT, mCard);
  const IText title = Bold(25, kWhite, Align::Left);
  g.DrawText(title, "Settings", {mCard.L + kEdge, mCard.T + 6, mCard.R - 45, mCard.T + 36});
  DrawCloseBox(g, PartRect({kScale, kClose}), mHovered.part == kClose);
  const float line = mCard.T + kHeader;
  g.DrawLine(kCardLine, mCard.L + 10, line, mCard.R - 10, line);
  for (int row = 0; row < RowCount(); ++row) {
    g.PathClipRegion(View());
    if (RowRect(row).Intersects(View())) DrawRow(g, Row(row));
  }
  g.PathClipRegion();
  mScroll.DrawBar(g, mHovered.part == kBar);
}

void SettingsOverlay::DrawRow(IGraphics& g, Row row) const {
  IRECT label = RowRect(row);
  label.L += kEdge;
  if (!IsWide()) label.B = label.T + 24;
  g.DrawText({.size = 22, .colour = IColor::Opaque(200, 200, 200), .align = Align::Left},
             kTexts[row].label, label);
  if (HasCheck(row)) {
    const Place check{row, kCheck};
    DrawCheck(g, PartRect(check), IsOn(row), mHovered == check);
  }
  for (const Part part : {kBox, kSecondBox}) {
    if (!HasBox(row) || (part == kSecondBox && row != kSize)) continue;
    const Place box{row, part};
    const IRECT r = PartRect(box);
    const bool dimmed = IsDimmed(row);
    g.FillRoundRect(mHovered == box ? IColor::Opaque(70, 70, 75) : IColor::Opaque(50, 50, 55), r,
                    3);
    g.DrawRoundRect(dimmed ? IColor::Opaque(60, 60, 60) : IColor::Opaque(100, 100, 100), r, 3);
    g.DrawText(Bold(22, dimmed ? IColor::Opaque(110, 110, 110) : kWhite), BoxText(row, part), r);
  }
}

void SettingsOverlay::DrawCheck(IGraphics& g, const IRECT& r, bool on, bool hovered) const {
  g.FillRoundRect(hovered ? IColor::Opaque(75, 75, 85) : IColor::Opaque(50, 50, 55), r, 3);
  g.DrawRoundRect(hovered ? kWhite : IColor::Opaque(150, 150, 150), r, 3, hovered ? 2.5f : 1.5f);
  if (!on) return;
  constexpr float kInset = 6;
  g.PathMoveTo(r.L + kInset, r.CentreY());
  g.PathLineTo(r.L + kInset + 0.35f * (r.Width() - 2 * kInset), r.B - kInset - 1);
  g.PathLineTo(r.R - kInset, r.T + kInset + 1);
  g.PathStroke(IColor::Opaque(80, 255, 80), 3.2f, {.cap = LineCap::Round, .join = LineJoin::Round});
}

}  // namespace zarvine
