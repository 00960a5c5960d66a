/*
 * Builds a fixed, crowded layout from a seeded random generator and records each element into its
 * own command list. The constructor places the elements and lets ChangeCurves fill their arcs and
 * waves; RecordAll then draws everything, and TurnKnob only one knob. Lists, pointers and
 * recording share one order, with the knobs at the end, and TurnKnob finds its list by that order.
 */
#include "support/DrawingScene.h"

#include <cmath>
#include <cstdio>

using namespace iplug::igraphics;

namespace {

const char* const kNames[] = {"Attack", "Decay", "Sustain", "Release", "Cutoff", "Reso",
                              "Drive",  "Mix",   "Detune",  "Pan",     "Level",  "Phase",
                              "Spread", "Rate",  "Depth",   "Width"};

std::string Percent(float value) {
  char text[16];
  std::snprintf(text, sizeof text, "%.1f %%", value * 100);
  return text;
}

}  // namespace

DrawingScene::DrawingScene() {
  // The generator starts from the same seed each time, so scenes are alike from run to run. One
  // more or one fewer draw here changes everything chosen after it.
  const auto name = [this] { return kNames[mRandom() % 16]; };
  for (int i = 0; i < 24; ++i) {
    const float x = 10 + float(i % 6) * 288, y = 30 + float(i / 6) * 276;
    mPanels.push_back({x, y, x + 280, y + 268});
  }
  for (int i = 0; i < kKnobs; ++i) {
    // Forty in a row: knob 45 stands in column 5 of row 1, at x 227 and y 96.
    const float x = 12 + float(i % 40) * 43, y = 34 + float(i / 40) * 62;
    // Braces evaluate from left to right, so the value is always drawn before the name.
    Knob knob{{x, y, x + 42, y + 60}, Random(0, 1), name(), {}, {}};
    knob.valueText = Percent(knob.value);
    // About two knobs in five get one to four rings. More than four would run past the colours and
    // radii in Draw. The angles are still 0 until ChangeCurves.
    if (mRandom() % 100 < 40) knob.rings.resize(1 + mRandom() % 4);
    mKnobs.push_back(knob);
  }
  for (int i = 0; i < 12; ++i) {
    const float x = 14 + float(i % 6) * 288, y = 660 + float(i / 6) * 106;
    // The lengths repeat as 512, 1024 and 2048 points.
    mWaves.push_back({{x, y, x + 272, y + 100}, std::vector<float>(size_t(512) << i % 3)});
  }
  for (int i = 0; i < 200; ++i) {
    const float x = 14 + float(i % 25) * 68.5f, y = 876 + float(i / 25) * 26;
    mButtons.push_back({{x, y, x + 64, y + 22}, name()});
  }
  for (int i = 0; i < 64; ++i) {
    const float x = 14 + float(i % 32) * 53, y = 1090 + float(i / 32) * 22;
    mLabels.push_back({{x, y, x + 52, y + 20}, name()});
  }
  ChangeCurves();
  // Sized once, before the addresses are taken: growing the vector later would leave mPointers
  // dangling.
  mLists.resize(1 + mPanels.size() + mButtons.size() + mLabels.size() + mWaves.size() +
                mKnobs.size());
  for (const CommandList& list : mLists) mPointers.push_back(&list);
}

float DrawingScene::Random(float low, float high) {
  // The shift leaves 24 bits, which a float holds exactly, and 16777216 is 2 to the 24th. The
  // fraction therefore stays below 1.
  return low + (high - low) * float(mRandom() >> 8) / 16777216;
}

void DrawingScene::ChangeCurves() {
  for (Knob& knob : mKnobs) {
    for (auto& [from, to] : knob.rings) {
      from = Random(-130, 100);
      // An arc ends at 130 degrees at most, within the knob's own sweep of -135 to 135.
      to = from + Random(5, 30);
    }
  }
  for (size_t w = 0; w < mWaves.size(); ++w) {
    std::vector<float>& heights = mWaves[w].heights;
    for (size_t i = 0; i < heights.size(); ++i) {
      const float t = float(i) / float(heights.size() - 1);
      // The wave reaches 44 and the noise 2, so a point stays within 46 of the middle of a box 100
      // high.
      heights[i] = 44 * std::sin(t * 6.2832f * float(2 + w % 6)) * std::cos(t * (w < 6 ? 9 : 40)) +
                   Random(-2, 2);
    }
  }
}

