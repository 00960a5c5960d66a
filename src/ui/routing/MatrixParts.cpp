#include "ui/routing/MatrixParts.h"

#include "engine/ParamIndex.h"
#include "ui/kit/FxPedalStyle.h"
#include "ui/routing/PedalSends.h"

namespace zarvine {

using iplug::igraphics::IColor;
using iplug::igraphics::IRECT;

namespace {

constexpr float kHeader = 26, kBody = 30, kLine = 26, kInset = 6;

constexpr struct {
  const char* label;
  int slot;
  const char* unit;
  IColor colour;
} kValues[] = {{"TUNE", kSlotTune, "st", {255, 85, 140, 220}},
               {"OCT", kSlotOctave, "oct", {255, 85, 140, 220}},
               {"FINE", kSlotFine, "ct", {255, 85, 140, 220}},
               {"VOL", kSlotVolume, "", {255, 180, 110, 220}}};

constexpr struct {
  const char* label;
  MatrixPart::Kind kind;
  float width;
  int slot, gain;
  IColor colour;
} kModulations[] = {
    {"BLD", MatrixPart::kBlend, 54, kSlotBlend, kSlotBlendGain, {255, 78, 190, 118}},
    {"DFM", MatrixPart::kSwitch, 46, kSlotDfm, kSlotDfmGain, {255, 0, 200, 235}},
    {"AFM", MatrixPart::kSwitch, 46, kSlotAfm, kSlotAfmGain, {255, 245, 175, 45}},
    {"AM", MatrixPart::kSwitch, 46, kSlotAm, kSlotAmGain, {255, 230, 80, 180}}};

}  // namespace

std::vector<MatrixPart> PartsOfCard(const OscChains::Card& card, bool isOpen) {
  const IRECT& r = card.r;
  const float left = r.L + kInset, right = r.R - kInset;
  float y = r.T + kBody;
  std::vector<MatrixPart> parts;
  const auto add = [&](MatrixPart part, int slot) {
    part.param = slot < 0 ? -1 : ParamIndex::Block(card.oscillator, slot);
    part.oscillator = card.oscillator;
    part.parent = card.parent;
    parts.push_back(std::move(part));
  };
  const auto line = [&](float from, float to) { return IRECT{from, y + 2, to, y + kLine - 4}; };

  add({.kind = MatrixPart::kPower, .r = {r.L + 2, r.T + 5, r.L + 18, r.T + 21}}, kSlotOscOn);
  add({.kind = MatrixPart::kOpenCard, .r = {r.R - 22, r.T, r.R - 2, r.T + kHeader}}, -1);
  if (!isOpen) return parts;
  add({.kind = MatrixPart::kWave, .r = line(left + 36, right), .label = "WAVE", .labelWidth = 36},
      kSlotWaveform);
  for (const auto& value : kValues) {
    y += kLine;
    add({.kind = MatrixPart::kBar,
         .r = line(left + 36, right),
         .colour = value.colour,
         .label = value.label,
         .labelWidth = 36,
         .unit = value.unit},
        value.slot);
  }
  for (const auto& row : kModulations) {
    y += kLine;
    const float middle = left + row.width;
    add({.kind = row.kind, .r = line(left, middle), .colour = row.colour, .label = row.label},
        row.slot);
    add({.kind = MatrixPart::kBar, .r = line(middle + 5, right), .colour = row.colour}, row.gain);
  }
  return parts;
}

std::vector<MatrixPart> PartsOfRow(const PedalRows::Row& row) {
  const FxPedalStyle& style = GetFxPedalStyle(row.node);
  const IRECT& r = row.r;
  std::vector<MatrixPart> parts;
  float x = r.L;
  const auto add = [&](MatrixPart part) {
    part.node = row.node;
    part.stage = row.stage;
    parts.push_back(std::move(part));
  };
  // Side by side, each `gap` after the last one.
  const auto next = [&](MatrixPart part, float width, float gap) {
    part.r = {x + gap, r.T + 2, x + gap + width, r.B - 2};
    x = part.r.R;
    add(std::move(part));
  };
  next({.kind = MatrixPart::kGrip}, 16, 0);
  next({.kind = MatrixPart::kChip, .colour = style.colour, .label = FxNodeName(row.node)}, 84, 4);
  for (int o = 0; o < kOscillators; ++o) {
    next({.kind = MatrixPart::kSend,
          .param = ParamIndex::RoutingMatrixParam(row.node, o),
          .label = std::to_string(o + 1),
          .oscillator = o},
         26, o == 0 ? 6 : 4);
  }
  next({.kind = MatrixPart::kAll, .label = "ALL"}, 38, 4);
  next({.kind = MatrixPart::kClear, .label = "CLR"}, 38, 4);
  next({.kind = MatrixPart::kSum, .label = "SUM"}, 38, 4);
  const float mixEnd = std::min(x + 184, r.R - 30);
  if (const int mix = PedalMixParam(row.node); mix >= 0) {
    add({.kind = MatrixPart::kBar,
         .r = {x + 40, r.T + 3, mixEnd, r.B - 3},
         .param = mix,
         .colour = IColor::Opaque(0, 215, 255),
         .label = "MIX",
         .labelWidth = 30});
  }
  add({.kind = MatrixPart::kRemove, .r = {mixEnd + 5, r.T + 3, mixEnd + 23, r.B - 3}});

  if (row.params.IsAbsent()) return parts;
  const int columns = row.columns;
  const float width = (row.params.Width() - 19 - 8 * float(columns - 1)) / float(columns);
  int index = 0;
  for (const FxPedalParamLabel& entry : style.params) {
    const float left = row.params.L + 11 + (width + 8) * float(index % columns);
    const float top = row.params.T + 8 + 30 * float(index / columns);
    add({.kind = MatrixPart::kBar,
         .r = {left + 52, top + 2, left + width, top + 22},
         .param = ParamIndex::FxParamForRow(row.node, entry.param),
         .colour = style.colour,
         .label = entry.label,
         .labelWidth = 52});
    ++index;
  }
  return parts;
}

}  // namespace zarvine
