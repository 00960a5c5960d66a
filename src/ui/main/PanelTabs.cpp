// How the panel draws its tabs, thumbs and the cross that ends the zoom.
#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>

#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr IColor kTroughColour{255, 20, 20, 25};
constexpr IColor kSourceColour{255, 230, 80, 120}, kRoutedColour{255, 215, 120, 35};

const struct {
  const char* label;
  IColor colour;
} kSections[kBlockSections] = {{"OSC", {255, 230, 80, 120}},
                               {"VCF", {255, 0, 140, 200}},
                               {"LFO", {255, 220, 180, 60}},
                               {"MIDI", {255, 50, 160, 80}},
                               {"ARP", {255, 80, 50, 160}}};

struct TabLook {
  IColor fill, outline;
};

TabLook OscillatorTabLook(bool lit, bool current, bool hovered, bool routed) {
  const IColor base = routed ? kRoutedColour : kSourceColour;
  if (current) {
    if (!lit) return {{230, 95, 95, 100}, {255, 210, 210, 215}};
    return {base, routed ? IColor{255, 255, 220, 120} : kWhite};
  }
  if (hovered) {
    if (!lit) return {{190, 75, 75, 80}, {220, 160, 160, 165}};
    return {base.WithAlpha(245), routed ? IColor{255, 255, 200, 90} : IColor{255, 255, 220, 235}};
  }
  if (!lit) return {{140, 50, 50, 56}, {110, 80, 80, 85}};
  return {base.WithAlpha(220), routed ? IColor{220, 240, 160, 60} : IColor{180, 230, 80, 120}};
}

}  // namespace

void PluginScrollControl::Draw(IGraphics& g) {
  if (EditorOf(*this).IsAnyOverlayOpen()) return;
  if (const IRECT bar = OscillatorBar(); !bar.IsAbsent()) {
    g.FillRect(kTroughColour, bar);
    DrawOscillatorTabs(g);
    DrawRoutes(g);
    DrawThumb(g, OscillatorThumb(), Press::kOscillatorBar);
    DrawOscillatorNames(g);  // on the thumb, which would make them pale
  }
  if (const IRECT bar = SectionBar(); !bar.IsAbsent()) {
    g.FillRect(kTroughColour, bar);
    DrawSectionTabs(g);
    DrawThumb(g, SectionThumb(), Press::kSectionBar);
    DrawSectionNames(g);
  }
  if (mScroll.zoom < 0) return;
  DrawThumb(g, ZoomThumb(), Press::kZoomBar);
  DrawCloseButton(g);
}

void PluginScrollControl::DrawThumb(IGraphics& g, const IRECT& r, Press bar) const {
  if (r.IsAbsent()) return;
  const bool strong = mPress == bar || r.Contains(mPointerX, mPointerY);
  g.FillRect({strong ? 110 : 55, 255, 255, 255}, r);
  g.DrawRect({strong ? 190 : 110, 255, 255, 255}, r);
}

void PluginScrollControl::DrawOscillatorTabs(IGraphics& g) const {
  const Zarvine& plugin = PluginOf(*this);
  const int current = mScroll.Oscillator(), hovered = OscillatorTabAt(mPointerX, mPointerY);
  for (int o = 0; o < kOscillators; ++o) {
    const IRECT r = OscillatorTab(o);
    const bool lit = GetOscillatorDimAlpha(plugin, o).A == 0;
    const TabLook look =
        OscillatorTabLook(lit, o == current, o == hovered, plugin.IsOscillatorRouted(o));
    g.FillRect(look.fill, r);
    g.DrawRect(look.outline, r);
  }
}

void PluginScrollControl::DrawOscillatorNames(IGraphics& g) const {
  for (int o = 0; o < kOscillators; ++o) {
    const IRECT r = OscillatorTab(o);
    const bool lit = GetOscillatorDimAlpha(PluginOf(*this), o).A == 0;
    const IText style = Bold(r.Width() < 55 ? 11.0f : 14, lit ? kBlack : kWhite);
    const std::string number = std::to_string(o + 1);
    g.DrawText(style, r.Width() < 42 ? number : "OSC " + number, r);
  }
}

// Brackets from each oscillator to those it sends into.
void PluginScrollControl::DrawRoutes(IGraphics& g) const {
  const Zarvine& plugin = PluginOf(*this);
  constexpr IColor kLine{220, 255, 255, 255}, kEnd = kWhite;
  for (int from = 0; from < kOscillators; ++from) {
    if (plugin.ParamValue(ParamIndex::Block(from, kSlotOscOn)) < 0.5) continue;
    for (int to = 0; to < kOscillators; ++to) {
      if (!plugin.SendsTo(from, to)) continue;
      const IRECT a = OscillatorTab(from), b = OscillatorTab(to);
      const float x1 = a.CentreX(), x2 = b.CentreX();
      const float top = a.T - (float(std::abs(from - to)) * 1.8f + 3);
      g.DrawLine(kLine, x1, a.T, x1, top, 1.2f);
      g.DrawLine(kLine, x1, top, x2, top, 1.2f);
      g.DrawLine(kLine, x2, top, x2, b.T, 1.2f);
      g.FillRect(kSourceColour, {x1 - 1.5f, a.T - 1.5f, x1 + 1.5f, a.T + 1.5f});
      g.FillRect(kEnd, {x2 - 2, b.T - 2, x2 + 2, b.T + 2});
    }
  }
}

void PluginScrollControl::DrawSectionTabs(IGraphics& g) const {
  const int current = mScroll.Section(), hovered = SectionTabAt(mPointerX, mPointerY);
  for (int section = 0; section < kBlockSections; ++section) {
    const IColor& colour = kSections[section].colour;
    const IRECT r = SectionTab(section);
    IColor fill = colour.WithAlpha(220), outline = colour.WithAlpha(180);
    if (section == current) fill = colour, outline = kWhite;
    if (section != current && section == hovered) {
      fill = colour.WithAlpha(245);
      outline = {255, 255, 220, 235};
    }
    g.FillRect(fill, r);
    g.DrawRect(outline, r);
  }
}

// Letter by letter, one under another.
void PluginScrollControl::DrawSectionNames(IGraphics& g) const {
  constexpr float kLine = 13;
  for (int section = 0; section < kBlockSections; ++section) {
    const std::string_view label = kSections[section].label;
    const IRECT r = SectionTab(section);
    // In a low panel only the first one has room.
    const size_t letters = kLine * float(label.size()) < r.Height() ? label.size() : 1;
    const IText style = Bold(15, InkOn(kSections[section].colour));
    float y = r.CentreY() - kLine * float(letters) / 2;
    for (const char letter : label.substr(0, letters)) {
      g.DrawText(style, std::string(1, letter), {r.L, y, r.R, y + kLine});
      y += kLine;
    }
  }
}

void PluginScrollControl::DrawCloseButton(IGraphics& g) const {
  const IRECT r = CloseButton(), cross = r.Grow(-8);
  const bool hovered = r.Contains(mPointerX, mPointerY);
  const IColor lines = hovered ? kWhite : IColor{220, 230, 230, 235};
  g.FillRoundRect(hovered ? IColor{220, 40, 40, 44} : IColor{170, 24, 24, 28}, r, 3);
  g.DrawRoundRect({hovered ? 240 : 170, 255, 255, 255}, r, 3, 1.2f);
  g.DrawLine(lines, cross.L, cross.T, cross.R, cross.B, 2);
  g.DrawLine(lines, cross.R, cross.T, cross.L, cross.B, 2);
}

}  // namespace zarvine
