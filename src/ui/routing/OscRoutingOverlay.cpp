#include "ui/routing/OscRoutingOverlay.h"

#include "engine/ZarvineDSP.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/oscillator/BlendModeButton.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/routing/CarrierSwap.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kFirstLane = 14, kLane = 4;  // each modulator's line has a lane of its own
constexpr float kReach = 6;                  // around a button

// Two arrows that point at each other's ends.
void DrawSwapArrows(IGraphics& g, const IColor& colour, float x, float y) {
  for (const float side : {-1.0f, 1.0f}) {
    const float line = y + side * 2.5f, tail = x + side * 5.5f, tip = x - side * 4.5f;
    g.DrawLine(colour, tail, line, tip, line, 1.5f);
    for (const float head : {-2.5f, 2.5f}) {
      g.DrawLine(colour, tip, line, tip + side * 3, line + head, 1.5f);
    }
  }
}

}  // namespace

bool HasSendLine(const Zarvine& plugin, int source, int target) {
  const auto value = [&](int slot) { return plugin.ParamValue(ParamIndex::Block(source, slot)); };
  if (source == target || value(kSlotOscOn) < 0.5) return false;
  if (!(int(value(kSlotSendTo)) >> target & 1)) return false;
  return value(kSlotDfm) >= 0.5 || value(kSlotAfm) >= 0.5 || value(kSlotAm) >= 0.5 ||
         value(kSlotBlend) > 0 ||
         plugin.engines[size_t(source)].modulation.depths.IsMovedByNotes(kSlotBlend);
}

OscRoutingOverlay::OscRoutingOverlay(const IRECT& r) : IControl(r) { mPaintedOnly = true; }

void OscRoutingOverlay::OnAttached() {
  const Editor& editor = EditorOf(*this);
  for (const IControl* button : editor.blendModeButtons) {
    for (const PanelChild& child : editor.panelChildren) {
      if (child.control == button) mBlendButtons.push_back(child.place);
    }
  }
}

IRECT OscRoutingOverlay::SendLine::SwapButton() const {
  const float x = (startX + endX) / 2;
  return {x - 11, laneY - 7, x + 11, laneY + 7};
}

std::vector<OscRoutingOverlay::SendLine> OscRoutingOverlay::FindLines() const {
  const Editor& editor = EditorOf(*this);
  const PanelScroll& scroll = editor.scrollControl->Scroll();
  if (!editor.plugin.settings.showSendLines || scroll.zoom >= 0) return {};
  if (editor.IsAnyOverlayOpen() || !editor.fxOverlay->IsHidden()) return {};
  std::vector<SendLine> lines;
  const int count = int(mBlendButtons.size());
  for (int source = 0; source < count; ++source) {
    for (int target = 0; target < count; ++target) {
      if (!HasSendLine(editor.plugin, source, target)) continue;
      SendLine line;
      line.modulator = source;
      line.carrier = target;
      line.from = scroll.Map(mBlendButtons[size_t(source)]);
      line.to = scroll.Map(mBlendButtons[size_t(target)]);
      line.startX = line.from.CentreX();
      // At the side of the carrier's block that it comes from.
      line.endX = line.to.L + (line.to.L + 210 > line.startX ? -30 : 393);
      line.laneY = line.from.B + kFirstLane + kLane * float(source);
      lines.push_back(line);
    }
  }
  return lines;
}

OscRoutingOverlay::SendLine OscRoutingOverlay::LineAt(float x, float y) const {
  const Editor& editor = EditorOf(*this);
  if (!editor.Areas().panels.Contains(x, y) || editor.scrollControl->IsScrollHit(x, y)) return {};
  for (const SendLine& line : FindLines()) {
    if (line.SwapButton().Grow(kReach).Contains(x, y)) return line;
  }
  return {};
}

bool OscRoutingOverlay::IsHit(float x, float y) const {
  return !IsHidden() && LineAt(x, y).modulator >= 0;
}

void OscRoutingOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  const SendLine line = LineAt(x, y);
  if (line.modulator < 0) return;
  Editor& editor = EditorOf(*this);
  SwapCarrierModulator(editor.plugin, line.modulator, line.carrier);
  editor.RedrawAll();
}

void OscRoutingOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  ForwardMouseWheelToScroll(*this, x, y, mod, notches);
}

void OscRoutingOverlay::OnMouseOver(float x, float y, const IMouseMod&) {
  const SendLine line = LineAt(x, y);
  if (!line.SamePair(mHovered)) SetDirty(false);
  mHovered = line;
}

void OscRoutingOverlay::OnMouseOut() {
  if (mHovered.modulator >= 0) SetDirty(false);
  mHovered = {};
}

std::string OscRoutingOverlay::HintTextAt(float x, float y) const {
  const SendLine line = LineAt(x, y);
  if (line.modulator < 0) return "";
  return "Swap Carrier/Modulator: Exchange routing & modulation between OSC " +
         std::to_string(line.modulator + 1) + " and OSC " + std::to_string(line.carrier + 1) + ".";
}

void OscRoutingOverlay::Draw(IGraphics& g) {
  const std::vector<SendLine> lines = FindLines();
  if (lines.empty()) return;
  g.PathClipRegion(EditorOf(*this).Areas().panels);
  for (const SendLine& line : lines) {
    const float end = line.to.T + 29;
    g.DrawLine(kWhite, line.startX, line.from.B, line.startX, line.laneY, 1.5f);
    g.DrawLine(kWhite, line.startX, line.laneY, line.endX, line.laneY, 1.5f);
    g.DrawLine(kWhite, line.endX, line.laneY, line.endX, end, 1.5f);
    g.FillCircle(kWhite, line.endX, end, 3);
  }
  for (const SendLine& line : lines) {
    const bool hovered = line.SamePair(mHovered);
    const IRECT r = line.SwapButton();
    g.FillRoundRect(IColor::Opaque(24, 24, 30), r, 6);
    g.DrawRoundRect(hovered ? IColor::Opaque(0, 225, 255) : IColor{220, 180, 185, 195}, r, 6,
                    hovered ? 1.5f : 1);
    DrawSwapArrows(g, hovered ? IColor::Opaque(0, 240, 255) : kWhite, r.CentreX(), r.CentreY());
  }
  g.PathClipRegion();
}

}  // namespace zarvine
