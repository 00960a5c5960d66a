#include "ui/routing/MatrixPainter.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/BlendModes.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/routing/PedalSends.h"

namespace zarvine {

namespace {

constexpr float kLeastText = 8.5f;
constexpr const char* kWaves[] = {"Sine",  "Tri",    "SawUp", "SawDn", "Square", "RampU",
                                  "RampD", "Custom", "Noise", "RndSq", "Sample"};
static_assert(std::size(kWaves) == kWaveforms);

constexpr IColor kDark{255, 10, 16, 26};
constexpr IColor kCaption{255, 180, 190, 210};
using Look = MatrixPainter::Look;
constexpr Look kBox{{255, 34, 42, 58}, {255, 80, 95, 125}, kWhite};
constexpr Look kTrack{{255, 24, 28, 38}, {255, 55, 65, 85}, kWhite};
constexpr Look kSwitchOff{{255, 30, 36, 50}, {255, 70, 80, 105}, {255, 150, 160, 175}};
constexpr Look kSendOn{{255, 45, 185, 95}, {255, 120, 255, 160}, kWhite};
constexpr Look kSendOff{{255, 26, 30, 42}, {255, 55, 65, 80}, {255, 130, 140, 155}};
constexpr Look kButton{{255, 32, 38, 54}, {255, 65, 75, 100}, {255, 200, 210, 230}};
constexpr Look kSumOn{{255, 60, 160, 120}, {255, 120, 230, 180}, kWhite};

IColor Brighter(const IColor& c) {
  const auto up = [](int v) { return v + (255 - v) / 2; };
  return IColor::Opaque(up(c.R), up(c.G), up(c.B));
}

std::string ValueText(const IParam& param, const std::string& unit) {
  const double value = param.Value();
  if (param.Label() == "%") return std::to_string(std::lround(value)) + "%";
  const std::string sign = param.Min() < 0 && value > 0 ? "+" : "";
  if (unit.empty()) return sign + param.DisplayWithLabel(value);
  return sign + (value == 0 ? "0" : param.Display(value)) + " " + unit;
}

}  // namespace

void MatrixPainter::Box(const Look& look, const IRECT& r, float outline) const {
  g.FillRect(look.fill, r);
  g.DrawRect(look.outline, r, outline / mZoom);
}

void MatrixPainter::Text(const std::string& text, const IRECT& r, float size, const IColor& colour,
                         Align align) const {
  const float legible = std::max(size, kLeastText / mZoom);
  g.DrawText(Bold(legible, colour, align), text, r);
}

void MatrixPainter::Label(const std::string& text, const IRECT& r, float size, const Look& look,
                          float outline) const {
  Box(look, r, outline);
  Text(text, r, size, look.text);
}

void MatrixPainter::Line(const IColor& colour, float x1, float y1, float x2, float y2,
                         float width) const {
  g.DrawLine(colour, x1, y1, x2, y2, width / mZoom);
}

double MatrixPainter::Value(int param) const { return mPlugin.ParamValue(param); }

std::string MatrixPainter::WaveName(int oscillator) const {
  const int wave = int(Value(ParamIndex::Block(oscillator, kSlotWaveform)));
  return kWaves[std::clamp(wave, 0, int(std::size(kWaves)) - 1)];
}

std::string MatrixPainter::BlendName(int oscillator) const {
  const int blend = int(std::lround(Value(ParamIndex::Block(oscillator, kSlotBlend))));
  if (blend <= kBlendOff) return "";
  if (blend < kBlendSpectral) return kBlendModeTexts[blend].label;
  const int mode = int(Value(ParamIndex::PerOscSpectralBlend(oscillator)));
  return kSpectralBlendModeTexts[ClampSpectralBlendMode(mode)].label;
}

void MatrixPainter::Grip(const IRECT& r) const {
  for (const float row : {-6.0f, 0.0f, 6.0f}) {
    for (const float column : {-3.0f, 3.0f}) {
      const float x = r.CentreX() + column, y = r.CentreY() + row;
      g.FillRect(IColor::Opaque(120, 135, 160), {x - 1, y - 1, x + 1, y + 1});
    }
  }
}

void MatrixPainter::Bar(const MatrixPart& part, bool isHovered) const {
  const IParam* known = mPlugin.GetParam(part.param);
  if (!known) return;
  const IParam& param = *known;
  const IRECT& r = part.r;
  const float value = float(param.Normalized()), x = r.L + value * r.Width();
  const bool isBipolar = param.Min() < -0.01 && param.Max() > 0.01;
  g.FillRect(kTrack.fill, r);
  if (isBipolar) {
    g.FillRect(part.colour, {std::min(x, r.CentreX()), r.T, std::max(x, r.CentreX()), r.B});
    constexpr float kTick = 4;  // a whole line would strike out the value
    for (const auto& [from, to] : {std::pair(r.T, r.T + kTick), std::pair(r.B - kTick, r.B)}) {
      Line(IColor::Opaque(130, 140, 165), r.CentreX(), from, r.CentreX(), to, 1.5f);
    }
  } else if (value > 0.001f) {
    g.FillRect(part.colour, {r.L, r.T, x, r.B});
  }
  g.DrawRect(isHovered ? part.colour : kTrack.outline, r, (isHovered ? 2 : 1) / mZoom);
  const bool onLight = !isBipolar && Lightness(part.colour) > 110;
  const std::string text = ValueText(param, part.unit);
  // Where the colour ends below the text, a shadow keeps it legible.
  if (onLight && value > 0.4f && value <= 0.6f) Text(text, r.Move(0.8f, 0.8f), 10, kDark);
  Text(text, r, 10, onLight && value > 0.6f ? kDark : kWhite);
}

void MatrixPainter::Part(const MatrixPart& part, bool isOpen, bool isHovered) const {
  const IRECT& r = part.r;
  if (part.labelWidth > 0) {
    Text(part.label, {r.L - part.labelWidth, r.T, r.L - 2, r.B}, 10, kCaption, Align::Left);
  }
  const bool on = part.param >= 0 && Value(part.param) >= 0.5;
  const Look lit{part.colour, Brighter(part.colour), kWhite};
  switch (part.kind) {
    case MatrixPart::kBar:
      return Bar(part, isHovered);
    case MatrixPart::kPower:
      return g.FillRect(on ? IColor::Opaque(45, 235, 110) : IColor::Opaque(70, 75, 85), r.Grow(-4));
    case MatrixPart::kOpenCard:
      return Text(isOpen ? "^" : "v", r, 11, IColor::Opaque(180, 195, 225));
    case MatrixPart::kWave:
      return Label(WaveName(part.oscillator), r, 10, kBox);
    case MatrixPart::kBlend: {
      const std::string name = BlendName(part.oscillator);
      return Label(name.empty() ? part.label : name, r, 10, name.empty() ? kSwitchOff : lit);
    }
    case MatrixPart::kSwitch:
      return Label(part.label, r, 10, on ? lit : kSwitchOff);
    case MatrixPart::kGrip:
      Box({{255, 24, 28, 40}, {255, 50, 60, 80}}, r);
      return Grip(r);
    case MatrixPart::kChip: {
      const bool opens = !IsVolumeNode(part.node);
      const Look look = isOpen      ? Look{{255, 45, 54, 76}, part.colour}
                        : isHovered ? Look{{255, 42, 50, 68}, {255, 140, 165, 210}}
                                    : Look{{255, 32, 38, 54}, {255, 65, 75, 100}};
      const std::string text = part.label + (!opens ? "" : isOpen ? "  ^" : "  v");
      return Label(text, r, text.size() > 11 ? 9.5f : 11, look, isOpen || isHovered ? 2 : 1.5f);
    }
    case MatrixPart::kSend:
      return Label(part.label, r, 11, Value(part.param) > kOpenSend ? kSendOn : kSendOff);
    case MatrixPart::kAll:
    case MatrixPart::kClear:
      return Label(part.label, r, 10, kButton, isHovered ? 2 : 1);
    case MatrixPart::kSum:
      return Label(part.label, r, 10, mPlugin.pedals.Sum(part.node) ? kSumOn : kButton,
                   isHovered ? 2 : 1);
    case MatrixPart::kRemove: {
      Box(isHovered ? Look{{255, 160, 45, 55}, {255, 255, 90, 100}}
                    : Look{{255, 36, 40, 54}, {255, 75, 85, 105}},
          r, isHovered ? 2 : 1);
      const IColor cross = isHovered ? kWhite : IColor::Opaque(180, 190, 210);
      const float x = r.CentreX(), y = r.CentreY();
      Line(cross, x - 3.5f, y - 3.5f, x + 3.5f, y + 3.5f, 2);
      return Line(cross, x + 3.5f, y - 3.5f, x - 3.5f, y + 3.5f, 2);
    }
    default:
      return;
  }
}

}  // namespace zarvine
