#pragma once

#include <string>

#include "ui/kit/Toolkit.h"

namespace zarvine {

enum class DrawnStage { kNone, kAttack, kDecay, kSustain, kRelease };

// "A: 12.5 ms", "S: 70%"; times in ms, sustain in %.
std::string FormatEnvelopeLabel(DrawnStage stage, double value);

// An envelope as people draw it. One stage may be lit, with a label for its value.
struct EnvelopePicture {
  double attack, decay;  // ms
  double sustain;        // 0..1
  double release;        // ms
  std::string title;
  DrawnStage lit = DrawnStage::kNone;
  std::string label = {};
  IColor colour = {};

  void Draw(IGraphics& g, const IRECT& r) const;
};

}  // namespace zarvine
