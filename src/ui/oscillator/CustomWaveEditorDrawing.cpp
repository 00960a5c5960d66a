// How the editor of drawn waves looks.
#include "ui/oscillator/CustomWaveEditor.h"

namespace zarvine {

namespace {

IColor Grey(int level, int alpha = 255) { return {alpha, level, level, level}; }

}  // namespace

void CustomWaveEditor::Draw(IGraphics& g) {
  using Grip = DrawnWavePicture::Grip;
  g.FillRect(Grey(40), mRECT);
  g.DrawRect(Grey(100), mRECT);
  DrawToolbar(g);
  DrawScrollBars(g);
  const Grip held = mDrag == Drag::kPoint   ? Grip{Grip::kPoint, mIndex}
                    : mDrag == Drag::kCurve ? Grip{Grip::kCurve, mIndex}
                                            : Grip{};
  Picture().Draw(g, mHovered.grip, held);
  if (mDrag == Drag::kLine) Picture().DrawLine(g, mLineStart, mLineEnd);
}

void CustomWaveEditor::DrawToolbar(IGraphics& g) const {
  const auto hovers = [this](int part) { return mHovered.part == part; };
  constexpr const char* kTools[] = {"Pencil", "Line", "Bezier"};
  for (int tool = kPencil; tool <= kBezier; ++tool) {
    WaveToolButton(kTools[tool], tool == mTool, hovers(tool)).Draw(g, PartRect(tool));
  }
  WaveEditorButton snap = WaveToolButton("Snap", false, hovers(kSnap));
  if (mSnap) {
    snap.fill = IColor::Opaque(55, 75, 120);
    snap.outline = IColor::Opaque(80, 140, 255);
  }
  snap.Draw(g, PartRect(kSnap));
  WaveNoiseButton(mNoise, hovers(kNoise)).Draw(g, PartRect(kNoise));
  for (const float x : {mRECT.L + 215, mRECT.L + 279.5f}) {
    g.DrawLine(Grey(200, 80), x, mRECT.T + 8, x, mRECT.T + 38);
  }
  DrawNoiseAmount(g, PartRect(kAmount), mAmount, mNoise, hovers(kAmount));
  const struct {
    int part;
    const char* label;
  } buttons[] = {
      {kZoomOut, "-"}, {kZoomIn, "+"}, {kResetView, "R"}, {kReset, "Reset"}, {kDone, "Done"}};
  for (const auto& [part, label] : buttons) {
    PlainWaveButton(label, 18, hovers(part)).Draw(g, PartRect(part));
  }
}

void CustomWaveEditor::DrawScrollBars(IGraphics& g) const {
  const auto bar = [&](const IRECT& track, const IRECT& thumb, int part, Drag drag) {
    const bool lit = mHovered.part == part || mDrag == drag;
    g.FillRoundRect(Grey(60, 40), track, 4);
    g.FillRoundRect(lit ? Grey(150) : Grey(95), thumb.Grow(-2), 4);
  };
  bar(mView.TrackX(), mView.ThumbX(), kBarX, Drag::kBarX);
  bar(mView.TrackY(), mView.ThumbY(), kBarY, Drag::kBarY);
}

}  // namespace zarvine
