#include "ui/kit/PedalCard.h"

#include "engine/fx/FxNodes.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

// A reverb's knobs in the order of its parameters: the page that shows each, -1 both, and where.
constexpr struct {
  int page, cell;
} kReverbKnobs[] = {{1, 0}, {0, 0}, {-1, 5}, {1, 1}, {0, 1},
                    {0, 2}, {0, 3}, {1, 2},  {1, 3}, {-1, 4}};

}  // namespace

const std::vector<PedalKnob>& GetPedalKnobs(int pedalType) {
  static const std::vector<PedalKnob> types[] = {
      {{2214, "Slope"},
       {2215, "Low", true},
       {2216, "Mid", true},
       {2217, "High", true},
       {2218, "Mix"}},
      {{2219, "Drive"},
       {2220, "Bias", true},
       {2221, "Type"},
       {2222, "Tone"},
       {2223, "Volume"},
       {2224, "Mix"}},
      {{2225, "Bits"}, {2226, "Samples"}, {2227, "Jitter"}, {2228, "Mod"}, {2229, "Mix"}},
      {{2230, "Thresh"}, {2231, "Ratio"}, {2232, "Atk"}, {2233, "Rel"}, {2234, "Mix"}},
      {{2235, "Rate"}, {2236, "Depth"}, {2237, "Fdbk"}, {2238, "Mix"}},
      {{2239, "Rate"}, {2240, "Depth"}, {2241, "Fdbk"}, {2242, "Mix"}},
      {{2243, "Rate"}, {2244, "Depth"}, {2245, "Dly"}, {2246, "Voices"}, {2247, "Mix"}},
      {{2248, "Cutoff"}, {2249, "Reso"}, {2250, "Type"}, {2251, "Style"}, {2252, "Mix"}},
      {{2253, "Time 1"},
       {2254, "Time 2"},
       {2255, "Fdbk"},
       {2257, "Sync"},
       {2258, "Mode"},
       {2256, "Mix"}},
      {{2259, "Decay"},
       {2260, "Size"},
       {2261, "Mix"},
       {2262, "Damp"},
       {2263, "Type"},
       {2264, "PreDly"},
       {2265, "Diff"},
       {2266, "ModSpeed"},
       {2267, "ModDepth"},
       {2268, "Width"},
       {2269, "Tab"}},
      {}};
  static_assert(std::size(types) == kPedalVolume + 1);
  return types[pedalType];
}

IVStyle PedalKnobStyle() {
  IVStyle style;
  style.labelText = Bold(13, IColor::Opaque(200, 200, 200));
  style.valueText = {.size = 18, .colour = IColor::Opaque(220, 220, 220)};
  return style;
}

int FindKnobCell(int pedalType, int knob, bool advanced) {
  if (pedalType != kPedalReverb) return knob;
  if (knob >= int(std::size(kReverbKnobs))) return -1;  // the page itself
  const auto& [page, cell] = kReverbKnobs[knob];
  return page < 0 || page == int(advanced) ? cell : -1;
}

// ---- Places

IRECT PedalCard::Knob(int cell) const {
  constexpr float kColumn = kWidth / 2, halfWidth = 0.475f * kColumn, halfHeight = 61.25f;
  const float x = r.L + (float(cell % 2) + 0.5f) * kColumn;
  const float y = r.T + firstRow + (float(cell / 2) + 0.5f) * row;
  return {x - halfWidth, y - halfHeight, x + halfWidth, y + halfHeight};
}

IRECT PedalCard::Companion(int cell) const {
  const IRECT knob = Knob(cell);
  const float x = knob.CentreX(), y = knob.CentreY();
  return {x + 20, y - 50, x + 44, y - 8};
}

// ---- Drawing

IColor PedalCard::Ground(const IColor& colour) {
  const auto shade = [](int c) { return 14 + c / 10; };
  return IColor::Opaque(shade(colour.R), shade(colour.G), shade(colour.B));
}

void PedalCard::Draw(IGraphics& g, const std::string& name, const IColor& colour,
                     const IColor& ground, float weight) const {
  g.FillRoundRect(ground, r, 5, weight);
  g.DrawRoundRect(colour, r, 5, 2, weight);
  const auto mix = [](int top, int below) { return (4 * top + below) / 5; };
  const IColor head =
      IColor::Opaque(mix(colour.R, ground.R), mix(colour.G, ground.G), mix(colour.B, ground.B));
  g.FillRoundRect(head, Head(), 5, weight);
  IText title = Bold(14, InkOn(head));
  const float width = g.MeasureText(title, name).width, room = r.Width() - 8;
  if (width > room) title.size *= room / width;
  g.DrawText(title, name, Head(), weight);
}

void PedalCard::DrawRemoveButton(IGraphics& g, bool hovered) const {
  const float x = RemoveButton().CentreX(), y = RemoveButton().CentreY();
  g.FillCircle({hovered ? 153 : 102, 0, 0, 0}, x, y, 9);
  g.DrawCircle({204, 255, 255, 255}, x, y, 9);
  g.DrawLine(kWhite, x - 3.5f, y - 2.5f, x, y + 2.5f, 1.5f);
  g.DrawLine(kWhite, x, y + 2.5f, x + 3.5f, y - 2.5f, 1.5f);
}

void PedalCard::DrawPageSwitch(IGraphics& g, bool advanced, bool hovered) const {
  const float fill = advanced ? (hovered ? 0.7f : 0.5f) : (hovered ? 0.3f : 0.15f);
  g.FillRoundRect(kWhite, PageSwitch(), 3, fill);
  g.DrawRoundRect(kWhite, PageSwitch(), 3, hovered ? 1.5f : 1,
                  advanced  ? 1
                  : hovered ? 0.6f
                            : 0.4f);
  const IColor ink = advanced ? kBlack : kWhite;
  g.DrawText(Bold(11, ink), advanced ? "ADV" : "BASIC", PageSwitch());
}

}  // namespace zarvine
