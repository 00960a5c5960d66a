#include "fxedition/ui/block/BlockDisplays.h"

#include <algorithm>

#include "engine/ModSources.h"
#include "fxedition/engine/ZarvineFXDSP.h"
#include "fxedition/ui/block/BlocksPanel.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/CopyFace.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"

namespace fxedition {

// ---- LFOs ----

void LfoLamp::OnIdleTick() {
  const bool lit = PluginOf(*this).engines[size_t(block)]->lfoOutput[mLfo] > 0;
  if (lit != (GetValue() > 0.5)) SetValueFromDelegate(lit);
}

void LfoLamp::Draw(IGraphics& g) { DrawLamp(g, mRECT, kLedOnColour, GetValue() > 0.5); }

void LFOContainer::Draw(IGraphics& g) {
  const IColor colour = ModSourceColour(kSourceLfo + PluginOf(*this).lfoTabPage[size_t(block)]);
  g.FillRect(IColor::Opaque(colour.R / 3, colour.G / 3, colour.B / 3), mRECT);
}

// ---- Shade ----

void DimmingOverlay::Draw(IGraphics& g) {
  if (!IsOn(kSlotOscOn)) return g.FillRect({150, 0, 0, 0}, mRECT);
  if (IsOn(kSlotSolo)) return;
  const auto isOn = [this](int b, int slot) {
    return PluginOf(*this).ParamValue(FxParamLayout::Block(b, slot)) > 0.5;
  };
  for (int b = 0; b < kBlocks; ++b) {
    if (isOn(b, kSlotSolo) && isOn(b, kSlotOscOn)) return g.FillRect({120, 0, 0, 0}, mRECT);
  }
}

// ---- Phases ----

namespace {

constexpr float kHandle = 14;

}  // namespace

bool WaveformMarkerControl::IsHit(float x, float y) const {
  const IRECT grip{X() - 1.5f * kHandle, mRECT.B - 2.5f * kHandle, X() + 1.5f * kHandle,
                   mRECT.B + 5};
  return !mHide && grip.Contains(x, y);
}

void WaveformMarkerControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  mDragging = true;
  GetDelegate()->BeginInformHostOfParamChangeFromUI(GetParamIdx());
  OnMouseDrag(x, y, 0, 0, mod);
}

void WaveformMarkerControl::OnMouseDrag(float x, float, float, float, const IMouseMod&) {
  if (!mDragging) return;
  SetValueFromUserInput(std::clamp(double((x - mRECT.L) / mRECT.Width()), 0.0, 1.0));
}

void WaveformMarkerControl::OnMouseUp(float, float, const IMouseMod&) {
  if (!std::exchange(mDragging, false)) return;
  GetDelegate()->EndInformHostOfParamChangeFromUI(GetParamIdx());
  SetDirty(false);
}

void WaveformMarkerControl::Draw(IGraphics& g) {
  const bool lit = mDragging || mMouseIsOver;
  const IColor white = IColor::Opaque(255, 255, 255), colour = lit ? white : mColour;
  const float x = X(), top = mRECT.B - kHandle, half = 0.6f * kHandle;
  g.DrawLine(colour, x, mRECT.T, x, top, 1.5f);
  g.FillTriangle(colour, x - half, mRECT.B, x + half, mRECT.B, x, top);
  if (lit) g.DrawCircle(white.WithAlpha(76), x, mRECT.B - kHandle / 2, 0.8f * kHandle, 2);
}

// ---- Copies ----

void CopyButton::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).blocks->CopyOrPaste(mPart);
}

void CopyButton::Draw(IGraphics& g) {
  DrawCopyFace(g, mRECT, mPart, PluginOf(*this).copied, mMouseIsOver);
}

void HighlightControl::Draw(IGraphics& g) {
  DrawPasteFrame(g, mRECT, mSection, PluginOf(*this).copied);
}

}  // namespace fxedition
