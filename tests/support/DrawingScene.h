#pragma once

#include <random>
#include <string>
#include <vector>

#include "framework/graphics/Canvas.h"

// A picture as busy as the full editor window: 24 panels, 400 knobs, 200 buttons, 64 labels and 12
// waveforms, some 3,500 drawing calls. Every element records into a list of its own, as controls
// do.
class DrawingScene {
 public:
  static constexpr float kWidth = 1740, kHeight = 1156;  // layout units
  static constexpr int kKnobs = 400;

  DrawingScene();

  void RecordAll(iplug::igraphics::Canvas& canvas);
  void TurnKnob(iplug::igraphics::Canvas& canvas, int knob, float value);  // 0..1, records it again
  void ChangeCurves();  // all arcs and waveforms get new shapes, to be recorded

  const std::vector<const iplug::igraphics::CommandList*>& Lists() const { return mPointers; }
  int Commands() const;

 private:
  using IRECT = iplug::igraphics::IRECT;
  struct Knob {
    IRECT box;
    float value;
    std::string label, valueText;
    std::vector<std::pair<float, float>> rings;  // modulation arcs, in degrees
  };
  struct Labelled {
    IRECT box;
    std::string label;
  };
  struct Wave {
    IRECT box;
    std::vector<float> heights;
  };

  float Random(float low, float high);
  void Draw(iplug::igraphics::Canvas& canvas, const Knob& knob) const;
  void Draw(iplug::igraphics::Canvas& canvas, const Wave& wave) const;

  std::mt19937 mRandom{1};
  std::vector<IRECT> mPanels;
  std::vector<Knob> mKnobs;
  std::vector<Labelled> mButtons, mLabels;
  std::vector<Wave> mWaves;
  std::vector<iplug::igraphics::CommandList> mLists;  // background, panels, buttons, ... knobs last
  std::vector<const iplug::igraphics::CommandList*> mPointers;
};
