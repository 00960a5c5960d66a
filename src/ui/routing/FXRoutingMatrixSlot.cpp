#include "ui/routing/FXRoutingMatrixSlot.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "framework/core/PluginBase.h"
#include "ui/kit/EditorStyles.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr IColor kColours[] = {{255, 230, 80, 80},  {255, 80, 230, 80},  {255, 80, 80, 230},
                               {255, 220, 200, 50}, {255, 200, 80, 230}, {255, 80, 200, 230},
                               {255, 230, 150, 50}, {255, 200, 200, 200}};
constexpr float kClickTravel = 2;

// White is hard to read on it.
bool IsLight(const IColor& c) { return 3 * c.R + 6 * c.G + c.B > 1500; }

}  // namespace

FXRoutingMatrixSlot::FXRoutingMatrixSlot(const IRECT& r, int param, int oscillator, bool isVolume)
    : IControl(r, param), mOscillator(oscillator), mIsVolume(isVolume) {}

bool FXRoutingMatrixSlot::IsHit(float x, float y) const {
  return IControl::IsHit(x, y) && visiblePart.Contains(x, y);
}

void FXRoutingMatrixSlot::OnMouseDown(float x, float y, const IMouseMod&) {
  mPressX = x;
  mPressY = y;
  mMoved = false;
  GetDelegate()->BeginInformHostOfParamChangeFromUI(GetParamIdx());
}

void FXRoutingMatrixSlot::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  mMoved |= std::max(std::abs(x - mPressX), std::abs(y - mPressY)) > kClickTravel;
  float way = -dY / 240;
  if (mIsVolume) way = dX / std::max(360.0f, std::max(1.0f, mRECT.Width() - 6) * 3.5f);
  if (mod.S || mod.C) way *= 0.1f;
  SetValueFromUserInput(std::clamp(GetValue() + double(way), 0.0, 1.0));
}

void FXRoutingMatrixSlot::OnMouseUp(float x, float y, const IMouseMod& mod) {
  if (!mIsVolume && !mMoved) SetValueFromUserInput(GetValue() > 0.1 ? 0 : 1);
  OnTouchCancelled(x, y, mod);
}

void FXRoutingMatrixSlot::OnTouchCancelled(float, float, const IMouseMod&) {
  GetDelegate()->EndInformHostOfParamChangeFromUI(GetParamIdx());
}

void FXRoutingMatrixSlot::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  EditorOf(*this).fxOverlay->OnMouseWheel(x, y, mod, notches);
}

void FXRoutingMatrixSlot::Draw(IGraphics& g) {
  const IRECT& r = mRECT;
  const float value = float(GetValue());
  const IColor& colour = kColours[mOscillator];
  float end = r.L;  // of the coloured part
  g.PathClipRegion(visiblePart);
  g.FillRoundRect({60, 40, 40, 40}, r, 3);
  if (value > 0.001f) {
    end = r.L + 1 + (r.Width() - 2) * value;
    g.FillRoundRect(colour, {r.L + 1, r.T + 1, end, r.B - 1}, 2);
    g.DrawLine({40, 255, 255, 255}, r.L + 1, r.T + 1, end, r.T + 1);
  }
  g.DrawRoundRect({150, 255, 255, 255}, r, 3);
  if (mMouseIsOver) {
    g.FillRoundRect({30, 255, 255, 255}, r, 3);  // white names stay readable
    g.DrawRoundRect(kWhite, r, 3, 1.5f);
  }
  std::string text = "OSC" + std::string(mIsVolume ? " " : "") + std::to_string(mOscillator + 1);
  if (mIsVolume) {
    const float x = r.L + 3 + (r.Width() - 6) * value;
    g.FillRect(kWhite, {x - 2, r.T + 4, x + 2, r.B - 4});
    text += "     " + std::to_string(std::lround(100 * value)) + "%";
  }
  const auto write = [&](const IColor& ink, float from, float to) {
    g.PathClipRegion(visiblePart.Intersect({from, r.T, to, r.B}));
    g.DrawText(Bold(mIsVolume ? 13.0f : 11.0f, ink), text, r);
  };
  write(IsLight(colour) ? kBlack : kWhite, r.L, end);
  write(kWhite, end, r.R);
  g.PathClipRegion();
}

}  // namespace zarvine