void DrawingScene::RecordAll(Canvas& canvas) {
  size_t next = 0;
  // Takes the next list at each call, so the calls below must keep the order background, panels,
  // buttons, labels, waves, knobs.
  const auto record = [&](const auto& draw) {
    canvas.BeginList(mLists[next++]);
    draw();
    canvas.EndList();
  };
  record([&] { canvas.FillRect(IColor::Opaque(16, 18, 28), {0, 0, kWidth, kHeight}); });
  for (const IRECT& panel : mPanels) {
    record([&] {
      canvas.FillRoundRect(IColor::Opaque(30, 33, 48), panel, 6);
      canvas.DrawRoundRect(IColor::Opaque(70, 76, 100), panel, 6);
    });
  }
  IText text{.size = 13, .colour = IColor::Opaque(230, 230, 240)};
  for (const Labelled& button : mButtons) {
    record([&] {
      canvas.FillRoundRect(IColor::Opaque(40, 46, 66), button.box, 4);
      canvas.DrawRoundRect(IColor::Opaque(95, 110, 140), button.box, 4);
      canvas.DrawText(text, button.label, button.box);
    });
  }
  text.align = Align::Left;
  for (const Labelled& label : mLabels)
    record([&] { canvas.DrawText(text, label.label, label.box); });
  for (const Wave& wave : mWaves) record([&] { Draw(canvas, wave); });
  for (const Knob& knob : mKnobs) record([&] { Draw(canvas, knob); });
}

void DrawingScene::TurnKnob(Canvas& canvas, int knob, float value) {
  Knob& turned = mKnobs[size_t(knob)];
  turned.value = value;
  turned.valueText = Percent(value);
  // Counted from the end: of 701 lists the last 400 are knobs, so knob 5 has list 306. The number
  // must lie in 0 to 399, as nothing checks it.
  canvas.BeginList(mLists[mLists.size() - mKnobs.size() + size_t(knob)]);
  Draw(canvas, turned);
  canvas.EndList();
}

void DrawingScene::Draw(Canvas& canvas, const Wave& wave) const {
  canvas.FillRect(IColor::Opaque(12, 14, 22), wave.box);
  for (size_t i = 0; i < wave.heights.size(); ++i) {
    const float x = wave.box.L + wave.box.Width() * float(i) / float(wave.heights.size() - 1);
    const float y = wave.box.CentreY() + wave.heights[i];
    if (i == 0)
      canvas.PathMoveTo(x, y);
    else
      canvas.PathLineTo(x, y);
  }
  canvas.PathStroke(IColor::Opaque(90, 200, 255), 1.2f, {LineCap::Butt, LineJoin::Round});
}

void DrawingScene::Draw(Canvas& canvas, const Knob& knob) const {
  // A value of 0.5 gives 0 degrees, straight up: y grows downwards, so the cosine is subtracted
  // and the pointer runs from y - 2 to y - 10.
  const float x = knob.box.CentreX(), y = knob.box.T + 31, angle = -135 + 270 * knob.value;
  const float sine = std::sin(angle * 0.0174533f), cosine = std::cos(angle * 0.0174533f);
  canvas.FillCircle(IColor::Opaque(48, 52, 70), x, y, 11);
  canvas.DrawArc(IColor::Opaque(70, 76, 100), x, y, 14, -135, 135, 3);
  canvas.DrawArc(IColor::Opaque(90, 200, 255), x, y, 14, -135, angle, 3);
  canvas.DrawLine(IColor::Opaque(240, 240, 250), x + 2 * sine, y - 2 * cosine, x + 10 * sine,
                  y - 10 * cosine, 2.5f);
  constexpr IColor kRingColours[] = {
      {255, 255, 120, 80}, {255, 120, 255, 120}, {255, 255, 220, 80}, {255, 200, 120, 255}};
  constexpr float kRingRadii[] = {10.5f, 7, 17.5f, 21};
  for (size_t i = 0; i < knob.rings.size(); ++i)
    canvas.DrawArc(kRingColours[i], x, y, kRingRadii[i], knob.rings[i].first, knob.rings[i].second,
                   3);
  IText text{.size = 13, .colour = IColor::Opaque(210, 215, 230)};
  canvas.DrawText(text, knob.label, {knob.box.L, knob.box.T, knob.box.R, knob.box.T + 14});
  text.colour = IColor::Opaque(180, 190, 210);
  canvas.DrawText(text, knob.valueText, {knob.box.L, knob.box.B - 14, knob.box.R, knob.box.B});
}

int DrawingScene::Commands() const {
  size_t commands = 0;
  for (const CommandList& list : mLists) commands += list.commands.size();
  return int(commands);
}
