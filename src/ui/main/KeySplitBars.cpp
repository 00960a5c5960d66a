#include "ui/main/KeySplitBars.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

constexpr float kGrip = 14;  // around the ends of a bar
constexpr IColor kColours[kOscillators] = {
    {255, 0, 255, 255}, {255, 255, 255, 0},   {255, 255, 0, 255}, {255, 50, 255, 50},
    {255, 255, 100, 0}, {255, 200, 100, 255}, {255, 255, 50, 50}, {255, 150, 150, 150}};

float GripOf(const KeySplitBars::Bar& bar) { return std::min(kGrip, bar.r.Width() / 2); }

}  // namespace

std::vector<KeySplitBars::Bar> KeySplitBars::Find(const Zarvine& plugin, const Place& place) const {
  std::vector<Bar> bars;
  int lanes = 1;
  for (int o = 0; o < kOscillators; ++o) {
    const auto value = [&](int slot) { return plugin.ParamValue(ParamIndex::Block(o, slot)); };
    if (value(kSlotSplitOn) < 0.5) continue;
    Bar bar{o, int(value(kSlotSplitLow)), int(value(kSlotSplitHigh)), 0, {}};
    const auto overlaps = [&bar](const Bar& other) {
      return other.lane == bar.lane && other.low <= bar.high && bar.low <= other.high;
    };
    while (std::any_of(bars.begin(), bars.end(), overlaps)) ++bar.lane;
    lanes = std::max(lanes, bar.lane + 1);
    bars.push_back(bar);
  }
  const float height = std::clamp((place.room - place.gap * float(lanes - 1)) / float(lanes),
                                  place.leastHeight, place.mostHeight);
  for (Bar& bar : bars) {
    if (bar.high < bar.low || bar.high < place.lowKey || bar.low > place.highKey) continue;
    const float top = place.top + float(bar.lane) * (height + place.gap);
    bar.r = {place.edge(std::max(bar.low, place.lowKey)), top,
             place.edge(std::min(bar.high, place.highKey) + 1), top + height};
  }
  std::erase_if(bars, [](const Bar& bar) { return bar.r.IsEmpty(); });
  return bars;
}

const KeySplitBars::Bar* KeySplitBars::At(const std::vector<Bar>& bars, float x, float y) {
  const auto found = std::find_if(bars.begin(), bars.end(), [&](const Bar& bar) {
    return bar.r.Grow(kGrip, 1).Contains(x, y);
  });
  return found == bars.end() ? nullptr : &*found;
}

KeySplitBars::Part KeySplitBars::PartAt(const Bar& bar, float x) {
  const float toLow = std::fabs(x - bar.r.L), toHigh = std::fabs(x - bar.r.R);
  if (toLow > GripOf(bar) && toHigh > GripOf(bar)) return kMiddle;
  return toLow <= toHigh ? kLow : kHigh;
}

// ---- Drags ----

void KeySplitBars::Begin(Zarvine& plugin, const Bar& bar, Part part, int key) {
  mOscillator = mHovered = bar.oscillator;
  mPart = part;
  mKey = key;
  mLow = bar.low;
  mHigh = bar.high;
  for (const int slot : {kSlotSplitLow, kSlotSplitHigh}) {
    plugin.BeginInformHostOfParamChangeFromUI(ParamIndex::Block(mOscillator, slot));
  }
}

void KeySplitBars::Move(Zarvine& plugin, int key) {
  if (!IsDragging()) return;
  int low = mLow, high = mHigh;
  if (mPart == kMiddle) {
    const int way = std::clamp(key - mKey, -mLow, 127 - mHigh);
    low += way;
    high += way;
  } else if (mPart == kLow) {
    low = std::clamp(key, 0, mHigh);
  } else {
    high = std::clamp(key, mLow, 127);
  }
  const auto send = [&](int slot, int value) {
    const int param = ParamIndex::Block(mOscillator, slot);
    if (int(plugin.ParamValue(param)) == value) return;
    plugin.SendParameterValueFromUI(param, plugin.GetParam(param)->Normalize(value));
  };
  send(kSlotSplitLow, low);
  send(kSlotSplitHigh, high);
}

void KeySplitBars::End(Zarvine& plugin) {
  if (!IsDragging()) return;
  for (const int slot : {kSlotSplitHigh, kSlotSplitLow}) {
    plugin.EndInformHostOfParamChangeFromUI(ParamIndex::Block(mOscillator, slot));
  }
  mOscillator = -1;
}

// ---- Looks ----

void KeySplitBars::PointAt(IControl& keyboard, const std::vector<Bar>& bars, float x, float y) {
  const Bar* bar = At(bars, x, y);
  Hover(keyboard, bar);
  if (!bar) return keyboard.GetUI()->SetMouseCursor();
  keyboard.GetUI()->SetMouseCursor(PartAt(*bar, x) == kMiddle ? Cursor::Hand : Cursor::ResizeH);
}

void KeySplitBars::Leave(IControl& keyboard) {
  keyboard.GetUI()->SetMouseCursor();
  Hover(keyboard, nullptr);
}

void KeySplitBars::Hover(IControl& keyboard, const Bar* bar) {
  const int oscillator = bar ? bar->oscillator : -1;
  if (std::exchange(mHovered, oscillator) != oscillator) keyboard.SetDirty(false);
}

void KeySplitBars::Draw(IGraphics& g, const std::vector<Bar>& bars) const {
  for (const Bar& bar : bars) {
    const bool strong = bar.oscillator == mHovered || bar.oscillator == mOscillator;
    const IRECT& r = bar.r;
    const IColor& colour = kColours[bar.oscillator];
    g.FillRoundRect(colour.WithAlpha(strong ? 242 : 166), r, 3);
    g.DrawRoundRect(colour.WithAlpha(strong ? 255 : 230), r, 3, strong ? 2 : 1);
    if (r.Width() > 30) {
      const std::string text = "OSC " + std::to_string(bar.oscillator + 1);
      IText style = Bold(r.Height() - 3, kBlack);
      g.DrawText(style, text, r.Move(1, 1));
      style.colour = kWhite;
      g.DrawText(style, text, r);
    }
    const float width = std::clamp(r.Width() / 4, 3.0f, 6.0f);
    const IColor grip{strong ? 255 : 217, 255, 255, 255};
    g.FillRoundRect(grip, {r.L + 1, r.T + 1, r.L + 1 + width, r.B - 1}, 2);
    g.FillRoundRect(grip, {r.R - 1 - width, r.T + 1, r.R - 1, r.B - 1}, 2);
  }
}

}  // namespace zarvine
